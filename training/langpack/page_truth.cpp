/*
 * Maps the engine's ink pixels back to the printed glyphs that own them, and judges candidates and
 * readings by those owners. The constructor builds the owner map and the size of the glyphs in
 * pixels. Questions about ink then start from a count of pixels by glyph, cached for a candidate
 * and summed for a word, which becomes shares of glyphs and then text to compare with what was
 * read. Counting a page's errors does without ownership: it places letters on lines by their
 * position and compares the text.
 */
#include "training/langpack/page_truth.h"

#include <algorithm>
#include <numeric>

#include "engine/model/clump/candidate.h"
#include "engine/model/word/hypothesis.h"
#include "host/image/pixels.h"
#include "host/language/alphabets.h"
#include "training/pages/token_patterns.h"
#include "training/pages/typesetter.h"

namespace zelk::training {
namespace {

// Shares of a glyph's ink. Between the first two it is neither whole nor a piece.
constexpr float whole_share = 0.84f;
constexpr float piece_share = 0.76f;
constexpr float notable_share_of_glyph = 0.25f;
constexpr float notable_share_of_candidate = 0.3f;
// More than this is needed, so two readings that have no ink in common cannot both claim a glyph.
constexpr float max_of_glyph = 0.5f;

// Another kind of quotation mark is all but right. Another kind of dash is not: "DG–5640" is no part number.
constexpr float look_alike_credit = 0.95f;
constexpr int junction_reach = 2;
constexpr std::u16string_view dashes = u"-–—";
constexpr float thin_space = 0.25f;  // in x-heights

// Gives one character for one, so that `spells` can use it as a projection and compare two texts
// place by place.
char16_t plain_mark(char16_t ch) {
  // The engine rewrites such letters for each script in which it tries the word.
  if (const char16_t twin = with_cedilla(latin_twin(ch)); twin != ch) return twin;
  if (is_one_of(ch, u"‘’`")) return u'\'';
  return is_one_of(ch, u"“”") ? u'"' : ch;
}

bool is_dash(std::u16string_view text) { return text.size() == 1 && is_one_of(text[0], dashes); }

// A small capital "o" is as well read in either case.
bool looks_like_small_letter(std::u16string_view printed, std::u16string_view read) {
  return printed == read && is_one_of(printed[0], u"cosuvwxz");
}

// Rescaling and another threshold move edges a little.
std::int32_t owner_near(const Image<std::int32_t>& owners, PagePoint point) {
  // The square grows from the pixel itself, so an owner right there wins over a neighbour's.
  // Within a square, the first one found from the top left is taken.
  constexpr int max_reach = 2;
  const int x = static_cast<int>(point.x);
  const int y = static_cast<int>(point.y);
  for (int reach = 0; reach <= max_reach; ++reach) {
    for (int row = y - reach; row <= y + reach; ++row) {
      for (int column = x - reach; column <= x + reach; ++column) {
        if (owners.contains(column, row) && owners.at(column, row) != no_owner) return owners.at(column, row);
      }
    }
  }
  return no_owner;
}

std::u16string text_of(const WORD_CH& reading) {
  std::u16string text;
  for (const auto& [group, choice] : reading.pairs()) {
    // A space counts when it was chosen as a space and does not end a line. Other groups count
    // unless their character is special.
    if (group->is_space() ? choice->is(u' ') && !group->start->flag(CLUMP_FLAGS::line_end)
                          : !is_special_char(choice->get_ch())) {
      text += choice->get_str();
    }
  }
  return text;
}

}  // namespace

// Both sides of a comparison must go through this. For example, "a - b ; c" becomes "a-b; c": the
// spaces round the dash go, and of those round the semicolon only the one before it.
std::u16string plain_form(std::u16string_view text) {
  std::u16string plain;
  for (const char16_t original : text) {
    const char16_t ch = plain_mark(original);
    if (ch == u' ' && (plain.empty() || is_one_of(plain.back(), u" -–—"))) continue;
    if (is_one_of(ch, u"-–—;:!?") && plain.ends_with(u' ')) plain.pop_back();
    // Two single marks in a row are one double mark, however they were printed or read.
    if (ch == u'\'' && plain.ends_with(u'\'')) {
      plain.back() = u'"';
    } else {
      plain += ch;
    }
  }
  if (plain.ends_with(u' ')) plain.pop_back();
  return plain;
}

// Keeps one row of the usual table: after each character of `a`, `row[j]` is the cost of turning
// what was read of `a` into the first j characters of `b`. From "rn" to "m" the last cell goes 1,
// 1, 2.
int edit_distance(std::u16string_view a, std::u16string_view b) {
  std::vector<int> row(b.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (const char16_t ch : a) {
    // `diagonal` saves the cell up and to the left, which the loop has already overwritten when it
    // needs it.
    int diagonal = row[0]++;
    for (std::size_t j = 1; j < row.size(); ++j) {
      const int substituted = diagonal + (ch != b[j - 1]);
      diagonal = row[j];
      row[j] = std::min({substituted, row[j] + 1, row[j - 1] + 1});
    }
  }
  return row.back();
}

PageTruth::PageTruth(const RenderedPage& printed, const CImage& ink, const PageTransform& ink_to_print)
    : printed_(printed),
      ink_to_print_(ink_to_print),
      owners_(ink.width(), ink.height(), no_owner),
      glyph_sizes_(printed.glyphs.size()) {
  for (int y = 0; y < ink.height(); ++y) {
    for (int x = 0; x < ink.width(); ++x) {
      if (!bit_at(ink.row(y), x)) continue;
      // The centre of the pixel is mapped, not its corner, which would shift the result by half a
      // pixel.
      const std::int32_t owner = owner_near(printed.owners, ink_to_print(PagePoint{x + 0.5, y + 0.5}));
      owners_.at(x, y) = owner;
      // Sizes are counted in the engine's ink, not in the printed page, so that shares compare
      // pixels of the same scale.
      if (owner != no_owner) ++glyph_sizes_[owner];
    }
  }
}

const PageTruth::Ink& PageTruth::ink_of(const CLUMPGRP& group) {
  const I2BOX& box = group.box;
  // Candidates with the same box and weight share an entry. References into a map stay valid as it
  // grows, so callers may hold one while others are added.
  const auto [entry, is_new] = known_ink_.try_emplace({box.left, box.top, box.right, box.bottom, group.weight});
  Ink& ink = entry->second;
  if (!is_new) return ink;

  PIXELS image;
  group.render(image);
  for (int y = 0; y < image.y_size(); ++y) {
    for (int x = 0; x < image.x_size(); ++x) {
      // Only the candidate's own pixels count, not a neighbour's ink that reaches into its box.
      if (!bit_at(image.row(y), x) || !owners_.contains(box.left + x, box.top + y)) continue;
      const std::int32_t owner = owners_.at(box.left + x, box.top + y);
      ++(owner == no_owner ? ink.stray : ink.of_glyph[owner]);
      ++ink.total;
    }
  }
  return ink;
}

PageTruth::Ink PageTruth::ink_of(const WORD_CH& reading) {
  Ink sum;
  for (const GRPNCH& pair : reading.pairs()) {
    if (pair.group->is_space()) continue;
    const Ink& ink = ink_of(*pair.group);
    // A glyph that was cut into several candidates becomes whole again here.
    for (const auto& [glyph, pixels] : ink.of_glyph) sum.of_glyph[glyph] += pixels;
    sum.stray += ink.stray;
    sum.total += ink.total;
  }
  return sum;
}

// The glyph must occur in `ink`. It then owns at least one pixel of the image, so the divisor is
// not zero.
float PageTruth::share_of(int glyph, const Ink& ink) const {
  return static_cast<float>(ink.of_glyph.at(glyph)) / glyph_sizes_[glyph];
}

// Either test is enough. A full stop of 20 pixels joined to a letter of 400 is under 5% of the
// candidate, but it is there in full and counts. A scrap of 60 pixels from that letter is 15% of
// the glyph, but all of its candidate, and counts too. The numbers come out in ascending order, on
// which `spells` and `has_boundary_between` rely.
std::vector<int> PageTruth::glyphs_in(const Ink& ink) const {
  std::vector<int> glyphs;
  for (const auto& [glyph, pixels] : ink.of_glyph) {
    if (share_of(glyph, ink) >= notable_share_of_glyph || pixels >= notable_share_of_candidate * ink.total) {
      glyphs.push_back(glyph);
    }
  }
  return glyphs;
}

// Wrong text gives 0. Right text gives the verdict on wholeness, which is nothing for a borderline
// piece, so a well-read fragment is not taught as right.
Verdict PageTruth::spells(const CLUMPGRP& group, std::u16string_view text) {
  const Ink& ink = ink_of(group);
  std::u16string truth;
  for (const int glyph : glyphs_in(ink)) {
    const std::u16string& printed = printed_.glyphs[glyph].text;
    // Small capitals are expected as capitals, unless the small letter of the same shape was read.
    truth += is_small_capital(glyph) && !looks_like_small_letter(printed, text) ? in_capitals(printed) : printed;
  }
  if (!std::ranges::equal(truth, text, {}, plain_mark, plain_mark)) return 0;
  const Verdict whole = is_no_piece(group);
  const bool is_exact = std::ranges::equal(truth, text, {}, latin_twin, latin_twin);
  // A curly mark read as a straight one passes the first comparison but not the exact one, and
  // gets 0.95 instead of 1.
  return whole && !is_exact ? *whole * look_alike_credit : whole;
}

Verdict PageTruth::is_not_several(const CLUMPGRP& group, std::u16string_view read_as) {
  // An empty verdict compares as less than 0, so a borderline "fi" counts as several. The answer
  // here is 1 or 0, not nothing.
  return glyphs_in(ink_of(group)).size() <= 1 || spells(group, read_as) > 0;
}

Verdict PageTruth::is_no_piece(const CLUMPGRP& group) {
  const Ink& ink = ink_of(group);
  const std::vector<int> glyphs = glyphs_in(ink);
  // Without a notable glyph the ink is a speck, and 0 makes it a piece.
  float least = glyphs.empty() ? 0 : 1;
  for (const int glyph : glyphs) least = std::min(least, share_of(glyph, ink));
  // The least complete glyph decides: 0.9 gives 1, 0.8 gives nothing, and 0.7 gives 0.
  return least >= whole_share || least < piece_share ? Verdict(least >= whole_share) : std::nullopt;
}

bool PageTruth::is_mere_piece(const CLUMPGRP& group) {
  // A borderline verdict is empty and does not equal 0, so such a candidate is no mere piece.
  return glyphs_in(ink_of(group)).size() == 1 && is_no_piece(group) == 0;
}

Verdict PageTruth::has_boundary_between(const CLUMPGRP& left, const CLUMPGRP& right) {
  const std::vector<int> before = glyphs_in(ink_of(left));
  const std::vector<int> after = glyphs_in(ink_of(right));
  // Pieces need not come in the order of their letters.
  return !before.empty() && !after.empty() && before.back() < after.front();
}

bool PageTruth::is_junction(int x, int y) const {
  std::int32_t seen = no_owner;
  // The point is a corner between pixels: two rows lie above it and two below, three columns to
  // either side.
  for (int row = y - junction_reach; row < y + junction_reach; ++row) {
    for (int column = x - junction_reach - 1; column <= x + junction_reach; ++column) {
      const std::int32_t owner = owners_.contains(column, row) ? owners_.at(column, row) : no_owner;
      if (owner == no_owner) continue;
      if (seen != no_owner && owner != seen) return true;
      seen = owner;
    }
  }
  return false;
}

bool PageTruth::is_small_capital(int glyph) const {
  return printed_.words[printed_.glyphs[glyph].word].in_small_capitals;
}

// The engine also breaks words at dashes, and before a semicolon that an old book sets off by a space. Were that no
// edge, the lone ";" would always be taught as wrong, and be dropped.
bool PageTruth::is_word_edge(int glyph_after) const {
  // The edge lies just before `glyph_after`, which may be one past the last glyph. Both ends must
  // be settled here, before the lines below index the glyphs on either side.
  if (glyph_after == 0 || glyph_after == std::ssize(printed_.glyphs)) return true;
  const TrueGlyph& before = printed_.glyphs[glyph_after - 1];
  const TrueGlyph& after = printed_.glyphs[glyph_after];
  if (before.word != after.word || is_dash(before.text) || is_dash(after.text)) return true;
  const float x_height = printed_.lines[printed_.words[after.word].line].x_height;
  return takes_mark_space(before.text, after.text) && after.box.left - before.box.right >= thin_space * x_height;
}

bool PageTruth::is_right(const WORD_CH& reading) {
  const Ink ink = ink_of(reading);
  std::vector<int> glyphs;
  for (const auto& [glyph, pixels] : ink.of_glyph) {
    if (share_of(glyph, ink) > max_of_glyph) glyphs.push_back(glyph);
  }
  // For glyphs 3 to 6 the edges before 3 and before 7 are asked for. So "cat" is wrong when it was
  // read out of "cats".
  if (glyphs.empty() || !is_word_edge(glyphs.front()) || !is_word_edge(glyphs.back() + 1)) return false;

  std::u16string truth;
  int word = printed_.glyphs[glyphs.front()].word;
  for (const int index : glyphs) {
    const TrueGlyph& glyph = printed_.glyphs[index];
    // `word` starts as the first glyph's word, so a space is added only where the word changes,
    // not at the start.
    if (std::exchange(word, glyph.word) != glyph.word) truth += u' ';
    truth += glyph.text;
  }
  // The case of small capitals is settled later.
  if (is_small_capital(glyphs.front()))
    return plain_form(in_capitals(truth)) == plain_form(in_capitals(text_of(reading)));
  return plain_form(truth) == plain_form(text_of(reading));
}

// One glyph that is more than half there is enough, whatever was read.
bool PageTruth::is_text(const WORD_CH& reading) {
  const Ink ink = ink_of(reading);
  return std::ranges::any_of(ink.of_glyph,
                             [&](const auto& entry) { return share_of(entry.first, ink) > max_of_glyph; });
}

// Compares the letter's centre with the middle of the small letters at that point of the line.
// With the baseline at 100, an x-height of 20 and a cap height of 30, that middle is 90, and
// centres from 60 to 120 are accepted.
std::optional<int> PageTruth::line_of(const LETTER& letter) const {
  const PagePoint centre = ink_to_print_(PagePoint{letter.left + letter.width / 2.0, letter.top + letter.height / 2.0});
  const auto distance = [&](const TrueLine& line) {
    return std::abs(line.baseline_at(centre.x) - line.x_height / 2 - centre.y);
  };
  const auto nearest = std::ranges::min_element(printed_.lines, {}, distance);
  if (nearest == printed_.lines.end() || distance(*nearest) > nearest->cap_height) return std::nullopt;
  return nearest - printed_.lines.begin();
}

int PageTruth::count_errors(std::span<const LETTER> letters) const {
  std::vector<std::u16string> read(printed_.lines.size());
  int errors = 0;
  std::optional<int> line;
  for (const LETTER& letter : letters) {
    if (!letter.is_space()) {
      line = line_of(letter);
      // A letter that is on no line costs one error, and the spaces after it are dropped.
      errors += !line;
    }
    if (!line) continue;
    // A space goes to the line of the letter before it.
    read[*line] += letter.is_space() ? u' ' : letter.code;
    if (letter.ends_line()) read[*line] += u' ';
  }
  // A line of which nothing was read costs its full length in plain form.
  for (std::size_t i = 0; i < read.size(); ++i) {
    const TrueLine& printed = printed_.lines[i];
    const auto words = std::span(printed_.words).subspan(printed.first_word, printed.word_count);
    // One word in small capitals makes the case of its whole line count for nothing.
    const bool any_case = std::ranges::any_of(words, &TrueWord::in_small_capitals);
    const auto compared = [&](const std::u16string& text) { return plain_form(any_case ? in_capitals(text) : text); };
    errors += edit_distance(compared(printed.text), compared(read[i]));
  }
  return errors;
}

}  // namespace zelk::training
