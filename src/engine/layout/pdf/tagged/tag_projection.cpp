// Gathers the letters of the text layer into one record for each tagged paragraph, table and figure. Tags are often
// wrong, so any sign that they disagree with the page makes it an untagged one.
#include <algorithm>
#include <map>

#include "engine/layout/pdf/tagged/tag_layout.h"
#include "host/image/pixels.h"
#include "host/page/pdf_info.h"

namespace zelk::tagged {
namespace {

// Turns the letters of the text layer into a TagLayout, or gives the page up as untagged.
// Projection takes the letters in their stored order, looks up the tag of each and adds its
// rectangle to the record with that tag's identity. Reading order is then checked, and only a page
// that passes gets its figures, which are gathered from the tags themselves because a figure need
// not have letters. Boxes grow along the way, while shapes are set once they are final. A failure
// at any point discards the whole layout, so callers do not see a partly filled one.
bool is_projected(const LETTER& letter) {
  const bool turned = letter.ends.has(LetterEnd::turned) && !letter.ends.has(LetterEnd::right_to_left);
  return letter.width > 0 && letter.height > 0 && !turned;
}

bool steps_back_in_line(const tagRECT& previous, const tagRECT& letter) {
  return letter.left < previous.left && letter.v_overlap(previous) > 0;
}

bool steps_back_and_up(const tagRECT& previous, const tagRECT& letter) {
  // Catches a letter that lies above the previous one without sharing its rows. For a letter 30
  // high after one whose top is 100, a bottom of 108 fails and one of 112 does not.
  return letter.left < previous.left && letter.bottom - previous.top < letter.height() / 3;
}

// The letters must fill one cell after another, each from left to right and downwards.
bool is_in_reading_order(const TableRecord& table) {
  auto cell = table.cells.begin();
  tagRECT previous = table.letters.front();
  for (const tagRECT& letter : table.letters) {
    if (cell->contains(letter)) {
      if (steps_back_in_line(previous, letter) || steps_back_and_up(previous, letter)) return false;
    } else {
      // The search starts at the current cell and goes only forward, so text that returns to a
      // finished cell fails. The first letter in a new cell is not compared with the one before,
      // as it may well lie higher up.
      cell = std::find_if(cell, table.cells.end(), [&](const tagRECT& later) { return later.contains(letter); });
      if (cell == table.cells.end()) return false;
    }
    previous = letter;
  }
  return true;
}

// A form designer tags each text that it places, so that a label, its number and its box are three paragraphs on one
// line. Read by such tags, a form falls apart. In the columns of an index, paragraphs stand side by side as well, but
// do not follow each other.
bool tear_up_lines(const std::deque<ParaRecord>& paragraphs) {
  constexpr double min_torn_share = 0.4;
  constexpr std::size_t min_paragraphs = 20;
  const auto is_line = [](const tagRECT& box, const ParaRecord& paragraph) {
    // The box spans both paragraphs. With letters 20 high it must stay under 40, which two lines
    // of text would normally exceed.
    return box.height() < 2 * paragraph.letters.front().height();
  };
  int torn = 0;
  for (std::size_t i = 1; i < paragraphs.size(); ++i)
    torn += is_line(paragraphs[i - 1].box | paragraphs[i].box, paragraphs[i]);
  // Twenty paragraphs make 19 pairs, and 8 of those on one line are enough. Shorter pages are not
  // judged, as a few pairs prove little.
  return paragraphs.size() >= min_paragraphs && torn >= min_torn_share * paragraphs.size();
}

// The maps point into the layout's deques, which only grow at the end here, so the pointers hold
// while records are added. The layout owns the records. Key 0 stands for no section or no group.
class Projection {
 public:
  Projection(TagLayout& layout, std::span<const PDFTAG> tags) : layout_(layout), tags_(tags) {}

  bool run(std::span<LETTER> letters) {
    if (std::ranges::none_of(letters, is_projected)) return false;
    for (LETTER& letter : letters) {
      // Letters without size, turned, or off the page are passed over and do not count against the
      // tags.
      if (!is_projected(letter) || !layout_.page_box.contains(letter.rect())) continue;
      // Here the zone is the number of a tag, counted from 1, so zone 3 means tags_[2]. One
      // visible letter without a tag is enough to refuse the page.
      if (letter.zone == 0 || letter.zone > tags_.size()) return false;
      const PDFTAG& tag = tags_[letter.zone - 1];
      if (tag.underlines) letter.style.set(LetterStyle::underlined);
      add_letter(tag, letter.rect());
    }
    if (!FinishTagRecords() || tear_up_lines(layout_.paragraphs)) return false;
    GroupFigureTags();
    // Paragraphs, tables and figures have widened the boxes directly, so the groups' shapes can
    // only be made now.
    for (BoxGroup& group : layout_.groups) group.set_box(group.box);
    return true;
  }

 private:
  using Key = std::uint64_t;

  int section_number(Key key) {
    // The size is read before the insertion, so sections are numbered 1, 2, ... as they are met,
    // and a known key keeps its number.
    return key == 0 ? 0 : sections_.try_emplace(key, static_cast<int>(sections_.size()) + 1).first->second;
  }

  BoxGroup* group_of(Key key) {
    if (key == 0) return nullptr;
    BoxGroup*& group = groups_[key];
    if (!group) group = &layout_.groups.emplace_back();
    return group;
  }

  template <class Record>
  Record& record_of(const PDFTAG& tag, std::map<Key, Record*>& known, std::deque<Record>& records) {
    Record*& record = known[tag.identity];
    if (!record) {
      record = &records.emplace_back();
      // Orders run down from -1 in the sequence in which records are first met, shared by
      // paragraphs and tables.
      static_cast<Placement&>(*record) = {group_of(tag.group), section_number(tag.section), layout_.next_order--};
    }
    return *record;
  }

  void add_letter(const PDFTAG& tag, const tagRECT& letter) {
    if (tag.kind == PDFTAG::Kind::figure) {
      // Only the bounds are kept. GroupFigureTags joins them with the tag's own box later.
      figure_letters_[tag.identity] |= letter;
    } else if (tag.kind == PDFTAG::Kind::paragraph) {
      ParaRecord& paragraph = record_of(tag, paragraphs_, layout_.paragraphs);
      paragraph.box |= letter;
      paragraph.letters.push_back(letter);
    } else {
      add_to_table(record_of(tag, tables_, layout_.tables), tag, letter);
    }
  }

  static void add_to_table(TableRecord& table, const PDFTAG& tag, const tagRECT& letter) {
    // A box given by the tag is taken once, with the first letter. Without one, the table's box
    // grows letter by letter.
    if (table.letters.empty() || !tag.box) table.box |= tag.box.value_or(letter);
    table.letters.push_back(letter);
    // cell_keys and cells run in parallel. A key that is not found gives an index equal to their
    // size, which is where the new cell goes.
    const std::size_t cell = std::ranges::find(table.cell_keys, tag.cell) - table.cell_keys.begin();
    if (cell == table.cells.size()) {
      table.cell_keys.push_back(tag.cell);
      table.cells.emplace_back();
    }
    table.cells[cell] |= letter;
  }

  bool FinishTagRecords() {
    for (ParaRecord& paragraph : layout_.paragraphs) {
      if (std::ranges::adjacent_find(paragraph.letters, steps_back_in_line) != paragraph.letters.end()) return false;
      paragraph.set_box(paragraph.box);
      if (paragraph.group) paragraph.group->box |= paragraph.box;
    }
    for (TableRecord& table : layout_.tables) {
      if (!is_in_reading_order(table)) return false;
      const tagRECT all_cells = bounds_of(table.cells);
      // The tag's frame is believed only if it holds all the cells. Otherwise the bounds of the
      // cells replace it.
      table.set_box((table.box.contains(all_cells) ? table.box : all_cells) & layout_.page_box);
      if (table.group) table.group->box |= table.box;
    }
    return true;
  }

  // A drawing is often tagged piece by piece, so the figures of one section make one record.
  void GroupFigureTags() {
    std::map<int, FigureRecord*> by_section;
    for (const PDFTAG& tag : tags_) {
      if (tag.kind == PDFTAG::Kind::paragraph || tag.kind == PDFTAG::Kind::table) continue;
      // Such a tag marks the table made from its letters, and its frame goes on to join the
      // section's figure as well.
      if (tag.kind == PDFTAG::Kind::container_table && tables_.contains(tag.identity)) {
        tables_[tag.identity]->is_container = true;
      }
      const tagRECT box = (tag.box.value_or(tagRECT{}) | figure_letters_[tag.identity]) & layout_.page_box;
      // A tag with neither a box nor letters on the page adds nothing, and creates no figure or
      // group.
      if (box.is_empty()) continue;
      const int section = section_number(tag.section);
      FigureRecord*& figure = by_section[section];
      if (!figure) figure = &layout_.figures.emplace_back();
      figure->section = section;
      figure->shape.Insert(box);
      figure->box |= box;
      if (BoxGroup* group = group_of(tag.group)) group->box |= box;
    }
  }

  TagLayout& layout_;
  const std::span<const PDFTAG> tags_;
  std::map<Key, int> sections_;
  std::map<Key, BoxGroup*> groups_;
  std::map<Key, ParaRecord*> paragraphs_;
  std::map<Key, TableRecord*> tables_;
  std::map<Key, tagRECT> figure_letters_;
};

}  // namespace

std::unique_ptr<TagLayout> project_tags(const PIXELS& image) {
  CPage* page = image.get_cpage();
  if (!page || !page->isTextualPdf()) return nullptr;
  const std::span<const PDFTAG> tags = ImfGetTagsFromPdfInfo(page->GetPdfInfo());
  if (tags.empty() || !ImfGetAttribsFromPdfInfo(page->GetPdfInfo()).has(PdfAttribute::tags_usable)) return nullptr;

  auto layout = std::make_unique<TagLayout>();
  layout->page = page;
  layout->image = &image;
  layout->page_box = {0, 0, image.x_size() - 1, image.y_size() - 1};
  // The letters come from the PDF's own text layer, whose zone numbers refer to tags, and not from
  // the page's recognised text.
  if (!Projection(*layout, tags).run(page->GetPdfLetters()->GetText())) return nullptr;
  ShowTagZones(*layout, "Tag info projected to zones");
  return layout;
}

}  // namespace zelk::tagged
