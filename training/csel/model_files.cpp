/*
 * Packs trained tables into blocks in memory and saves each set as one file, behind a text
 * preamble, a checksum and a table of the blocks. A builder first reserves space for its leading
 * records at the start of the first block, then adds the arrays they refer to, and fills the
 * records in once the offsets are known. Arrays are only ever appended, so a place handed out by
 * the writer stays valid until the file is saved.
 */
#include "training/csel/model_files.h"

#include <algorithm>
#include <stdexcept>

#include "engine/recognition/csel/library/block_file.h"
#include "engine/recognition/csel/library/file_records.h"
#include "host/base/checksum.h"
#include "training/corpus/saving.h"

namespace zelk::training {
namespace {

using csel::BlockFile;
using csel::FileKind;

class BlockFileWriter {
 public:
  // The first block starts with room for a record that is only known at the end.
  explicit BlockFileWriter(std::size_t reserved_bytes) : blocks_(1) {
    blocks_[0].write_all(std::vector<std::uint8_t>(reserved_bytes));
  }

  template <class Record>
  void fill_in(std::size_t offset, const Record& record) {
    blocks_[0].overwrite(offset, record);
  }

  // Into the first block that has room.
  template <class Range>
  csel::BlockReference add(const Range& values) {
    const std::size_t size = std::span(values).size_bytes();
    // The test allows 4 bytes for padding, of which at most 3 are used: from position 10 the
    // values start at 12, but 10 + 4 + size has to fit.
    auto block = std::ranges::find_if(
        blocks_, [&](const DataWriter& data) { return data.position() + alignment + size <= BlockFile::max_block; });
    // Growing the vector may move its blocks, so the iterator is taken anew from emplace().
    if (block == blocks_.end()) block = blocks_.emplace(block);
    block->align(alignment);
    const csel::BlockReference place{static_cast<std::int16_t>(block - blocks_.begin()),
                                     static_cast<std::int16_t>(block->position())};
    block->write_all(values);
    return place;
  }

  // The entry receives the offset but not the block, so a table in a later block could not be
  // found again. Its size is in bytes: three 16-bit values give 6.
  template <class Range>
  csel::TableEntry add_table(const Range& values) {
    const auto [block, offset] = add(values);
    if (block != 0) throw std::runtime_error("a table does not fit into the first block");
    return {0, offset, static_cast<std::int16_t>(std::span(values).size_bytes())};
  }

  void save(const std::string& path) const {
    DataWriter file;
    file.write_text("Zelk\r\nShape classifier data\r\nMade by zelk-train csel\r\n\r\n\r\n");
    file.write_text(BlockFile::checksum_mark);
    // Holds the place of the checksum, which covers everything after it and so can only be
    // computed when the blocks are in.
    file.write(std::uint32_t{0});
    const std::size_t checked_from = file.position();
    file.write(static_cast<std::uint32_t>(blocks_.size()));
    // Offsets count from the start of the file. Blocks of 1000 and 500 bytes start at header_size
    // and header_size + 1000, which holds because the header is padded to that size below.
    std::size_t offset = BlockFile::header_size;
    for (const DataWriter& block : blocks_) {
      file.write(static_cast<std::uint32_t>(offset));
      file.write(static_cast<std::uint16_t>(block.position()));
      offset += block.position();
    }
    file.align(BlockFile::header_size);
    for (const DataWriter& block : blocks_) file.write_all(block.bytes());
    file.overwrite(checked_from - sizeof(std::uint32_t), checksum_of(std::span(file.bytes()).subspan(checked_from)));
    // Nothing has reached the disk yet, so data with too many blocks is refused without leaving a
    // file behind.
    if (blocks_.size() > BlockFile::max_blocks) throw std::runtime_error("too much data for " + path);
    save_or_throw(path, file.bytes());
  }

 private:
  static constexpr std::size_t alignment = 4;

  std::vector<DataWriter> blocks_;
};

// There are no groups and no levels, and the numeric library is the text library over again.
BlockFileWriter class_file(const LanguageModel& model) {
  const std::size_t library_size = model.classes.size() * sizeof(csel::StoredClass);
  // The reserved bytes hold the text library, the numeric library and then the prototypes of the
  // alternates, in that order.
  BlockFileWriter file(2 * library_size + model.alternates.size() * sizeof(csel::StoredPrototypes));
  const auto store = [&](const auto& vectors, const auto& thresholds) {
    return csel::StoredPrototypes{file.add(vectors), file.add(thresholds), static_cast<std::uint16_t>(vectors.size())};
  };
  std::size_t offset = 0;
  for (const TrainedClass& shape_class : model.classes) {
    csel::StoredClass record;
    record.quick = store(shape_class.vectors, shape_class.thresholds);
    // Both libraries get the same record and so refer to the same arrays, which are stored once.
    // Of 100 classes, class 3 is record 3 and record 103.
    file.fill_in(offset, record);
    file.fill_in(offset + library_size, record);
    offset += sizeof(record);
  }
  // The offset now equals library_size, so adding library_size once more leads just past the
  // second library.
  for (const TrainedAlternate& alternate : model.alternates) {
    file.fill_in(offset + library_size, store(alternate.vectors, alternate.radii));
    offset += sizeof(csel::StoredPrototypes);
  }
  return file;
}

BlockFileWriter directory_file(const LanguageModel& model) {
  using csel::StoredDirectory;
  BlockFileWriter file(sizeof(StoredDirectory));
  std::array<std::uint16_t, StoredDirectory::alternate_count_word + 1> header{};
  header[StoredDirectory::class_count_word] = static_cast<std::uint16_t>(model.classes.size());
  header[StoredDirectory::alternate_count_word] = static_cast<std::uint16_t>(model.alternates.size());
  // Both arrays follow the order of model.classes, as the class file does, so one index finds a
  // class in all of them.
  std::vector<Ravlin> codes;
  std::vector<csel::AspectRange> aspects;
  for (const TrainedClass& shape_class : model.classes) {
    codes.push_back(shape_class.code);
    aspects.push_back(shape_class.aspects);
  }

  StoredDirectory directory;
  directory.header = file.add_table(header);
  directory.general_code_map = directory.numeric_code_map = directory.alphabetic_code_map =
      file.add_table(model.code_map.classes);
  directory.text_class_codes = directory.numeric_class_codes = file.add_table(codes);
  directory.text_aspect_ranges = directory.numeric_aspect_ranges = file.add_table(aspects);
  directory.group_counts = file.add_table(std::array<std::uint16_t, 2>{});
  // Each class gets a list that ends at once, which is how it belongs to no group.
  directory.text_links.class_groups_index = file.add_table(std::vector(codes.size(), csel::end_of_groups));
  // Copied only after the index is set, or the numeric links would lack it.
  directory.numeric_links = directory.text_links;
  for (int set = 0; set < csel::library_set_count; ++set) {
    csel::StoredLibrarySet& stored = directory.sets[set];
    // at() throws when a set has more lists than the stored record has room for.
    for (const csel::ClassList& list : model.sets[set]) stored.lists.at(stored.list_count++) = file.add_table(list);
  }
  file.fill_in(0, directory);
  return file;
}

BlockFileWriter pre_classifier_file(const csel::PreClassifierTables& tables) {
  BlockFileWriter file(sizeof(csel::StoredPreClassifier));
  csel::StoredPreClassifier header;
  header.codes = file.add_table(tables.codes);
  header.class_count = static_cast<std::int16_t>(tables.codes.size());
  // Both divisions round up: 100 classes need 13 bytes, and these need 4 words.
  header.fx_nchbytes = static_cast<std::int16_t>((header.class_count + 7) / 8);
  header.words_per_row = static_cast<std::int16_t>((header.fx_nchbytes + 3) / 4);
  for (int table = 0; table < csel::pattern_table_count; ++table) {
    std::vector<std::uint32_t> words(csel::patterns_per_table * header.words_per_row);
    for (int pattern = 0; pattern < csel::patterns_per_table; ++pattern) {
      for (int id = 0; id < header.class_count; ++id) {
        // One bit for each class in the row of the pattern. With 4 words per row, class 70 under
        // pattern 2 is bit 6 of word 2 * 4 + 2 = 10.
        words[pattern * header.words_per_row + id / 32] |= std::uint32_t{tables.rows[table][pattern][id]} << id % 32;
      }
    }
    header.tables[table] = file.add_table(words);
  }
  file.fill_in(0, header);
  return file;
}

}  // namespace

void write_normalisation_file(const std::string& folder) {
  const csel::NormalisationTables tables = normalisation_tables();
  using Offsets = std::array<std::int32_t, 4>;
  BlockFileWriter file(sizeof(Offsets));
  // Braced initialisers run from left to right, so the tables lie in the file in the order of
  // their offsets. Only the offsets are kept, not the sizes.
  file.fill_in(
      0, Offsets{file.add_table(tables.squares).offset, file.add_table(tables.inverse_roots).offset,
                 file.add_table(tables.first_corrections).offset, file.add_table(tables.second_corrections).offset});
  file.save(data_file_path(folder, FileKind::normalisation, RavlinLanguage::english));
}

// The files are built and saved one after another, so those already saved stay when a later one
// throws.
void write_language_files(const std::string& folder, RavlinLanguage language, const LanguageModel& model) {
  class_file(model).save(data_file_path(folder, FileKind::classes, language));
  directory_file(model).save(data_file_path(folder, FileKind::directory, language));
  pre_classifier_file(model.pre_classifier).save(data_file_path(folder, FileKind::pre_classifier, language));
}

}  // namespace zelk::training
