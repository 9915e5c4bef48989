// What AMM has learnt from one cluster of like samples of one class. Lower scores are better.
#pragma once

#include <cstdint>
#include <memory>

#include "engine/model/model_fwd.h"
#include "engine/recognition/classify/amm/sample.h"
#include "host/base/box.h"
#include "host/base/flags.h"

namespace zelk {

class MM_ACHAR;
class MM_PROTO;
class MM_TREE;

enum class ProtoState : std::int32_t {
  inactive = 0,  // It goes on learning, but gives no answers.
  ring = 1,      // It answers for all the look-alikes of its class.
  active = 2,
};

// Left by the filters.
enum class ProtoFlag { isolated = 0, confusable = 1, clean = 2, near_sibling = 3, outlived_rival = 4 };

struct NearPrototype {
  MM_PROTO* prototype = nullptr;
  int distance = 0;
};

class MM_PROTO : public DLIST_PTR, public MM_PATTERN {
 public:
  explicit MM_PROTO(MM_ACHAR* record);  // Takes the next serial number.

  bool is_active() const { return state != ProtoState::inactive; }
  bool flag(Flags<ProtoFlag> any_of) const { return flags.has_any(any_of); }
  void set_flag(Flags<ProtoFlag> which, bool on = true) { flags.set(which, on); }

  // Both are false, and change nothing, when the sizes are too different.
  bool add_sample(std::unique_ptr<MM_SAMP> sample, const CLUMPGRP& group, int label_lp);
  bool absorb(const MM_PROTO& other);

  // 0 when size and font allow a comparison, else the score that stands for none.
  int size_check(const MM_SAMP& sample) const;
  int fits(const MM_PROTO& other) const;

  // What a wrong pixel costs: less for large characters, more when few pixels are certain.
  float weight() const;
  // For classifying. A score that is not below the bound is not exact.
  float match(const MM_SAMP& sample, bool display = false, float bound = mm_no_match) const;
  // For learning, in which a young prototype counts as a mature one.
  float score(const MM_SAMP& sample, bool display = false) const;

  // To the nearest kept sample, in wrong pixels; at most `limit`.
  int sample_distance(const MM_SAMP& sample, int limit = mm_no_match) const;
  // The match of the other's first sample.
  float distance(const MM_PROTO& other, float bound = mm_no_match) const;
  float template_distance(const MM_PROTO& other) const;

  void make_shrinks();
  PIXELS make_shrink_pixels() const;
  // Without its kept samples and links. The reader fails on a damaged file.
  void write(DataWriter& file) const;
  void read(DataReader& file);

  MM_ACHAR* record;
  std::uint16_t serial;  // The tag of the answers that it gives.
  ProtoState state = ProtoState::inactive;
  Flags<ProtoFlag> flags;

  // Of the first sample.
  I2BOX first_box;
  GlyphSize size;
  int font = 0;
  int ink_area = 0;

  int black_count = 0;
  int uncertain_count = 0;
  int tall_single_count = 0;  // Samples that were one outline, reaching well above the x-line.
  float mean_confidence = 0;  // The log-probability of label and segmentation.
  MM_SAMP_LIST kept_samples;  // The first, and those that were unlike all before them.

  NearPrototype neighbour;  // Of another class.
  NearPrototype sibling;    // Of its own.
  MM_TREE* node = nullptr;
  MM_SHRINK black_shrink;
  MM_SHRINK white_shrink;

 private:
  struct Alignment {
    int shift;
    bool second;
  };

  Alignment align(const MM_SAMP& sample) const;
  void accumulate(const MM_SAMP& sample, Alignment alignment);
};

using MM_PROTO_LIST = DLIST<MM_PROTO>;

void mm_reset_serials();

}  // namespace zelk
