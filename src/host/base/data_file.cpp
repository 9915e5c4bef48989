#include "host/base/data_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>

namespace zelk {

std::optional<MappedFile> MappedFile::open(const std::string& path) {
  const int descriptor = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (descriptor < 0) return std::nullopt;
  struct stat status = {};
  const bool regular = fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode);
  const std::size_t size = regular ? status.st_size : 0;
  void* const mapping = size > 0 ? mmap(nullptr, size, PROT_READ, MAP_PRIVATE, descriptor, 0) : nullptr;
  close(descriptor);
  if (!regular || mapping == MAP_FAILED) return std::nullopt;

  MappedFile file;
  file.size_ = size;
  if (mapping) file.data_.reset(static_cast<const std::uint8_t*>(mapping), [=](auto) { munmap(mapping, size); });
  return file;
}

bool DataReader::expect(std::string_view text) {
  const auto same = [](std::uint8_t byte, char letter) { return byte == static_cast<std::uint8_t>(letter); };
  return require(std::ranges::equal(read_bytes(text.size()), text, same));
}

bool save_file(const std::string& path, ByteSpan bytes) {
  const std::string unfinished = path + ".part" + std::to_string(getpid());
  std::FILE* file = std::fopen(unfinished.c_str(), "wb");
  if (!file) return false;
  const bool written = bytes.empty() || std::fwrite(bytes.data(), bytes.size(), 1, file) == 1;
  if (std::fclose(file) == 0 && written && std::rename(unfinished.c_str(), path.c_str()) == 0) return true;
  std::remove(unfinished.c_str());
  return false;
}

}  // namespace zelk
