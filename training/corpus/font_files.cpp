/*
 * Finds the file of a font by its name, which is the file name without its extension. A flag
 * chooses between two sources: at first a fixed list of test fonts, and after allow_training_fonts
 * an index of all font files below the training folders. The index is built at the first lookup
 * that needs it and kept until the process ends. A failed lookup throws, and is_installed turns
 * that into false.
 */
#include "training/corpus/font_files.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <stdexcept>
#include <string_view>

namespace zelk::training {
namespace {

// All come with `developer_packages` of scripts/packages.sh. A new machine has no others.
constexpr std::string_view test_fonts[] = {
    "/usr/share/fonts/opentype/urw-base35/C059-Bold.otf",
    "/usr/share/fonts/opentype/urw-base35/C059-Italic.otf",
    "/usr/share/fonts/opentype/urw-base35/C059-Roman.otf",
    "/usr/share/fonts/opentype/urw-base35/NimbusMonoPS-Italic.otf",
    "/usr/share/fonts/opentype/urw-base35/NimbusMonoPS-Regular.otf",
    "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Bold.otf",
    "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Italic.otf",
    "/usr/share/fonts/opentype/urw-base35/NimbusRoman-Regular.otf",
    "/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf",
    "/usr/share/fonts/opentype/urw-base35/URWGothic-Book.otf",
    "/usr/share/fonts/truetype/charis/CharisSIL-Regular.ttf",
    "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
    "/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf",
    "/usr/share/fonts/truetype/lato/Lato-Italic.ttf",
    "/usr/share/fonts/truetype/lato/Lato-Regular.ttf",
    "/usr/share/fonts/truetype/liberation2/LiberationMono-Regular.ttf",
    "/usr/share/fonts/truetype/liberation2/LiberationSans-Bold.ttf",
    "/usr/share/fonts/truetype/liberation2/LiberationSans-Italic.ttf",
    "/usr/share/fonts/truetype/liberation2/LiberationSans-Regular.ttf",
    "/usr/share/fonts/truetype/liberation2/LiberationSerif-Bold.ttf",
    "/usr/share/fonts/truetype/liberation2/LiberationSerif-Italic.ttf",
    "/usr/share/fonts/truetype/liberation2/LiberationSerif-Regular.ttf",
    "/usr/share/fonts/truetype/paratype/PTF55F.ttf",
    "/usr/share/fonts/truetype/paratype/PTF56F.ttf",
    "/usr/share/fonts/truetype/paratype/PTF75F.ttf",
    "/usr/share/fonts/truetype/paratype/PTM55F.ttf",
    "/usr/share/fonts/truetype/paratype/PTS55F.ttf",
    "/usr/share/fonts/truetype/vlgothic/VL-Gothic-Regular.ttf",
};

// Where two folders hold the same name, the earlier one wins. Those of /usr/share/fonts are named one by one, as other
// packages bring other versions of the same fonts: fonts-liberation has a LiberationSans-Italic with other shapes.
constexpr std::string_view training_folders[] = {
    "/usr/share/fonts/opentype/courier-prime",
    "/usr/share/fonts/opentype/ebgaramond",
    "/usr/share/fonts/opentype/junicode",
    "/usr/share/fonts/opentype/linux-libertine",
    "/usr/share/fonts/opentype/sortsmill",
    "/usr/share/fonts/opentype/stix-word",
    "/usr/share/fonts/opentype/urw-base35",
    "/usr/share/fonts/pc",
    "/usr/share/fonts/truetype/charis",
    "/usr/share/fonts/truetype/cmu",
    "/usr/share/fonts/truetype/crosextra",
    "/usr/share/fonts/truetype/dejavu",
    "/usr/share/fonts/truetype/dotgothic16",
    "/usr/share/fonts/truetype/fanwood",
    "/usr/share/fonts/truetype/fonts-oldstandard",
    "/usr/share/fonts/truetype/lato",
    "/usr/share/fonts/truetype/liberation2",
    "/usr/share/fonts/truetype/noto",
    "/usr/share/fonts/truetype/open-sans",
    "/usr/share/fonts/truetype/paratype",
    "/usr/share/fonts/truetype/terminus",
    "/usr/share/texmf/fonts/opentype/public/tex-gyre",
    "/usr/share/texlive/texmf-dist/fonts/opentype",
    "/usr/share/texlive/texmf-dist/fonts/truetype",
    "/usr/share/texlive/texmf-dist/fonts/type1/arkandis",
    "/usr/share/texlive/texmf-dist/fonts/type1/public/gentium-tug",
    "/usr/share/texlive/texmf-dist/fonts/type1/public/oswald",
};

// Read at each lookup, so it takes effect from the next one on. Nothing here sets it back to
// false.
bool training_fonts_allowed = false;

// Maps each name to its path. Folders are visited in the order of the list, and emplace leaves a
// name alone that is already there, which is how the earlier folder wins.
std::map<std::string, std::string> training_fonts() {
  std::map<std::string, std::string> files;
  for (const auto folder : training_folders) {
    std::error_code absent;
    std::set<std::filesystem::path> paths;  // sorted, as each file system lists them in an order of its own
    // With an error code, a folder that does not exist gives an empty walk instead of an
    // exception, so a machine may lack some of them.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, absent)) paths.insert(entry.path());
    for (const auto& path : paths) {
      const auto extension = path.extension();
      // Compared with case, so a file ending in .TTF is passed over. If one folder holds X.otf and
      // X.ttf, the sorted order brings X.otf first and the name X keeps it.
      if (extension == ".otf" || extension == ".ttf" || extension == ".pfb")
        files.emplace(path.stem().string(), path.string());
    }
  }
  return files;
}

}  // namespace

void allow_training_fonts() { training_fonts_allowed = true; }

// Asks only whether the name is on the list, not whether the file exists or training fonts are
// allowed. The whole stem must match: DejaVuSans does not stand for DejaVuSansMono.
bool is_test_font(const std::string& name) {
  return std::ranges::any_of(test_fonts, [&](const std::filesystem::path file) { return file.stem() == name; });
}

// The answer depends on the flag. Before training fonts are allowed, a font outside the test list
// counts as not installed even if the machine has it.
bool is_installed(const std::string& font) {
  try {
    return !find_font_file(font).empty();
  } catch (const std::runtime_error&) {
    return false;
  }
}

std::string find_font_file(const std::string& name) {
  if (training_fonts_allowed) {
    // A local static, so that the folders are walked once and not at all in a process that stays
    // with the test fonts. Fonts installed afterwards are not seen until the next start.
    static const auto files = training_fonts();
    const auto found = files.find(name);
    if (found != files.end()) return found->second;
    throw std::runtime_error("the font " + name + " is not installed; on Debian 12, scripts/train installs it");
  }
  for (const std::filesystem::path file : test_fonts) {
    if (file.stem() != name) continue;
    // The name is on the list, so a missing file ends the search with a message about installing
    // it, not with the one below about choosing another font.
    if (exists(file)) return file.string();
    throw std::runtime_error(file.string() + " is not installed; on Debian 12, ./check installs it");
  }
  // Reached only for names outside the list. It throws on a machine that has the font too, so that
  // a test cannot come to depend on it.
  throw std::runtime_error("no test may draw with the font " + name +
                           ", which not every developer has; choose one from training/corpus/font_files.cpp");
}

}  // namespace zelk::training
