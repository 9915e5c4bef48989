#include "training/corpus/glyph_sampler.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "training/corpus/dirt.h"
#include "training/corpus/specimen.h"
#include "training/corpus/typed_figures.h"

namespace zelk::training {

namespace {

constexpr int max_attempts = 5000;  // few faces have stars
constexpr float small_capital_share = 0.12f;
constexpr float old_style_figure_share = 0.3f;
constexpr float clipped_pair_share = 0.3f;
constexpr float blemished_share = 0.06f;
constexpr float min_blemished_size = 0.25f;  // in ems; a speck would make another sign of a smaller glyph
constexpr float point_reach = 0.16f;         // in ems above the baseline
constexpr float stray_mark_share = 0.025f;
constexpr float sign_pair_share = 0.22f;        // of pairs
constexpr float deceptive_pair_share = 0.15f;   // of the other pairs
constexpr float further_cyrillic_share = 0.1f;  // of pairs and fragments
constexpr float crowded_share = 0.2f;  // of touching letters: those that run into each other, as badly spaced type does

// The letters that stand beside each other in a word of one script.
struct ScriptLetters {
  std::u16string_view running;  // in about the proportions of running text
  std::u16string_view capitals;
  std::u16string_view halvable;  // half of any other letter is too often a letter itself
};

constexpr ScriptLetters latin_letters{
    u"eeeeeeeeeeeettttttttaaaaaaaaoooooooiiiiiiinnnnnnnssssssrrrrrrhhhhhllllddddcccuuummmffppggwwyybbvkxz",
    u"AABCDEEFGHIKLMNNOPRRSSTTUVWY", u"aaabcddeeeghhhkmmnnnnooopqsuuuvwxyzABCDGHKMNOQRSUVWXYZ02345689"};
constexpr ScriptLetters greek_letters{
    u"ααααααααεεεεεεοοοοοοοιιιιιιττττττνννννσσσσρρρρκκκηηηηπππυυυμμμλλλςςωωδδγγχθφβξζψ", u"ΑΑΒΓΔΕΕΗΘΙΚΛΜΝΟΠΡΣΣΤΥΦΧΩ",
    u"ααβδεεηηθκκλμμννοοππρσσυφχψωΔΘΛΣΦΩ"};
constexpr ScriptLetters cyrillic_letters{
    u"ооооооооеееееееаааааааиииииинннннннттттттсссссррррввввллллкккмммдддпппууяяыыььггззббччйхжшюцщэф",
    u"АБВГДЕЖЗИКЛМНОПРСТУФЦЧШЯ", u"абввджжзииикклллммнннппттцчшшщюяБДЖИЛПФЦЧШЮЯ"};

constexpr std::u16string_view figures = u"0011223456789";
constexpr std::u16string_view stops = u"...,,,;:’’-)";
constexpr std::u16string_view points = u"..,";
// Run together, they look like one other character, or like others: rn like m, un like mi, “I like F, 11 like n.
constexpr std::u16string_view deceptive_pairs[] = {
    u"rn", u"rn", u"rm", u"cl", u"cl", u"ol", u"ti", u"tt", u"rt", u"rr", u"ri", u"ry", u"nu", u"un", u"un",
    u"um", u"mu", u"mi", u"ni", u"in", u"ki", u"vi", u"vv", u"ci", u"ca", u"li", u"il", u"ll", u"nn", u"IT",
    u"TI", u"LI", u"II", u"AT", u"FF", u"dī", u"tī", u"rı", u"rı", u"ır", u"ır", u"ıl", u"ıl", u"lı", u"nı",
    u"ın", u"sı", u"tı", u"ım", u"1/", u"/1", u"/4", u".1", u".4", u"1.", u"1,", u"11", u"11", u"0x", u"x3",
    u"x1", u"I1", u"“I", u"“T", u"’l", u"I’", u"’t", u"(i", u"(l", u"T)", u".”", u",”"};
constexpr std::u16string_view deceptive_greek_pairs[] = {u"ιν", u"νι", u"αι", u"αλ", u"αν", u"στ", u"ατ", u"τη", u"ει"};
constexpr std::u16string_view deceptive_cyrillic_pairs[] = {
    u"кн", u"ни", u"ин", u"нн", u"жн", u"же", u"аж", u"шк", u"кл", u"ки", u"ик", u"тк", u"гл", u"лл", u"лю",
    u"ли", u"ти", u"ци", u"пп", u"ши", u"иш", u"жи", u"ьн", u"сн", u"рм", u"нк", u"то", u"їі", u"ії", u"що"};
// The signs that stand tight against figures, and so have to be cut free from them.
constexpr std::u16string_view figure_signs = u".,$£€₺₽₴₹%-/()";

const ScriptLetters& letters_beside(char16_t character) {
  const Script script = ChrUGetChrInfo(character).value_or(ChrInfo{}).script;
  return script == Script::greek ? greek_letters : script == Script::cyrillic ? cyrillic_letters : latin_letters;
}

bool is_plain_letter(char16_t character) {
  const ScriptLetters& letters = letters_beside(character);
  return is_one_of(character, letters.running) || is_one_of(character, letters.capitals) ||
         is_one_of(character, figures);
}

float random_overlap(Random& random) { return random.uniform(0, random.chance(crowded_share) ? 0.07f : 0.025f); }

float weight_of(const FontEntry& font) {
  const float of_genre = font.genre == Genre::dots   ? 5
                         : font.genre == Genre::book ? 2
                         : font.genre == Genre::sans ? 1.3f
                                                     : 1;
  return of_genre * (font.is_body_face ? 3 : 1);
}

// Printers of 40 columns have tall, narrow letters.
void narrow_for_receipt(TypeVariation& variation, Random& random) {
  if (random.chance(0.6f)) variation.width *= random.uniform(0.55f, 0.95f);
}

float random_em(const SamplerOptions& options, Random& random) {
  const float em = random.chance(0.7f) ? random.uniform(32, 54) : random.log_uniform(options.min_em, options.max_em);
  return std::clamp(em, options.min_em, options.max_em);
}

char16_t neighbour_of(char16_t character, Random& random) {
  if (is_one_of(character, figures)) return random.pick(random.chance(0.3f) ? points : figures);
  if (is_one_of(character, figure_signs) && random.chance(0.7f)) return random.pick(figures);
  // The arm of an r reaches the next one, and what a cut leaves of either looks like a t.
  if (character == u'r' && random.chance(0.3f)) return character;
  const ScriptLetters& letters = letters_beside(character);
  return random.pick(ChrUIsUpper(character) && random.chance(0.4f) ? letters.capitals : letters.running);
}

std::u16string random_deceptive_pair(const ScriptLetters& letters, Random& random) {
  return std::u16string(&letters == &greek_letters      ? random.pick(deceptive_greek_pairs)
                        : &letters == &cyrillic_letters ? random.pick(deceptive_cyrillic_pairs)
                                                        : random.pick(deceptive_pairs));
}

std::u16string random_neighbours(const ScriptLetters& letters, Random& random) {
  if (random.chance(deceptive_pair_share)) return random_deceptive_pair(letters, random);
  std::u16string text{random.pick(random.chance(0.75f)  ? letters.running
                                  : random.chance(0.7f) ? letters.capitals
                                                        : figures)};
  text += random.chance(0.12f) ? random.pick(stops) : neighbour_of(text[0], random);
  if (random.chance(0.15f)) text += random.pick(letters.running);
  const bool is_ligature = text[0] == u'f' && is_one_of(text[1], u"fil");
  return is_ligature ? random_neighbours(letters, random) : text;
}

// A sign is small beside its neighbour. A classifier that has not met the two together takes them for the neighbour
// alone, and "$6.57" becomes "$657".
std::u16string random_sign_pair(const ScriptLetters& letters, Random& random) {
  // # is a figure, A a capital and a a small letter. The others reach over the sign beside them.
  // clang-format off
  constexpr std::u16string_view shapes[] = {
      u"#.", u"#.", u"#.", u"#.", u"#.", u".#", u".#", u".#", u".#", u".#", u"#,", u"#,", u",#", u",#", u"#.#", u"$#",
      u"#%", u"#-", u"-#", u"A-", u"-A", u"A.", u".a", u"a.", u"a.", u"a,", u"-a", u"a_", u"_a", u"/a", u"a/", u"(#",
      u":\\", u":\\", u":/", u"//", u"\\A", u"a\\", u"y.", u"r.", u"f.", u"v.", u"y,", u"r,", u"f,", u"T.", u"L’",
      u"d’", u"’A", u"’a", u"L'", u"d'", u"'A", u"'a"};
  // clang-format on
  std::u16string text(random.pick(shapes));
  for (char16_t& c : text) {
    if (is_one_of(c, u"#Aa")) c = random.pick(c == u'#' ? figures : c == u'A' ? letters.capitals : letters.running);
  }
  return text;
}

// Sets the letters of `text` one by one. With `touching`, each is moved up to the one before.
bool set_letters(Specimen& specimen, std::u16string_view text, bool touching, Random& random) {
  return std::ranges::all_of(text, [&](const char16_t& letter) {
    const GlyphOutline* glyph = specimen.typeface().glyph({&letter, 1});
    if (glyph && touching) specimen.append_touching(*glyph, random_overlap(random));
    if (glyph && !touching) specimen.append(*glyph, random.uniform(-0.02f, 0.05f));
    return glyph != nullptr;
  });
}

// The glyph for the sample's text, now and then as a small capital or an old-style figure.
const GlyphOutline* choose_form(const Typeface& typeface, GlyphSample& sample, Random& random) {
  const GlyphOutline* plain = typeface.glyph(sample.text);
  const char16_t character = sample.text[0];
  if (character >= u'0' && character <= u'9' && random.chance(old_style_figure_share)) {
    const GlyphOutline* old_style = typeface.glyph(sample.text, {.old_style_figures = true});
    sample.is_old_style_figure = old_style != plain;
    return old_style;
  }
  // The other small capitals are the lower-case letters over again.
  if (is_one_of(character, u"ABDEFGHIJKLMNPQRTUY") && random.chance(small_capital_share)) {
    const std::u16string lower{static_cast<char16_t>(character - u'A' + u'a')};
    const GlyphOutline* small = typeface.glyph(lower, {.small_capitals = true});
    sample.is_small_capital = small != typeface.glyph(lower);
    if (sample.is_small_capital) return small;
  }
  return plain;
}

bool set_glyph(Specimen& specimen, GlyphSample& sample, bool chopped, Random& random) {
  const GlyphOutline* glyph = choose_form(specimen.typeface(), sample, random);
  std::optional<GlyphOutline> typed;
  if (glyph && !sample.is_old_style_figure) typed = draw_typed_figure(sample.text, specimen.typeface(), random);
  if (typed) glyph = &*typed;
  if (sample.text.size() > 1 && (!glyph || random.chance(0.3f)))
    return set_letters(specimen, sample.text, true, random);
  if (!glyph) return false;
  const char16_t character = sample.text[0];
  if (!chopped || !(is_plain_letter(character) || is_one_of(character, figure_signs))) {
    specimen.append(*glyph, 0);
    return true;
  }
  const bool on_left = random.chance(0.6f);
  const bool on_right = !on_left || random.chance(0.4f);
  if (on_left && !set_letters(specimen, std::u16string{neighbour_of(character, random)}, true, random)) return false;
  specimen.append_touching(*glyph, random.uniform(0, 0.015f));
  const float right_error = random.normal(0.014f);
  specimen.keep_only_last(random.normal(0.014f), right_error);
  return !on_right || set_letters(specimen, std::u16string{neighbour_of(character, random)}, true, random);
}

// Erases all ink on one side of a cut, which is mostly upright.
bool halve(Bitmap& ink, char16_t letter, Random& random) {
  const Rect box = ink_bounds(ink);
  const int whole = ink_count(ink);
  const bool across = random.chance(0.2f);
  const bool keep_start = random.chance(0.5f);
  const float kept = is_one_of(letter, u"mwWжшщюЖШЮ") ? random.uniform(0.2f, 0.42f) : random.uniform(0.3f, 0.6f);
  const float position = keep_start ? kept : 1 - kept;
  const float lean = random.normal(0.08f);
  for (int y = box.top; y < box.bottom; ++y) {
    for (int x = box.left; x < box.right; ++x) {
      const float u = (x + 0.5f - box.left) / box.width();
      const float v = (y + 0.5f - box.top) / box.height();
      const float along = across ? v + lean * (u - 0.5f) : u + lean * (v - 0.5f);
      if ((along < position) != keep_start) ink.at(x, y) = 0;
    }
  }
  const int left = ink_count(ink);
  return left > 0.2f * whole && left < 0.66f * whole;
}

// Erases the outer part of the first or the last letter, as when a piece of a broken letter is joined to a neighbour.
void clip_end(Bitmap& ink, std::u16string_view text, Random& random) {
  const bool at_start = random.chance(0.5f);
  const char16_t letter = at_start ? text.front() : text.back();
  if (!is_one_of(letter, letters_beside(letter).halvable)) return;
  const Rect box = ink_bounds(ink);
  const int count = static_cast<int>(box.width() * random.uniform(0.35f, 0.6f) / text.size());
  for (int y = box.top; y < box.bottom; ++y)
    std::fill_n(ink.row(y) + (at_start ? box.left : box.right - count), count, 0);
}

// Whether the dot of an i stands clear of its stem. Once they have run together, the letter looks like a bold I.
bool has_blank_row(const Bitmap& ink) {
  const Rect box = ink_bounds(ink);
  for (int y = box.top; y < box.bottom; ++y)
    if (std::all_of(ink.row(y) + box.left, ink.row(y) + box.right, [](auto pixel) { return !pixel; })) return true;
  return false;
}

void paint_disc(Bitmap& ink, Point centre, float radius, bool is_ink) {
  const auto cell = [](float at) { return static_cast<int>(std::floor(at)); };
  for (int y = cell(centre.y - radius); y <= cell(centre.y + radius); ++y)
    for (int x = cell(centre.x - radius); x <= cell(centre.x + radius); ++x)
      if (ink.contains(x, y) && std::hypot(x - centre.x, y - centre.y) < radius) ink.at(x, y) = is_ink;
}

// A speck of dirt on the letter or beside it, or a void in its ink.
void add_blemish(Bitmap& ink, float em_pixels, Random& random) {
  const Rect box = ink_bounds(ink);
  if (std::min(box.width(), box.height()) < min_blemished_size * em_pixels) return;
  const float radius = em_pixels * random.uniform(0.02f, 0.055f);
  const Point centre{random.uniform(box.left - radius, box.right + radius),
                     random.uniform(box.top - radius, box.bottom + radius)};
  const bool is_speck = random.chance(0.55f);
  // At the foot of a letter a speck is not to be told from a full stop or a decimal point.
  if (is_speck && centre.y > box.bottom - point_reach * em_pixels) return;
  paint_disc(ink, centre, radius, is_speck);
}

// A fleck or a short scratch over or under the letter. The engine stacks it with the letter, as it would an accent.
void add_stray_mark(Specimen::Scan& scan, float em_pixels, Random& random) {
  const Rect box = ink_bounds(scan.ink);
  if (std::min(box.width(), box.height()) < min_blemished_size * em_pixels) return;
  const int margin = static_cast<int>(0.4f * em_pixels);
  scan.add_margin(margin);
  const float radius = em_pixels * random.uniform(0.02f, 0.045f);
  const float gap = radius + em_pixels * random.uniform(0, 0.2f);
  Point at{margin + random.uniform(box.left, box.right),
           margin + (random.chance(0.6f) ? box.bottom + gap : box.top - gap)};
  const Point step{random.normal(radius), random.normal(0.6f * radius)};
  for (int count = random.between(1, 3); count > 0; --count, at = {at.x + step.x, at.y + step.y})
    paint_disc(scan.ink, at, radius, true);
}

}  // namespace

SamplerOptions receipt_sampling() {
  return {.fonts = font_catalogue(FontSet::receipts),
          .alphabet = receipt_alphabet(),
          .thermal_print = true,
          .min_em = 30,
          .max_em = 60};
}

GlyphSampler::GlyphSampler(SamplerOptions options) : options_(std::move(options)) {
  for (const FontEntry& font : options_.fonts) {
    typefaces_.push_back(&Typeface::named(font.name));
    fonts_.add(weight_of(font));
  }
  for (const WeightedText& entry : options_.alphabet) texts_.add(entry.weight);
}

GlyphSample GlyphSampler::sample(std::uint64_t index, SampleKind kind) const {
  Random random(options_.seed, index);
  const std::u16string& text = options_.alphabet[texts_.draw(random)].text;
  // Pairs and fragments come in the alphabet's scripts, in the same shares, but Cyrillic has more letters that are as
  // wide as two.
  const ScriptLetters& letters = random.chance(further_cyrillic_share) ? cyrillic_letters : letters_beside(text[0]);
  switch (kind) {
    case SampleKind::glyph:
      return draw(kind, text, random);
    case SampleKind::touching_pair:
    case SampleKind::loose_pair:
      return draw(kind, (random.chance(sign_pair_share) ? random_sign_pair : random_neighbours)(letters, random),
                  random);
    case SampleKind::fragment:
      return draw(kind, {&random.pick(letters.halvable), 1}, random);
    default:
      return draw(kind, u"", random);
  }
}

GlyphSample GlyphSampler::sample_of(std::u16string_view text, std::uint64_t index) const {
  Random random(options_.seed, index);
  return draw(SampleKind::glyph, text, random);
}

GlyphSample GlyphSampler::draw(SampleKind kind, std::u16string_view text, Random& random) const {
  for (int count = 0; count < max_attempts; ++count)
    if (auto sample = attempt(kind, text, random)) return std::move(*sample);
  throw std::runtime_error("no font gives a legible \"" + to_utf8(text) + '"');
}

std::optional<GlyphSample> GlyphSampler::attempt(SampleKind kind, std::u16string_view text, Random& random) const {
  const std::size_t font = fonts_.draw(random);
  GlyphSample sample;
  sample.text = text;
  sample.kind = kind;
  sample.font = &options_.fonts[font];
  sample.em_pixels = random_em(options_, random);
  if (sample.font->ascii_only &&
      std::ranges::any_of(text, [](char16_t c) { return c > u'z' || is_one_of(c, u"'`^\\"); }))
    return std::nullopt;
  // Where all characters are equally wide, a dash is a hyphen to the eye.
  if (sample.font->genre == Genre::typewriter && (text == u"–" || text == u"—")) return std::nullopt;

  const bool is_cyrillic = !text.empty() && &letters_beside(text[0]) == &cyrillic_letters;
  TypeVariation variation = random_variation(random, options_.variation);
  if (options_.thermal_print) {
    narrow_for_receipt(variation, random);
  } else if (random.chance(options_.variation)) {
    imitate_style(variation, *sample.font, is_cyrillic, random);
  }
  const auto degradation = options_.thermal_print ? random_thermal_print : random_degradation;
  Specimen specimen(*typefaces_[font], sample.em_pixels, variation,
                    degradation(random, sample.em_pixels, options_.severity));
  if (kind == SampleKind::dirt) {
    specimen.append(random_dirt(random), 0);
  } else if (kind == SampleKind::glyph) {
    if (!set_glyph(specimen, sample, random.chance((is_cyrillic ? 1.5f : 1) * options_.chopped_share), random))
      return std::nullopt;
  } else if (!set_letters(specimen, text, kind == SampleKind::touching_pair, random)) {
    return std::nullopt;
  }

  auto scan = specimen.scan(random);
  if (!scan || (kind == SampleKind::fragment && !halve(scan->ink, text[0], random))) return std::nullopt;
  if (kind == SampleKind::glyph && text.size() == 1 && is_one_of(text[0], u"ij") && !has_blank_row(scan->ink))
    return std::nullopt;
  if (kind == SampleKind::loose_pair && std::ranges::all_of(text, ChrUIsAlNum) && random.chance(clipped_pair_share))
    clip_end(scan->ink, text, random);
  // With a mark over or under it, an S is a worn dollar sign.
  if (kind == SampleKind::glyph && is_plain_letter(text[0]) && text != u"S" &&
      random.chance(stray_mark_share * options_.severity))
    add_stray_mark(*scan, sample.em_pixels, random);
  if (random.chance(blemished_share * options_.severity)) add_blemish(scan->ink, sample.em_pixels, random);
  const Rect box = ink_bounds(scan->ink);
  if (box.is_empty()) return std::nullopt;
  sample.ink = crop(scan->ink, box);
  const auto row = [&](float y) { return static_cast<int>(std::lround(y)) - box.top; };
  sample.sublines = {row(scan->cap_line), row(scan->x_line), row(scan->baseline), row(scan->descender_line)};
  return sample;
}

}  // namespace zelk::training
