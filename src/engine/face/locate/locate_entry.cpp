// The choice between the bilevel parse, the palette parse and none at all.
#include "engine/face/locate/locate_entry.h"

#include "engine/face/locate/palette_parse.h"
#include "engine/face/zelk.h"
#include "engine/run/global_info.h"
#include "host/page/page_lines.h"
#include "host/page/tables/ruled/table_finder.h"
#include "host/services/log.h"
#include "host/services/mrc_settings.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Values of sts_PdfProcMode.
constexpr int pdf_as_picture = 3;
constexpr int pdf_as_picture_with_text = 4;
// A bit of sts_DecompTableFlags.
constexpr int parse_tables_after_location = 0x8;

// Only a page with PDF information, an automatic descriptor and no palette image qualifies.
// locate_zones then makes a single graphic zone and runs no parse at all.
bool is_one_picture(const CPage& page, PageDescriptor descriptor) {
  return (sts_PdfProcMode == pdf_as_picture || sts_PdfProcMode == pdf_as_picture_with_text) && page.GetPdfInfo() &&
         descriptor.automatic() && !page.GetImage(IMAGEINDEX::palette);
}

void insert_page_sized_graphic(CPage& page) {
  const ImageSize size = GetImgSize(page, IMAGEINDEX::bilevel);
  CZone zone(ZONETYPE::graphic, {0, 0, size.width, size.height});
  zone.filling_method = FILLINGMETHOD::no_text;
  page.InsertOCRZone(0, std::move(zone));
}

// Undoes what a parse did to the bilevel image.
void renew_bilevel_image(CPage& page) {
  // The old image has to go first, so that the page makes a new one instead of keeping the one the
  // parse has changed.
  page.DropImage(IMAGEINDEX::bilevel);
  page.CreateImage(IMAGEINDEX::bilevel);
}

// The palette parse refuses a page whose layout its structure tags give.
RECERR parse_palette_page(CPage& page, const ParseRequest& request) {
  log_message(LogLevel::trace, "road: palette");
  const RECERR result = palette_page_parse(page, request);
  // Only a refusal on account of projected tags leads on to the bilevel road. Every other result,
  // failures included, goes back to the caller as it is.
  if (result != RECERR::page_parse_refused || page.GetTaggedPdfInfo() != TAGGED_PDF_INFO::projected) return result;
  renew_bilevel_image(page);
  page.SetPreprocFlags(page.GetPreprocFlags() | PreprocFlag::machine_print);
  return locate_zones_worker(page, request);
}

// A form goes straight to the bilevel parse. With a positive graphics mode the bilevel parse is a
// trial: if its zones fail the check against the PDF's graphics and text, they are dropped and the
// page is parsed again from a fresh image.
RECERR parse_page(CPage& page, const ParseRequest& request) {
  if (request.descriptor.form) return locate_zones_worker(page, request);
  if (page.GetPdfGraphicsMode() > 0) {
    const RECERR result = locate_zones_worker(page, request);
    const bool stopped = GlobalInfo::cancel || result == RECERR::cancelled || result == RECERR::stopped_by_callback;
    // The mode is read again after the parse, because a negative value now lets the result stand
    // without the check. A cancelled run must not start a second parse either.
    if (stopped || page.GetPdfGraphicsMode() < 0 || pdf_auto_parse_ok(page)) return result;
    page.FreeOCRZoneBuffer();
    renew_bilevel_image(page);
    // The mode is 0 from here on, so a later call does not repeat the trial.
    page.pdf().graphics_mode = 0;
  }
  return page.GetImage(IMAGEINDEX::palette) ? parse_palette_page(page, request) : locate_zones_worker(page, request);
}

// The tables are parsed with the voted lines, but the page keeps those it had.
void parse_tables_with_voted_lines(CPage& page) {
  // A copy is needed, since the page's own list is changed before it is put back.
  const std::vector<RLINE> saved(page.lines().begin(), page.lines().end());
  TarvoFaceClass* face = face_of(page);
  VoteLines(&page, face ? &face->regions->tree : nullptr, face ? &face->regions->non_text : nullptr, nullptr);
  TableParse(page, false);
  replace_page_lines(page, saved);
}

}  // namespace

RECERR locate_zones(CPage& page, ParseRequest request) {
  GlobalInfo::cancel = false;
  if (request.flags.has(ParseFlag::no_progress)) request.callback = nullptr;
  if (sts_bMRCEnablePageparseExtend) request.flags.set(ParseFlag::mrc_extension);
  // This is asked before the descriptor is adjusted below, so it judges what the host requested.
  if (is_one_picture(page, request.descriptor)) {
    insert_page_sized_graphic(page);
    return RECERR::ok;
  }

  if (request.descriptor.table_text_apart && !request.descriptor.form) {
    request.descriptor.tables = PageDescriptor::Expect::none;
  }
  const PageDescriptor own_descriptor = page.GetPageDescriptor();
  // The page carries the request's descriptor only while the parse runs. Exceptions are turned
  // into a result code on the next line, so the page's own descriptor is put back after a throw as
  // well.
  page.SetPageDescriptor(request.descriptor);
  const RECERR result = catch_exceptions([&] { return parse_page(page, request); });
  page.SetPageDescriptor(own_descriptor);

  if (result == RECERR::ok && (sts_DecompTableFlags & parse_tables_after_location)) parse_tables_with_voted_lines(page);
  // The engine object is fetched from the page only now, because a parse may have replaced it. It
  // may also be null.
  if (TarvoFaceClass* face = face_of(page)) face->ready_to_read = result == RECERR::ok;
  page.SetPageFlag(PageFlag::being_parsed, false);
  // The host sees a single code for a stopped run, whether the callback or a cancel ended it.
  return result == RECERR::stopped_by_callback ? RECERR::cancelled : result;
}

}  // namespace zelk
