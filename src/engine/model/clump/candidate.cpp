// The life of a candidate character, and the queries on its choices.

#include "engine/model/clump/candidate.h"

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/traced_clump.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

INT_THRESHOLD min_strong_chop{"clump_strong_chop_value", 50};  // the least value of a cut that parts two letters

// Lookups hand out choices and candidates for editing, also from a list that is itself not to be changed.
template <class List, class Predicate>
auto* find_member(const List& list, Predicate wanted) {
  const auto found = std::ranges::find_if(list, wanted);
  return const_cast<typename List::value_type*>(found.get());
}

bool is_single(const CLUMPGRP& group) { return group.clump_count == 1; }

}  // namespace

struct CLUMPGRP::OwnImage {
  PIXELS* pixels = nullptr;
  std::unique_ptr<PIXELS> owned;  // null for a borrowed image
  TracedClump traced;
};

int strong_chop_value() { return min_strong_chop; }

CLUMPGRP::CLUMPGRP() = default;

CLUMPGRP::CLUMPGRP(CLUMP* start, CLUMP* end, const I2BOX& box, int count, int perimeter) : box(box), start(start) {
  clump_count = count;
  weight = std::min(perimeter, max_coordinate);
  set_end(end);
}

CLUMPGRP::CLUMPGRP(const CLUMPGRP& other) : DLIST_PTR(), CandidateTraits(other), box(other.box) {
  copy_poset(other, *this);
}

CLUMPGRP::~CLUMPGRP() { set_end(nullptr); }

std::unique_ptr<CLUMPGRP> CLUMPGRP::shallow_copy() const {
  auto copy = std::make_unique<CLUMPGRP>();
  static_cast<CandidateTraits&>(*copy) = *this;
  return copy;
}

void CLUMPGRP::set_end(CLUMP* clump) {
  if (listed_at_) listed_at_->ending_groups_.erase(this);
  end = listed_at_ = clump;
  if (clump) clump->ending_groups_.push_back(this);
}

CLUMPGRP* CLUMPGRP::single_group(const CLUMPGRP_LIST& list) { return find_member(list, is_single); }
CLUMPGRP* CLUMPGRP::single_group(const CLUMPGRP_ILIST& list) { return find_member(list, is_single); }

bool CLUMPGRP::pcc_is_sure_of(char16_t ch) const {
  const CLASS_CH* choice = first_choice_of(CLASSIFIER_NAME::PCC);
  if (!choice || !choice->is(ch)) return false;
  if (flag(CLUMPGRP_FLAGS::pcc_certain)) return true;
  // On a Cyrillic page it is never quite sure of an "m", which may be an italic "т", but of its shape. Without this,
  // ".com" would be read as ".corn".
  constexpr int max_distance_of_m = 70;
  return ch == u'm' && choice->distance <= max_distance_of_m && find_member(choices, [](const CLASS_CH& other) {
           return other.classifier == CLASSIFIER_NAME::PCC && other.is(u'т');
         });
}

bool CLUMPGRP::is_clear(char16_t ch) const {
  // The 1 of "26/312" has 17, and strokes that may as well be an I, an l or what is left of a 4 begin at 39.
  constexpr int max_distance = 30;
  // Their likes are "½", "00" and T, which PCC answers wherever it is in doubt. A dash beside dirt has 73 as a "←".
  constexpr std::u16string_view rarer_than_their_likes = u"⅓⅔∞↑";
  constexpr int max_distance_of_rare = 75;
  const CLASS_CH* choice = first_choice_of(CLASSIFIER_NAME::PCC);
  return choice && choice->is(ch) &&
         choice->distance < (is_one_of(ch, rarer_than_their_likes) ? max_distance_of_rare : max_distance);
}

bool CLUMPGRP::has_clear_mark(char16_t letter) const {
  constexpr int max_distance = 50;  // of the "Í" in a sharp "MARTÍN"
  const CLASS_CH* choice = first_choice_of(CLASSIFIER_NAME::PCC);
  return choice && choice->is(letter) && choice->distance <= max_distance && U2I(letter).accent != AccentMark::none;
}

bool CLUMPGRP::is_agreed(char16_t ch, char16_t other) const {
  // Of CSEL's answers. Worn letters that it and PCC both mistake, as a "c" for an "e", begin at 8.
  constexpr int max_distance = 5;
  constexpr int max_distance_by_zpx = 30;  // clear letters have 15 to 30
  // By so much another answer is worse. In worn print, AMM has an "o" and a "c" within 1 of each other.
  constexpr int min_lead = 5;
  const auto answer = [&](CLASSIFIER_NAME classifier) {
    const CLASS_CH* first = first_choice_of(classifier);
    return first && !first->is_reject() ? first : nullptr;
  };
  const auto is_rivalled = [&](const CLASS_CH& first) {
    return std::ranges::any_of(choices, [&](const CLASS_CH& choice) {
      return choice.classifier == first.classifier && choice.is(other) && choice.distance < first.distance + min_lead;
    });
  };
  if (!is_clear(ch) || is_rivalled(*first_choice_of(CLASSIFIER_NAME::PCC))) return false;
  const auto has_body_of = [](char16_t a, char16_t b) {
    return ChrUConv2Lower(U2I(a).base) == ChrUConv2Lower(U2I(b).base);
  };
  // CSEL does not know all marks, and where it does, it does not tell a capital by its size. Of Greek and Cyrillic
  // letters it knows only those that are Latin ones, too.
  const bool is_known_to_csel = is_latin_letter(latin_twin(ch));
  const CLASS_CH* by_shape = answer(is_known_to_csel ? CLASSIFIER_NAME::CSEL : CLASSIFIER_NAME::ZPX);
  if (by_shape &&
      (ChrUConv2Lower(by_shape->get_ch()) != ChrUConv2Lower(ch) ||
       by_shape->distance > (is_known_to_csel ? max_distance : max_distance_by_zpx) || is_rivalled(*by_shape)))
    return false;
  // To AMM a mark is a few pixels of many.
  const CLASS_CH* by_page = answer(CLASSIFIER_NAME::AMM);
  if (by_page && by_page->distance > max_distance_by_page) by_page = nullptr;
  if (by_page && (!has_body_of(by_page->get_ch(), ch) || (!has_body_of(ch, other) && is_rivalled(*by_page))))
    return false;
  return by_shape || by_page;
}

bool CLUMPGRP::is_clear_m() const {
  constexpr int min_whole_lp = -1000;
  const CLASS_CH* by_page = first_choice_of(CLASSIFIER_NAME::AMM);
  const bool looks_like_others = by_page && by_page->is(u'm') && by_page->distance == 0;
  return pcc_is_sure_of(u'm') || (looks_like_others && joined_lp >= min_whole_lp);
}

CLASS_CH* CLUMPGRP::first_choice_of(CLASSIFIER_NAME classifier) const {
  return find_member(choices, [&](const CLASS_CH& choice) { return choice.classifier == classifier; });
}

CLASS_CH* CLUMPGRP::top_nonrej() const {
  if (top_choice && !top_choice->is_reject()) return top_choice;
  CLASS_CH* usable = find_member(choices, [](const CLASS_CH& choice) { return !choice.is_reject(); });
  return usable ? usable : top_choice;
}

CLASS_CH* CLUMPGRP::top_seg_ch() const {
  if (top_choice && top_choice->is_reject()) return top_choice;
  if (CLASS_CH* pcc = first_choice_of(CLASSIFIER_NAME::PCC)) return pcc;
  if (is_space() && !choices.empty()) return const_cast<CLASS_CH*>(choices.front());
  if (CLASS_CH* zpx = first_choice_of(CLASSIFIER_NAME::ZPX)) return zpx;
  return CLASS_CH::shared_reject();
}

void CLUMPGRP::promote_equal_first(char16_t ch) {
  CLASS_CH* equal = find_member(choices, [&](const CLASS_CH& choice) {
    return choice.is(ch) && choice.classifier == CLASSIFIER_NAME::CSEL && choice.rank == 0;
  });
  if (equal) top_choice = equal;
}

bool CLUMPGRP::is_ch_present(char16_t ch, CLASSIFIER_NAME other_than) const {
  return std::ranges::any_of(choices,
                             [&](const CLASS_CH& choice) { return choice.is(ch) && choice.classifier != other_than; });
}

void CLUMPGRP::clear_choices() {
  top_choice = amm_choice = nullptr;
  choices.clear();
}

void CLUMPGRP::erase_choice(const CLASS_CH* choice) {
  if (top_choice == choice) top_choice = nullptr;
  if (amm_choice == choice) amm_choice = nullptr;
  take_from_list(const_cast<CLASS_CH*>(choice));
}

void CLUMPGRP::set_image(std::unique_ptr<PIXELS> image, I2COORD origin) {
  set_image(*image, origin);
  image_->owned = std::move(image);
}

void CLUMPGRP::set_image(PIXELS& borrowed_image, I2COORD origin) {
  image_ = std::make_unique<OwnImage>();
  image_->pixels = &borrowed_image;
  image_->traced = clump_from_image(borrowed_image, origin, start);
  box = image_clump()->box;
}

void CLUMPGRP::clear_image() { image_.reset(); }
PIXELS* CLUMPGRP::image() const { return image_ ? image_->pixels : nullptr; }
CLUMP* CLUMPGRP::image_clump() const { return image_ ? image_->traced.clump.get() : nullptr; }

int CLUMPGRP::count_chops() {
  int count = 0;
  int strongest = 0;
  for (const POLY_STEP& outline : only<POLY_STEP>(start->outlines)) {
    for (const CHOP_PT& point : outline.chop_pts()) {
      const bool ends_seam = point.dir == -1 && !point.next_chop;
      if (!ends_seam || point.value < min_strong_chop) continue;
      ++count;
      strongest = std::max<int>(strongest, point.value);
    }
  }
  strong_chops = saturated_byte(count);
  strongest_chop = saturated_byte(strongest);
  return strong_chops;
}

bool CLUMPGRP::test_and_set_amm_seg() {
  const auto marked = [](const CLUMP& clump) { return clump.flag(CLUMP_FLAGS::amm_valid); };
  const bool segmented = !flag(CLUMPGRP_FLAGS::amm_refused) &&
                         (flag(CLUMPGRP_FLAGS::amm_segmented) || std::ranges::any_of(clumps(), marked));
  set_flag(CLUMPGRP_FLAGS::amm_segmented, segmented);
  return segmented;
}

void copy_poset(const CLUMPGRP& from, CLUMPGRP& to) {
  for (const CLASS_CH& choice : from.choices) {
    CLASS_CH* copy = to.choices.emplace_back(choice);
    if (&choice == from.top_choice) to.top_choice = copy;
    if (&choice == from.amm_choice) to.amm_choice = copy;
  }
  if (!to.top_choice) to.top_choice = CLASS_CH::shared_reject();
  to.flags.copy({CLUMPGRP_FLAGS::join_offered, CLUMPGRP_FLAGS::pcc_fragment, CLUMPGRP_FLAGS::bad_sublines}, from.flags);
}

}  // namespace zelk
