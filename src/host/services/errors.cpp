/*
 * Turns result codes into words and keeps, for each thread, the last code that was recorded.
 * kRecSetError logs a code, remembers it and hands it back, so a caller can do all three in its
 * return statement. GetImgErrorCode reads that record, which a later success does not reset.
 * s_halt goes the way of a warning instead and does not itself touch the record.
 */
#include "host/services/errors.h"

#include <string>

#include "host/base/printable.h"
#include "host/services/log.h"

namespace zelk {
namespace {

thread_local RECERR last_error = RECERR::ok;

struct Description {
  RECERR code;
  const char* text;
};

// Searched by code, so the order of rows is free. A new enumerator needs a row here, or it is
// logged as "unknown error".
constexpr Description descriptions[] = {
    {RECERR::ok, "no error"},
    {RECERR::no_more_splitters, "no table splitter left"},
    {RECERR::no_ocr_zones, "page has no zones"},
    {RECERR::file_open_failed, "cannot open a file"},
    {RECERR::out_of_memory, "out of memory"},
    {RECERR::general_failure, "internal failure"},
    {RECERR::bad_parameter, "bad parameter"},
    {RECERR::not_supported, "not supported"},
    {RECERR::busy, "busy with a page"},
    {RECERR::cancelled, "cancelled"},
    {RECERR::stopped_by_callback, "stopped by the progress callback"},
    {RECERR::language_data_unusable, "language data unusable"},
    {RECERR::no_engine_data, "no engine data for the page"},
    {RECERR::exception_caught, "exception caught"},
    {RECERR::page_parse_refused, "page parse refused"},
    {RECERR::time_limit, "decomposition time limit"},
    {RECERR::image_is_bilevel, "a grey or colour image is needed"},
    {RECERR::no_region_data, "no region data for the page"},
    {RECERR::image_buffer_failed, "cannot allocate a work buffer"},
    {RECERR::bad_resolution, "resolution out of range"},
    {RECERR::no_image, "page has no image"},
    {RECERR::no_edge_image, "cannot make the edge image"},
    {RECERR::wrong_image_depth, "wrong image depth"},
    {RECERR::image_allocation_failed, "cannot allocate an image"},
    {RECERR::image_too_large, "image wider or higher than 32767 pixels"},
    {RECERR::zone_conflict, "zones in conflict"},
    {RECERR::bad_page, "bad page"},
    {RECERR::invalid_page_handle, "invalid page handle"},
};

}  // namespace

const char* describe(RECERR code) {
  for (const Description& description : descriptions) {
    if (description.code == code) return description.text;
  }
  // Also the answer for a value of its own with which a progress callback stopped a run.
  return "unknown error";
}

// The default for `where` is evaluated at the call, so the log names the place that reported the
// failure. `detail` is an argument and not part of the format, so a percent sign in it starts no
// conversion. The code is remembered even when the log is off.
RECERR kRecSetError(RECERR code, std::string_view detail, std::source_location where) {
  log_message(LogLevel::error, "%s:%u: %s (0x%08X) %s", where.file_name(), static_cast<unsigned>(where.line()),
              describe(code), static_cast<unsigned>(code), printable(detail).c_str());
  return last_error = code;
}

RECERR GetImgErrorCode() { return last_error; }

// `warn` takes one line without a line end, so 12 and "bad row\n\n" become "internal error 12: bad
// row".
void s_halt(int number, std::string_view message) {
  while (message.ends_with('\n')) message.remove_suffix(1);
  warn("internal error " + std::to_string(number) + ": " + std::string(message));
}

}  // namespace zelk
