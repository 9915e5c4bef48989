// Takes one page through the engine: it is loaded and prepared, its zones are located, their text is read,
// settled and mended, and the results are carried back into the pixels of the input. Any step that fails ends the page.
#include <algorithm>
#include <atomic>
#include <exception>
#include <new>
#include <utility>

#include "engine/face/zelk.h"
#include "host/page/pdf_info.h"
#include "host/page/recognition.h"
#include "host/page/retain_colour.h"
#include "host/page/tables/table_order.h"
#include "host/pcc/pcc.h"
#include "host/services/settings.h"
#include "reader/layer_files.h"
#include "reader/mending/mending.h"
#include "reader/mending/small_capitals.h"
#include "reader/page_results.h"
#include "reader/page_source.h"
#include "reader/process.h"
#include "reader/sideways_text.h"

namespace zelk::reader {
namespace {

// Each of the engine's steps clears its own cancel flag as it starts, so a cancel between two steps is kept here.
std::atomic<bool> cancel_asked = false;

// The engine counts the reading twice, to 50 while it cuts touching letters and then from 0 for all the rest, and the
// zones of some PDF pages are located twice. A caller's progress never runs back.
class SteadyProgress {
 public:
  int after(const ProgressRecord& record) {
    if (std::exchange(kind_, record.kind) != record.kind) shown_ = 0;
    const int percent = record.kind == ProgressKind::recognition ? share_read(record.percent) : record.percent;
    return shown_ = std::max(shown_, percent);
  }

 private:
  int share_read(int percent) {
    constexpr int end_of_cutting = 50;
    constexpr int share_of_cutting = 20;
    cutting_is_done_ |= percent < last_;
    last_ = percent;
    return cutting_is_done_ ? share_of_cutting + percent * (100 - share_of_cutting) / 100
                            : percent * share_of_cutting / end_of_cutting;
  }

  ProgressKind kind_ = ProgressKind::zone_location;
  int shown_ = 0;
  int last_ = 1;  // so that a 0 at the start means that nothing had to be cut
  bool cutting_is_done_ = false;
};

class Steps {
 public:
  Steps(CPage& page, const Options& options) : page_(page), options_(options) {}
  Steps(const Steps&) = delete;
  Steps& operator=(const Steps&) = delete;
  ~Steps() { FreeTarvoData(&page_, /*unlock=*/false); }

  void locate_zones() {
    require(RECERR::ok);
    // Preparation has already found out whether the page is printed in dots.
    const ParseFlags flags{ParseFlag::no_filling_method};
    require(LocateTarvoZones(&page_, automatic_page.bits(), flags.bits(), on_progress, this));
  }

  void read_text() {
    require(TarvoRecognize(&page_, on_progress, this, /*zpx_letters=*/nullptr, &page_.GetLetters(), /*trade_off=*/0));
    take_underlines_from_text_layer(page_);
    require(TarvoPostProcess(/*session=*/0, &page_, /*text_only=*/false, /*colour_only=*/false, /*no_bullets=*/false,
                             /*zone_coordinate_mode=*/0));
  }

  void measure_styles() { require(TarvoPCON1(/*session=*/0, &page_)); }

  std::vector<LayerFile> layer_files() {
    std::vector<LayerFile> files;
    require(make_layer_files(page_, files));
    return files;
  }

  // To be asked before the text is read, which releases them.
  std::vector<Box> signature_areas() {
    int count = 0;
    if (failed(GetCountSignatureArea(&page_, &count))) return {};
    std::vector<Box> areas;
    for (int index = 0; index < count; ++index) {
      CPage* drawing = nullptr;
      tagRECT area{};
      if (!failed(GetSignatureImage(&page_, index, &drawing, &area))) areas.push_back(in_input_pixels(page_, area));
      delete drawing;
    }
    return areas;
  }

 private:
  // The caller's exception cannot pass through the engine, so it cancels the step and is thrown again afterwards.
  static int on_progress(const ProgressRecord* progress, void* context) {
    Steps& steps = *static_cast<Steps*>(context);
    const Stage stage = progress->kind == ProgressKind::zone_location ? Stage::layout : Stage::reading;
    const int percent = steps.progress_.after(*progress);
    try {
      if (steps.options_.progress && !steps.options_.progress(stage, percent)) cancel_asked = true;
    } catch (...) {
      steps.callers_exception_ = std::current_exception();
      cancel_asked = true;
    }
    return cancel_asked || forked_at_work() ? static_cast<int>(RECERR::cancelled) : 0;
  }

  void require(RECERR result) const {
    if (callers_exception_) std::rethrow_exception(callers_exception_);
    refuse_forked_child();
    if (cancel_asked || result == RECERR::cancelled) throw Cancelled(describe(RECERR::cancelled));
    if (result == RECERR::out_of_memory) throw std::bad_alloc();
    if (result != RECERR::ok) throw Error(describe(result));
  }

  CPage& page_;
  const Options& options_;
  SteadyProgress progress_;
  std::exception_ptr callers_exception_;
};

// The engine measures nothing on a grey picture. It would look for light text in the bilevel image, where preparation
// has made all text black, and white on dark would be reported as black on white.
void show_greys_as_colours(CPage& page) {
  const CImage& picture = *page.GetImage(IMAGEINDEX::preprocessed);
  if (picture.bits_per_pixel() != 8 || page.GetImage(IMAGEINDEX::palette)) return;
  const auto colours = std::make_shared<CImage>();
  colours->ConvertImageArea(picture, 24);
  page.Attach(IMAGEINDEX::preprocessed, colours);
}

// Sideways text that has been turned upright. It is few words, and a letter that stands alone is no speck.
void read_turned_text(CPage& turned) {
  const SettingsScope scope{{sts_bSureText, true}};
  const RECERR result = kRecRecognizeU8(turned);
  if (result == RECERR::cancelled) throw Cancelled(describe(result));
  if (result == RECERR::ok) mend(turned);
}

}  // namespace

Page read_page(const Image& image, const Options& options, int index) {
  const auto turn = take_turn_between_pages();
  cancel_asked = false;
  if (index < 0 || index >= image.page_count()) throw Error("no such page");
  if (options.dpi && (*options.dpi < Options::min_dpi || *options.dpi > Options::max_dpi)) {
    throw Error("impossible resolution");
  }
  const LanguageSet languages = languages_named(options.languages);
  const SettingsScope scope{
      {sts_RetainColor, options.colour ? static_cast<int>(RetainColour::own_colours) : sts_RetainColor.value()}};

  const LoadedPage loaded = image.source_->load(
      index, {.dpi = options.dpi, .keep_colour = options.layers || sts_RetainColor != 0, .languages = languages});
  const PccReceiptScope receipt(loaded.receipt);
  CPage& page = *loaded.page;
  page.SetSource(image.name(), index);
  page.SetEnabledLanguages(languages);
  if (options.colour) show_greys_as_colours(page);

  Steps steps(page, options);
  steps.locate_zones();
  std::vector<Box> signatures = steps.signature_areas();
  if (options.layout_only) {
    move_tables_into_reading_order(page);
    add_sideways_zones(page, loaded.sideways_lines);
  } else {
    steps.read_text();
    mend(page, loaded.underscores);
    const std::vector<std::size_t> small_capitals = capitals_for_small_letters(page.GetText());
    if (options.styles) steps.measure_styles();
    lower_small_capitals(page, small_capitals);
    draw_again(page, loaded.sideways_lines);
    read_sideways_text(page, loaded.sideways_lines, read_turned_text);
  }

  Page result = results_of(page, loaded.input_dpi);
  result.damage = loaded.damage;
  result.signatures = std::move(signatures);
  if (options.layers) result.layers = steps.layer_files();
  return result;
}

void cancel() {
  cancel_asked = true;
  CancelProcess();
}

}  // namespace zelk::reader
