// A short rule that lies inside a text line is a tall letter, or a connecting stroke of Arabic script.

#include "engine/layout/words/underlines/rule_recheck.h"

#include <optional>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/words/underlines/returned_clumps.h"
#include "engine/layout/words/underlines/underlines_debug.h"
#include "engine/model/edit/rule_pieces.h"
#include "host/image/line_search.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Walks the outline tree and tests the rules of each region for strokes that belong to a text
// line. A suspect rule needs a host line around it. Then the whole glyph is traced anew from the
// image, or, if that cannot be done, the rule's pieces become clumps of the line as they are.
// Either way the pieces leave the rule before it is erased. One object serves the whole tree, so
// the inverted page is made once and shared.
constexpr int side_margin = 3;
constexpr int upright_rule_margin = 5;  // Above and below the line.

struct Host {
  POLY_REGN& region;
  BK_LINE& line;
};

class RuleRecheck {
 public:
  RuleRecheck(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& text_regions, bool arabic)
      : image_(image), classifier_(classifier), text_regions_(text_regions), arabic_(arabic) {}

  void run(POLY_BASE_LIST& nodes) {
    for (POLY_BASE& node : nodes) {
      if (auto* region = node.as<POLY_REGN>()) {
        // The rule is destroyed when give_back returns true, so by then its members must have
        // moved elsewhere.
        region->lines.erase_if([&](RULE_LINE& rule) { return give_back(rule, *region); });
      }
      run(node.children);
    }
  }

 private:
  bool give_back(RULE_LINE& rule, const POLY_REGN& owner) {
    const std::optional<Host> host = is_suspect(rule) ? find_host(rule) : std::nullopt;
    if (!host) return false;
    // The first member exists because is_suspect turns away rules without any. A failed retrace
    // changes nothing, so the pieces can still be moved below.
    if (rule.members.front()->area > 0 && retrace(rule, host->line)) return true;
    // Each member leaves the list while the loop stands on it, so the list's iterators must
    // survive the removal of the current element.
    for (POLY_BASE& member : rule.members) {
      member.set_shape(POLY_SHAPE::smooth);
      member.set_flag(POLY_FLAGS::rule_piece, false);
      member.set_flag(POLY_FLAGS::in_clump);
      // The region takes ownership of the piece before a clump is made that refers to it. The
      // classifier is given the region that held the rule, which need not be the host.
      host->region.add_child(take_from_list(&member));
      host->line.add_clump(classified_clump(member, classifier_, &owner));
    }
    return true;
  }

  bool is_suspect(const RULE_LINE& rule) const {
    const bool horizontal = rule.shape == POLY_SHAPE::horizontal_rule || rule.shape == POLY_SHAPE::underline;
    // Horizontal rules are suspects in Arabic text alone. The length must stay below the vertical
    // resolution: at 300, a rule of 299 pixels passes and one of 300 does not.
    return (rule.shape == POLY_SHAPE::vertical_rule || (arabic_ && horizontal)) &&
           rule.length < static_cast<float>(image_.y_resolution()) && !rule.members.empty();
  }

  // Only the first line around the rule's middle is tried.
  std::optional<Host> find_host(const RULE_LINE& rule) const {
    const I2BOX span(rule.start.rounded(), rule.end.rounded());
    for (POLY_REGN& region : only<POLY_REGN>(text_regions_)) {
      if (!region.box.grown(side_margin, 0).contains(span.centre())) continue;
      for (BK_LINE& line : bk_lines(region.textlines)) {
        // An upright rule may stick out a little: for a line box from 40 to 80 it may reach from
        // 35 to 85. A horizontal one gets no room above or below.
        const I2BOX room = line.line->box.grown(side_margin, rule.is_vertical() ? upright_rule_margin : 0);
        if (!room.contains(span.centre())) continue;
        const F4COORD middle = (rule.start + rule.end) / 2;
        // The middle alone is not enough, the whole rule must fit. A horizontal rule below the
        // bottom of the line's text stays a rule, as an underline would.
        if (!room.contains(span) || (rule.is_horizontal() && middle.y > line.bottom_at(middle.x))) break;
        return Host{region, line};
      }
      // Ends the search at the first region around the middle, even if none of its lines took the
      // rule.
      break;
    }
    return std::nullopt;
  }

  // The page with its ink set; inverted at most once.
  const CImage& ink() {
    if (image_.black_pixel_value() != 0) return *image_.get_cimage();
    if (!inverted_) {
      // The copy is not refreshed afterwards, so the image must keep its pixels for as long as
      // this object is in use.
      inverted_.emplace().GetImageArea(*image_.get_cimage());
      inverted_->InvertRect();
    }
    return *inverted_;
  }

  // The box of the glyph that the rule was cut from.
  std::optional<I2BOX> original_glyph(const RULE_LINE& rule, const BK_LINE& line) {
    // The search may spread over the clumps that touch the rule, since they may be the rest of the
    // same glyph.
    I2BOX limit = rule.box;
    for (const CLUMP& clump : line.clumps) {
      if (clump.box.overlaps(rule.box)) limit |= clump.box;
    }
    const std::optional<tagRECT> glyph = FindOriginalRect(ink(), to_rect(rule.box), to_rect(limit));
    // A find that reaches outside the line's own box, here without any margin, is more than a
    // glyph of this line.
    if (!glyph || !line.line->box.contains(to_box(*glyph))) return std::nullopt;
    return to_box(*glyph);
  }

  // Empty if the box cuts through a clump.
  static std::vector<CLUMP*> clumps_within(const I2BOX& box, BK_LINE& line) {
    std::vector<CLUMP*> inside;
    for (CLUMP& clump : line.clumps) {
      if (box.contains(clump.box)) {
        inside.push_back(&clump);
      } else if (box.overlaps(clump.box)) {
        // Replacing part of a clump would lose the rest of it, so a single cut clump calls the
        // whole retrace off.
        return {};
      }
    }
    return inside;
  }

  // Replaces the rule and the remnants of its glyph by the glyph traced anew. False, with nothing changed, if it
  // cannot.
  bool retrace(RULE_LINE& rule, BK_LINE& line) {
    const std::optional<I2BOX> glyph = original_glyph(rule, line);
    const std::vector<CLUMP*> remnants = glyph ? clumps_within(*glyph, line) : std::vector<CLUMP*>();
    const POLY_BASE* remnant = remnants.empty() ? nullptr : remnants.front()->first_outline();
    POLY_BASE* parent = remnant ? remnant->parent : nullptr;
    const POLY_REGN* region = text_region_around(parent);
    // The last point of failure; everything above only reads, and everything below changes the
    // line and the tree. Without remnants there is no parent to hang the new outlines on, and the
    // retrace ends here too.
    if (!region) return false;

    POLY_BASE_LIST scratch;
    // Traced in a list of its own, apart from the page's tree, and moved over outline by outline
    // at the end.
    POLY_REGN& traced = *make_master_outline(*glyph, scratch);
    complete_outline_tree(image_, scratch);
    show_retracing(image_, remnants, traced);

    POLY_BASE_LIST replaced;  // Gathered before any is destroyed, as one may lie inside another.
    for (CLUMP* clump : remnants) {
      // Done for all outlines of the clump while they are still in the tree, before the next loop
      // takes them out.
      for (POLY_BASE& outline : clump->outlines) forget_rule_pieces(outline);
      for (POLY_BASE& outline : clump->outlines) replaced.push_back(take_from_list(&outline));
      line.clumps.erase(clump);
    }
    for (POLY_BASE& member : rule.members) replaced.push_back(take_from_list(&member));
    while (auto outline = traced.children.pop_front()) {
      outline->set_flag(POLY_FLAGS::in_clump);
      // The new outline goes under the parent of the first remnant, so the tree owns it by the
      // time the clump refers to it.
      line.add_clump(classified_clump(*parent->add_child(std::move(outline)), classifier_, region));
    }
    return true;
  }

  PIXELS& image_;
  CLASSAPI* classifier_;
  POLY_BASE_ILIST& text_regions_;
  bool arabic_;
  std::optional<CImage> inverted_;
};

}  // namespace

void recheck_lines(PIXELS& image, CLASSAPI* classifier, POLY_BASE_LIST& tree, POLY_BASE_ILIST& text_regions,
                   ParseFlags flags) {
  RuleRecheck(image, classifier, text_regions, flags.has(ParseFlag::arabic)).run(tree);
}

}  // namespace zelk
