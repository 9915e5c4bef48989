// Lets a trainer see each question that recognition puts to the model, at the moment it is asked. `key` is what the
// tree is looked up by; see feature_keys.h.
#pragma once

#include "engine/model/model_fwd.h"
#include "engine/recognition/langpack/model_tables.h"

namespace zelk {

class ModelObserver {
 public:
  virtual void on_choice(COMB_TYPES tree, int key, const CLUMPGRP& group, const CLASS_CH& choice) = 0;
  virtual void on_stroke(COMB_TYPES tree, int key, const CLUMPGRP& group, const CLASS_CH& choice) = 0;
  // For all segmentation trees but pre_broken. `choice` selects the table.
  virtual void on_segmentation(SEGP_TYPES tree, int key, const CLUMPGRP& group, const CLASS_CH& choice) = 0;
  virtual void on_boundary(int key, const CLUMPGRP& group, const CLUMPGRP* next) = 0;
  virtual void on_reading(WTREE_TYPES tree, int key, const WORD_CH& reading) = 0;
  // The clump's outlines hold the seams that were worth keeping, each with its key.
  virtual void on_seams(const CLUMP& clump) = 0;

 protected:
  ~ModelObserver() = default;
};

// Null except in training.
inline ModelObserver* model_observer = nullptr;

}  // namespace zelk
