// How what was learnt finds its file.
#pragma once

#include <optional>
#include <string>

#include "host/services/files.h"

namespace zelk {

// What the data folder holds of it, read on first use and again when the folder changes; null without a sound file.
// Learnt has a `file_name`, and a `parse` that answers nothing when the data is damaged.
template <class Learnt>
const Learnt* learnt_from_data_folder() {
  static std::string read_from;
  static std::optional<Learnt> learnt;
  const std::string path = data_path(Learnt::file_name);
  if (path != read_from) {
    read_from = path;
    const std::optional<LoadedFile> file = open_data_file(Learnt::file_name);
    learnt = file ? Learnt::parse(file->bytes()) : std::nullopt;
    if (file && !learnt) warn_damaged_data_file(path);
  }
  return learnt ? &*learnt : nullptr;
}

}  // namespace zelk
