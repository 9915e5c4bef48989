/*
 * Turns a failed save_file into an exception, so that no caller can overlook it; save_in first
 * joins folder and name with a slash.
 */
#include "training/corpus/saving.h"

#include <stdexcept>

namespace zelk::training {

void save_or_throw(const std::string& path, ByteSpan bytes) {
  if (!save_file(path, bytes)) throw std::runtime_error("cannot write " + path);
}

void save_in(const std::string& folder, std::string_view name, ByteSpan bytes) {
  save_or_throw(folder + '/' + std::string(name), bytes);
}

}  // namespace zelk::training
