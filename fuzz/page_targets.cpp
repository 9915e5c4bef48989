// Pages: image files, their preparation, and the whole road through the exported entries.

#include <random>

#include "engine/face/zelk.h"
#include "fuzz/drawing.h"
#include "fuzz/files.h"
#include "fuzz/pdf_content.h"
#include "fuzz/print.h"
#include "fuzz/targets.h"
#include "host/image/image_ops.h"
#include "host/page/page_loader.h"
#include "host/page/preparation/image_file.h"
#include "host/services/log.h"
#include "host/services/settings.h"

namespace zelk::fuzz {
namespace {

// Each part of a page's input has its own bytes, so that a mutation of one leaves the others.
constexpr std::size_t part_size = 32;

// A file that is refused with ImageFileError is a normal outcome. Any other exception leaves the
// function and so counts as a fault.
void fuzz_image_file(ByteSpan input) try {
  constexpr int max_pages = 4;
  constexpr int max_pixels_prepared = 1 << 16;
  const ImageFile file(write_scratch_file("image", input));
  for (int index = 0; index < std::min(file.page_count(), max_pages); ++index) {
    const CImage image = file.read_page(index);
    // Larger pages are still decoded, but preparing them would slow each run. The limit equals 256
    // by 256 pixels.
    if (image.bounds().area() <= max_pixels_prepared) make_page(prepare_page(image));
  }
} catch (const ImageFileError&) {
}

struct Scan {
  CImage picture;
  PreparationOptions options;
};

// Takes one part for its choices and then all the rest for the picture, so a caller must cut off
// its own parts before this call.
Scan draw_scan(Input& input) {
  constexpr int resolutions[] = {300, 300, 300, 300, 300, 200, 150, 400, 600, 72, 1200, 1};
  Input choices(input.bytes(part_size));
  const ImageSize size{choices.between(1, 900), choices.between(1, 600)};
  Scan scan{draw_picture(size, input), {}};

  if (choices.one_in(4)) {
    // Two zero bytes, or an input that has run out, give 255 for the paper and 0 for the other
    // value.
    const auto paper = static_cast<std::uint8_t>(255 - choices.below(256));
    scan.picture = ImgConvert1to8LUT(scan.picture, {paper, static_cast<std::uint8_t>(choices.below(256))});
    if (choices.one_in(4)) scan.picture.ConvertImageArea(scan.picture, 24);
  }
  const int dpi = choices.one_of(resolutions);
  // The second resolution differs from the first only if one is drawn for it, in one case of
  // eight, and even then it may come out the same.
  scan.picture.set_resolution({dpi, choices.one_in(8) ? choices.one_of(resolutions) : dpi});
  // The picture carries its resolution in any case. The option repeats it only from half the
  // standard upwards, so the lowest ones are met only as a property of the picture.
  if (choices.one_in(4) && dpi >= standard_dpi / 2) scan.options.dpi = dpi;
  return scan;
}

void fuzz_preparation(ByteSpan bytes) {
  Input input(bytes);
  const Scan scan = draw_scan(input);
  make_page(prepare_page(scan.picture, scan.options));
}

// An entry may refuse a page, but nothing may go wrong inside it.
bool succeeds(RECERR result) {
  // These two results end the process. Any other failure is a refusal, and just makes the answer
  // false.
  require(result != RECERR::exception_caught && result != RECERR::out_of_memory, "nothing is thrown in an entry");
  return result == RECERR::ok;
}

// Installed as the warning handler, this makes a warning end the process. The copy is needed
// because a string_view need not end in a null, which require() expects.
void refuse_warning(std::string_view message) { require(false, std::string(message).c_str()); }

PageDescriptor draw_descriptor(Input& choices) {
  using enum PageDescriptor::Expect;
  constexpr PageDescriptor::Expect expectations[] = {automatic, none, one};
  if (!choices.one_in(4)) return automatic_page;
  // The braces fix the order of these five draws, as inputs that were kept depend on it.
  return {choices.one_of(expectations), choices.one_of(expectations), choices.one_of(expectations), choices.one_in(4),
          choices.one_in(4)};
}

// The lower bits are those of ParseFlag.
unsigned draw_parse_flags(Input& choices) {
  constexpr int flag_count = 24;
  unsigned flags = 0;
  // The second flag is tried only after a first, so three draws of four set none. Drawing the same
  // flag twice sets one bit.
  for (int count = 0; count < 2 && choices.one_in(4); ++count) flags |= 1u << choices.below(flag_count);
  return flags;
}

std::vector<SettingsScope::Override> draw_settings(Input& choices) {
  const SettingsScope::Override unusual[] = {{sts_DecompFindSignatureZones, 1},
                                             {sts_DecompFindRotatedText, 1},
                                             {sts_DecompFindCheckboxes, 1},
                                             {sts_DecompRecognizeStrikethroughText, 1},
                                             {sts_LegalPleading, 1},
                                             {sts_DecompTableNGSplitters, 0},
                                             {sts_bSureText, 1},
                                             {sts_quoteInTarvo, 1},
                                             {sts_RetainColor, 1},
                                             {img_textongraphic, 1}};
  std::vector<SettingsScope::Override> settings;
  // Each setting takes one byte, whether or not it is chosen, so the order of the table is part of
  // the meaning of an input. A new entry belongs at the end, and still shifts what is drawn after
  // the settings.
  for (const SettingsScope::Override& setting : unusual) {
    if (choices.one_in(8)) settings.push_back(setting);
  }
  return settings;
}

void add_wishes(CPage& page, Input& choices) {
  constexpr LANGUAGES languages[] = {LANGUAGES::english, LANGUAGES::french, LANGUAGES::german, LANGUAGES::spanish};
  // The types are drawn from 0 up to right_text, so one with a higher number would not be tried.
  constexpr int zone_types = static_cast<int>(ZONETYPE::right_text) + 1;
  constexpr int max_zones = 3;
  if (choices.one_in(16)) page.SetEnabledLanguages({choices.one_of(languages), choices.one_of(languages)});
  // Spent choices answer no here, so the loop ends even if a zone is not accepted and the count
  // stays as it was.
  while (page.UserZoneCount() < max_zones && choices.one_in(4)) {
    const auto type = static_cast<ZONETYPE>(choices.below(zone_types));
    // The area is drawn within the bilevel image, so the page must have one by now.
    page.InsertUserZone(-1, CZone(type, draw_area(GetImgSize(page, IMAGEINDEX::bilevel), choices)));
  }
}

void ask_about_layout(CPage& page) {
  tagRECT margins;
  std::vector<tagRECT> rules;
  // Starts as null, so that the delete below does nothing if the call gives no list.
  CLetterCont* clumps = nullptr;
  succeeds(GetMargins(&page, &margins));
  succeeds(GetFrames(
      &page, [](CELL_INFO*, void*) { return 0; }, nullptr));
  succeeds(GetPPClumps(&page, &clumps));
  delete clumps;
  CreateHorLineRects(&page, &rules);
  for (int zone = 0; zone < page.OCRZoneCount(); ++zone) GetLineNumber(&page, zone);
}

// The image is a copy, so what one service does to it is seen by the next ones but not by the
// page.
void use_image_services(CImage image, Input& choices) {
  const tagRECT area = draw_area(image.size(), choices);
  std::vector<RLINE> rules;
  GeneratedChars(&image);
  succeeds(TarvoSegmentation(
      &image, &area, [](tagRECT*, int, int, int, void*) { return 0; }, nullptr));
  // Drawn in a statement of its own: the order in which a call's arguments are evaluated is not
  // fixed, so two draws within one call could swap their bytes from one compiler to another.
  const int mode = choices.below(256);
  succeeds(TarvoLineRemoval(&image, &area, &rules, mode, choices.below(256), nullptr, 0));
  succeeds(RemoveIncompleteObjects(&image, &area, 0));
}

// Goes through the entries in the order of a real caller: zones, recognition, post-processing,
// output. Each needs the one before, so the first refusal ends the road. The callers free the
// page's data afterwards, however far this came.
void read(CPage& page, Input& choices) {
  const PageDescriptor descriptor = draw_descriptor(choices);
  if (!succeeds(LocateTarvoZones(&page, descriptor.bits(), draw_parse_flags(choices), nullptr, nullptr))) return;
  if (choices.one_in(8)) ask_about_layout(page);
  if (!succeeds(TarvoRecognize(&page, nullptr, nullptr, nullptr, &page.GetLetters(), 0))) return;
  const bool text_only = choices.one_in(8);
  const bool no_bullets = choices.one_in(8);
  const int zone_coordinate_mode = choices.one_in(8) ? -1 : 0;
  if (succeeds(TarvoPostProcess(0, &page, text_only, false, no_bullets, zone_coordinate_mode)))
    succeeds(TarvoPCON1(0, &page));
}

// The input is laid out as 32 bytes of wishes, 32 for the calls, 32 for the scan's choices, and
// the picture from byte 96 on.
void fuzz_page(ByteSpan bytes) {
  Input input(bytes);
  Input wishes(input.bytes(part_size));
  Input calls(input.bytes(part_size));
  const Scan scan = draw_scan(input);

  // Preparation has a target of its own, and would smooth away much of what the engine should meet here.
  const bool is_prepared = wishes.one_in(8) || scan.picture.bits_per_pixel() != 1;
  const std::unique_ptr<CPage> page =
      is_prepared ? make_page(prepare_page(scan.picture, scan.options)) : unprepared_page(scan.picture);
  // This has a name so that it lives to the end of the function, and covers all the calls below.
  const SettingsScope settings(draw_settings(wishes));
  add_wishes(*page, wishes);

  // Set only now, so that a warning during preparation does not count as a fault, while one from
  // the engine does.
  const WarningHandler earlier_handler = set_warning_handler(refuse_warning);
  read(*page, calls);
  FreeTarvoData(page.get(), false);
  if (calls.one_in(8)) use_image_services(*page->CreateImage(IMAGEINDEX::bilevel), calls);
  set_warning_handler(earlier_handler);
}

// What a caller says about a page need have nothing to do with its picture.
void fuzz_pdf_content(ByteSpan bytes) {
  Input input(bytes);
  Input wishes(input.bytes(part_size));
  // Three parts, as draw_pdf_content goes on adding tags until its input is used up. The picture
  // thus begins at byte 160.
  Input claims(input.bytes(3 * part_size));
  const Scan scan = draw_scan(input);
  const std::unique_ptr<CPage> page = make_page(prepare_page(scan.picture, scan.options));
  if (attach_pdf_content(*page, draw_pdf_content(scan.picture.size(), claims)) != RECERR::ok) return;
  add_wishes(*page, wishes);

  const WarningHandler earlier_handler = set_warning_handler(refuse_warning);
  // The calls draw from what add_wishes() left over; there is no separate part for them as in
  // fuzz_page().
  read(*page, wishes);
  FreeTarvoData(page.get(), false);
  set_warning_handler(earlier_handler);
}

// Random pages, on which many choices are the plain one.
std::vector<Bytes> drawn_seeds() {
  constexpr int seed_count = 100;
  // Has its default seed, so every run makes the same inputs.
  std::minstd_rand random;
  std::vector<Bytes> seeds;
  for (int number = 0; number < seed_count; ++number) {
    // The lengths go from 4 to 11 parts, or 128 to 352 bytes. At least a third of the bytes are
    // zero on average, and a zero makes one_in() answer no, which gives the plain choice.
    for (std::uint8_t& byte : seeds.emplace_back((4 + number % 8) * part_size))
      byte = random() % 3 == 0 ? 0 : static_cast<std::uint8_t>(random());
  }
  return seeds;
}

}  // namespace

std::vector<Target> page_targets() {
  return {{"image_file", fuzz_image_file},
          {"preparation", fuzz_preparation, drawn_seeds},
          {"page", fuzz_page, drawn_seeds},
          {"pdf_content", fuzz_pdf_content, drawn_seeds}};
}

}  // namespace zelk::fuzz
