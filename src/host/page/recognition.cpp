// Hands a page to the engine that has signed in.

#include "host/page/recognition.h"

#include <atomic>

#include "host/page/page.h"

namespace zelk {
namespace {

// Constant initialisation makes this null before any dynamic initialiser runs, so an early sign-in
// is not overwritten.
constinit std::atomic<PageRecogniser> page_recogniser = nullptr;

}  // namespace

PageRecogniser set_page_recogniser(PageRecogniser recogniser) { return page_recogniser.exchange(recogniser); }

RECERR kRecRecognizeU8(CPage& page) {
  // Loaded once, so the null test and the call see the same pointer even if another thread
  // exchanges it.
  const PageRecogniser recognise = page_recogniser;
  if (!recognise) return kRecSetError(RECERR::not_supported);
  if (!page.CreateImage(IMAGEINDEX::bilevel) || !page.CreateImage(IMAGEINDEX::recognition))
    return kRecSetError(RECERR::no_image);
  // Old letters would otherwise hide an empty result below; the early returns above leave them in
  // place.
  page.GetLetters() = {};
  const RECERR result = recognise(page);
  // An engine's own error passes through unchanged, with or without letters.
  return result == RECERR::ok && page.GetLetters().empty() ? RECERR::no_ocr_zones : result;
}

}  // namespace zelk
