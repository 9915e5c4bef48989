// Asks the engine for the layers, encodes their images and lists them in layers.json.
#include "reader/layer_files.h"

#include <memory>
#include <nlohmann/json.hpp>

#include "engine/face/zelk.h"
#include "host/image/layer_pictures.h"
#include "host/image/png_bytes.h"
#include "host/services/log.h"
#include "host/services/mrc_settings.h"

namespace zelk::reader {
namespace {

// At 100 dpi the two pictures cost about as much as the selector; finer ones show the page little better.
constexpr MrcRequests requested_layers =
    all_mrc_layers | MrcRequests{MrcRequest::foreground_thirded, MrcRequest::background_thirded};

// The engine cuts the selector from the recognition image, which has done its work by now. A mask for each colour is
// painted in the full strength of its ink, and is bold enough as it is.
void fit_ink_for_painting(CPage& page) {
  const CImage* picture = page.GetImage(IMAGEINDEX::preprocessed);
  const CImage* ink = page.GetImage(IMAGEINDEX::recognition);
  if (sts_bMRCEnableMultiSelectorLayer || !picture || !ink || picture->bits_per_pixel() == 1 || picture->IsPalette())
    return;
  page.Attach(IMAGEINDEX::recognition, std::make_shared<CImage>(with_stroke_edges(*ink, *picture)));
}

RECERR ask_for_layers(CPage& page, MrcLayerList** list) {
  fit_ink_for_painting(page);
  const RECERR result = GetMrcLayersNew(&page, requested_layers.bits(), nullptr, list);
  if (result != RECERR::no_ocr_zones) return result;
  // A page on which nothing was found still has a background; without this image the engine asks for no zones.
  CPage unread(page);
  unread.DropImage(IMAGEINDEX::recognition);
  unread.GetLetters().Attach({});
  return GetMrcLayersNew(&unread, requested_layers.bits(), nullptr, list);
}

class LayerListing {
 public:
  explicit LayerListing(std::vector<LayerFile>& files) : files_(files) {}

  nlohmann::ordered_json entry_for(const MrcLayer& layer) {
    constexpr const char* kind_names[] = {"background", "foreground", "imagette"};
    const std::string kind = kind_names[static_cast<int>(layer.kind)];
    const bool page_sized = layer.kind != MrcLayerKind::imagette && layer.image;
    const std::string stem = page_sized ? kind : "layer-" + std::to_string(++numbered_);

    nlohmann::ordered_json entry{{"kind", kind}, {"box", {layer.left, layer.top, layer.right, layer.bottom}}};
    if (layer.image) entry["image"] = add_file(stem, *layer.image);
    if (layer.mask) entry["mask"] = add_file(page_sized ? "selector" : stem + "-mask", *layer.mask);
    if (is_colour(layer.colour)) {
      const auto [red, green, blue] = RGB8::from_packed(layer.colour);
      entry["colour"] = formatted("#%02x%02x%02x", red, green, blue);
    }
    return entry;
  }

 private:
  std::string add_file(const std::string& stem, const CImage& image) {
    files_.push_back({stem + ".png", png_bytes(image)});
    return files_.back().name;
  }

  std::vector<LayerFile>& files_;
  int numbered_ = 0;
};

}  // namespace

RECERR make_layer_files(CPage& page, std::vector<LayerFile>& files) {
  MrcLayerList* made = nullptr;
  const RECERR result = ask_for_layers(page, &made);
  const std::unique_ptr<MrcLayerList, decltype(&DeleteMrcLayers)> list(made, DeleteMrcLayers);
  if (result != RECERR::ok) return result == RECERR::image_is_bilevel ? RECERR::ok : result;

  const CImage& picture = *page.GetImage(IMAGEINDEX::preprocessed);
  nlohmann::ordered_json json{{"file", page.GetPathName() ? page.GetPathName() : ""},
                              {"page", page.GetPageNumber() + 1},
                              {"width", picture.width()},
                              {"height", picture.height()},
                              {"dpi", picture.resolution().x}};
  LayerListing listing(files);
  for (const MrcLayer& layer : std::span(list->layers, list->count)) json["layers"].push_back(listing.entry_for(layer));
  // A file's name need not be UTF-8.
  constexpr int one_line = -1;
  const auto on_bad_name = nlohmann::ordered_json::error_handler_t::replace;
  files.push_back({"layers.json", json.dump(one_line, ' ', /*ensure_ascii=*/false, on_bad_name) + '\n'});
  return RECERR::ok;
}

}  // namespace zelk::reader
