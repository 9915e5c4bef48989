/*
 * Finds and loads the data files that the ZPX engine needs for a set of languages. A table ties
 * each language to a script group and to either a file or a fixed id. The load runs in a set
 * order: the character sets, the shapes of the commonest script group, then the languages, whose
 * ids are finally selected together. The first file that cannot be loaded ends it with nothing,
 * and stopping the half-filled engine is left to the caller.
 */
#include "engine/recognition/classify/zpx_languages.h"

#include <algorithm>
#include <array>

#include "engine/recognition/zpx/data/charset_table.h"
#include "engine/recognition/zpx/data/data_files.h"
#include "engine/recognition/zpx/data/file_format.h"
#include "engine/recognition/zpx/data/language_sets.h"
#include "engine/recognition/zpx/engine.h"
#include "engine/recognition/zpx/runtime/memory_stream.h"
#include "host/base/checksum_trailer.h"

namespace zelk {
namespace {

// When more languages are wanted, the order of the table decides which ones are kept, not the
// order of the request.
constexpr std::size_t max_languages = 10;
constexpr int default_language_id = 1;

using enum ScriptGroup;
constexpr ScriptGroup latin1 = western;
constexpr ScriptGroup latin2 = central_european;

// clang-format off
constexpr ZpxLanguageRow language_table[] = {
    {LANGUAGES::english, latin1, "english.lng"},
    {LANGUAGES::german, latin1, "german.lng"},
    {LANGUAGES::french, latin1, "french.lng"},
    {LANGUAGES::spanish, latin1, "spanish.lng"},
    {LANGUAGES::italian, latin1, "italian.lng"},
    {LANGUAGES::dutch, latin1, "dutch.lng"},
    {LANGUAGES::swedish, latin1, "swedish.lng"},
    {LANGUAGES::norwegian, latin1, "norsk.lng"},
    {LANGUAGES::finnish, latin1, "finnish.lng"},
    {LANGUAGES::danish, latin1, "danish.lng"},
    {LANGUAGES::portuguese, latin1, "port.lng"},
    {LANGUAGES::brazilian, latin1, "port.lng"},
    {11, latin1, 37}, {126, latin1, 31}, {39, latin1, 50}, {40, latin1, 52}, {41, latin1, 53}, {44, latin1, 54},
    {52, latin1, 57}, {55, latin1, 59}, {56, latin1, 60}, {57, latin1, 60}, {12, latin1, 61}, {51, latin1, 62},
    {8, latin1, 64}, {63, latin1, 65}, {71, latin1, 67}, {75, latin1, 72}, {87, latin1, 73}, {105, latin1, 78},
    {108, latin1, 79}, {113, latin1, 81}, {54, latin1, 82}, {118, latin1, 83},
    {LANGUAGES::polish, latin2, "polish.lng"},
    {LANGUAGES::czech, latin2, "czech.lng"},
    {LANGUAGES::hungarian, latin2, "hungar.lng"},
    {22, latin2, 40}, {23, latin2, 51}, {21, latin2, 56}, {114, latin2, 70}, {18, latin2, 76}, {20, latin2, 77},
    {LANGUAGES::turkish, turkish, "turkish.lng"},
    {70, turkish, 66},
    {LANGUAGES::greek, greek, "greek.lng"},
    {25, baltic, 49}, {61, baltic, 63}, {26, baltic, 68}, {27, baltic, 69},
    {LANGUAGES::russian, cyrillic, "russian.lng"},
    {35, cyrillic, 38}, {34, cyrillic, 39}, {33, cyrillic, 55}, {31, cyrillic, 71}, {30, cyrillic, 74},
};
// clang-format on

// A later group wins a tie.
ScriptGroup commonest_group(const LanguageSet& languages) {
  std::array<int, std::size(script_groups)> counts{};
  for (const ZpxLanguageRow& row : language_table)
    counts[static_cast<int>(row.group)] += languages.contains(row.language);
  // The search runs backwards and max_element returns the first maximum it meets, hence the later
  // group. For English and Greek both counts are 1 and Greek wins. The subtraction turns the
  // reverse position back into an index: for the last of six groups, 6 - 0 - 1 = 5.
  const auto most = std::max_element(counts.rbegin(), counts.rend());
  return *most == 0 ? latin1 : static_cast<ScriptGroup>(counts.rend() - most - 1);
}

// What the loader answers, unless that is an error.
std::optional<int> load(std::string_view name, int (*loader)(CIoObj&)) {
  const std::string path = data_path(name);
  CIoFileObj file;
  if (file.Open(path, CIoFileObj::Mode::read) != 0) {
    warn_missing_data_file(path);
    return std::nullopt;
  }
  const std::vector<std::uint8_t> bytes = file.read_to_end();
  MemoryStream contents(checked_contents(bytes));
  const int result = loader(contents);
  // Zero is a valid answer; only a negative one means damage. For a language file the answer is
  // the id that the engine will know it by.
  if (result >= 0) return result;
  warn_damaged_data_file(path);
  return std::nullopt;
}

// A row without a file costs no loading, as its id is fixed. English changes its file when the
// chosen group is not western: beside Russian alone, the tie goes to Cyrillic and the ASCII
// version is loaded.
std::optional<int> load_language(const ZpxLanguageRow& row, ScriptGroup group) {
  if (!row.file) return row.id;
  return load(row.language == LANGUAGES::english && group != latin1 ? zpx_ascii_english_file : row.file,
              zpx_load_language_file);
}

}  // namespace

std::span<const ZpxLanguageRow> zpx_language_rows() { return language_table; }

// The names are indexed by the group's numeric value, so they must stay in the order of
// ScriptGroup, with one name for each group.
const char* zpx_script_file_name(ScriptGroup group) {
  constexpr const char* names[] = {"latin1.shp", "latin2.shp", "turkish.shp",
                                   "greek.shp",  "baltic.shp", "cyrillic.shp"};
  return names[static_cast<int>(group)];
}

std::optional<CodePage> zpx_face_load_data(const LanguageSet& languages) {
  // The test asks whether there is an answer, not what it is, so a loader that returns 0 passes.
  if (!load(zpx_charset_file, zpx_load_charset_table)) return std::nullopt;
  zpx_clear_languages();
  zpx_charset_rewind();
  zpx_environment.vietnamese = languages.contains(LANGUAGES::vietnamese);
  zpx_environment.arabic = languages.contains(LANGUAGES::arabic);
  const ScriptGroup group = commonest_group(languages);
  if (!load(zpx_script_file_name(group), zpx_load_shape_file)) return std::nullopt;

  std::vector<int> ids;
  for (const ZpxLanguageRow& row : language_table) {
    // Languages of other groups are loaded too, though the shapes come from the commonest group
    // alone.
    if (!languages.contains(row.language) || ids.size() == max_languages) continue;
    const std::optional<int> id = load_language(row, group);
    if (!id) return std::nullopt;
    ids.push_back(*id);
  }
  // This happens when no wanted language is in the table. The group is then western by the same
  // count, so shapes and code page fall back along with the id.
  if (ids.empty()) ids.push_back(default_language_id);
  const ZpxLanguageOption selection[] = {{ZpxLanguageOption::language_set, zpx_make_language_set(ids)}};
  zpx_set_language_options(selection);
  return code_page_of(group);
}

}  // namespace zelk
