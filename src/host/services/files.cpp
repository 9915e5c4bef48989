#include "host/services/files.h"

#include <dlfcn.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <new>

#include "host/base/threshold.h"
#include "host/services/library_folder.h"
#include "host/services/log.h"

#ifdef __APPLE__
#include <mach-o/dyld.h>
#endif

namespace zelk {
namespace {

namespace fs = std::filesystem;

// Where the trained files are; empty for the folder beside the library.
ARRAY_THRESHOLD data_folder{"Kernel.DataFolder"};
ARRAY_THRESHOLD debug_folder{"Kernel.DebugFolder", "zelk-debug"};  // where debug pictures and dumps go

// Seen from the folder of a library or a program: installed or in a build folder, one or two levels down.
constexpr const char* data_folder_places[] = {"../share/zelk", "../data", "../../data", "../../share/zelk"};

fs::path folder_of(const char* file) {
  std::error_code ignored;
  return fs::canonical(file, ignored).parent_path();
}

fs::path program_folder() {
#ifdef __APPLE__
  char program[4096] = "";
  std::uint32_t size = sizeof program;
  _NSGetExecutablePath(program, &size);
#else
  const char* program = "/proc/self/exe";
#endif
  return folder_of(program);
}

// The library comes first: another's program may lie anywhere, and beside data of its own.
std::string find_data_folder() {
  for (const fs::path& start : {library_folder(), program_folder()}) {
    for (const char* place : data_folder_places) {
      std::error_code ignored;
      if (fs::is_directory(start / place, ignored)) return (start / place).lexically_normal();
    }
  }
  return (program_folder() / data_folder_places[0]).lexically_normal();
}

}  // namespace

fs::path library_folder() {
  Dl_info library;
  return dladdr(data_folder_places, &library) ? folder_of(library.dli_fname) : fs::path();
}

File fopenU8(const std::string& path, const char* mode) {
  File file(std::fopen(path.c_str(), mode));
  if (!file && errno == ENOMEM) throw std::bad_alloc();
  return file;
}

std::string kRecGetDataPathU8() {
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
  fs::create_directories(debug_folder.value(), ignored);
  return fs::path(debug_folder.value()) / find_name(name);
}

File open_debug_file(std::string_view name, const char* mode) { return fopenU8(debug_path(name), mode); }

std::string_view find_name(std::string_view path) { return path.substr(path.find_last_of("/\\") + 1); }

std::string_view find_ext(std::string_view path) {
  const std::string_view name = find_name(path);
  return name.substr(std::min(name.rfind('.'), name.size()));
}

}  // namespace zelk
