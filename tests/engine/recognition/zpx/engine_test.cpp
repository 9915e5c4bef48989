/*
 * Tests the engine below its public face: the order of its states, its memory, and the loading of
 * shape scripts, charset tables and language files. Inputs are either shipped data files or small
 * ones written in place, and reach the loaders through a MemoryStream. The loaders return a
 * negative error on failure. Engine state persists between calls within a test, so tests that load
 * repeatedly must first clear the languages or reset the charsets_loaded flag.
 */
#include <gmock/gmock.h>

#include "engine/recognition/classify/zpx_face.h"
#include "engine/recognition/zpx/data/char_properties.h"
#include "engine/recognition/zpx/data/charset_table.h"
#include "engine/recognition/zpx/data/data_files.h"
#include "engine/recognition/zpx/data/language_sets.h"
#include "engine/recognition/zpx/passes/classify_char.h"
#include "engine/recognition/zpx/runtime/memory_stream.h"
#include "engine/recognition/zpx/runtime/results.h"
#include "host/base/checksum_trailer.h"
#include "tests/engine/recognition/zpx/started_engine.h"
#include "tests/support/paths.h"
#include "tests/support/rendered_text.h"
#include "training/corpus/random.h"

namespace zelk::test {
namespace {

using ZpxEngine = StartedEngine;

std::vector<std::uint8_t> shipped_file(const char* name) {
  CIoFileObj file;
  file.Open(source_folder() / "data" / name, CIoFileObj::Mode::read);
  const std::vector<std::uint8_t> bytes = file.read_to_end();
  // The checksum trailer is checked and left out here, so damage made by the tests reaches the
  // parsers instead of being caught by the checksum. The contents are a view into the local bytes
  // and must be copied before returning.
  const ByteSpan contents = checked_contents(bytes);
  return {contents.begin(), contents.end()};
}

std::vector<std::uint8_t> script_file() { return shipped_file("latin1.shp"); }

int load_script(ByteSpan bytes) {
  MemoryStream stream(bytes);
  return zpx_load_shape_file(stream);
}

int load_charsets(std::string_view text) {
  MemoryStream stream(text);
  return zpx_load_charset_table(stream);
}

TEST_F(ZpxEngine, RefusesOperationsOutOfOrder) {
  // The fixture has already started the engine, so a second start is refused.
  EXPECT_EQ(zpx_engine_start({}), zpx_error::wrong_state);
  EXPECT_EQ(zpx_begin_recognition(), zpx_error::wrong_state);
  ASSERT_EQ(load_script(script_file()), 1252);
  EXPECT_EQ(load_script(script_file()), zpx_error::script_already_loaded);

  zpx_prepare_recognition(2);
  EXPECT_EQ(zpx_clear_languages(), zpx_error::wrong_state);
  // Options are frozen while recognition is prepared: the call has no effect and verify still
  // reads 1.
  zpx_set_recognition_option(zpx_option::verify, 0);
  EXPECT_EQ(zpx_get_recognition_option(zpx_option::verify), 1);
  zpx_end_recognition();
  EXPECT_EQ(zpx_clear_languages(), 0);

  EXPECT_EQ(zpx_engine_stop(), 0);
  EXPECT_EQ(zpx_engine_stop(), zpx_error::wrong_state);
  // The limit can only be tried after a stop, because a running engine would answer wrong_state
  // instead.
  const ZPX_OPTION_ITEM tight[] = {{zpx_setting::memory_limit, 60000}};
  EXPECT_EQ(zpx_engine_start(tight), zpx_error::out_of_memory);
}

TEST_F(ZpxEngine, PoolsGiveEmptyChunksBackAndTheArenaMergesThem) {
  const std::int64_t used = zpx_memory_stats().used;
  std::vector<void*> blocks;
  for (int index = 0; index < 2000; ++index) {
    // Sizes run from 1 to 900 and alternate between arena and pools; index 200 gives 1 + 1400 %
    // 900 = 501.
    const std::size_t size = 1 + index * 7 % 900;
    blocks.push_back(index % 2 ? zpx_alloc(size) : zpx_alloc_arena(size));
    ASSERT_GE(zpx_block_size(blocks.back()), size);
    // Filling every requested byte would expose blocks that overlap each other or the allocator's
    // own records.
    std::fill_n(static_cast<char*>(blocks.back()), size, 'x');
  }
  // Freeing in random order makes neighbouring blocks become free in either order, which merging
  // has to cope with.
  training::Random(1).shuffle(blocks);
  for (void* block : blocks) zpx_free_block(block);
  EXPECT_EQ(zpx_pools_use(zpx_all_pools).bytes, 0);

  // A request this large needs one contiguous stretch, which leftover fragments could not provide.
  zpx_free_block(zpx_alloc_arena(4'190'000));
  EXPECT_EQ(zpx_memory_stats().used, used);
}

TEST_F(ZpxEngine, ALanguageKeepsOnlyTheLettersOfItsList) {
  EXPECT_EQ(load_charsets("t=T n= \""), zpx_error::bad_charset_header);
  EXPECT_EQ(load_charsets("t=S n= \"far\" 0, 90, 0,\n41,\n\"\"\""), zpx_error::bad_file);
  // Codes are hexadecimal, so 4A, 61 and E9 are J, a and é. The words and quotes after the first
  // code must be skipped without ending the entry.
  ASSERT_EQ(load_charsets("t=S n= \"few\" 0, 7, 0,\n4A, a comment, with \"quotes\"\n61,\n\" \"E9,\n\""), 0);
  ASSERT_GT(load_script(script_file()), 0);
  EXPECT_EQ(zpx_make_language_set(std::array{7}), 7);
  // One language keeps its own number, while a combination gets 256. Language 9 is not in the
  // table and so adds no letters.
  EXPECT_EQ(zpx_make_language_set(std::array{7, 9}), 256);
  zpx_prepare_recognition(zpx_normal_mode);

  std::string letters = zpx_get_charset_string();
  // Only letters are compared, because digits such as 7 stay recognisable without being listed.
  std::erase_if(letters, [](char byte) { return !zpx_char_has_class(zpx_code_of(byte), zpx_letters); });
  EXPECT_EQ(letters, "Ja\xE9");
  EXPECT_TRUE(zpx_char_excluded_variant(0xE9));
  EXPECT_TRUE(zpx_is_recognisable('7'));
}

// Its script has no such letters, but codes that it does not use.
TEST_F(ZpxEngine, VietnameseAddsItsLettersToTheWesternOnes) {
  for (const bool is_enabled : {true, false}) {
    zpx_environment.vietnamese = is_enabled;
    zpx_clear_languages();
    // A charset table counts as loaded until this flag is cleared, and the second round needs to
    // load it again.
    zpx_set_state_flags(ZpxStateFlag::charsets_loaded, false);
    // The listed code 15 is hexadecimal, hence record 21 below.
    ASSERT_EQ(load_charsets("t=S n= \"few\" 0, 31, 0,\n61,\n15,\n\" \"\""), 0);
    ASSERT_GT(load_script(script_file()), 0);
    ASSERT_EQ(zpx_make_language_set(std::array{31}), 31);
    zpx_derive_language_tables(true);
    const auto& records = zpx_shapes.active->records;
    ASSERT_EQ(records[21].has_value(), is_enabled);
    const ZpxAccentRow* horned = zpx_shapes.accent_row(21);
    ASSERT_EQ(horned != nullptr, is_enabled);
    if (!is_enabled) continue;
    EXPECT_EQ(records[21]->unicode, u'ư');
    // The row gives the code of the accented form, so ư with an acute is found at 20.
    EXPECT_EQ((*horned)[zpx_accent::acute], 20);
  }
}

TEST_F(ZpxEngine, ALanguageFileMayBringItsOwnShapes) {
  ZpxWriter file;
  // The sixth number, 5, is the language that a successful load returns.
  for (const int field : {0, 125, 83, 0, 1252, 5, int{'s'}}) file.be32(field);
  file.write_all(std::array<std::uint8_t, 7>{zpx_shape_script_version, 0, 0, 0, 1, 0, 'x'});
  file.zeros(31);
  file.be32(ZpxClasses(ZpxClass::recognisable).bits());
  file.zeros(4);
  file.be32('f');
  // The 2 is the length of the text that follows.
  file.write_text("\2en");

  // The cuts fall before any data, inside the sixth and seventh numbers, and inside the shape
  // data.
  for (const std::size_t size : {0, 23, 26, 50}) {
    MemoryStream cut_short(ByteSpan(file.bytes()).first(size));
    EXPECT_EQ(zpx_load_language_file(cut_short), zpx_error::bad_file) << size;
  }
  MemoryStream whole(file.bytes());
  ASSERT_EQ(zpx_load_language_file(whole), 5);
  EXPECT_EQ(zpx_get_charset_string(), "x");
  EXPECT_EQ(zpx_shapes.active->language_text, "en");
}

TEST_F(ZpxEngine, ADamagedCharsetTableIsRefusedOrHarmless) {
  const auto load = [](ByteSpan bytes) {
    zpx_set_state_flags(ZpxStateFlag::charsets_loaded, false);
    MemoryStream stream(bytes);
    return zpx_load_charset_table(stream);
  };
  const std::vector<std::uint8_t> whole = shipped_file("charsettable.chr");
  for (std::size_t size = 0; size <= whole.size(); ++size) {
    const std::string text(whole.begin(), whole.begin() + size);
    // A table may only stop where an entry has just been completed: after the opening quote of the
    // next name, or after the three quotes at its end. Any other cut leaves an entry unfinished
    // and must be refused.
    const bool is_between_entries = text.ends_with("= \"") || text.ends_with(R"(""")");
    EXPECT_EQ(load(ByteSpan(whole).first(size)) == 0, is_between_entries) << size;
  }

  ASSERT_GT(load_script(script_file()), 0);
  training::Random random(1);
  for (int language = 1; language < 90; ++language) {
    std::vector<std::uint8_t> damaged = whole;
    for (int count = 0; count < 4; ++count) damaged[random.below(damaged.size())] = random.below(128);
    if (load(damaged) < 0) continue;
    zpx_make_language_set(std::array{language});
    // Whatever letters the damage removes, the digits must remain in the selected character list.
    EXPECT_THAT(zpx_select_language_tables(language), testing::HasSubstr("0123456789"));
  }
}

TEST_F(ZpxEngine, ADamagedScriptIsRefusedOrHarmless) {
  const std::vector<std::uint8_t> whole = script_file();
  // Steps grow with the size (0, 1, 2, 3, 5, 7, 10, 14), which tests short prefixes densely
  // without trying every length of a large file.
  for (std::size_t size = 0; size < whole.size(); size += 1 + size / 3) {
    zpx_clear_languages();
    EXPECT_LT(load_script(ByteSpan(whole).first(size)), 0) << size;
  }

  const PIXELS letter = to_pixels(glyph_ink(render_line(u"é"), 0));
  training::Random random(1);
  int refused = 0;
  for (int trial = 0; trial < 150; ++trial) {
    std::vector<std::uint8_t> damaged = whole;
    // The logarithmic distribution favours low offsets, so structures near the start are hit far
    // more often than a uniform choice would. The first 30 trials may strike from offset 20, the
    // others only from 200.
    for (int count = 0; count < 10; ++count)
      damaged[static_cast<std::size_t>(random.log_uniform(trial < 30 ? 20 : 200, whole.size() - 1))] = random.bits();
    // Without this, a script accepted in one trial would make the next load fail as already loaded
    // and inflate the refused count.
    zpx_clear_languages();
    if (load_script(damaged) < 0) {
      ++refused;
    } else {
      ZPX_CHAR character = zpx_char_of(letter, 0, 0);
      zpx_classify_char(character, {});
    }
  }
  EXPECT_GT(refused, 20);
}

}  // namespace
}  // namespace zelk::test
