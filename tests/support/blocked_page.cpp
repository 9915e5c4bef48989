#include "tests/support/blocked_page.h"

#include <utility>

#include "engine/face/zelk.h"
#include "engine/layout/blocking/core_setup.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/words/pitch/pitch_decision.h"
#include "engine/layout/words/post_blocking/driver.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/page/page_loader.h"

namespace zelk::test {

std::unique_ptr<CPage> host_page(const RenderedPage& rendered) {
  const PIXELS pixels = bilevel_pixels(rendered);
  PreparedPage prepared;
  prepared.bilevel = *pixels.get_cimage();
  prepared.slope = rendered.lines.empty() ? 0 : rendered.lines.front().slope;
  prepared.input_size = prepared.bilevel.size();
  return make_page(std::move(prepared));
}

BlockedPage::BlockedPage(std::unique_ptr<CPage> host_page, ParseFlags flags) : page(std::move(host_page)) {
  InitTarvo();
  InitRecognition();
  result = LocateTarvoZones(page.get(), automatic_page.bits(), flags.bits(), nullptr, nullptr);
}

BlockedPage::~BlockedPage() { FreeTarvoData(page.get(), false); }

std::vector<BlockedPage::Clumps> BlockedPage::lines() const {
  std::vector<Clumps> lines;
  for (const CZone& zone : page->ocr_zones()) {
    const POLY_REGN* region = region_of_type(zone.region, REGN_TYPE::TEXT);
    if (!region) continue;
    for (const BK_LINE& line : bk_lines(region->textlines)) {
      lines.emplace_back();
      for (const CLUMP& clump : line.clumps) lines.back().push_back(&clump);
    }
  }
  return lines;
}

std::vector<BlockedPage::Clumps> BlockedPage::break_into_words() {
  TarvoFaceClass& face = *face_of(*page);
  POLY_BASE_ILIST& regions = face.regions->text;
  langpack.init_recognition(page.get());
  vectchop_clumps(regions, face_classifier(face));
  accumulate_pitch_histograms(regions);
  setup_core_structures(regions);
  post_blocking(regions, face.word_boxes, nullptr);

  std::vector<Clumps> words(1);
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const CLUMP& clump : region.clumps) {
      if (!clump.is_space()) {
        words.back().push_back(&clump);
      } else if (clump.space() >= get_space_type() || clump.flag(CLUMP_FLAGS::line_end)) {
        words.emplace_back();
      }
    }
  }
  std::erase(words, Clumps{});
  return words;
}

}  // namespace zelk::test
