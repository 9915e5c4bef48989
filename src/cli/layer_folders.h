// Where --layers puts each page's files.
#pragma once

#include <filesystem>
#include <set>

#include "zelk/reader.h"

namespace zelk::cli {

class LayerFolders {
 public:
  // Into ROOT/NAME-PAGE, in place of the layers that an earlier run left there. Throws when they cannot be
  // written.
  void write(const std::filesystem::path& root, const reader::Page& page);

 private:
  std::filesystem::path new_folder_name(const reader::Page& page);

  std::set<std::filesystem::path> used_;
};

}  // namespace zelk::cli
