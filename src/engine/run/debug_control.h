// The switch by which a component is turned off, on, or into one of its debug displays:
//
//   DEBUGCLASS word_debug_control{"word_debug_control"};

#pragma once

#include "host/base/threshold.h"

namespace zelk {

// Each level includes those before it.
enum debug_controls { CDM_DISABLE, CDM_ENABLED, CDM_DISPLAY, CDM_PAUSE, CDM_DOCTOR };

class DEBUGCLASS : public INT_THRESHOLD {
 public:
  explicit DEBUGCLASS(const char* name, debug_controls level = CDM_ENABLED) : Tunable(name, level) {}
  using Tunable::operator=;

  bool enabled() const { return value() != CDM_DISABLE; }
  bool displays() const { return value() >= CDM_DISPLAY; }
  bool pauses() const { return value() >= CDM_PAUSE; }
  bool doctors() const { return value() >= CDM_DOCTOR; }
};

// For a caller that has no switch of its own to pass.
inline DEBUGCLASS debug_dummy{"debug_controls"};

}  // namespace zelk
