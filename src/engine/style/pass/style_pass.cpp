// No letter is judged alone. Letters with the same glyph are found first, and one of each is examined for slant and
// serifs. Words that share glyphs form clusters, which are measured and joined into the page's few fonts. Within a
// font, bold letters stand out against the other letters of their character. Last, the results go into the letters.

#include "engine/style/pass/style_pass.h"

#include <algorithm>

#include "engine/style/groups/cluster_building.h"
#include "engine/style/groups/fixed_pitch.h"
#include "engine/style/groups/style_groups.h"
#include "engine/style/letters/word_table.h"
#include "engine/style/pass/galley.h"
#include "engine/style/pass/glyph_templates.h"
#include "engine/style/weight/bold_italic_pass.h"
#include "host/base/threshold.h"
#include "host/language/character_classes.h"
#include "host/services/log.h"
#include "host/services/settings.h"
#include "host/services/threads.h"

namespace zelk::style {
namespace {

constexpr StyleFields all_fields{StyleField::small_capitals, StyleField::pitch, StyleField::face,
                                 StyleField::weight,         StyleField::slant, StyleField::size};
constexpr StyleFields fields_left_by_recognition{StyleField::small_capitals, StyleField::disputed_pitch,
                                                 StyleField::missing_face};

// The StyleField bits to write into letters that this engine read. With 235 the pass also overrules their weight, slant
// and size.
INT_THRESHOLD fcon_attrib_flag{"fcon_attrib_flag", static_cast<int>(fields_left_by_recognition.bits())};

void process_page_batch(PageAnalysis& analysis) {
  mark_small_caps_words(analysis.letters);
  analysis.words = build_word_table(analysis.letters);
  analyse_page_letters(analysis);
  test_fixed_pitch(analysis);
  build_style_groups(analysis);
  decide_group_serif(analysis);
  mark_light_serif_groups(analysis);
  assign_unclustered_runs(analysis);
  bold_italic_pass(analysis);
}

// A word whose letters all share one box is a ligature, and has no letter that could be measured.
void serve_records(std::span<const CPS> stream, Galley& galley) {
  const auto ends_word = [](const CPS& record) { return record.is_control() || record.is_separator(); };
  for (auto first = stream.begin(); first != stream.end();) {
    const auto end = std::find_if(first, stream.end(), ends_word);
    const auto has_first_box = [&](const CPS& record) { return record.box() == first->box(); };
    if (end - first < 2 || !std::all_of(first, end, has_first_box)) {
      std::for_each(first, end, [&](const CPS& record) { galley.md_fc_put(record); });
    }
    if (end == stream.end() || end->control == StreamControl::end) break;
    galley.md_fc_put(*end);
    first = end + 1;
  }
}

PageContainer container_for(const CImage& image) {
  PageContainer container = page_stats_create({.parallel = 64, .first = 20, .second = 0, .wide = 40});
  container.width = image.width();
  container.height = image.height();
  container.resolution = image.resolution().x;
  return container;
}

}  // namespace

bool page_has_unstyled_letters(const CPage& page) {
  return std::ranges::any_of(page.GetText(), [](const LETTER& letter) {
    const std::optional<ChrInfo> info = ChrUGetChrInfo(letter.code);
    return letter.code != LETTER::object_code && (!info || info->script != Script::latin);
  });
}

void fconForLETTER(CPage& page, std::span<const CPS> stream, StyleFields fields) {
  const TraceScope trace("fcon: fconForLETTER");
  if (page_has_unstyled_letters(page)) {
    atmflag4LETTER(page.GetText());
    return;
  }
  const CImage& image = *page.GetImage(IMAGEINDEX::recognition);
  const PageContainer container = container_for(image);
  Facade facade{page, image, container, is_dot_matrix_page(page)};
  PageAnalysis analysis(facade);
  int cursor = 0;
  Galley galley(facade, [&](std::span<GalleyLetter> batch) {
    analysis.letters = batch;
    process_page_batch(analysis);
    cursor = galley_write_back(analysis, page.GetText(), cursor, fields);
  });
  serve_records(stream, galley);
  galley.md_fc_exit();
}

RECERR pcon1(RECPAGESTRUCT* handle) {
  if (!sts_EnableFCon) return RECERR::ok;
  CPage* page = CPage::CheckHandle(handle);
  if (!page) return RECERR::bad_page;
  const std::span<const LETTER> letters = page->GetText();
  if (std::ranges::count(letters, 0, &LETTER::style_lock) == 0) return RECERR::ok;
  const CImage* image = page->GetImage(IMAGEINDEX::recognition);
  if (!image) return kRecSetError(RECERR::no_image);
  if (image->bits_per_pixel() != 1) return kRecSetError(RECERR::wrong_image_depth);

  const bool read_here = std::ranges::count(letters, LETTER::this_engine, &LETTER::source) > 0;
  const RECERR result = catch_exceptions([&] {
    std::vector<CPS> stream = Letter2CPS(letters, *page, *image);
    setTemplIdx2CPS(*image, stream);
    fconForLETTER(*page, stream, read_here ? StyleFields::from_bits(fcon_attrib_flag.value()) : all_fields);
    return RECERR::ok;
  });
  end_templ_pass();
  if (!failed(result)) return RECERR::ok;
  log_message(LogLevel::error, "pcon1 exception catched!\n");
  return RECERR::exception_caught;
}

}  // namespace zelk::style
