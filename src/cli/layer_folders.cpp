// Writes the layers' files.
#include "cli/layer_folders.h"

#include <fnmatch.h>

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <stdexcept>
#include <system_error>

namespace zelk::cli {
namespace {

namespace fs = std::filesystem;

// The last pattern asks for a digit after the dash, so layer-0.png and layer-12.png match but
// layer-a.png does not. Whatever else is in the folder is kept.
bool is_layer_file(const fs::path& name) {
  constexpr const char* patterns[] = {"foreground.png", "selector.png", "layer-[0-9]*.png"};
  return std::ranges::any_of(patterns, [&](const char* pattern) { return fnmatch(pattern, name.c_str(), 0) == 0; });
}

void replace_layer_files(const fs::path& folder, const std::vector<reader::LayerFile>& files) {
  fs::create_directories(folder);
  // Old layers go first, as a page may now have fewer of them than before, and the surplus would
  // look like part of this run.
  for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
    if (is_layer_file(entry.path().filename())) fs::remove(entry.path());
  }
  for (const auto& [name, bytes] : files) {
    std::ofstream file(folder / name, std::ios::binary);
    file << bytes;
    // Closing flushes what is still buffered, so the check has to come after it to notice a full
    // disk.
    file.close();
    if (!file) throw std::system_error(errno, std::generic_category());
  }
}

}  // namespace

// Two files of one run may have the same name in different folders.
fs::path LayerFolders::new_folder_name(const reader::Page& page) {
  const std::string name =
      (page.file == "-" ? "stdin" : fs::path(page.file).stem().string()) + '-' + std::to_string(page.number);
  fs::path unused = name;
  // Pages 1 of a/scan.png and b/scan.png become scan-1 and scan-1.2. The names are remembered in
  // this object, so one object must serve the whole run.
  for (int copy = 2; !used_.insert(unused).second; ++copy) unused = name + '.' + std::to_string(copy);
  return unused;
}

void LayerFolders::write(const fs::path& root, const reader::Page& page) {
  const fs::path folder = root / new_folder_name(page);
  try {
    replace_layer_files(folder, page.layers);
  } catch (const std::system_error& error) {
    // The errors of std::filesystem are system errors too, so a failure to make, clear or write
    // the folder ends up here and is reported with its name.
    throw std::runtime_error("cannot write " + folder.string() + ": " + error.code().message());
  }
}

}  // namespace zelk::cli
