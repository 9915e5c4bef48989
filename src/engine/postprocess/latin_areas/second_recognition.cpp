// The Latin reading of a whole Asian page is good enough to show where the Latin text is, but the ideographs around it
// have spoilt its spacing and its line statistics. So the Latin areas are copied to a blank page, which is read again,
// and that reading takes their place in the Asian one.

#include "engine/postprocess/latin_areas/second_recognition.h"

#include <memory>
#include <utility>
#include <vector>

#include "engine/postprocess/latin_areas/comparison.h"
#include "engine/postprocess/latin_areas/latin_areas_debug.h"
#include "host/page/letter_merge.h"
#include "host/page/recognition.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Takes the marked records out of the container and copies their ink. False when none of them has any width.
bool cut_out_latin_letters(const CImage& source, CLetterCont& container, const std::vector<bool>& marked,
                           CImage& target) {
  std::vector<LETTER> kept;
  bool any_cut = false;
  for (int index = 0; index < container.size(); ++index) {
    const LETTER& letter = container.GetText()[index];
    if (!marked[index]) {
      kept.push_back(letter);
    } else if (letter.width > 0) {
      target.paste(letter.left, letter.top, source, letter.rect());
      any_cut = true;
    }
  }
  container.Attach(std::move(kept));
  return any_cut;
}

// Only the zones of the Asian reader are read again. The others are there to keep the zone numbers.
void copy_zones_for_latin_reader(const CPage& page, CPage& latin_page) {
  for (CZone zone : page.ocr_zones()) {
    zone.region = nullptr;
    if (zone.module == RECOGNITIONMODULE::asian) {
      zone.module = RECOGNITIONMODULE::latin;
    } else {
      zone.filling_method = FILLINGMETHOD::no_text;
      zone.type = ZONETYPE::graphic;
    }
    latin_page.InsertUserZone(-1, std::move(zone));
  }
  latin_page.SetPageDescriptor(user_zones_only_page);
  latin_page.SetEnabledLanguages({});
}

RECERR read_as_latin(CPage& latin_page) {
  // The page holds scraps of text, and a letter that stands alone there is no speck.
  const SettingsScope scope{{sts_bSureText, true}, {sts_DisableFullPostProc, 1}};
  const RECERR result = catch_exceptions([&] { return kRecRecognizeU8(latin_page); });
  return failed(result) ? kRecSetError(result, "Error in Asian-English merge") : result;
}

RECERR recognize_latin_areas(const CPage& page, const CImage& image, const latin_areas::LatinAreas& areas,
                             CLetterCont& letters, CLetterCont& latin_letters) {
  const auto cuttings = std::make_shared<CImage>(image.size(), image.resolution(), image.bits_per_pixel());
  CLetterCont asian_rest = letters, latin_rest = latin_letters;
  const bool cut_asian = cut_out_latin_letters(image, asian_rest, areas.asian, *cuttings);
  const bool cut_latin = cut_out_latin_letters(image, latin_rest, areas.latin, *cuttings);
  if (!cut_asian && !cut_latin) return RECERR::ok;

  CPage latin_page;
  latin_page.Attach(IMAGEINDEX::preprocessed, std::make_shared<CImage>(image));
  latin_page.Attach(IMAGEINDEX::bilevel, cuttings);
  copy_zones_for_latin_reader(page, latin_page);
  const RECERR result = read_as_latin(latin_page);
  latin_areas::dump_letters(page, "_input.lcst", asian_rest);
  latin_areas::dump_letters(page, "_input.lcsm", latin_page.GetLetters());
  if (result != RECERR::ok) return result == RECERR::no_ocr_zones ? RECERR::ok : result;

  letters = move_trv_letters_to_tsh(letters, areas.asian, latin_page.GetLetters());
  latin_letters = std::move(latin_rest);
  latin_areas::dump_letters(page, "_output.lcsa", letters);
  return RECERR::ok;
}

}  // namespace

RECERR get_latin_areas(CPage& page, CLetterCont& letters) {
  CLetterCont* latin_letters = page.GetLatinLetters();
  if (!latin_letters) return RECERR::ok;
  latin_areas::dump_letters(page, "_input0.lcst", letters);
  latin_areas::dump_letters(page, "_input0.lcsf", *latin_letters);
  latin_areas::dump_recognition_image(page);
  if (letters.empty() || latin_letters->empty()) return RECERR::ok;

  const CImage* image = page.CreateImage(IMAGEINDEX::recognition);
  if (!image) return kRecSetError(RECERR::no_image);
  const auto areas = latin_areas::compare_latin_asian_letters(*image, latin_letters->GetText(), letters.GetText());
  return recognize_latin_areas(page, *image, areas, letters, *latin_letters);
}

}  // namespace zelk
