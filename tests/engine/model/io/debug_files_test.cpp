#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "engine/model/font/font_manager.h"
#include "engine/model/io/box_export.h"
#include "engine/model/io/outline_file.h"
#include "host/base/data_file.h"
#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

std::vector<std::uint8_t> bytes_of(const std::string& path) {
  const LoadedFile file = LoadedFile::open(path).value();
  return {file.bytes().begin(), file.bytes().end()};
}

class DebugFiles : public testing::Test {
 protected:
  DebugFiles() {
    line.region().type = REGN_TYPE::TEXT;
    line.read_as(u"oié");
    line.break_words(6);
    std::filesystem::create_directories(folder);
  }
  ~DebugFiles() override {
    font_mgr.shutdown();
    std::filesystem::remove_all(folder);
  }

  bool save() { return write_cg_file(path, line.tree()); }

  ClumpLine line{{".....#.......", "###.......###", "#.#..#....#..", "###..#....###"}, 2, {8, 2, 0, 10}};
  const std::string folder = testing::TempDir() + "zelk_debug_files_" + std::to_string(getpid());
  const std::string path = folder + "/page";
};

TEST_F(DebugFiles, AnOutlineFileComesBackWithItsLinks) {
  POLY_STEP& ring = *line.clump(0).first_outline()->as<POLY_STEP>();
  POLY_STEP& hole = *ring.children.front()->as<POLY_STEP>();
  CHOP_DETAIL::save_minormax(ring.start, -1, false, ring, 0, ring.chop_pts())
      ->set_partner(CHOP_DETAIL::save_minormax(hole.start, 1, false, hole, 0, hole.chop_pts()), 0);
  line.group(1).choices.push_front(std::make_unique<CLASS_CH>(u'j', CLASSIFIER_NAME::RCOMB, -12340))->slp = -300;
  line.text_line().baseline.count = BSPLINE::max_segments;
  line.region().language = LANGUAGES::french;
  line.region().character_filter = 6;
  line.region().main_font = 1;
  FONT_STAT_LIST fonts;
  fonts.emplace_back()->x_height.mean = 21;
  font_mgr.setup_font_list(fonts, {});
  ASSERT_TRUE(save());
  font_mgr.shutdown();

  POLY_BASE_LIST tree;
  ASSERT_TRUE(read_cg_file(path, tree));
  POLY_REGN& region = *tree.front()->as<POLY_REGN>();
  EXPECT_EQ(art_of(render_tree(region, 26, 8)), art_of(render_tree(line.region(), 26, 8)));
  EXPECT_EQ(font_mgr.get_x_height(1), 21);
  EXPECT_TRUE(region.language == LANGUAGES::french && region.character_filter == 6 && region.main_font == 1);

  const CLUMP& dotted = *region.clumps.front()->next();
  EXPECT_EQ(dotted.outlines.size(), 2);
  EXPECT_EQ(dotted.groups.front()->end, dotted.next());
  EXPECT_EQ(dotted.first_choice()->class_lp(), -12340);
  EXPECT_TRUE(dotted.groups.front()->top_choice->is(u'i'));
  const WORDBRK& second_word = *region.wordbrks.front()->next();
  EXPECT_EQ(second_word.first_clump->first_char(), u'é');
  EXPECT_EQ(second_word.ending_words().front(), region.wordbrks.front()->words.front());
  const CHOP_PT& point = *region.clumps.front()->first_outline()->as<POLY_STEP>()->chop_pts().front();
  EXPECT_TRUE(point.dir == -1 && point.is_mutual() && point.partner->outline->is_hole());

  ASSERT_TRUE(write_cg_file(path + "2", tree));
  EXPECT_EQ(bytes_of(path + "2"), bytes_of(path));
}

TEST_F(DebugFiles, ATruncatedOutlineFileFailsAndADamagedOneDoesNoHarm) {
  ASSERT_TRUE(save());
  const std::vector<std::uint8_t> whole = bytes_of(path);
  for (std::size_t place = 0; place < whole.size(); place += 3) {
    POLY_BASE_LIST tree;
    ASSERT_TRUE(save_file(path, std::span(whole).first(place)));
    EXPECT_FALSE(read_cg_file(path, tree)) << place;

    std::vector<std::uint8_t> damaged = whole;
    damaged[place] ^= 0xFF;
    ASSERT_TRUE(save_file(path, damaged));
    std::ignore = read_cg_file(path, tree);
  }
}

TEST_F(DebugFiles, BoxFilesKeepTheirLayout) {
  line.group(0).top_choice->set_string(u"fi");
  line.clump(0).set_flag(CLUMP_FLAGS::fixed_pitch);
  CLUMP& space = *line.word(0).end_clump();
  (space.groups.empty() ? space.make_clumpgrp(space.next()) : space.groups.front())
      ->choices.emplace_back(CLASSIFIER_NAME::SYSTEM, 0, u' ');
  ASSERT_TRUE(write_xy_boxes(path, line.regions(), {}));

  const std::vector<std::uint8_t> bytes = bytes_of(path);
  ASSERT_EQ(bytes.size(), 90u + 4 * 36);
  const std::vector<std::uint8_t> first{0, 0, 0, 5, 0, 2, 0, 7,   0xFF, 0xFE, 0,   0,
                                        0, 6, 0, 8, 0, 0, 0, 'f', 0,    0x20, 0xC0};
  EXPECT_EQ(std::vector(&bytes[90], &bytes[90 + first.size()]), first);

  const BoxFile file = read_xybox_file(path).value();
  EXPECT_EQ(file.head.count, 4u);
  EXPECT_EQ(file.boxes[1].advance, 10);
  EXPECT_EQ(file.boxes[3].code, 248);
  EXPECT_EQ(file.boxes[3].break_before, BoxBreak::space);
}

TEST_F(DebugFiles, AnOutlineFileGivesItsBestPathsOrElseItsFirstCandidates) {
  const auto boxes = [&] { return save() ? read_cgfile_to_xyboxlist(path).value().size() : 0; };
  EXPECT_EQ(boxes(), 3u);
  line.group(1).set_flag(CLUMPGRP_FLAGS::best_path);
  EXPECT_EQ(boxes(), 1u);
}

}  // namespace
}  // namespace zelk::test
