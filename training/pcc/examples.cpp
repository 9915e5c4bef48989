/*
 * Makes labelled training examples by index and lists the classes that their labels number. For an
 * example, a kind is drawn, a sampler gives the glyph, its sublines are bent as misread lines
 * would be, and ink and line position become features. Only the sublines are altered, never the
 * ink. The class list and `code_for` both pass texts through `learnt_as`, and must go on doing so
 * for labels to find their classes.
 */
#include "training/pcc/examples.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>

#include "host/pcc/codes.h"

namespace zelk::training {

namespace {

template <class Value>
struct Share {
  Value value;
  float share;
};

constexpr Share<SampleKind> kind_shares[] = {{SampleKind::touching_pair, 0.09f},
                                             {SampleKind::loose_pair, 0.045f},
                                             {SampleKind::fragment, 0.065f},
                                             {SampleKind::dirt, 0.03f},
                                             {SampleKind::glyph, 0.77f}};

constexpr Share<SublineQuality> quality_shares[] = {{SublineQuality::unknown, 0.2f},
                                                    {SublineQuality::sloppy, 0.22f},
                                                    {SublineQuality::wrong, 0.08f},
                                                    {SublineQuality::good, 0.5f}};

constexpr float receipt_share = 0.7f;
constexpr float superscript_share = 0.05f;  // of figures
// On a line without small letters, such as a row of a table, the tops of the capitals pass for the x-line.
constexpr std::u16string_view set_without_small_letters = u"0123456789ABDEFGHIJKLMNPQRTY$%()/.,-:&#£€₺₽₴₹";
constexpr float capital_line_share = 0.08f;

// Works down the table: a ticket of 0.25 on `quality_shares` loses 0.2, then 0.22, and falls below
// zero at `sloppy`. The shares add up to one, and the last entry takes what rounding leaves over.
template <class Value, std::size_t count>
Value draw(const Share<Value> (&shares)[count], Random& random) {
  float ticket = random.uniform();
  for (const auto& [value, share] : shares)
    if ((ticket -= share) < 0) return value;
  return shares[count - 1].value;
}

char16_t code_for(const GlyphSample& sample) {
  switch (sample.kind) {
    case SampleKind::glyph:
      return pcc::code_of(learnt_as(sample.text));
    case SampleKind::fragment:
      return pcc::fragment_code;
    case SampleKind::dirt:
      return pcc::dirt_code;
    default:
      return pcc::several_characters_code;
  }
}

// Puts the sample on a line of larger type, with its top at the cap line, as a footnote mark stands.
void raise_to_superscript(SampleSublines& lines, Random& random) {
  // Rows count downwards. With an enlargement of 1.5, a cap line at 10 and a baseline at 40, the
  // baseline drops to 55.
  const float enlargement = random.uniform(1.3f, 1.8f);
  const auto lowered = [&](int row) { return lines.cap_line + static_cast<int>((row - lines.cap_line) * enlargement); };
  lines = {lines.cap_line, lowered(lines.x_line), lowered(lines.baseline), lowered(lines.descender_line)};
}

void take_caps_for_x_line(SampleSublines& lines, Random& random) {
  // The x-line has to take the old cap line before that moves. With a cap line at 10 and a
  // baseline at 40, the cap line then rises by 12 to -2.
  lines.x_line = lines.cap_line;
  if (random.chance(0.7f)) lines.cap_line -= (lines.baseline - lines.x_line) * 2 / 5;
}

}  // namespace

std::vector<pcc::CharacterClass> pcc_classes() {
  std::vector<pcc::CharacterClass> classes{
      {pcc::several_characters_code, 0}, {pcc::fragment_code, 0}, {pcc::dirt_code, 0}};
  std::map<std::u16string, std::uint16_t> shapes;
  for (const WeightedText& entry : joint_alphabet()) {
    if (learnt_as(entry.text) != entry.text) continue;
    // `emplace` keeps a number already there, so the first character of a shape gives its own
    // index to its later twins. The order of `joint_alphabet` thus fixes both labels and shapes.
    const auto shape = shapes.emplace(shape_twin(entry.text), classes.size()).first;
    classes.push_back({pcc::code_of(entry.text), shape->second});
  }
  return classes;
}

pcc::LinePosition line_position(const GlyphSample& sample, SublineQuality quality, Random& random) {
  if (quality == SublineQuality::unknown) return {};
  float baseline = sample.sublines.baseline;
  float x_height = baseline - sample.sublines.x_line;
  float cap_height = baseline - sample.sublines.cap_line;
  // Errors are fractions of the height: at an x-height of 20 pixels, a good baseline is off by
  // around 0.7 and a sloppy one by around 2. The baseline moves first, while the x-height is still
  // the true one.
  const float error = quality == SublineQuality::good ? 0.035f : 0.1f;
  baseline += x_height * random.normal(error);
  x_height *= 1 + random.normal(error);
  // Cap lines are mostly found from ascenders, which are taller.
  cap_height *= 1.03f + random.normal(1.3f * error);
  if (quality == SublineQuality::wrong) {
    // Capitals were taken for small letters or the other way round, or the line belongs to other type.
    const float scale = random.log_uniform(0.55f, 1.7f);
    if (random.chance(0.4f)) baseline += x_height * random.normal(0.4f);
    x_height *= scale;
    cap_height *= scale;
  }
  const auto whole = [](float pixels) { return static_cast<int>(std::lround(pixels)); };
  return {whole(cap_height), whole(x_height), whole(baseline)};
}

PccAnswer ask_pcc(const Bitmap& ink, const pcc::LinePosition& line) {
  const PackedBitmap packed = pack(ink);
  // PCC holds bitmap and sublines between these calls, so both must be set before it is asked.
  _pcc_set_bitmap(0, 0, packed.bytes.data(), ink.width, ink.height, packed.bytes_per_line);
  _pcc_set_sublines(line.cap_height, line.x_height, line.baseline, line.baseline - line.x_height);
  const PccAnswer* answer = _pcc_classify_bitmap1(0);
  if (!answer) throw std::runtime_error("PCC gives no answer");
  return *answer;
}

PccExamples::PccExamples(std::uint64_t seed, bool receipts)
    : seed_(seed), sampler_({.alphabet = joint_alphabet(), .seed = seed}) {
  if (!receipts) return;
  SamplerOptions options = receipt_sampling();
  options.seed = seed;
  receipts_.emplace(std::move(options));
}

PccExample PccExamples::example(std::uint64_t index) const {
  // The generator starts from seed and index alone, so an example does not depend on those made
  // before it. Inverting the seed keeps these draws apart from the samplers', which are given the
  // seed itself.
  Random random(~seed_, index);
  const GlyphSampler& sampler = receipts_ && random.chance(receipt_share) ? *receipts_ : sampler_;
  GlyphSample sample = sampler.sample(index, draw(kind_shares, random));
  const char16_t code = code_for(sample);
  if (code >= u'0' && code <= u'9' && random.chance(superscript_share)) raise_to_superscript(sample.sublines, random);
  if (set_without_small_letters.find(code) != std::u16string_view::npos && random.chance(capital_line_share))
    take_caps_for_x_line(sample.sublines, random);
  const PackedBitmap packed = pack(sample.ink);
  const pcc::GlyphBitmap bitmap{packed.bytes.data(), sample.ink.width, sample.ink.height, packed.bytes_per_line};
  // A code without a class would get the number of classes as its label, one past the last.
  return {pcc::extract_features(bitmap, line_position(sample, draw(quality_shares, random), random)),
          static_cast<int>(std::ranges::find(classes_, code, &pcc::CharacterClass::code) - classes_.begin())};
}

}  // namespace zelk::training
