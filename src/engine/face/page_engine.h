// What the engine keeps with a page from zone location to the end of post-processing.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/pdf/tag_zones.h"
#include "engine/model/choice/classifier_name.h"
#include "engine/run/parse_flags.h"
#include "engine/run/progress.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

class BK_WORD;
class CLASSAPI;
class CROSSING_LINE;

// What the host asks of zone location.
struct ParseRequest {
  PageDescriptor descriptor;
  ParseFlags flags;
  ProgressCallback callback = nullptr;
  void* context = nullptr;
};

struct PageRegions {
  POLY_BASE_LIST tree;  // the page region at the root, with its regions and outlines
  // Both point into the tree.
  POLY_BASE_ILIST text;
  POLY_BASE_ILIST non_text;
};

// A byte for each cell of 8 x 8 pixels, row by row. Empty when there is no such map.
using PageCellMap = std::vector<std::uint8_t>;
inline constexpr int page_cell_side = 8;
constexpr ImageSize page_cell_counts(ImageSize page) {
  return {page.width / page_cell_side + 2, page.height / page_cell_side + 2};
}

class TarvoFaceClass : public EngineData {
 public:
  // Copies the page's bilevel image; `image_result` tells whether that went well.
  TarvoFaceClass(CPage& host_page, const ParseRequest& parse_request);
  TarvoFaceClass(const TarvoFaceClass&) = delete;
  TarvoFaceClass& operator=(const TarvoFaceClass&) = delete;
  ~TarvoFaceClass() override;

  const Palette* palette() const { return colour_table ? &*colour_table : nullptr; }
  // Tells the host how far zone location has come, in percent of what lies beyond `start_percent`. Anything but ok
  // means that it is to stop with that result.
  RECERR report_progress(int percent) const;

  CPage& page;
  ParseRequest request;
  RECERR image_result = RECERR::ok;
  int start_percent = 0;
  CLASSIFIER_NAME classifier = CLASSIFIER_NAME::COUNT;  // for the page parse; COUNT is none

  // Only while zone location runs.
  CImage image_copy;
  PIXELS page_image;     // a view of image_copy
  CImage palette_image;  // the colour indices of a palette page
  PageCellMap zone_cell_map;

  // The results. A page turned for its vertical text shares the regions of the real one.
  std::shared_ptr<PageRegions> regions = std::make_shared<PageRegions>();
  POLY_BASE_LIST page_regions;  // margins and frames
  POLY_BASE_LIST signature_areas;
  DLIST<BK_WORD> word_boxes;
  std::array<DLIST<CROSSING_LINE>, 4> crossing_lines;  // by direction
  FILLINGMETHOD filling_method = FILLINGMETHOD::print;
  float page_gradient = 0;
  std::optional<CLetterCont> page_parse_letters;

  POLY_BASE_LIST colour_regions;
  std::optional<Palette> colour_table;
  CImage background_image;  // of a palette page
  CImage cell_map_image;    // for the MRC layers, as are the next two
  std::vector<tagRECT> region_colours;
  bool mrc_map_built = false;
  bool palette_page = false;

  CPdfTagZones tag_zones;
  bool tagged_pdf = false;  // the layout comes from the page's structure tags

  // Zone location has run to its end, and recognition, which uses the regions up, has not begun.
  bool ready_to_read = false;
  bool repeat_decomposition = false;  // asked for at a debug break

 private:
  RECERR copy_page_image();
};

inline std::unique_ptr<TarvoFaceClass> new_tarvo_face(CPage& page, const ParseRequest& request) {
  return std::make_unique<TarvoFaceClass>(page, request);
}

// Null before zone location and after the data were released.
inline TarvoFaceClass* face_of(const CPage& page) { return static_cast<TarvoFaceClass*>(page.engine_data()); }

void release_face_images(TarvoFaceClass& face);
// Destroys the page's engine object, if it has one, and clears the zones' links to its regions.
void free_tarvo_data(CPage& page);
void clear_zone_region_links(CPage& page);

// Has the language pack set up the classifier for the page parse. Without a page there is none.
void select_pparse_classifier(TarvoFaceClass& face, CPage* page);
// May be null.
CLASSAPI* face_classifier(const TarvoFaceClass& face);

}  // namespace zelk
