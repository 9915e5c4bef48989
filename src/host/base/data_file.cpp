/*
 * Loads regular files whole, matches signatures for DataReader, and saves through a temporary
 * file. A load reads through one stream, which closes the descriptor on each later return. A save
 * touches the target only by the final rename, after a successful write and close.
 */
#include "host/base/data_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <new>

namespace zelk {

std::optional<LoadedFile> LoadedFile::open(const std::string& path) {
  // Opening a named pipe would otherwise wait for a writer.
  const int descriptor = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (descriptor < 0 && errno == ENOMEM) throw std::bad_alloc();
  if (descriptor < 0) return std::nullopt;
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(fdopen(descriptor, "rb"), std::fclose);
  if (!stream) {
    // The stream takes over the descriptor only when fdopen succeeds, so this path closes it by
    // hand.
    close(descriptor);
    throw std::bad_alloc();
  }
  struct stat status = {};
  if (fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode)) return std::nullopt;

  std::unique_ptr<std::uint8_t[]> bytes(new std::uint8_t[status.st_size]);
  LoadedFile file;
  file.size_ = std::fread(bytes.get(), 1, status.st_size, stream.get());
  file.data_ = std::move(bytes);
  if (std::ferror(stream.get())) return std::nullopt;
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
  // fwrite of a zero-sized item returns 0, which would look like a failure, so empty contents skip
  // it.
  const bool written = bytes.empty() || std::fwrite(bytes.data(), bytes.size(), 1, file) == 1;
  if (std::fclose(file) == 0 && written && std::rename(unfinished.c_str(), path.c_str()) == 0) return true;
  std::remove(unfinished.c_str());
  return false;
}

}  // namespace zelk
