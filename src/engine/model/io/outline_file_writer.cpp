// Writes outline files.

#include <algorithm>
#include <unordered_map>

#include "engine/model/edit/clump_edit.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/io/object_members.h"
#include "engine/model/io/outline_file.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Walks the outline tree and writes it to a bit stream, then the fonts. is_stored decides which
// nodes go in, and is asked both for the count and in the loop. Pointers become numbers or are
// implied by order, so each region's children are sorted and its clump counts corrected just
// before the region is written; this changes the caller's tree. Raw fields must come in the order
// in which TreeReader takes them. A link that cannot be stored does not stop the writing but makes
// the result false.
bool is_stored(const POLY_BASE& node) {
  if (const POLY_REGN* region = node.as<POLY_REGN>()) return region->type != REGN_TYPE::NOIS;
  return node.is_step() && (outline_cast<POLY_STEP>(node.parent) || region_of_type(node.parent, REGN_TYPE::TEXT));
}

// A clump is stored with only the number of its outlines, which the reader takes from the children in turn.
void put_children_in_clump_order(POLY_REGN& region) {
  std::unordered_map<const POLY_BASE*, std::size_t> place;
  for (const CLUMP_LIST* clumps : {&region.clumps, &region.noise_clumps}) {
    for (const CLUMP& clump : *clumps) {
      // Places count up from 0 across the clumps. If they hold {C, A} and {B}, children A, B, C, D
      // become C, A, B, D: a child in no clump sorts behind the others.
      for (const POLY_BASE& outline : clump.outlines) place.emplace(&outline, place.size());
    }
  }
  region.children.sort_by(
      [&](const POLY_BASE& child) { return place.contains(&child) ? place[&child] : place.size(); });
}

class TreeWriter {
 public:
  static constexpr bool reading = false;

  struct Cursor {
    MemberWriter writer;

    bool next() { return writer.next().is_stored(); }
    // Steps over the table entry and writes nothing.
    void retired() { writer.next(); }
    void value(auto field) { writer.write(field); }
    int count(int present) {
      writer.write_count(present);
      return present;
    }
  };

  TreeWriter(BIT_SERIAL& stream, Flags<CLUMPGRP_FLAGS> filter) : stream_(stream), filter_(filter) {}

  bool ok() const { return ok_; }
  // Once false, it stays false, whatever succeeds later.
  bool require(bool condition) { return ok_ = ok_ && condition; }
  Cursor open(StoredClass stored_class) { return {{stream_, outline_file_classes(), static_cast<int>(stored_class)}}; }
  void bits(auto value, int width) { stream_.write_bits(static_cast<std::uint32_t>(value), width); }

  template <class Element>
  void elements(DLIST<Element>& list, int) {
    // Takes no notice of the count and writes the whole list, so the count written beforehand must
    // be the size of the list.
    for (Element& element : list) transfer(*this, element);
  }

  void chop_links(const CHOP_PT& point) {
    bits(number_in_family(point.partner), stored::chop_link_bits);
    bits(number_in_family(point.next_chop), stored::chop_link_bits);
  }

  void candidates(CLUMP& clump) {
    std::vector<CLUMPGRP*> groups = clump.groups.pointers();
    // Thins out a copy of the pointers, so the clump keeps its candidates. Spaces are exempt from
    // the filter. The count has to be written after this, to match what follows.
    if (filter_.any() && !clump.is_space())
      std::erase_if(groups, [&](CLUMPGRP* group) { return !group->flag(filter_); });
    bits(groups.size(), stored::count_bits);
    for (CLUMPGRP* group : groups) transfer(*this, *group);
  }

  // Returns a reference because the reader has to fill one in. Here it is a scratch value that the
  // next call overwrites.
  int& outline_count(const CLUMP& clump) { return outline_count_ = clump.outlines.size(); }

  void shape(POLY_STEP& outline) {
    assert_mutual_chops(outline);
    measures(outline);
    for (const std::uint8_t steps : outline.packed_steps().first((outline.count + 3) / 4)) bits(steps, 8);
  }

  void shape(POLY_REGN& region) {
    measures(region);
    for (I2COORD vector : region.vectors()) transfer(*this, vector);
  }

  void children(POLY_BASE_LIST& nodes, POLY_BASE*) {
    // Must use the same test as the loop, or the reader would take other data for the tag of a
    // node.
    bits(std::ranges::count_if(nodes, is_stored), stored::count_bits);
    for (POLY_BASE& node : nodes) {
      if (!is_stored(node)) continue;
      if (POLY_REGN* region = node.as<POLY_REGN>()) {
        put_children_in_clump_order(*region);
        for (WORDBRK& word_break : region->wordbrks) word_break.correct_clump_counts();
        bits(stored::region_tag, stored::tag_bits);
        transfer(*this, *region);
      } else {
        bits(stored::outline_tag, stored::tag_bits);
        transfer(*this, *node.as<POLY_STEP>());
      }
    }
  }

  void fonts(FONT_MGR& manager) {
    manager.classes().serialize(stream_);
    open(StoredClass::font_table).value(manager.slot_count());
    for (int font = 1; font < manager.slot_count(); ++font) transfer(*this, *manager.nfont_from_index(font));
  }

 private:
  // The reader's set_up takes these in the same order, with the count last, just before the steps.
  void measures(POLY_BASE& node) {
    transfer(*this, node.start);
    transfer(*this, node.box);
    for (const int measure : {node.area, node.perimeter, node.count}) bits(measure, stored::count_bits);
  }

  std::ptrdiff_t number_in_family(const CHOP_PT* point) {
    if (!point) return 0;
    POLY_STEP* parent = outline_cast<POLY_STEP>(point->outline->parent);
    // A point of an inner outline is numbered in its parent's family, the one in which the reader
    // looks it up. Both sides depend on chop_family giving the same order.
    const std::vector<CHOP_PT*> family = chop_family(parent ? *parent : *point->outline);
    const std::ptrdiff_t number = std::ranges::find(family, point) - family.begin() + 1;
    // A point that is not found gets the size plus one, 6 in a family of 5, and fails the first
    // test. The second keeps the number within 10 bits, at most 1023.
    if (number <= std::ssize(family) && number < 1 << stored::chop_link_bits) return number;
    log_message(LogLevel::error, "The link to the chop point at (%d,%d) cannot be stored", point->pos.x, point->pos.y);
    ok_ = false;
    // The 0 is still written by the caller, which keeps the fields behind it aligned.
    return 0;
  }

  BIT_SERIAL& stream_;
  Flags<CLUMPGRP_FLAGS> filter_;
  int outline_count_ = 0;
  bool ok_ = true;
};

}  // namespace

bool write_cg_file(const std::string& path, POLY_BASE_LIST& tree, Flags<CLUMPGRP_FLAGS> filter) {
  BIT_SERIAL stream;
  if (!write_serial_header(path, outline_file_classes(), stream)) return false;
  TreeWriter writer(stream, filter);
  writer.children(tree, nullptr);
  writer.fonts(font_mgr);
  return writer.ok() && stream.close();
}

bool assert_core_integrity(const POLY_BASE_ILIST& regions) {
  bool sound = true;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (WORDBRK& word_break : region.wordbrks) {
      sound &= word_break.assert_integrity();
      // `&=` does not short-circuit, so the remaining breaks and words are checked after a
      // mismatch too. A word without an end break passes.
      for (WORDGRP& word : word_break.words) sound &= !word.end_break || word.end_break->ending_words().contains(&word);
    }
  }
  return sound;
}

}  // namespace zelk
