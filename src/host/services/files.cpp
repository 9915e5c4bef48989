/*
 * Builds the paths of data and debug files and opens them. A data file's name is appended to the
 * configured folder or, if that is empty, to one that is searched for upwards from the library;
 * failure to open it gives a warning and an empty result. A debug file's name is cut to its last
 * component and joined to a folder that is made when needed.
 */
#include "host/services/files.h"

#include <dlfcn.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <new>

#include "host/base/threshold.h"
#include "host/services/library_folder.h"
#include "host/services/log.h"

namespace zelk {
namespace {

namespace fs = std::filesystem;

// Where the trained files are; empty for the folder beside the library.
ARRAY_THRESHOLD data_folder{"Kernel.DataFolder"};
ARRAY_THRESHOLD debug_folder{"Kernel.DebugFolder", "zelk-debug"};  // where debug pictures and dumps go

// An installation has its data in PREFIX/share/zelk and its libraries somewhere below PREFIX, be it
// lib/x86_64-linux-gnu. A build folder has a link there.
std::string find_data_folder() {
  const fs::path libraries = library_folder();
  // From /opt/z/lib/x86_64-linux-gnu this tries that folder, /opt/z/lib and then /opt/z. The root
  // has no relative path and ends the walk, as does an empty path.
  for (fs::path prefix = libraries; prefix.has_relative_path(); prefix = prefix.parent_path()) {
    std::error_code ignored;
    if (fs::is_directory(prefix / "share/zelk", ignored)) return prefix / "share/zelk";
  }
  // Nothing was found, but the path still serves to tell the user in a warning where the data was
  // expected.
  return libraries.parent_path() / "share/zelk";
}

}  // namespace

// The address of a variable in this file leads dladdr to the module that contains this code, not
// to the program that loaded it. If canonical fails it gives an empty path, whose parent is empty
// too.
fs::path library_folder() {
  Dl_info library;
  std::error_code ignored;
  return dladdr(&data_folder, &library) ? fs::canonical(library.dli_fname, ignored).parent_path() : fs::path();
}

File fopenU8(const std::string& path, const char* mode) {
  File file(std::fopen(path.c_str(), mode));
  // Lack of memory is thrown so that it does not pass for a missing file; other failures return
  // null.
  if (!file && errno == ENOMEM) throw std::bad_alloc();
  return file;
}

std::string kRecGetDataPathU8() {
  // The search runs once, on the first call, but the setting is read on each call, so a change
  // counts from the next path on.
  static const std::string own_folder = find_data_folder();
  const std::string& folder = data_folder.empty() ? own_folder : data_folder.value();
  return folder.ends_with('/') ? folder : folder + '/';
}

void set_data_folder(const std::string& path) { data_folder = path; }

std::string data_path(std::string_view name) { return kRecGetDataPathU8().append(name); }

std::optional<LoadedFile> open_data_file(std::string_view name) {
  const std::string path = data_path(name);
  std::optional<LoadedFile> file = LoadedFile::open(path);
  if (!file) warn_missing_data_file(path);
  return file;
}

void warn_missing_data_file(std::string_view path) { warn(std::string(path) + ": cannot open this data file"); }

void warn_damaged_data_file(std::string_view path) { warn(std::string(path) + ": this data file is damaged"); }

std::string debug_path(std::string_view name) {
  std::error_code ignored;
  // An error here needs no report, because opening the file in a missing folder then fails.
  fs::create_directories(debug_folder.value(), ignored);
  return fs::path(debug_folder.value()) / find_name(name);
}

File open_debug_file(std::string_view name, const char* mode) { return fopenU8(debug_path(name), mode); }

// Without a slash, npos + 1 wraps round to 0 and the whole path is the name.
std::string_view find_name(std::string_view path) { return path.substr(path.find_last_of("/\\") + 1); }

// Only the name is searched, so the dot in "v1.2/readme" does not count. "a.tar.gz" gives ".gz";
// without a dot, npos is cut to the size and the result is empty.
std::string_view find_ext(std::string_view path) {
  const std::string_view name = find_name(path);
  return name.substr(std::min(name.rfind('.'), name.size()));
}

}  // namespace zelk
