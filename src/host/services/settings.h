// The host's settings. Each reads like its value and is set by its key, in any case (zelk --set KEY=VALUE).

#pragma once

#include <initializer_list>
#include <string_view>
#include <vector>

#include "host/base/threshold.h"

namespace zelk {

enum class SetResult { done, unknown_key, bad_value };

// Sets a setting or a tunable from text.
[[nodiscard]] SetResult set_value(std::string_view key, std::string_view text);

// Gives some settings other values for the calling thread and the tasks it forks, until the end of the scope:
//
//   const SettingsScope scope{{sts_DecompFindRotatedText, 0}, {sts_DecompTableDetectFlags, 8}};
class SettingsScope {
 public:
  struct Override {
    template <class Setting>
    Override(const Setting& setting, int value) : setting(&setting.tunable()), value(value) {}

    const THRESHOLD* setting;
    int value;
  };

  SettingsScope(std::initializer_list<Override> overrides) : SettingsScope(std::vector(overrides)) {}
  explicit SettingsScope(const std::vector<Override>& overrides);
  SettingsScope(const SettingsScope&) = delete;
  SettingsScope& operator=(const SettingsScope&) = delete;
  ~SettingsScope();

  // What is in force on the calling thread, outermost first.
  static const std::vector<Override>& current();
  static int value_of(const THRESHOLD& setting, int plain_value);

 private:
  std::size_t outer_count_;
};

// A tunable that a SettingsScope can override.
template <class T>
class Setting {
 public:
  Setting(const char* key, T default_value) : stored_(key, default_value) {}
  Setting(const char* key, T default_value, ValueRange<T> range) : stored_(key, default_value, range) {}

  operator T() const { return value(); }
  T value() const { return static_cast<T>(SettingsScope::value_of(stored_, stored_.value())); }
  Setting& operator=(T value) {
    stored_ = value;
    return *this;
  }
  void reset() { stored_.reset(); }
  const THRESHOLD& tunable() const { return stored_; }

 private:
  Tunable<T> stored_;
};

using CBoolSetting = Setting<bool>;
using CIntSetting = Setting<int>;

// Layout.
inline CIntSetting sts_DecompFindSignatureZones{"Kernel.Decomp.FindSignatureZones", 0};
inline CIntSetting sts_DecompMaxLineCount{"Kernel.Decomp.Hint.MaxLineCount", 0};
inline CIntSetting sts_DecompFindRotatedText{"Kernel.Decomp.FindRotatedText", 0};
inline CBoolSetting sts_DecompFindCheckboxes{"Kernel.Decomp.FindCheckboxes", false};
inline CIntSetting sts_DecompMinCharCount{"Kernel.Decomp.MinCharCount", 0};
inline CBoolSetting sts_DecompRecognizeStrikethroughText{"Kernel.Decomp.RecognizeStrikethroughText", false};
inline CIntSetting sts_DecompLineDetection{"Kernel.Decomp.LineDetection.Flags", 0};
inline CIntSetting sts_DecompEnhanceGrayImage{"Kernel.Decomp.LineDetection.EnhanceGrayImage", 0};
inline CIntSetting sts_DecompTableFlags{"Kernel.Decomp.Table.Flags", 0};
inline CIntSetting sts_DecompTableDetectFlags{"Kernel.Decomp.Table.DetectFlags", 0};  // 8: no tables without a grid
inline CIntSetting sts_DecompTableNGSplitters{"Kernel.Decomp.Table.NGSplitters", 1};  // unruled rows within a grid
inline CIntSetting sts_formDecompProgressMaxPercent{"Kernel.Form.DecompProgressMaxPercent", 0};
inline CIntSetting sts_LegalPleading{"Kernel.LegalPleading", 0};
inline CIntSetting sts_PdfProcMode{"Kernel.Pdf.ProcessingMode", 0};
inline CIntSetting img_textongraphic{"img_textongraphic", 0};

// Recognition.
inline CIntSetting sts_SpellLang{"Kernel.OcrMgr.SpellLanguage", -1};  // negative: the page's languages decide
inline CIntSetting sts_ProcessingMode{"Kernel.OcrMgr.ProcessingMode", 0};
inline CIntSetting sts_DetectFillingMethod{"Kernel.OcrMgr.DetectFillingMethod", 1};
inline CIntSetting sts_DetectSingleLanguage{"Kernel.OcrMgr.DetectSingleLanguage", 0};
inline CIntSetting sts_DisableFullPostProc{"Kernel.OcrMgr.DisableFullPostProc", 0};
inline CBoolSetting sts_EnableFCon{"Kernel.OcrMgr.EnableFCon", true};  // the letter-style pass
inline CBoolSetting sts_bSureText{"Kernel.OcrMgr.SureText", false};
inline CBoolSetting sts_quoteInTarvo{"Kernel.Ocr.Quotes.ByShape", false};
inline CIntSetting sts_quoteWiderPartRate{"Kernel.Ocr.Quotes.WiderPartRate", 150};  // percent
inline CBoolSetting sts_ArabicFindDoubleDot{"Kernel.Ocr.Arabic.FindDoubleDot", false};
inline CBoolSetting spell_AddInternationalDict{"spell_AddInternationalDict", false};

// Images and colour.
inline CIntSetting sts_RetainColor{"Kernel.RetainColor", 0};  // 0 none, 1 the page's colours, 2 only light on dark
inline CBoolSetting sts_RetainColor_UseLocalBGColor{"Kernel.RetainColor.UseLocalBGColor", false};
inline CBoolSetting sts_imgAWBPostProcEnabled{"Kernel.Img.AWBPostProcess", false};
inline CBoolSetting sts_imgLineRemovalDetectOnly{"Kernel.Img.LineRemoval.DetectOnly", false};

}  // namespace zelk
