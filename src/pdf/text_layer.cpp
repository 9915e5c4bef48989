// The engine looks for no text outside the tagged paragraphs and tables, so tags are handed on only when no text would
// be lost by them.
#include "pdf/text_layer.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

namespace zelk::pdf {
namespace {

// More than the labels of a chart: word processors tag a text box as a figure, and its paragraphs not at all.
constexpr std::size_t max_letters_in_figure = 60;

bool shows_contrast(const CImage& picture, const tagRECT& box) {
  constexpr int min_contrast = 16;
  const tagRECT area = box.grown(1, 1) & picture.bounds();
  const int channels = picture.bits_per_pixel() / 8;
  const std::uint8_t* corner = picture.row(area.top) + area.left * channels;
  for (int y = area.top; y < area.bottom; ++y) {
    const std::uint8_t* row = picture.row(y) + area.left * channels;
    for (int i = 0; i < area.width() * channels; ++i) {
      if (std::abs(row[i] - corner[i % channels]) >= min_contrast) return true;
    }
  }
  return false;
}

LETTER letter_of(const Glyph& glyph, std::size_t tag_number) {
  LETTER letter;
  letter.zone = static_cast<std::uint16_t>(tag_number);
  letter.code = glyph.code;
  letter.set_rect(glyph.box);
  return letter;
}

struct GlyphLine {
  tagRECT box;
  std::span<const Glyph> glyphs;
};

std::vector<GlyphLine> lines_of(std::span<const Glyph> glyphs) {
  std::vector<GlyphLine> lines;
  for (const Glyph& glyph : glyphs) {
    if (lines.empty() || !continues_line(lines.back().box, glyph.box)) lines.push_back({glyph.box, {&glyph, 0}});
    lines.back() = {lines.back().box | glyph.box, {lines.back().glyphs.data(), &glyph + 1}};
  }
  return lines;
}

class Tagging {
 public:
  explicit Tagging(std::span<const Glyph> glyphs) {
    for (const Glyph& glyph : glyphs) unclaimed_[glyph.mark].push_back(glyph);
  }

  std::optional<PdfContent> run(std::span<const TaggedContent> structure, const std::map<Mark, tagRECT>& areas) && {
    for (const auto& [mark, tag] : structure) {
      if (tag.kind == PDFTAG::Kind::figure) {
        const auto area = areas.find(mark);
        add_figure(tag, claim(mark), area == areas.end() ? tagRECT{} : area->second);
      } else {
        add_text(tag, claim(mark));
      }
    }
    add_artifacts(claim(artifact));
    if (!unclaimed_.empty() || content_.tags.size() > max_pdf_tags) return std::nullopt;
    if (std::ranges::any_of(figure_letters_, [](auto& figure) { return figure.second > max_letters_in_figure; })) {
      return std::nullopt;
    }
    drop_group_of_everything();
    content_.attributes.set(PdfAttribute::tags_usable);
    return std::move(content_);
  }

 private:
  std::vector<Glyph> claim(Mark mark) {
    auto node = unclaimed_.extract(mark);
    return node ? std::move(node.mapped()) : std::vector<Glyph>();
  }

  void continue_with(const PDFTAG& tag) {
    const auto keys = [](const PDFTAG& one) { return std::tuple(one.identity, one.cell, one.underlines); };
    if (content_.tags.empty() || keys(content_.tags.back()) != keys(tag)) content_.tags.push_back(tag);
  }

  void add_text(const PDFTAG& tag, std::span<const Glyph> glyphs) {
    if (glyphs.empty()) return;
    continue_with(tag);
    for (const Glyph& glyph : glyphs) content_.letters.push_back(letter_of(glyph, content_.tags.size()));
  }

  PDFTAG new_paragraph() { return {.identity = --last_own_identity_}; }

  // Nothing is read in a figure, so each line of its labels becomes a paragraph, which is then cut out of it.
  void add_figure(const PDFTAG& tag, std::span<const Glyph> labels, const tagRECT& drawn) {
    if (!drawn.is_empty()) {
      continue_with(tag);
      content_.tags.back().box = content_.tags.back().box.value_or(drawn) | drawn;
    }
    figure_letters_[tag.identity] += labels.size();
    for (const GlyphLine& line : lines_of(labels)) {
      PDFTAG paragraph = new_paragraph();
      paragraph.section = tag.section;
      paragraph.group = tag.group;
      add_text(paragraph, line.glyphs);
    }
  }

  // Running heads and page numbers are text like any other. Each of their lines becomes a paragraph, before or after
  // the page's own; the leader within a line of a table of contents is read with that line.
  void add_artifacts(const std::vector<Glyph>& glyphs) {
    std::vector<tagRECT> tagged(content_.tags.size());
    tagRECT body;
    for (const LETTER& letter : content_.letters) body |= tagged[letter.zone - 1] |= letter.rect();

    std::vector<LETTER> heads;
    for (const GlyphLine& line : lines_of(glyphs)) {
      if (std::ranges::any_of(tagged, [&](const tagRECT& box) { return box.contains(line.box); })) continue;
      content_.tags.push_back(new_paragraph());
      std::vector<LETTER>& letters = line.box.top < body.top ? heads : content_.letters;
      for (const Glyph& glyph : line.glyphs) letters.push_back(letter_of(glyph, content_.tags.size()));
    }
    content_.letters.insert(content_.letters.begin(), heads.begin(), heads.end());
  }

  // A division that holds a whole page of the document is no box on it.
  void drop_group_of_everything() {
    if (content_.tags.empty()) return;
    const std::uint64_t first = content_.tags.front().group;
    const auto shares_first = [&](const PDFTAG& tag) { return tag.group == first; };
    if (!std::ranges::all_of(content_.tags, shares_first)) return;
    for (PDFTAG& tag : content_.tags) tag.group = 0;
  }

  std::map<Mark, std::vector<Glyph>> unclaimed_;
  std::map<std::uint64_t, std::size_t> figure_letters_;
  std::uint64_t last_own_identity_ = 0;  // counts down from the top, where the tree's own never reach
  PdfContent content_;
};

PdfContent untagged_layer(std::span<const Glyph> glyphs) {
  const IMG_ROTATE usual = prevailing_turn(glyphs);
  PdfContent content;
  for (const Glyph& glyph : glyphs) {
    content.letters.push_back(letter_of(glyph, 0));
    content.letters.back().ends.set(LetterEnd::turned, glyph.turn != usual);
  }
  return content;
}

}  // namespace

void drop_unseen_glyphs(std::vector<Glyph>& glyphs, const CImage& picture) {
  for (Glyph& glyph : glyphs) glyph.box &= picture.bounds();
  std::erase_if(glyphs,
                [&](const Glyph& glyph) { return glyph.box.is_empty() || !shows_contrast(picture, glyph.box); });
}

IMG_ROTATE prevailing_turn(std::span<const Glyph> glyphs) {
  using enum IMG_ROTATE;
  return std::ranges::max({none, right, down, left}, {},
                          [&](IMG_ROTATE turn) { return std::ranges::count(glyphs, turn, &Glyph::turn); });
}

PdfContent text_layer(std::span<const Glyph> glyphs, std::span<const TaggedContent> structure,
                      const std::map<Mark, tagRECT>& marked_areas) {
  const bool all_upright =
      std::ranges::all_of(glyphs, [](const Glyph& glyph) { return glyph.turn == IMG_ROTATE::none; });
  std::optional<PdfContent> tagged;
  if (all_upright && !structure.empty()) tagged = Tagging(glyphs).run(structure, marked_areas);
  PdfContent content = tagged ? std::move(*tagged) : untagged_layer(glyphs);
  for (const GlyphLine& line : lines_of(glyphs)) {
    if (content.text_areas.size() < max_pdf_areas) content.text_areas.push_back(line.box);
  }
  return content;
}

}  // namespace zelk::pdf
