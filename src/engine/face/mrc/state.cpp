// The choice of methods.
#include "engine/face/mrc/state.h"

#include "engine/colour/mrc/background.h"
#include "engine/colour/mrc/foreground/foreground_layer.h"
#include "host/services/mrc_settings.h"

namespace zelk {
namespace {

// With a selector method below 2, has_zones_of is false whatever images the page holds, and so is
// zone_mode.
constexpr int min_zone_selector_method = 2;
constexpr int usual_selector_method = 3;

// The methods that the settings for new methods choose.
INT_THRESHOLD mrc_fg_new_THR{"mrc_fg_new_THR", host_foreground_method};
INT_THRESHOLD mrc_bg_new_THR{"mrc_bg_new_THR", host_background_method};
INT_THRESHOLD mrc_selector_new_THR{"mrc_selector_new_THR", usual_selector_method};

}  // namespace

// A tunable counts only while its switch is on: with mrc_selector_new_THR at 1, selectorMethod is
// 1 if sts_bMRCEnableNewSelectorCreate is set and 3 if not.
MrcClass::MrcClass()
    : fgMethod(sts_bMRCEnableNewFGCreate ? mrc_fg_new_THR.value() : object_foreground_method),
      bgMethod(sts_bMRCEnableNewBGCreate ? mrc_bg_new_THR.value() : masked_background_method),
      selectorMethod(sts_bMRCEnableNewSelectorCreate ? mrc_selector_new_THR.value() : usual_selector_method) {}

// The zones themselves are not looked at, so an empty zone list can still give true.
bool MrcClass::has_zones_of(const CPage& page) const {
  return selectorMethod >= min_zone_selector_method && page.GetImage(IMAGEINDEX::recognition);
}

}  // namespace zelk
