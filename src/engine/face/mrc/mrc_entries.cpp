// The exported MRC entries. The separation works on a copy of the page, which leaves the caller's as it was.
#include <memory>
#include <span>
#include <utility>

#include "engine/colour/mrc/background_consolidation.h"
#include "engine/face/mrc/layer_pipeline.h"
#include "engine/face/mrc/memory_layers.h"
#include "engine/face/zelk.h"
#include "engine/run/global_info.h"
#include "host/services/engine_lock.h"
#include "host/services/mrc_settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Moves the image into one that the caller owns. The link to the page is cut first, because the
// working copy ends before the caller uses the image. An empty image becomes a null pointer.
CImage* hand_over(CImage& image) {
  image.SetParentPage(nullptr);
  return image.empty() ? nullptr : new CImage(std::move(image));
}

// The list is guarded by DeleteMrcLayers until it is complete, so an allocation that throws
// halfway also frees the layers made before it.
MrcLayerList* hand_over(std::span<PageLayer> layers) {
  std::unique_ptr<MrcLayerList, decltype(&DeleteMrcLayers)> list(new MrcLayerList, DeleteMrcLayers);
  list->layers = new MrcLayer[layers.size()];
  for (PageLayer& made : layers) {
    // The count grows as each layer is begun, so a clean-up after an exception visits just the
    // entries that were reached.
    MrcLayer& layer = list->layers[list->count++];
    // The layer's own frame may be coarser than the page's: with a scale of 2, an edge at 10 is
    // handed over as 20.
    layer = {.left = made.scale * made.rect.left,
             .top = made.scale * made.rect.top,
             .right = made.scale * made.rect.right,
             .bottom = made.scale * made.rect.bottom,
             .colour = made.colour,
             .kind = made.kind};
    layer.image = hand_over(made.image);
    layer.mask = hand_over(made.mask);
  }
  return list.release();
}

// An engine object is tied to the page it was made for, so the parse of the copy moves into a new one.
std::unique_ptr<TarvoFaceClass> face_with_parse_of(TarvoFaceClass& parsed, CPage& page) {
  std::unique_ptr<TarvoFaceClass> face = new_tarvo_face(page, parsed.request);
  release_face_images(*face);
  face->regions = parsed.regions;
  face->page_regions = std::move(parsed.page_regions);
  face->word_boxes = std::move(parsed.word_boxes);
  face->colour_table = parsed.colour_table;
  face->region_colours = parsed.region_colours;
  // The next request reads this flag in get_mrc_layers_new to decide whether the parse can be used
  // again.
  face->mrc_map_built = true;
  return face;
}

// Leaves the page a parse for the next request if the settings want that and there is one that fits it.
void settle_engine_data(CPage& page, CPage& copy) {
  TarvoFaceClass* face = face_of(copy);
  // The selector may have resampled the copy's bilevel image. A parse made for the copy then has
  // outlines in another frame than the page's and is given up, while one made for the page itself
  // is kept whatever the sizes.
  const bool fits = GetImgSize(copy, IMAGEINDEX::bilevel) == GetImgSize(page, IMAGEINDEX::bilevel);
  if (!sts_bMRCEnableKeepTarvodata || !face || !face->mrc_map_built || (!fits && &face->page != &page)) {
    return free_tarvo_data(page);
  }
  // Data made for this page goes straight back. Data made for the copy is carried over into a new
  // engine object, since the copy is about to end.
  page.set_engine_data(&face->page == &page ? copy.take_engine_data() : face_with_parse_of(*face, page));
  page.set_has_mrc_map(true);
}

RECERR get_mrc_layers_new(CPage& page, MrcRequests requests, const tagRECT* area, MrcLayerList*& list) {
  // A cancellation left from an earlier run would otherwise stop this one.
  GlobalInfo::cancel = false;
  MrcClass state;
  // This has to be settled before the engine data moves to the copy. Data without a finished map
  // is freed, so the copy starts either with a whole parse or with none.
  state.engineDataTaken = face_of(page) && face_of(page)->mrc_map_built;
  if (!state.engineDataTaken) free_tarvo_data(page);

  CPage copy(page);
  // From here until settle_engine_data the caller's page has no engine data of its own.
  copy.set_engine_data(page.take_engine_data());
  copy.DeleteLine(-1);
  copy.DeleteFrame(-1);
  copy.FreeUserZoneBuffer();
  // Exceptions become a result code here, not just in the exported entry, so that the steps below
  // also run after a failure.
  const RECERR result = catch_exceptions([&] { return create_mrc_layers(state, copy, requests, area); });
  // The copy ends with this function, so the global page must be the caller's again.
  GlobalInfo::set_hpage(&page);
  settle_engine_data(page, copy);
  if (result == RECERR::ok) list = hand_over(state.layers);
  return result;
}

}  // namespace

// The output is set to null before anything else can fail, so a caller finds either a whole list
// or null. The engine lock is held until the return, and a call that cannot get it answers busy.
RECERR GetMrcLayersNew(RECPAGESTRUCT* page, unsigned flags, const tagRECT* area, MrcLayerList** layers) {
  if (!layers) return kRecSetError(RECERR::bad_parameter);
  *layers = nullptr;
  if (!CPage::CheckHandle(page)) return RECERR::invalid_page_handle;
  const EngineLock lock = lock_engine();
  if (!lock) return kRecSetError(RECERR::busy);
  // This outer catch covers what the inner one does not, such as copying the page and handing over
  // the layers.
  return catch_exceptions([&] { return get_mrc_layers_new(*page, MrcRequests::from_bits(flags), area, *layers); });
}

// Frees the images and masks along with the list, so a caller who wants to keep one has to take it
// out and leave null in its place. A null list is fine.
RECERR DeleteMrcLayers(MrcLayerList* layers) {
  if (!layers) return RECERR::ok;
  for (const MrcLayer& layer : std::span(layers->layers, layers->count)) {
    delete layer.image;
    delete layer.mask;
  }
  delete[] layers->layers;
  delete layers;
  return RECERR::ok;
}

RECERR GetMrcMemLayers(RECPAGESTRUCT* page, MrcMemLayerList** layers) {
  if (!layers) return kRecSetError(RECERR::bad_parameter);
  *layers = nullptr;
  if (!CPage::CheckHandle(page)) return RECERR::invalid_page_handle;
  return catch_exceptions([&] {
    if (!page->mrc_state()) page->set_mrc_state(std::make_unique<MrcClass>());
    return RECERR::no_engine_data;
  });
}

// A null or empty list counts as success and leaves `page` unwritten. In the other cases with a
// valid `page`, it receives the new page, or null if loading failed.
RECERR LoadMrcMemLayers(const MrcMemLayerList* layers, RECPAGESTRUCT** page) {
  if (!layers || layers->count < 1) return RECERR::ok;
  if (!page) return kRecSetError(RECERR::bad_parameter);
  std::unique_ptr<CPage> made;
  const RECERR result = catch_exceptions([&] { return load_mrc_mem_layers(*layers, made); });
  *page = made.release();
  return result;
}

// The data blocks and the array are freed as raw storage, without destructors, so they must come
// from `::operator new`. The list itself must come from plain `new`.
RECERR DeleteMrcMemLayers(MrcMemLayerList* layers) {
  if (!layers) return RECERR::ok;
  for (int i = 0; i < layers->count; ++i) ::operator delete(layers->layers[i].data);
  ::operator delete(layers->layers);
  delete layers;
  return RECERR::ok;
}

RECERR DeleteMrcInfo(EngineData* state) {
  delete state;
  return RECERR::ok;
}

// The page argument is not used. The result is a new image that the caller owns, and it stays null
// if there is no picture, if the picture is bilevel or if the work throws.
RECERR ConsolidateBG(RECPAGESTRUCT*, int mode, const CImage* picture, unsigned merge_limit, CImage** result) {
  if (!result) return kRecSetError(RECERR::bad_parameter);
  *result = nullptr;
  if (!picture || picture->empty()) return RECERR::no_image;
  if (picture->bits_per_pixel() == 1) return RECERR::image_is_bilevel;
  return catch_exceptions([&] {
    *result = new CImage(consolidate_bg(BgConsolidation{mode}, *picture, static_cast<int>(merge_limit)));
    return RECERR::ok;
  });
}

}  // namespace zelk
