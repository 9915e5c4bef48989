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

// Layout

// Non-zero looks for handwritten signatures on ruling lines.
inline CIntSetting sts_DecompFindSignatureZones{"Kernel.Decomp.FindSignatureZones", 0};
// Non-zero looks for text that is set sideways on an upright page.
inline CIntSetting sts_DecompFindRotatedText{"Kernel.Decomp.FindRotatedText", 1};
// Reads check boxes as ☐, ☑ or ☒.
inline CBoolSetting sts_DecompFindCheckboxes{"Kernel.Decomp.FindCheckboxes", false};
// Text of fewer lines and fewer characters than this is noise.
inline CIntSetting sts_DecompMinCharCount{"Kernel.Decomp.MinCharCount", 0};
// Longer text is parted into regions of this many lines; 0 leaves it whole.
inline CIntSetting sts_DecompMaxLineCount{"Kernel.Decomp.Hint.MaxLineCount", 0};
// Frees the letters of a word that is struck through from the stroke.
inline CBoolSetting sts_DecompRecognizeStrikethroughText{"Kernel.Decomp.RecognizeStrikethroughText", false};
// Ruling lines are looked for in the grey or colour image. 1: in the bilevel one; 4: in a copy with bolder ink.
inline CIntSetting sts_DecompLineDetection{"Kernel.Decomp.LineDetection.Flags", 0};
// 1 looks for faint ruling lines too, 0 only on Asian pages, and 2 on none.
inline CIntSetting sts_DecompEnhanceGrayImage{"Kernel.Decomp.LineDetection.EnhanceGrayImage", 0};
// 4 looks harder for the short upright rules of forms; 8 gives tables their cells before any text is read.
inline CIntSetting sts_DecompTableFlags{"Kernel.Decomp.Table.Flags", 0};
// 8 looks for no tables without a grid.
inline CIntSetting sts_DecompTableDetectFlags{"Kernel.Decomp.Table.DetectFlags", 0};
// Non-zero parts the cells of a ruled table where their text shows rows without rules.
inline CIntSetting sts_DecompTableNGSplitters{"Kernel.Decomp.Table.NGSplitters", 1};
// The progress from which zone location starts to count on a form, in percent.
inline CIntSetting sts_formDecompProgressMaxPercent{"Kernel.Form.DecompProgressMaxPercent", 0};
// Non-zero keeps narrow columns of text, such as the line numbers of a legal pleading.
inline CIntSetting sts_LegalPleading{"Kernel.LegalPleading", 0};
// 3 and 4 take a page of a PDF file for one picture, or in one with flat colours each image, even if it is blank.
inline CIntSetting sts_PdfProcMode{"Kernel.Pdf.ProcessingMode", 0};
// Non-zero treats a scan like a page that was drawn: text on graphics is kept, and its colours are taken as exact.
inline CIntSetting img_textongraphic{"img_textongraphic", 0};

// Recognition

// The number of the language that CSEL goes by; negative leaves it to the page's languages.
inline CIntSetting sts_SpellLang{"Kernel.OcrMgr.SpellLanguage", -1};
// 1 expects a book, whose main font is regular.
inline CIntSetting sts_ProcessingMode{"Kernel.OcrMgr.ProcessingMode", 0};
// Non-zero finds out how the text got on the paper, unless the caller of zone location forbids it.
inline CIntSetting sts_DetectFillingMethod{"Kernel.OcrMgr.DetectFillingMethod", 1};
// Non-zero has the host's own call to read a page leave out post-processing.
inline CIntSetting sts_DisableFullPostProc{"Kernel.OcrMgr.DisableFullPostProc", 0};
// The letter-style pass.
inline CBoolSetting sts_EnableFCon{"Kernel.OcrMgr.EnableFCon", true};
// All that looks like text is text: no zone of it is dropped as noise, and no letter that stands alone.
inline CBoolSetting sts_bSureText{"Kernel.OcrMgr.SureText", false};
// Tells opening from closing quotation marks...
inline CBoolSetting sts_quoteInTarvo{"Kernel.Ocr.Quotes.ByShape", true};
// ...by their wider end, which is at least this many percent of the other.
inline CIntSetting sts_quoteWiderPartRate{"Kernel.Ocr.Quotes.WiderPartRate", 150};
// Cuts two dots of an Arabic letter apart that have run together.
inline CBoolSetting sts_ArabicFindDoubleDot{"Kernel.Ocr.Arabic.FindDoubleDot", false};
// Loads the names and units that all languages share ahead of their use.
inline CBoolSetting spell_AddInternationalDict{"spell_AddInternationalDict", false};

// Images and colour

// 0 measures no colours, 1 those of the page, and 2 only light text on dark ground.
inline CIntSetting sts_RetainColor{"Kernel.RetainColor", 0};
// Gives text in a zone of unknown colour the ground that was measured round it.
inline CBoolSetting sts_RetainColor_UseLocalBGColor{"Kernel.RetainColor.UseLocalBGColor", false};
// Makes tinted paper white in the colour picture and in all colours that were measured on it.
inline CBoolSetting sts_imgAWBPostProcEnabled{"Kernel.Img.AWBPostProcess", false};
// Where the engine is asked to take ruling lines out of an image, it only finds them.
inline CBoolSetting sts_imgLineRemovalDetectOnly{"Kernel.Img.LineRemoval.DetectOnly", false};

}  // namespace zelk
