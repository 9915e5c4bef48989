// The container that all of the classifier's data files share: five lines of text, an index, and up to 50 blocks.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/model/characters/ravlin.h"
#include "host/base/data_file.h"

namespace zelk::csel {

// By the letter that ends the file's name.
enum class FileKind : char {
  classes = 'b',
  pre_classifier = 'p',
  normalisation = 'f',  // only the English one is read
  directory = 'z',
};

// Such as "FOLDER/qvengb.bin".
std::string data_file_path(const std::string& folder, FileKind kind, RavlinLanguage language);

class BlockFile {
 public:
  static constexpr int text_lines = 5;
  // The ten spare bytes between text and index hold this mark and a checksum of all that follows them. A file without
  // the mark is not checked.
  static constexpr std::string_view checksum_mark = "check:";
  static constexpr std::size_t header_size = 512;
  static constexpr std::size_t max_blocks = 50;
  static constexpr std::size_t max_block = 32767;

  // Nothing when the file is missing, fails its checksum, or its index does not lie within it.
  static std::optional<BlockFile> bin_open(const std::string& path);

  // A reader at `offset` in a block; it has failed when there is no such place.
  DataReader bin_block(int block, int offset = 0) const;

 private:
  LoadedFile file_;
  std::vector<ByteSpan> blocks_;
};

}  // namespace zelk::csel
