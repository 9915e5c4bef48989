// The exported entries that start, stop and drive the engine. Nothing thrown gets past them.
#include "engine/face/control/post_process_stages.h"
#include "engine/face/control/recognition_run.h"
#include "engine/face/locate/locate_entry.h"
#include "engine/face/page_engine.h"
#include "engine/face/zelk.h"
#include "engine/layout/clumplines/blocks/segment_text.h"
#include "engine/model/font/font_manager.h"
#include "engine/postprocess/page/line_vote_entry.h"
#include "engine/postprocess/page/zone_rendering.h"
#include "engine/postprocess/zones/lines_inside_text.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/dictionary_manager.h"
#include "engine/run/global_info.h"
#include "engine/style/pass/glyph_templates.h"
#include "engine/style/pass/style_pass.h"
#include "host/services/engine_lock.h"
#include "host/services/log.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Holds the engine lock from before the handle check until the step has returned, so no other
// thread can free the page's engine data in between. Without the lock the answer is busy and the
// step never starts. What the step throws is turned into an error code by catch_exceptions.
template <class Step>
RECERR run_on_page(RECPAGESTRUCT* page, Step step) {
  const EngineLock lock = lock_engine();
  if (!lock) return kRecSetError(RECERR::busy);
  return CPage::CheckHandle(page) ? catch_exceptions(step) : RECERR::invalid_page_handle;
}

}  // namespace

RECERR InitTarvo() { return RECERR::ok; }
RECERR InitRecognition() { return RECERR::ok; }
RECERR QuitTarvo() { return RECERR::ok; }

// Waits for no running work: if the lock cannot be had, nothing is released and the caller gets
// busy.
RECERR ShutdownRecognition() {
  const EngineLock lock = lock_engine();
  if (!lock) return kRecSetError(RECERR::busy);
  const RECERR result = catch_exceptions([] {
    log_message(LogLevel::trace, "class_mgr.shutdown...\n");
    font_mgr.shutdown();
    class_mgr.shutdown();
    log_message(LogLevel::trace, "dict_mgr.clear...\n");
    dict_mgr.clear();
    style::shutdown_templ_heap();
    return RECERR::ok;
  });
  // The step itself returns only ok, so a failure here means that something was thrown. Whatever
  // code that was given is replaced by exception_caught.
  return failed(result) ? RECERR::exception_caught : RECERR::ok;
}

// Takes no lock, because the run that it is to stop is holding it.
RECERR CancelProcess() {
  GlobalInfo::request_cancel(RECERR::cancelled);
  return RECERR::ok;
}

RECERR LocateTarvoZones(RECPAGESTRUCT* page, unsigned descriptor, unsigned parse_flags, ProgressCallback callback,
                        void* context) {
  return run_on_page(page, [&] {
    // Form pages are refused before anything is located, so the page keeps what it had.
    if (PageDescriptor::from_bits(descriptor).form) return kRecSetError(RECERR::not_supported);
    return locate_zones(*page,
                        {PageDescriptor::from_bits(descriptor), ParseFlags::from_bits(parse_flags), callback, context});
  });
}

RECERR TarvoRecognize(RECPAGESTRUCT* page, ProgressCallback callback, void* context, CLetterCont* zpx_letters,
                      CLetterCont* letters, int trade_off) {
  if (!CPage::CheckHandle(page)) return RECERR::invalid_page_handle;
  const EngineLock lock = lock_engine();
  if (!lock) return kRecSetError(RECERR::busy);
  log_message(LogLevel::trace, ">__TarvoRecognize(hPage=%p, tradeoff=%i);", static_cast<void*>(page), trade_off);
  // The trade-off ends in the log line above; the recognition run does not receive it.
  const RECERR result =
      catch_exceptions([&] { return recognize_page(*page, callback, context, zpx_letters, letters); });
  log_message(LogLevel::trace, "__TarvoRecognize Return 0x%x", static_cast<unsigned>(result));
  return result;
}

RECERR TarvoPostProcess(int /*session*/, RECPAGESTRUCT* page, bool text_only, bool colour_only, bool no_bullets,
                        int zone_coordinate_mode) {
  // Only the low byte counts, read as a signed number. A mode of 0x80 becomes -128 and keeps the
  // overlaps, while 0 and 0x100 both become 0 and let the zones be parted.
  const bool keep_zone_overlaps = static_cast<std::int8_t>(zone_coordinate_mode) < 0;
  return run_on_page(page, [&] {
    return post_process_page(*page, {text_only, colour_only, no_bullets, keep_zone_overlaps});
  });
}

RECERR TarvoPCON1(int /*session*/, RECPAGESTRUCT* page) {
  const EngineLock lock = lock_engine();
  if (!lock) return kRecSetError(RECERR::busy);
  const TraceScope trace("pcon");
  return style::pcon1(page);
}

// A missing tree or region list means that there is nothing to vote on, which is ok.
// Post-processing calls this while its own entry still holds the engine lock, so the lock has to
// admit the same thread again.
RECERR VoteLines(RECPAGESTRUCT* page, POLY_BASE_LIST* tree, POLY_BASE_ILIST* other_regions, const Palette* palette) {
  if (!tree || !other_regions) return RECERR::ok;
  return run_on_page(page, [&] { return vote_page_lines(*page, *tree, *other_regions, palette); });
}

RECERR RenderOCRImage(RECPAGESTRUCT* page, int sync_only) {
  return run_on_page(page, [&] {
    // A page without engine data has no regions to draw, and that counts as success.
    TarvoFaceClass* face = face_of(*page);
    return face ? render_ocr_image(*page, face->regions->text, face->regions->tree, sync_only) : RECERR::ok;
  });
}

// The error code is dropped: a busy engine, a bad handle and an exception all look like a page
// without lines, with a count of 0 and an empty list. With null rects the caller gets the count
// alone.
int CreateHorLineRects(RECPAGESTRUCT* page, std::vector<tagRECT>* rects) {
  std::vector<tagRECT> found;
  run_on_page(page, [&] {
    if (const TarvoFaceClass* face = face_of(*page)) found = create_hor_line_rects(face->regions->tree);
    return RECERR::ok;
  });
  // Has to be taken before the list is moved out.
  const int count = static_cast<int>(found.size());
  if (rects) *rects = std::move(found);
  return count;
}

RECERR SegmentText(RECPAGESTRUCT* page) {
  return run_on_page(page, [&] {
    // Clears a cancellation left over from an earlier run, which would otherwise still stand when
    // this one starts.
    GlobalInfo::cancel = false;
    return segment_text_from_letters(*page);
  });
}

// Pages and images have no locks to release.
RECERR FreeTarvoData(RECPAGESTRUCT* page, bool /*unlock*/) {
  const EngineLock lock = lock_engine();
  if (!lock) return kRecSetError(RECERR::busy);
  // An invalid handle is passed over and still answered with ok; only a busy engine makes this
  // entry fail.
  if (CPage::CheckHandle(page)) free_tarvo_data(*page);
  return RECERR::ok;
}

}  // namespace zelk
