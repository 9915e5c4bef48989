// Pages through GetMrcLayersNew, judged by painting their layers together again.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "engine/colour/colour_distance.h"
#include "engine/colour/mrc/page_layer.h"
#include "engine/face/mrc/selector.h"
#include "host/image/image_ops.h"
#include "host/image/palette.h"
#include "host/services/mrc_settings.h"
#include "tests/pages/read_page.h"
#include "tests/support/colour_page.h"

namespace zelk::test {
namespace {

using enum MrcLayerKind;
using testing::ElementsAre;

// The usual request of these tests. Colours come at a reduced resolution while the masks stay
// sharp, so the painted page is close to the original only if the masks follow the letters well.
constexpr MrcRequests coarse_layers =
    all_mrc_layers | MrcRequests{MrcRequest::foreground_thirded, MrcRequest::background_thirded};
constexpr tagRECT photograph{760, 330, 1140, 740};
constexpr tagRECT rule{60, 270, 1140, 274};

// Built on first use and shared by the tests, hence const. Grounds are filled before the words
// that stand on them, since a later fill would cover the text. The words list gives the box and
// ink of each word, which count_ghosts and the ink test compare with the layers.
const ColourPage& leaflet() {
  static const ColourPage page = [] {
    ColourPage made({1200, 800});
    made.write({60, 50, 1140, 240}, sample_text, {black_ink, black_ink, red_ink, black_ink, blue_ink});
    made.fill(rule, green_ink);
    made.fill({60, 330, 700, 520}, yellow_tint);
    made.write({90, 355, 670, 500}, u"These words stand in a box with a yellow tint");
    made.fill({60, 560, 700, 740}, navy_ground);
    made.write({90, 585, 670, 720}, u"And these are white on a panel of dark blue", {white_paper});
    made.photograph(photograph);
    // The layout sees only what thresholding keeps.
    for (int x = 0; x < 300; ++x) {
      // Black bars 10 wide and 30 high, one pixel further right each time, join into a wave. It
      // spans about 800 to 1110 across and 380 to 690 down, and so stays inside the photograph.
      const int y = 520 + static_cast<int>(140 * std::sin(x / 17.0));
      made.fill({800 + x, y, 810 + x, y + 30}, black_ink);
    }
    return made;
  }();
  return page;
}

// How much the engine knows of the page when it is asked for the layers.
enum class Stage { picture_only, thresholded, located, read };

// The picture is prepared once, but each call makes a page of its own that a test may change. The
// comparisons rely on the order of the Stage enumerators: a page starts with its images, loses
// those that its stage does not know yet, and from located on goes through the engine.
std::unique_ptr<CPage> leaflet_at(Stage stage) {
  static const PreparedPage prepared = prepare_page(leaflet().scan(), {.dpi = standard_dpi});
  std::unique_ptr<CPage> page = make_page(prepared);
  if (stage < Stage::located) page->DropImage(IMAGEINDEX::recognition);
  if (stage < Stage::thresholded) page->DropImage(IMAGEINDEX::bilevel);
  if (stage < Stage::located) return page;
  // EXPECT rather than ASSERT, because ASSERT returns without a value and cannot stand in a
  // function that returns a page.
  EXPECT_EQ(LocateTarvoZones(page.get(), automatic_page.bits(), 0, nullptr, nullptr), RECERR::ok);
  if (stage < Stage::read) return page;
  EXPECT_EQ(TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0), RECERR::ok);
  EXPECT_EQ(TarvoPostProcess(0, page.get(), false, false, false, 0), RECERR::ok);
  return page;
}

// The page has a colour picture and nothing else: no bilevel image, zones or resolution beyond
// that of the picture.
std::unique_ptr<CPage> page_showing(CImage picture) {
  auto page = std::make_unique<CPage>();
  page->Attach(IMAGEINDEX::preprocessed, std::make_shared<CImage>(std::move(picture)));
  return page;
}

// Asks for the layers on construction and deletes the list at the end. Copying is ruled out
// because two owners would delete the same list.
class Layers {
 public:
  explicit Layers(CPage& page, MrcRequests requests = coarse_layers, const tagRECT* area = nullptr)
      : result(GetMrcLayersNew(&page, requests.bits(), area, &list_)) {}
  Layers(const Layers&) = delete;
  ~Layers() { DeleteMrcLayers(list_); }

  std::span<const MrcLayer> all() const {
    return list_ ? std::span(list_->layers, list_->count) : std::span<MrcLayer>();
  }
  // There is no check here, and all() is empty when no list was made, so a test should assert the
  // result or the kinds before it indexes.
  const MrcLayer& operator[](int index) const { return all()[index]; }

  std::vector<MrcLayerKind> kinds() const {
    std::vector<MrcLayerKind> kinds;
    for (const MrcLayer& layer : all()) kinds.push_back(layer.kind);
    return kinds;
  }

  // Paints the layers in list order onto a page that starts out blank, so a later layer covers an
  // earlier one wherever its mask is set. The layer's edges are rounded to whole pixels, and its
  // image and mask, which may have other resolutions, are stretched to that rectangle.
  CImage painted(ImageSize size) const {
    CImage page(size, {}, 24);
    for (const MrcLayer& layer : all()) {
      const auto at = [](double edge) { return static_cast<int>(std::lround(edge)); };
      const tagRECT rect{at(layer.left), at(layer.top), at(layer.right), at(layer.bottom)};
      const ImageSize extent{rect.width(), rect.height()};
      CImage colours(extent, {}, 24);
      // The flat colour serves a layer without an image; where there is an image, the next step
      // paints over it.
      colours.FillRect(nullptr, static_cast<int>(layer.colour));
      if (layer.image) colours.ConvertImageArea(stretched(*layer.image, extent, Stretch::nearest), 24);
      // Without a mask this is an empty image, and the test below then rests on what GetPixel
      // gives for a pixel outside it. Any value other than 0 in the smoothly stretched mask counts
      // as set.
      const CImage mask = layer.mask ? stretched(*layer.mask, extent, Stretch::smooth) : CImage();
      for (int y = 0; y < extent.height; ++y) {
        for (int x = 0; x < extent.width; ++x) {
          if (mask.GetPixel(x, y) != 0) page.SetPixel(rect.left + x, rect.top + y, colours.GetPixel(x, y));
        }
      }
    }
    return page;
  }

 private:
  // Must stay declared before result. Members are initialised in the order of declaration, and the
  // call that sets result writes to this pointer; the other way round, nullptr would overwrite the
  // list and it would leak.
  MrcLayerList* list_ = nullptr;

 public:
  const RECERR result;
};

// The ratio of peak signal to noise, in decibels, of two colour images.
double likeness(const CImage& a, const CImage& b, const tagRECT& area) {
  // Adds up the squared differences of single bytes, three to a pixel, so both images must have 24
  // bits. Equal images leave 0 here and the division then gives infinity, which the test with one
  // thread looks for.
  double squares = 0;
  for (int y = area.top; y < area.bottom; ++y) {
    for (int x = 3 * area.left; x < 3 * area.right; ++x) squares += std::pow(a.row(y)[x] - b.row(y)[x], 2);
  }
  return 10 * std::log10(255.0 * 255 * 3 * static_cast<double>(area.area()) / squares);
}

// For layers of a whole page only, as they are painted at the size of its picture.
double likeness(const Layers& layers, const CPage& page) {
  const CImage& picture = *page.GetImage(IMAGEINDEX::preprocessed);
  return likeness(layers.painted(picture.size()), picture, picture.bounds());
}

// The words of which a trace is left in the background.
int count_ghosts(const CImage& background) {
  // Measures the spread of grey levels within the box of a word. The fractiles pass over the
  // darkest and the lightest hundredth, so a few stray pixels make no ghost. The boxes are in
  // leaflet pixels, hence the stretching to that size.
  constexpr int visible = 30;
  const CImage ground = stretched(background, leaflet().image.size(), Stretch::nearest);
  return static_cast<int>(std::ranges::count_if(leaflet().words, [&](const ColourWord& word) {
    const PixelCounts greys = ImageHistogram(ground, &word.box);
    return level_fractile(greys, 0.99) - level_fractile(greys, 0.01) > visible;
  }));
}

// Sets settings and tunables by name until the end of the scope.
class ScopedChoices {
 public:
  // A choice is "name=value", or a bare name that stands for the value 1. A name that THRESHOLD
  // knows is used as it is; another gets "Kernel.MRC." in front. "UseBGDilatation=2" is split into
  // the name and "2", and "UseImagette" is set to "1".
  explicit ScopedChoices(const std::vector<std::string>& choices) {
    for (const std::string& choice : choices) {
      const std::string name = choice.substr(0, choice.find('='));
      const std::string key = THRESHOLD::find(name).empty() ? "Kernel.MRC." + name : name;
      EXPECT_EQ(set_value(key, name == choice ? "1" : choice.substr(name.size() + 1)), SetResult::done) << choice;
      keys_.push_back(key);
    }
  }
  ~ScopedChoices() {
    // Whatever is found under a key is reset and no earlier value is remembered, so a nested scope
    // should choose other keys than the one around it.
    for (const std::string& key : keys_) std::ranges::for_each(THRESHOLD::find(key), &THRESHOLD::reset);
  }

 private:
  std::vector<std::string> keys_;
};

TEST(MrcLayers, EveryWayOfPartingKeepsThePageAndClearsTheBackground) {
  const struct {
    Stage stage;
    std::vector<std::string> choices;
    // In decibels. A floor of 25 allows a root mean square error of about 14 levels out of 255,
    // one of 22 about 20, and one of 18 about 32. Rows that lose more detail set a lower floor.
    double min_likeness = 25;
  } ways[] = {
      {Stage::read, {}},
      {Stage::read, {"SelectorfromLetter"}},
      {Stage::read, {"SelectorfromLetter", "MultiSelectorLayer", "Selector.SubSample=2", "UseBGDilatation"}, 18},
      {Stage::read, {"PageparseExtend", "UseImagette", "KeepTarvodata"}},
      {Stage::located, {"PageparseExtend", "UseImagette", "MultiSelectorLayer", "Kernel.RetainColor"}, 22},
      {Stage::located, {"NewFGCreate", "NewBGCreate", "BgConsolidationGauss", "BgConsolidation=2"}},
      {Stage::located, {"MultiSelectorLayer", "UseImagette", "UseBGDilatation=2"}, 22},
      {Stage::located, {"MultiSelectorLayer", "mrc_fg_new_layer=0", "mrc_fg_kusz"}, 22},
      {Stage::located, {"MultiSelectorLayer", "mrc_fg_new_layer=2", "BgConsolidation=3"}, 22},
      {Stage::located, {"MultiSelectorLayer", "NewFGCreate", "mrc_fg_new_THR=2"}},
      {Stage::located, {"UseBigSelector", "BgConsolidationGauss", "mrc_bilateral=0"}, 20},
      {Stage::located,
       {"Selector.SubSample=2", "Foreground.SubSample=2", "Background.SubSample=2", "UseBGDilatation"},
       22},
      {Stage::located, {"NewSelectorCreate", "mrc_selector_new_THR=1", "mrc_setjapanlanguage=0"}},
      {Stage::thresholded, {"UseBigSelector", "UseImagette"}},
      {Stage::thresholded, {"Version=21", "MultiSelectorLayer", "mrc_erozdilwithoutnoise"}, 22},
      {Stage::picture_only, {"Version=21", "SelectorFastBin"}, 22},
      {Stage::picture_only, {"MultiSelectorLayer"}, 22},
  };
  for (const auto& [stage, choices, min_likeness] : ways) {
    SCOPED_TRACE(testing::PrintToString(choices));
    // Must come before the page is made, so that the choices also hold while the leaflet is
    // located and read. Being declared first, it is also destroyed last.
    const ScopedChoices scope(choices);
    const std::unique_ptr<CPage> page = leaflet_at(stage);
    const Layers layers(*page);
    ASSERT_EQ(layers.result, RECERR::ok);
    // The ghosts are counted in the image of layer 0, so this has to be the background.
    ASSERT_EQ(layers[0].kind, background);
    EXPECT_GT(likeness(layers, *page), min_likeness);
    EXPECT_EQ(count_ghosts(*layers[0].image), 0);
  }
}

// The mask with the most set pixels within a word's box is taken as the word's own, and its colour
// must be nearer to the ink of that word than to the other inks. The second half repeats the
// request with one thread and expects the same picture.
TEST(MrcLayers, EachInkGetsAMaskOfItsColourWithAnyNumberOfThreads) {
  const ScopedChoices scope({"MultiSelectorLayer"});
  const std::unique_ptr<CPage> page = leaflet_at(Stage::located);
  const Layers layers(*page);
  const std::vector<RGB8> inks{black_ink, red_ink, blue_ink, green_ink, white_paper};
  const auto ink_at = [&](const tagRECT& box) {
    // Layer 0 is the background and is left out; the others are expected to have a mask.
    const auto most = std::ranges::max_element(layers.all().subspan(1), {}, [&](const MrcLayer& layer) {
      // From page to layer coordinates. No scaling is applied, so the masks have to be at the
      // resolution of the page.
      const tagRECT within = box.moved(-static_cast<int>(layer.left), -static_cast<int>(layer.top));
      return ImageHistogram(*layer.mask, &within)[1];
    });
    // A layer's colour need not equal an ink exactly, so the nearest one is taken.
    return *std::ranges::min_element(inks, {},
                                     [&](RGB8 ink) { return rgb_distance(ink, RGB8::from_packed(most->colour)); });
  };
  for (const ColourWord& word : leaflet().words)
    EXPECT_EQ(ink_at(word.box), word.ink) << word.box.left << ' ' << word.box.top;
  EXPECT_EQ(ink_at(rule), green_ink);
  // Five inks allow ten layers, the background included. This keeps an ink from being scattered
  // over many masks.
  EXPECT_LE(layers.all().size(), 2 * inks.size());

  ASSERT_EQ(set_value("Kernel.Threads", "1"), SetResult::done);
  const Layers serial(*page);
  THRESHOLD::find("Kernel.Threads").front()->reset();
  const CImage& sharp = leaflet().image;
  // Infinite means that the squared differences add up to 0: the two paintings agree in every
  // byte.
  EXPECT_TRUE(std::isinf(likeness(serial.painted(sharp.size()), layers.painted(sharp.size()), sharp.bounds())));
}

TEST(MrcLayers, APictureBecomesAnImagetteAtFullResolution) {
  const ScopedChoices scope({"UseImagette"});
  for (const Stage stage : {Stage::located, Stage::thresholded}) {
    const std::unique_ptr<CPage> page = leaflet_at(stage);
    const Layers layers(*page);
    const CImage& picture = *page->GetImage(IMAGEINDEX::preprocessed);
    EXPECT_EQ(layers.kinds().back(), imagette);
    // More than 60 decibels is a root mean square error of about a quarter of a level, although
    // the request asks for coarse layers. The rectangle is shrunk first to keep away from the edge
    // of the photograph.
    EXPECT_GT(likeness(layers.painted(picture.size()), picture, photograph.grown(-100, -100)), 60);
  }
}

TEST(MrcLayers, OnAPalettePageTheImagettesLieUnderTheText) {
  const ScopedChoices scope({"UseImagette"});
  const std::unique_ptr<CPage> page = leaflet_at(Stage::thresholded);
  // Copied before the picture on the page is replaced. The comparison at the end needs this 24-bit
  // image, because likeness reads three bytes to a pixel.
  const CImage scan = *page->GetImage(IMAGEINDEX::preprocessed);
  const auto indexed = std::make_shared<CImage>(ImgTransformPalette(leaflet().image));
  page->Attach(IMAGEINDEX::preprocessed, indexed);
  page->Attach(IMAGEINDEX::palette, indexed);
  const Layers layers(*page);
  ASSERT_EQ(layers.result, RECERR::ok);
  // The imagette comes right after the background here and a foreground comes last, so that the
  // text is painted over it. In the test before this one the imagette is last.
  EXPECT_EQ(layers[1].kind, imagette);
  EXPECT_EQ(layers.kinds().back(), foreground);
  EXPECT_GT(likeness(layers.painted(scan.size()), scan, scan.bounds()), 22);
}

TEST(MrcLayers, FlagsAndSettingsChooseTheResolutions) {
  const std::unique_ptr<CPage> page = leaflet_at(Stage::located);
  using enum MrcRequest;
  // The picture is 1200 wide and the widths fit four pixels to one dpi. A maximum of 100 holds the
  // background at 400 instead of the halved 600, a minimum of 60 raises the foreground to 240 from
  // 1200 / 9 = 133, and a limit of 200 brings the selector to 800.
  const struct {
    MrcRequests reductions;
    std::vector<std::string> choices;
    // Foreground and background follow a limited selector: at 800 the halved background is 400
    // wide. The big selector is three times the page width, and a foreground limited to 200 dpi
    // and then halved is 400. Where halving and thirding are both asked for, halving wins.
    int background, foreground, selector;  // widths
  } cases[] = {
      {{foreground_halved, foreground_thirded, background_quartered}, {}, 300, 600, 1200},
      {background_halved, {"Background.MaxDPI=100", "Foreground.SubSample=9", "Foreground.MinDPI=60"}, 400, 240, 1200},
      {background_halved, {"Selector.SubSample=1", "Selector.LimitDPI=200", "Foreground.SubSample=1"}, 400, 800, 800},
      {{},
       {"UseBigSelector", "Foreground.SubSample=2", "Foreground.LimitDPI=200", "Background.MaxDPI=0"},
       1,
       400,
       3600},
  };
  for (const auto& expected : cases) {
    const ScopedChoices scope(expected.choices);
    const Layers layers(*page, all_mrc_layers | expected.reductions);
    // Asserted because the lines below read two layers, with their images and a mask, without
    // further checks.
    ASSERT_THAT(layers.kinds(), ElementsAre(MrcLayerKind::background, MrcLayerKind::foreground));
    EXPECT_THAT((std::vector{layers[0].image->width(), layers[1].image->width(), layers[1].mask->width()}),
                ElementsAre(expected.background, expected.foreground, expected.selector));
  }
}

TEST(MrcLayers, AnAreaOfAGreyPageIsPartedOnItsOwnAndThePageStaysAsItWas) {
  const ScopedChoices scope({"SelectorFastBin"});
  CImage grey;
  grey.ConvertImageArea(leaflet().scan(), 8);
  const std::unique_ptr<CPage> page = page_showing(grey);
  // Put there to see whether the page's own lines survive the request.
  page->InsertLine(-1, {});
  const tagRECT area{30, 30, 1170, 260};
  const Layers layers(*page, coarse_layers, &area);
  ASSERT_THAT(layers.kinds(), ElementsAre(background, foreground));
  EXPECT_EQ(layers[1].image->bits_per_pixel(), 8);
  CImage part;
  // The same cut-out in 24 bits to compare with. The layers are placed relative to the area, so
  // they are painted at its size and not at that of the page.
  part.ConvertImageArea(grey, 24, &area);
  EXPECT_GT(likeness(layers.painted(part.size()), part, part.bounds()), 19);

  // Asks for the whole page as well before the page is checked. The engine has to find text
  // without a bilevel image or zones here, and nothing it makes for that may remain on the page.
  EXPECT_EQ(Layers(*page).result, RECERR::ok);
  EXPECT_EQ(ImageHistogram(*page->GetImage(IMAGEINDEX::preprocessed)), ImageHistogram(grey));
  EXPECT_EQ(page->GetImage(IMAGEINDEX::bilevel), nullptr);
  EXPECT_EQ(page->OCRZoneCount(), 0);
  EXPECT_EQ(page->LineCount(), 1);
}

TEST(MrcLayers, AParseIsKeptForTheNextRequestOnlyWhenAskedFor) {
  const ScopedChoices scope({"PageparseExtend", "UseImagette"});
  for (const Stage stage : {Stage::located, Stage::thresholded}) {
    const std::unique_ptr<CPage> page = leaflet_at(stage);
    {
      const ScopedChoices keep({"KeepTarvodata"});
      EXPECT_EQ(Layers(*page).result, RECERR::ok);
      // A request for the background alone is refused, and the refusal must leave the kept parse
      // in place.
      EXPECT_EQ(Layers(*page, MrcRequest::background).result, RECERR::bad_parameter);
      EXPECT_TRUE(page->engine_data() && page->has_mrc_map());
      // Only the page that was located before has text lines to count for its first zone.
      EXPECT_EQ(GetLineNumber(page.get(), 0) > 0, stage == Stage::located);
    }
    // With KeepTarvodata reset, this request still works with the kept parse and clears it away
    // when done.
    EXPECT_GT(likeness(Layers(*page), *page), 25);
    EXPECT_FALSE(page->engine_data() || page->has_mrc_map());
    // The regions went with the engine data, so a pointer left in a zone would dangle.
    for (const CZone& zone : page->ocr_zones()) EXPECT_EQ(zone.region, nullptr);
  }
}

TEST(MrcLayers, PagesWithoutInkGiveABackgroundOrAReason) {
  const CImage blank = ColourPage({300, 200}, yellow_tint).scan();
  for (const char* choice : {"Version=22", "Version=21", "MultiSelectorLayer"}) {
    const ScopedChoices scope({choice});
    // The temporary page lives until the end of the full expression, and so outlasts the layers
    // made from it.
    EXPECT_THAT(Layers(*page_showing(blank)).kinds(), ElementsAre(background)) << choice;
    // For so small a page just the presence of a background is required, and further layers are
    // allowed.
    EXPECT_THAT(Layers(*page_showing(CImage({2, 2}, {}, 8))).kinds(), testing::Contains(background)) << choice;
  }
  EXPECT_THAT(Layers(*page_showing(CImage({1, 40}, {}, 24))).kinds(), ElementsAre(background));

  // Overlaps the 300 by 200 page but reaches past its right and lower edges, and that is enough to
  // be refused.
  const tagRECT outside{200, 100, 400, 300};
  EXPECT_EQ(Layers(*page_showing(blank), coarse_layers, &outside).result, RECERR::bad_parameter);
  // A loaded page is expected to have zones, whereas a page with nothing but a picture is parted
  // without them.
  EXPECT_EQ(Layers(*load(blank)).result, RECERR::no_ocr_zones);
  EXPECT_EQ(Layers(*page_showing(CImage({50, 50}, {}, 1))).result, RECERR::image_is_bilevel);
  EXPECT_EQ(Layers(*page_showing(CImage({50, 50}, {0, 0}, 8))).result, RECERR::bad_resolution);
  EXPECT_EQ(Layers(*std::make_unique<CPage>()).result, RECERR::no_image);
  MrcLayerList* list = nullptr;
  EXPECT_EQ(GetMrcLayersNew(nullptr, all_mrc_layers.bits(), nullptr, &list), RECERR::invalid_page_handle);
}

TEST(MrcSelector, SmoothingAveragesToTheRightAndDownwards) {
  CImage image({3, 3}, {}, 8);
  // Gives 0, 11, 20 / 31, 40, 51 / 60, 71, 80. The first pixel becomes (0 + 11 + 31 + 40) / 4 =
  // 20, rounded down. In the last column and row just two pixels are averaged, as in (20 + 51) / 2
  // = 35, and the corner keeps its 80.
  for (int i = 0; i < 9; ++i) image.SetPixel(i % 3, i / 3, 10 * i + i % 2);
  filter_2x2(image);
  std::vector<int> levels;
  for (int i = 0; i < 9; ++i) levels.push_back(image.GetPixel(i % 3, i / 3));
  EXPECT_THAT(levels, ElementsAre(20, 30, 35, 50, 60, 65, 65, 75, 80));
}

}  // namespace
}  // namespace zelk::test
