// The prototypes that one class has grown from samples of one placement.
#pragma once

#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/recognition/classify/amm/prototype.h"

namespace zelk {

enum class Placement { centroid, baseline };
inline constexpr Placement all_placements[] = {Placement::centroid, Placement::baseline};

struct ProtoMatch {
  MM_PROTO* prototype = nullptr;
  float score = mm_no_match;
};

// The other members of the ring that holds `ch`, going round from it; none if no ring does.
std::u16string others_in_ring(char16_t ch, std::initializer_list<std::u16string_view> rings);
// The same for the look-alikes that a prototype in the ring state answers for.
std::u16string others_in_answer_ring(char16_t ch);

class MM_ACHAR : public DLIST_PTR {
 public:
  // The label is the class's entry in AMM's class index.
  MM_ACHAR(const CLASS_CH& label, int class_index, Placement placement)
      : label(label), class_index(class_index), placement(placement) {}

  // False when no prototype is near enough to the sample's size.
  bool may_match(const MM_SAMP& sample) const { return check_size(smallest_, largest_, sample.size) == 0; }
  // The best active prototype that scores below the bound. It moves to the front, to set a tight bound next time.
  ProtoMatch best_match(const MM_SAMP& sample, float bound = mm_no_match);

  // Answers the prototype that took the sample, or null if it has to wait. `group` must last while it does.
  MM_PROTO* add_sample(std::unique_ptr<MM_SAMP> sample, const CLUMPGRP& group, const CLASS_CH& accepted);
  // False if a sample did not fit where it was sent; those after it go on waiting.
  bool resolve_waiting();

  int count_active() const;
  // Both are false if there is no prototype that will take the other.
  bool absorb_into_best(const MM_SAMP& sample, const MM_PROTO& other);
  bool absorb_into_largest(const MM_PROTO& other);
  // Activates the prototypes of a new one's size in all its look-alike classes, once each of them has one.
  void activate_ring(MM_PROTO& prototype);

  // Both answer the number of prototypes. Saving empties the record; a damaged file adds nothing and gives -1.
  int save(DataWriter& file);
  int load(DataReader& file);

  const CLASS_CH& label;
  const int class_index;
  const Placement placement;
  MM_PROTO_LIST prototypes;
  int samples_offered = 0;

 private:
  struct MM_WAIT_SAMP {
    std::unique_ptr<MM_SAMP> sample;
    const CLUMPGRP* group;
    int label_lp;
  };

  ProtoMatch best_for_learning(const MM_SAMP& sample, bool must_have_ink, bool display);
  bool teach(MM_PROTO& prototype, MM_WAIT_SAMP lesson);
  bool resolve_waiting_pass(float join_below, float new_above);
  void cover(GlyphSize size);

  std::vector<MM_WAIT_SAMP> waiting_;
  // Of all prototypes.
  GlyphSize smallest_{mm_no_match, mm_no_match};
  GlyphSize largest_;
};

using MM_ACHAR_LIST = DLIST<MM_ACHAR>;

}  // namespace zelk
