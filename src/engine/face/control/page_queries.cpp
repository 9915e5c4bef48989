// The exported entries that tell the host what zone location found.
#include "engine/colour/mrc/tree_rendering.h"
#include "engine/face/page_engine.h"
#include "engine/face/zelk.h"
#include "engine/geometry/region/region.h"
#include "host/services/engine_lock.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Null both for a bad handle and for a page without engine data, so the callers cannot tell the
// two apart.
const TarvoFaceClass* checked_face(CPage* page) { return CPage::CheckHandle(page) ? face_of(*page) : nullptr; }

template <class Query>
RECERR ask_face(CPage* page, Query query) {
  const TarvoFaceClass* face = checked_face(page);
  return face ? catch_exceptions([&] { return query(*face); }) : RECERR::no_engine_data;
}

// Succeeds only if the page has exactly one region of this type. The margins are written on each
// match, so with two regions they hold the last one although the call fails; they may be used only
// after ok.
RECERR face_margins(const TarvoFaceClass& face, tagRECT& margins) {
  int count = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(face.page_regions)) {
    if (region.type != REGN_TYPE::NOIS) continue;
    margins = to_rect(region.box);
    ++count;
  }
  return count == 1 ? RECERR::ok : RECERR::no_engine_data;
}

// Goes depth first and reports a frame before the frames inside it. A step node is left out
// together with all that hangs below it, since the loop moves on before the recursion.
void report_frames(const POLY_BASE_LIST& nodes, FrameCallback callback, void* context) {
  for (const POLY_BASE& node : nodes) {
    if (node.is_step()) continue;
    const POLY_REGN* region = node.as<POLY_REGN>();
    if (region && region->type == REGN_TYPE::BOXR && !region->box.is_empty()) {
      // The frame is a local of this pass, so the callback must copy what it wants to keep.
      CELL_INFO frame;
      frame.rect = to_rect(region->box);
      frame.left = frame.top = frame.right = frame.bottom = {.colour = no_colour};
      callback(&frame, context);
    }
    report_frames(node.children, callback, context);
  }
}

// Draws the outlines below the signature node on an empty canvas, cuts out the area and wraps the
// cutting in a new page. The result is set only at the end, so after a failure it is still the
// null that GetSignatureImage put there.
RECERR draw_signature(const TarvoFaceClass& face, int index, RECPAGESTRUCT*& result, tagRECT& area) {
  if (index < 0 || index >= face.signature_areas.size()) return kRecSetError(RECERR::bad_parameter);
  const POLY_BASE& signature = *face.signature_areas.begin()[index];
  const POLY_REGN* region = signature.as<POLY_REGN>();
  // The area serves twice: it is handed back to the caller, and it is the rectangle cut out of the
  // drawing below.
  if (region && region->type == REGN_TYPE::SIGN) area = to_rect(region->box);
  const CImage* source = face.page.GetImage(IMAGEINDEX::bilevel);
  if (!source) return kRecSetError(RECERR::no_image);

  // The canvas is as large as the whole page image, because the outlines are in page coordinates;
  // it is cut down only after drawing.
  PIXELS drawing(source->width(), source->height(), 1, source->resolution().x, source->resolution().y);
  render_unflagged_outline_contours(signature.children, drawing);
  auto image = std::make_shared<CImage>();
  if (!image->GetImageArea(*drawing.get_cimage(), &area)) return kRecSetError(RECERR::bad_parameter);
  auto page = std::make_unique<CPage>();
  page->Attach(IMAGEINDEX::preprocessed, std::move(image));
  // From here on the page belongs to the caller.
  result = page.release();
  return RECERR::ok;
}

}  // namespace

RECERR GetMargins(RECPAGESTRUCT* page, tagRECT* margins) {
  if (!margins) return kRecSetError(RECERR::bad_parameter);
  return ask_face(page, [&](const TarvoFaceClass& face) { return face_margins(face, *margins); });
}

RECERR GetFrames(RECPAGESTRUCT* page, FrameCallback callback, void* context) {
  if (!callback) return kRecSetError(RECERR::bad_parameter);
  return ask_face(page, [&](const TarvoFaceClass& face) {
    const CallBackScope scope;
    report_frames(face.regions->tree, callback, context);
    return RECERR::ok;
  });
}

// Gives -1 for anything that is not a text zone with a region, including an index out of range. A
// text zone without lines gives 0.
int GetLineNumber(RECPAGESTRUCT* page, int zone) {
  if (!checked_face(page) || zone < 0 || zone >= page->OCRZoneCount()) return -1;
  const POLY_REGN* region = outline_cast<POLY_REGN>(page->OCRZone(zone).region);
  return region && page->OCRZone(zone).type == ZONETYPE::text ? region->textlines.size() : -1;
}

RECERR GetCountSignatureArea(RECPAGESTRUCT* page, int* count) {
  if (!count) return kRecSetError(RECERR::bad_parameter);
  return ask_face(page, [&](const TarvoFaceClass& face) {
    *count = face.signature_areas.size();
    return RECERR::ok;
  });
}

RECERR GetSignatureImage(RECPAGESTRUCT* page, int index, RECPAGESTRUCT** signature, tagRECT* area) {
  // Cleared before the checks, so that a call that fails early does not leave an old pointer
  // behind.
  if (signature) *signature = nullptr;
  if (!signature || !area) return kRecSetError(RECERR::bad_parameter);
  return ask_face(page, [&](const TarvoFaceClass& face) { return draw_signature(face, index, *signature, *area); });
}

RECERR GetPPClumps(RECPAGESTRUCT* page, CLetterCont** letters) {
  if (!letters) return kRecSetError(RECERR::bad_parameter);
  *letters = nullptr;
  // The caller gets a copy of its own to delete. Engine data without page-parse letters gives an
  // empty container, not null.
  return ask_face(page, [&](const TarvoFaceClass& face) {
    *letters = new CLetterCont(face.page_parse_letters.value_or(CLetterCont()));
    return RECERR::ok;
  });
}

}  // namespace zelk
