// Reads outline files, and restores the links between their objects. Nothing in a file is trusted.

#include <algorithm>
#include <unordered_map>

#include "engine/model/font/font_manager.h"
#include "engine/model/io/object_members.h"
#include "engine/model/io/outline_file.h"

namespace zelk {
namespace {

// Rebuilds the outline tree and the fonts from a bit stream. TreeReader hands each object to
// transfer, which fills in its members, and keeps aside the numbers that stand for pointers. Once
// a node has been read with its children, the link functions turn those numbers and the order of
// the lists back into pointers. Failure is a state of the stream: a broken rule or missing data
// makes ok() false, the loops stop, and the unfinished node is dropped. The depth limit bounds the
// recursion, so that a deeply nested file cannot exhaust the stack.
constexpr int max_tree_depth = 256;

// Null beyond the end of the list.
template <class Member>
Member* following(Member* member, int places) {
  // With zero or fewer places this is the member itself, with one its successor.
  for (; member && places > 0; --places) member = member->next();
  return member;
}

// Picks the CSEL choice with the smallest distance and, from any classifier, the choice with the
// lowest amm_rating. The strict comparisons let the earlier choice win a tie. Both results point
// into group.choices.
void find_best_choices(CLUMPGRP& group) {
  for (CLASS_CH& choice : group.choices) {
    const bool from_csel = choice.classifier == CLASSIFIER_NAME::CSEL;
    if (from_csel && (!group.top_choice || choice.distance < group.top_choice->distance)) group.top_choice = &choice;
    if (!group.amm_choice || choice.amm_rating < group.amm_choice->amm_rating) group.amm_choice = &choice;
  }
}

TEXT_LINE* line_around(const I2BOX& box, POLY_REGN& region) {
  return std::ranges::find_if(region.textlines, [&](const TEXT_LINE& line) { return line.box.contains(box); }).get();
}

// Deals the clumps out to the word breaks in turn. With clumps A, B, space, C and clump counts 2
// and 1, the first break runs from A up to the space, the space is skipped, and the second break
// starts at C and has a null end. A break without clumps is passed over and takes none.
void link_words(POLY_REGN& region) {
  for (TEXT_LINE& line : region.textlines) line.region = &region;
  CLUMP* clump = region.clumps.front();
  for (WORDBRK& word_break : region.wordbrks) {
    if (word_break.clump_count <= 0) continue;
    word_break.first_clump = clump;
    word_break.end_clump = clump = following(clump, word_break.clump_count);
    if (clump) word_break.space = clump->space();
    word_break.line = line_around(word_break.box, region);
    for (WORDGRP& word : word_break.words) {
      word.first_break = &word_break;
      // last_break is inclusive and the end is one past it: a word with a break_count of 1 has
      // this break as its last and the next one, or null, as its end.
      word.last_break = following(&word_break, word.break_count - 1);
      word.set_end(following(&word_break, word.break_count));
    }
    while (clump && clump->is_space()) clump = clump->next();
  }
}

// Its steps come back to their start without leaving its box, as rendering and the measures rely on.
bool is_closed_within_box(const POLY_STEP& outline) {
  I2COORD at = outline.start;
  for (const OutlineStep step : outline.steps()) {
    at = step.to();
    if (!outline.box.contains(at)) return false;
  }
  // This also covers the start, which the loop does not test by itself: the last step must end
  // there, and the end of each step has been found inside the box.
  return at == outline.start;
}

// Offers the same calls as TreeWriter, so that one transfer function can serve both directions;
// `reading` tells it which one it is in. The stream and the header are only referred to and must
// outlive the reader.
class TreeReader {
 public:
  static constexpr bool reading = true;

  struct Cursor {
    MemberReader reader;

    bool next() { return reader.next(); }
    void retired() { reader.skip(); }
    void value(auto& field) { reader.read(field); }
    // The argument matters only when writing. Here the count comes from the file.
    int count(int) { return reader.read_count(); }
  };

  TreeReader(BIT_SERIAL& stream, const SerialHeader& header) : stream_(stream), header_(header) {}

  bool ok() const { return !stream_.eof(); }
  bool require(bool condition) { return stream_.require(condition); }
  Cursor open(StoredClass stored_class) {
    return {{stream_, header_, outline_file_classes(), static_cast<int>(stored_class)}};
  }
  template <class Value>
  void bits(Value& value, int width) {
    // These raw fields have no entry in the class table, so reader and writer must agree on each
    // width by themselves.
    value = static_cast<Value>(stream_.read_bits(width));
  }

  template <class Element>
  void elements(DLIST<Element>& list, int count) {
    // Checking ok() in each round ends the loop soon after the data runs out, whatever count the
    // file claimed. A negative count reads nothing.
    for (; count > 0 && ok(); --count) transfer(*this, *list.emplace_back());
  }

  void chop_links(const CHOP_PT& point) {
    // Partner first, then next, as the writer puts them. The numbers are only kept here, because
    // the points they refer to may not have been read yet; link_chop_points resolves them.
    for (int& number : chop_links_[&point]) bits(number, stored::chop_link_bits);
  }

  void candidates(CLUMP& clump) {
    elements(clump.groups, read_count(1));
    for (CLUMPGRP& group : clump.groups) {
      group.start = &clump;
      find_best_choices(group);
    }
  }

  int& outline_count(const CLUMP& clump) { return outline_counts_[&clump]; }

  void shape(POLY_STEP& outline) {
    if (!set_up(outline, 2)) return;
    // Four steps share a byte, rounded up: 5 steps take (5 + 3) / 4 = 2 bytes.
    for (std::uint8_t& steps : outline.packed_steps().first((outline.count + 3) / 4)) bits(steps, 8);
    require(is_closed_within_box(outline));
  }

  void shape(POLY_REGN& region) {
    if (!set_up(region, 32)) return;
    for (int i = 0; i < region.count; ++i) {
      I2COORD vector;
      transfer(*this, vector);
      region.set_step(i, vector);
    }
  }

  void children(POLY_BASE_LIST& nodes, POLY_BASE* parent) {
    // The outermost list counts as level 1, so 256 levels pass and the next one fails, which keeps
    // the loop below from starting.
    require(++depth_ <= max_tree_depth);
    for (int count = read_count(stored::tag_bits); count > 0 && ok(); --count) {
      std::unique_ptr<POLY_BASE> node = read_node(parent);
      // Must come before the node is attached: after a failure it may be null or half filled, and
      // is destroyed here instead.
      if (!ok()) break;
      if (parent) {
        parent->add_child(std::move(node));
      } else {
        nodes.push_back(std::move(node));
      }
    }
    --depth_;
  }

  void fonts(FONT_MGR& manager) {
    const CLASS_INFO members = header_.members_of(static_cast<int>(StoredClass::font_table));
    // Looks at the file's own table. A file without a stored font table leaves the present fonts
    // alone, as does a failure while reading the tree.
    if (!ok() || members.empty() || !members.front().is_stored()) return;
    manager.shutdown();
    CLASSIND classes;
    require(classes.deserialize(stream_));
    std::uint16_t slot_count = 0;
    open(StoredClass::font_table).value(slot_count);
    FONT_STAT_LIST list;
    // Slot 0 holds no font, so 5 slots mean 4 fonts, numbered 1 to 4 below. A slot count of 0
    // gives -1 and reads none.
    elements(list, slot_count - 1);
    if (!ok() || slot_count == 0) return;
    int index = 0;
    for (FONT_STAT& font : list) font.index = ++index;
    manager.setup_font_list(list, classes);
  }

 private:
  // Of things that take at least so many bits each.
  int read_count(int width) {
    const int count = stream_.read_bits(stored::count_bits);
    // Refuses a count that the rest of the stream cannot hold, before anything is allocated for
    // it: 1000 steps of 2 bits need 2000 bits.
    return stream_.require_room(count, width) ? count : 0;
  }

  bool set_up(auto& node, int bits_per_step) {
    I2COORD start;
    I2BOX box;
    transfer(*this, start);
    transfer(*this, box);
    const int area = stream_.read_bits(stored::count_bits);
    const int perimeter = stream_.read_bits(stored::count_bits);
    const int count = read_count(bits_per_step);
    // The node must accept exactly the announced count, since the steps that follow are stored
    // into it.
    return require(count >= 1) && require(node.setup(start, box, area, perimeter, count) == count);
  }

  std::unique_ptr<POLY_BASE> read_node(const POLY_BASE* parent) {
    const int tag = stream_.read_bits(stored::tag_bits);
    if (tag == stored::region_tag) {
      auto region = std::make_unique<POLY_REGN>();
      transfer(*this, *region);
      if (ok()) link_clumps(*region);
      if (ok()) link_words(*region);
      return region;
    }
    if (!require(tag == stored::outline_tag)) return nullptr;
    auto outline = std::make_unique<POLY_STEP>();
    transfer(*this, *outline);
    link_chop_points(*outline, !outline_cast<POLY_STEP>(parent));
    return outline;
  }

  void link_clumps(POLY_REGN& region) {
    for (CLUMP& clump : region.clumps) {
      for (CLUMPGRP& group : clump.groups) {
        // A group's end is the clump just behind its last one, so a count of 1 gives the next
        // clump, or null at the end of the list.
        if (require(group.clump_count > 0)) group.set_end(following(&clump, group.clump_count));
      }
    }
    auto outlines = only<POLY_STEP>(region.children);
    for (CLUMP_LIST* clumps : {&region.clumps, &region.noise_clumps}) {
      for (CLUMP& clump : *clumps) {
        // The iterator runs on across clumps and across both lists. With counts 2 and 1 and a
        // noise clump of 1, they get children 1 and 2, child 3 and child 4. This relies on the
        // writer having sorted the children in that order.
        for (int count = outline_count(clump); count > 0 && outlines != outlines.end(); --count, ++outlines) {
          clump.outlines.push_back(&*outlines);
        }
      }
    }
  }

  // The points of an outline inside another belong to the family of that one, which is not complete yet.
  void link_chop_points(POLY_STEP& head, bool with_own_points) {
    const std::vector<CHOP_PT*> family = chop_family(head);
    const auto numbered = [&](int number) {
      // Numbers start at 1 and 0 means no link: 3 is family[2]. A number beyond the family fails
      // the whole read.
      return number > 0 && require(number <= std::ssize(family)) ? family[number - 1] : nullptr;
    };
    const auto link = [&](POLY_STEP& outline) {
      for (CHOP_PT& point : outline.chop_pts()) {
        require(point.index >= 0 && point.index < outline.count);
        // A point whose links were not read gets a fresh pair of zeros here, and so two null
        // links.
        const auto [partner, next] = chop_links_[&point];
        point.outline = &outline;
        point.partner = numbered(partner);
        point.next_chop = numbered(next);
      }
    };
    // Each outline gets its turn once: here if its parent is no outline, otherwise below, when its
    // parent is linked.
    if (with_own_points) link(head);
    for (POLY_STEP& child : only<POLY_STEP>(head.children)) link(child);
  }

  BIT_SERIAL& stream_;
  const SerialHeader& header_;
  // Keyed by address, so a point must stay where it is from reading to linking. Nodes are handed
  // on by unique_ptr, which does not move them.
  std::unordered_map<const CHOP_PT*, std::array<int, 2>> chop_links_;  // partner and next
  std::unordered_map<const CLUMP*, int> outline_counts_;
  int depth_ = 0;
};

}  // namespace

bool read_cg_file(const std::string& path, POLY_BASE_LIST& tree) {
  BIT_SERIAL stream;
  const std::optional<SerialHeader> header = read_serial_header(path, stream);
  if (!header) return false;
  TreeReader reader(stream, *header);
  reader.children(tree, nullptr);
  // Called even after a failed tree; it then returns before it touches the manager.
  reader.fonts(font_mgr);
  return reader.ok();
}

}  // namespace zelk
