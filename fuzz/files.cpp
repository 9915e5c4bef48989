/*
 * Loads and stores the files that targets work on, and turns a fuzzer's input into edits of a
 * large one. A loaded file is copied into a vector, so callers may change it freely. Files for
 * readers that want a path go into one folder for the process, made when it is first asked for.
 */
#include "fuzz/files.h"

#include <unistd.h>

#include <filesystem>

#include "fuzz/targets.h"
#include "host/base/checksum_trailer.h"

namespace zelk::fuzz {
namespace {

struct ScratchFolder {
  ScratchFolder() { std::filesystem::create_directories(path); }
  ~ScratchFolder() { std::filesystem::remove_all(path); }

  const std::string path = std::filesystem::temp_directory_path() / ("zelk-fuzz-" + std::to_string(getpid()) + "/");
};

// Headers and indexes lie at the ends of a file, so places there are likelier.
std::size_t draw_place(std::size_t size, Input& edits) {
  constexpr int max_halvings = 12;
  constexpr int max_file = 1 << 24;
  const bool from_end = edits.one_in(8);
  // The halvings favour short distances: with a size of 4097, twelve of them leave a reach of 2,
  // so a distance of 0 or 1. The size must not be 0, which the loop in edited() sees to.
  const std::size_t reach = 1 + ((size - 1) >> edits.between(0, max_halvings));
  const std::size_t distance = edits.below(max_file) % reach;
  return from_end ? size - 1 - distance : distance;
}

}  // namespace

std::string source_path(std::string_view name) { return std::string(ZELK_SOURCE_DIR "/").append(name); }

Bytes bytes_of(const std::string& path) {
  const LoadedFile file = LoadedFile::open(path).value();
  return {file.bytes().begin(), file.bytes().end()};
}

Bytes shipped_file(std::string_view name) {
  Bytes file = bytes_of(source_path("data/").append(name));
  file.resize(checked_contents(file).size());
  return file;
}

const std::string& scratch_folder() {
  static const ScratchFolder folder;
  return folder.path;
}

std::string write_scratch_file(std::string_view name, ByteSpan bytes) {
  const std::string path = scratch_folder() + std::string(name);
  require(save_file(path, bytes), "a scratch file can be written");
  return path;
}

Bytes edited(Bytes file, Input& edits) {
  enum Edit { cut_off = 29, erase, insert, edit_count };  // all below these overwrite
  constexpr int longest_edit = 8;
  while (!edits.empty() && !file.empty()) {
    // This draws at least one byte in each round, so the loop ends with the input. Of its 32
    // values, 29 overwrite.
    const int edit = edits.below(edit_count);
    const auto place = file.begin() + draw_place(file.size(), edits);
    const ByteSpan bytes = edits.bytes(edits.between(1, longest_edit));
    // Close to the end, fewer bytes may be left than were drawn. Erasing and overwriting stop
    // there, while inserting uses all that were drawn.
    const std::ptrdiff_t fitting = std::min(std::ssize(bytes), file.end() - place);
    if (edit == cut_off) {
      file.erase(place, file.end());
    } else if (edit == erase) {
      file.erase(place, place + fitting);
    } else if (edit == insert) {
      file.insert(place, bytes.begin(), bytes.end());
    } else {
      std::copy_n(bytes.begin(), fitting, place);
    }
  }
  return file;
}

}  // namespace zelk::fuzz
