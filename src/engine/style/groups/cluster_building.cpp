// Links the letters of one character and one template into rings, and follows those rings from word to word.

#include "engine/style/groups/cluster_building.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "engine/style/groups/cluster_completion.h"
#include "engine/style/groups/cluster_measures.h"
#include "engine/style/letters/letter_traits.h"
#include "engine/style/shapes/letter_classifier.h"

namespace zelk::style {
namespace {

// For each letter the next one with the same glyph, round and round; nothing for a letter that was not compared.
using GlyphRings = std::vector<std::optional<int>>;

// A small "o" in one size is a capital in another, and would join two fonts. Such letters count only on a page that
// has no other letter twice.
std::vector<LetterList> comparable_letters(std::span<GalleyLetter> letters) {
  std::vector<LetterList> buckets = bucket_letters(letters, {.skip_ambiguous = true});
  const bool any_twice = std::ranges::any_of(buckets, [](const LetterList& bucket) { return bucket.size() > 1; });
  return any_twice ? buckets : bucket_letters(letters, {});
}

// A program listing and the sans serif text around it can have an "e" or an "n" in common. One such glyph would make
// them one font, and cost the listing its pitch, so letters of the two pitches are kept apart.
std::vector<LetterList> lists_of_like_glyphs(std::span<GalleyLetter> letters) {
  std::vector<LetterList> lists;
  for (const LetterList& bucket : comparable_letters(letters)) {
    std::map<std::pair<int, bool>, LetterList> by_template;
    for (const int i : bucket) {
      const int number = letters[i].glyph_template;
      const bool fixed_pitch = letters[i].flags.has(EntryFlag::fixed_pitch);
      (number == 0 ? lists.emplace_back() : by_template[{number, fixed_pitch}]).push_back(i);
    }
    for (auto& [key, list] : by_template) lists.push_back(std::move(list));
  }
  return lists;
}

LetterCut cut_of(const GalleyLetter& letter) {
  return {.code = letter.code,
          .left = letter.left,
          .top = letter.top,
          .width = letter.width,
          .height = letter.height,
          .serif = letter.attributes.has(LetterStyle::serif),
          .sans_serif = letter.attributes.has(LetterStyle::sans_serif)};
}

PageBits bits_of(const CImage& image) { return {image.row(0), image.bytes_per_line(), image.width(), image.height()}; }

void classify_like_glyphs(const LetterList& list, std::span<GalleyLetter> letters, const CImage& image) {
  const LetterShape shape = classify_letter_shape(cut_of(letters[list.front()]), bits_of(image));
  for (const int i : list) {
    GalleyLetter& letter = letters[i];
    letter.slant_class = shape.slant_class;
    letter.marks.set(StyleMark::serif, shape.serif);
    letter.marks.set(StyleMark::sans, shape.sans_serif);
    letter.marks.set(StyleMark::alternate_form, shape.cursive_form);
    letter.shape_measure = shape.measure;
  }
}

class ClusterBuilder {
 public:
  ClusterBuilder(PageAnalysis& analysis, GlyphRings rings)
      : analysis_(analysis), letters_(analysis.letters), rings_(std::move(rings)) {}

  // Answers the number of clusters.
  int build() {
    for (int i = 0; i < std::ssize(letters_); ++i) {
      GalleyLetter& letter = letters_[i];
      if (!letter.starts_word() || letter.flags.has(EntryFlag::held) || letter.cluster != no_cluster) continue;
      if (letter.ends_word() && !rings_[i] && !admit_lone_letter(letter)) continue;
      if (count_ == max_clusters) break;
      ++count_;
      walk_from(i);
    }
    return count_;
  }

 private:
  // It must have a height to show. A "p" or a broad "y" a fifth of an inch high is a large initial that was misread.
  bool admit_lone_letter(GalleyLetter& letter) const {
    if (is_tall_letter(letter) || spans_x_height(letter.code)) return true;
    const bool is_like_capital = letter.code == 'p' || (letter.code == 'y' && letter.width > letter.height);
    if (letter.slant_class != 0 || !is_like_capital || letter.height <= analysis_.facade.image.resolution().y / 5) {
      return false;
    }
    letter.code = _xupper(letter.code);
    return true;
  }

  // Depth first. The stack holds the next letter to look at in each word that is being visited.
  void walk_from(int word_start) {
    slant_ = 0;
    claim_word(word_start);
    std::vector<int> stack{word_start};
    while (!stack.empty()) {
      const int i = stack.back();
      const GalleyLetter& letter = letters_[i];
      const bool held = letter.flags.has(EntryFlag::held);
      if (held || letter.ends_word() || i + 1 == std::ssize(letters_)) {
        stack.pop_back();
      } else {
        ++stack.back();
      }
      if (letter.is_left_out() || !rings_[i] || letters_[*rings_[i]].cluster != no_cluster) continue;
      const int start = start_of_word(*rings_[i]);
      if (claim_word(start)) stack.push_back(start);
    }
  }

  int start_of_word(int i) const {
    while (i > 0 && !letters_[i].flags.has_any({EntryFlag::word_start, EntryFlag::held})) --i;
    return i;
  }

  // An italic word may share a round letter with upright ones. It is held out, or the two fonts would become one.
  bool claim_word(int start) {
    constexpr int min_slanted = 3;  // as a slant class
    const std::span<GalleyLetter> word = rest_of_word(letters_, start);
    const int slant = word_slant_majority(word);
    const bool conflict = std::min(slant, slant_) == upright_class && std::max(slant, slant_) >= min_slanted;
    if (slant_ == 0) slant_ = slant;
    for (GalleyLetter& letter : word) {
      if (conflict) letter.flags.set(EntryFlag::held);
      const bool held = letter.flags.has(EntryFlag::held);
      letter.cluster = held ? held_out : count_;
      if (held && !conflict) break;
    }
    return !conflict;
  }

  const PageAnalysis& analysis_;
  const std::span<GalleyLetter> letters_;
  const GlyphRings rings_;
  int count_ = 0;
  int slant_ = 0;  // of the cluster that is being built
};

void measure_clusters(PageAnalysis& analysis, int count) {
  analysis.clusters.assign(count + 1, {});
  analysis.cluster_letters.assign(count + 1, {});
  for (int i = 0; i < analysis.letter_count(); ++i) {
    const GalleyLetter& letter = analysis.letters[i];
    if (letter.cluster > no_cluster && !letter.flags.has(EntryFlag::held)) {
      analysis.cluster_letters[letter.cluster].push_back(i);
    }
  }
  for (int number = 1; number <= count; ++number) {
    analysis.clusters[number] =
        measure_cluster(analysis.cluster_letters[number], analysis.letters, analysis.facade.dot_matrix);
  }
}

}  // namespace

std::optional<GlyphBitmap> cut_letter_glyph_facade(GalleyLetter& letter, const Facade& facade) {
  std::optional<GlyphBitmap> glyph = cut_letter_glyph(cut_of(letter), bits_of(facade.image));
  if (!glyph) return std::nullopt;
  glyph_ink_stats(*glyph);
  letter.ink_share = glyph->ink_percentage;
  return glyph;
}

int word_slant_majority(std::span<const GalleyLetter> word) {
  int upright = 0;
  int slanted = 0;
  int steepest = 0;
  for (const GalleyLetter& letter : word) {
    const int slant = letter.slant_class;
    if (slant == 0 && letter.marks == StyleMark::alternate_form) {
      ++slanted;
      if (steepest == 0) steepest = usual_italic_class;
    } else if (slant >= min_italic_class) {
      ++slanted;
      steepest = std::max(steepest, slant);
    } else if (slant == upright_class || slant == upright_class + 1) {
      ++upright;
    }
  }
  if (upright >= 3 && slanted == 0) return upright_class;
  return slanted > upright && slanted >= 2 ? steepest : 0;
}

void analyse_page_letters(PageAnalysis& analysis) {
  GlyphRings rings(analysis.letters.size());
  for (const LetterList& list : lists_of_like_glyphs(analysis.letters)) {
    classify_like_glyphs(list, analysis.letters, analysis.facade.image);
    for (std::size_t i = 0; i < list.size(); ++i) rings[list[i]] = list[(i + 1) % list.size()];
  }

  int count = ClusterBuilder(analysis, std::move(rings)).build();
  if (count == 0 && !analysis.letters.empty()) {
    count = 1;
    for (GalleyLetter& letter : analysis.letters) letter.cluster = 1;
  }
  measure_clusters(analysis, count);
  complete_clusters(analysis);
}

}  // namespace zelk::style
