/*
 * Turns four data files into one LanguageData, and returns it only if all four were read soundly.
 * Each file sits behind a reader whose success flag, once lost, stays lost; much of the parsing
 * runs on with empty or zero values, and the flags are judged at the end. The directory tells how
 * many classes, groups and alternates there are and where their lists lie, while the records of
 * the class file are taken one after another by a running position. That makes the order of the
 * read calls part of the file format: text classes, text groups, numeric classes, numeric groups,
 * alternates.
 */
#include "engine/recognition/csel/library/library.h"

#include <algorithm>
#include <map>

#include "engine/recognition/csel/library/block_file.h"
#include "engine/recognition/csel/library/file_records.h"
#include "host/services/errors.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk::csel {
namespace {

constexpr int table_halt = 672;

// Reads tables from anywhere in a file, and remembers whether all of them were sound.
class TableReader {
 public:
  explicit TableReader(BlockFile file) : file_(std::move(file)) {}

  bool ok() const { return ok_; }
  // Returns the state of the whole reader, not just of this condition: after one failure it is
  // false even for a condition that holds.
  bool require(bool condition) { return ok_ = ok_ && condition; }

  template <class T>
  std::vector<T> ats_load(BlockReference place, std::size_t count) {
    // An empty table is not looked up, so its block and offset may hold anything.
    if (count == 0) return {};
    DataReader reader = file_.bin_block(place.block, place.offset);
    std::vector<T> values = reader.read_vector<T>(count);
    require(reader.ok());
    return values;
  }

  template <class T>
  std::vector<T> table(TableEntry entry) {
    // The sign is tested first because the remainder is taken unsigned. A size that is no whole
    // number of elements, such as 7 bytes of 16-bit values, fails the file.
    if (!require(entry.size >= 0 && entry.size % sizeof(T) == 0)) return {};
    return ats_load<T>({0, entry.offset}, entry.size / sizeof(T));
  }

  template <class T>
  T record(int offset = 0) {
    DataReader reader = file_.bin_block(0, offset);
    const T value = reader.read<T>();
    require(reader.ok());
    return value;
  }

  // Gives a zero or empty value when the index is out of range or the reader has failed before, so
  // callers can go on without a check of their own.
  template <class T>
  T element(const std::vector<T>& values, std::size_t index) {
    return require(index < values.size()) ? values[index] : T{};
  }

  // The values from `start` up to the end mark.
  template <class T>
  std::vector<T> list_at(const std::vector<T>& lists, std::size_t start, T end_mark) {
    if (!require(start < lists.size())) return {};
    const auto end = std::find(lists.begin() + start, lists.end(), end_mark);
    // A list that runs to the end of the table without its mark counts as damage.
    require(end != lists.end());
    return {lists.begin() + start, end};
  }

  // Hands the numbers on even when one is too large; the lost flag is what tells that they must
  // not be used.
  template <class T>
  std::vector<T> all_below(std::size_t count, std::vector<T> numbers) {
    require(std::ranges::all_of(numbers, [&](T number) { return number < count; }));
    return numbers;
  }

 private:
  BlockFile file_;
  bool ok_ = true;
};

void read_normalisation(TableReader& file, NormalisationTables& tables) {
  // The first block opens with four 32-bit offsets into that same block, one for each table.
  const auto offsets = file.record<std::array<std::int32_t, 4>>();
  tables.squares = file.record<decltype(tables.squares)>(offsets[0]);
  tables.inverse_roots = file.record<decltype(tables.inverse_roots)>(offsets[1]);
  tables.first_corrections = file.record<decltype(tables.first_corrections)>(offsets[2]);
  tables.second_corrections = file.record<decltype(tables.second_corrections)>(offsets[3]);
}

void read_pre_classifier(TableReader& file, PreClassifierTables& tables) {
  const auto header = file.record<StoredPreClassifier>();
  const int words = header.words_per_row;
  if (!file.require(words == (header.fx_nchbytes + 3) / 4)) return s_halt(table_halt, "0672, Bad fx_nchbytes count.");
  const int classes = header.class_count;
  // A row of 14 bytes, for example, rounds up to 4 words, which have room for 128 classes. The
  // other bound keeps the class index within a Row.
  if (!file.require(classes >= 0 && classes <= std::min(32 * words, PreClassifierTables::max_classes))) return;
  tables.codes = file.ats_load<Ravlin>({0, header.codes.offset}, classes);
  for (int table = 0; table < pattern_table_count; ++table) {
    const auto rows = file.ats_load<std::uint32_t>({0, header.tables[table].offset}, patterns_per_table * words);
    // After a failed load `rows` may be too short for the indexing below.
    if (!file.ok()) return;
    for (int pattern = 0; pattern < patterns_per_table; ++pattern) {
      for (int index = 0; index < classes; ++index) {
        // A row holds one bit for each class, lowest bit first. With 4 words per row, class 37 in
        // pattern 3 is bit 5 of word 3 * 4 + 1 = 13.
        tables.rows[table][pattern][index] = rows[pattern * words + index / 32] >> index % 32 & 1;
      }
    }
  }
}

// Joins the directory with the records of the class file, which follow each other from the start of its first block.
class LibraryReader {
 public:
  LibraryReader(TableReader& directory, TableReader& classes) : directory_(directory), classes_(classes) {}

  void csem_init(LanguageData& data) {
    const auto entries = directory_.record<StoredDirectory>();
    const auto header = directory_.table<std::uint16_t>(entries.header);
    const std::size_t class_count = directory_.element(header, StoredDirectory::class_count_word);
    for (int set = 0; set < library_set_count; ++set) data.sets[set] = csem_copy_parts(entries.sets[set], class_count);
    // The numeric library has as many classes as the first list of this set has entries, so the
    // sets have to be read before that library.
    const std::size_t numeric_count = directory_.element(data.lists_of(LibrarySet::all), 0).size();

    const auto group_counts = directory_.table<std::uint16_t>(entries.group_counts);
    read_classes(data.text_library, class_count, entries.text_class_codes, entries.text_aspect_ranges);
    read_groups(data.text_library, directory_.element(group_counts, 0), entries.text_links);
    read_classes(data.numeric_library, numeric_count, entries.numeric_class_codes, entries.numeric_aspect_ranges);
    read_groups(data.numeric_library, directory_.element(group_counts, 1), entries.numeric_links);
    const int alternate_count = directory_.element(header, StoredDirectory::alternate_count_word);
    // The count comes from the file, so the loop stops at the first record that cannot be read.
    for (int index = 0; index < alternate_count && classes_.ok(); ++index) {
      data.text_library.alternates.push_back(alternate(next_record<StoredPrototypes>()));
    }

    data.general_code_map = code_map(entries.general_code_map, class_count);
    data.alphabetic_code_map = code_map(entries.alphabetic_code_map, class_count);
    data.numeric_code_map = code_map(entries.numeric_code_map, numeric_count);
  }

 private:
  // Moves the position on by the full size of the record, even when the read fails.
  template <class Record>
  Record next_record() {
    position_ += sizeof(Record);
    return classes_.record<Record>(position_ - sizeof(Record));
  }

  std::vector<ClassList> csem_copy_parts(const StoredLibrarySet& set, std::size_t class_count) {
    std::vector<ClassList> lists;
    if (!directory_.require(set.list_count >= 0 && set.list_count <= std::ssize(set.lists))) return lists;
    for (const TableEntry entry : std::span(set.lists).first(set.list_count)) {
      lists.push_back(directory_.all_below(class_count, directory_.table<ClassId>(entry)));
    }
    return lists;
  }

  CodeMap code_map(TableEntry entry, std::size_t class_count) {
    CodeMap map{directory_.table<ClassId>(entry)};
    // A code without a class is stored as no_class, which has to be let through beside the valid
    // ids.
    directory_.require(
        std::ranges::all_of(map.classes, [&](ClassId id) { return id < class_count || id == no_class; }));
    return map;
  }

  void read_classes(Library& library, std::size_t count, TableEntry code_table, TableEntry aspect_table) {
    const auto codes = directory_.table<Ravlin>(code_table);
    const auto aspects = directory_.table<AspectRange>(aspect_table);
    // The first bound matches the width of ClassSet. Leaving here does not move the position past
    // the class records, but the directory has failed by then, so read_groups takes no records
    // either.
    if (!directory_.require(count <= max_classes && count <= codes.size() && count <= aspects.size())) return;
    for (std::size_t id = 0; id < count; ++id) {
      const auto record = next_record<StoredClass>();
      library.classes.push_back({codes[id], aspects[id], prototypes(record.quick), levels(record), {}});
    }
  }

  void read_groups(Library& library, std::size_t count, const StoredGroupLinks& links) {
    const auto members_index = directory_.table<std::uint16_t>(links.group_members_index);
    const auto member_lists = directory_.table<ClassId>(links.member_lists);
    for (std::size_t group = 0; group < count && directory_.ok() && classes_.ok(); ++group) {
      const ClassList members = directory_.list_at(member_lists, directory_.element(members_index, group), no_class);
      // Only the quick part of a group's record is used, yet all 32 bytes are read so that the
      // position lands on the next record. Members are checked against the classes already loaded,
      // so read_classes has to run first.
      library.groups.push_back(
          {prototypes(next_record<StoredClass>().quick), directory_.all_below(library.classes.size(), members)});
    }
    const auto groups_index = directory_.table<std::uint16_t>(links.class_groups_index);
    const auto group_lists = directory_.table<std::uint16_t>(links.group_lists);
    for (std::size_t id = 0; id < library.classes.size(); ++id) {
      // In the index the end mark stands for a class without groups. Other values are a start in
      // `group_lists`, where the same mark closes each list.
      if (const std::uint16_t start = directory_.element(groups_index, id); start != end_of_groups) {
        library.classes[id].groups = directory_.all_below(count, directory_.list_at(group_lists, start, end_of_groups));
      }
    }
  }

  // The two libraries may refer to the same prototypes.
  std::shared_ptr<const PrototypeSet> prototypes(const StoredPrototypes& record) {
    // The key is the whole record, so equal places and counts yield one shared set. The look-up
    // makes an empty slot for a new key, which the last line fills through this reference.
    auto& set = loaded_[record];
    if (set) return set;
    auto vectors = classes_.ats_load<PackedVector>(record.vectors, record.count);
    const auto thresholds = classes_.ats_load<ThresholdTriple>(record.thresholds, record.count);
    // After a failure one list may be shorter than the other; without vectors, none is left that
    // lacks its thresholds.
    if (!classes_.ok()) vectors.clear();
    return set = std::make_shared<PrototypeSet>(vectors, thresholds);
  }

  std::vector<AlternatePrototype> alternate(const StoredPrototypes& record) {
    const auto vectors = classes_.ats_load<PackedVector>(record.vectors, record.count);
    // Here the place for thresholds holds a single 16-bit radius for each vector instead of a
    // triple.
    const auto radii = classes_.ats_load<std::int16_t>(record.thresholds, record.count);
    std::vector<AlternatePrototype> prototypes;
    for (std::size_t index = 0; index < record.count && classes_.ok(); ++index) {
      prototypes.push_back({unpack(vectors[index]), radii[index]});
    }
    return prototypes;
  }

  // Near, certain and close, then one for each level from its own on.
  static constexpr int common_thresholds = 3;
  // Level 0 has 3 + 4 = 7 thresholds, level 3 has 3 + 1 = 4.
  static constexpr std::size_t thresholds_at(int level) { return common_thresholds + level_count - level; }

  // Vectors, details and thresholds lie in three flat tables, ordered by level. Level counts of 2,
  // 1, 0 and 0 stand for 3 vectors and 3 details, but for 2 * 7 + 1 * 6 = 20 thresholds. The
  // result has one list per level, even for levels without prototypes, unless the class has none
  // at all.
  std::vector<std::vector<LevelPrototype>> levels(const StoredClass& record) {
    std::size_t total = 0;
    std::size_t threshold_total = 0;
    for (int level = 0; level < level_count; ++level) {
      total += record.level_counts[level];
      threshold_total += record.level_counts[level] * thresholds_at(level);
    }
    const auto vectors = classes_.ats_load<PackedVector>(record.level_vectors, total);
    const auto details = classes_.ats_load<StoredLevelPrototype>(record.level_records, total);
    const auto thresholds = classes_.ats_load<std::uint16_t>(record.level_thresholds, threshold_total);

    std::vector<std::vector<LevelPrototype>> levels(total > 0 ? level_count : 0);
    std::span<const std::uint16_t> rest = thresholds;
    // `index` runs on from level to level, and `rest` drops the thresholds that each prototype has
    // used. Both rely on full tables, hence the check before a level is begun.
    for (int level = 0, index = 0; level < level_count && classes_.ok(); ++level) {
      for (int count = 0; count < record.level_counts[level]; ++count, ++index) {
        levels[level].push_back(level_prototype(vectors[index], details[index], rest.first(thresholds_at(level))));
        rest = rest.subspan(thresholds_at(level));
      }
    }
    return levels;
  }

  // The radius is stored in steps of 1024, so 3 becomes 3072, and a stored pass limit of 100
  // becomes 2 * 100 + 4097 = 4297. A prototype of level 1 comes with 6 thresholds and so gets 3
  // pass limits, for levels 1, 2 and 3.
  LevelPrototype level_prototype(const PackedVector& vector, const StoredLevelPrototype& details,
                                 std::span<const std::uint16_t> thresholds) {
    LevelPrototype prototype;
    prototype.vector = unpack(vector);
    prototype.radius = details.radius * StoredLevelPrototype::radius_unit;
    prototype.near_limit = thresholds[0];
    prototype.certain_limit = thresholds[1];
    prototype.close_limit = thresholds[2];
    // These limits go beyond 16 bits, so the files hold half of what they exceed 4097 by.
    for (const int halved : thresholds.subspan(common_thresholds)) prototype.pass_limits.push_back(2 * halved + 4097);
    prototype.mask_offset = details.mask_offset;
    // The count is a byte and could claim up to 255 masks where the record has room for 20, so it
    // is checked before it sets the end of the copy.
    if (classes_.require(details.mask_count <= details.masks.size())) {
      prototype.masks.assign(details.masks.begin(), details.masks.begin() + details.mask_count);
    }
    return prototype;
  }

  TableReader& directory_;
  TableReader& classes_;
  int position_ = 0;
  std::map<StoredPrototypes, std::shared_ptr<const PrototypeSet>> loaded_;
};

// One of a language's files, and how its failure is reported.
struct DataFile {
  DataFile(const std::string& folder, FileKind kind, RavlinLanguage language)
      : kind(kind), path(data_file_path(folder, kind, language)) {
    if (auto file = BlockFile::bin_open(path)) reader.emplace(std::move(*file));
  }

  // Serves both after opening and after parsing, as `reader` is empty when the file was refused
  // and has failed when a table was bad. On failure the file is opened once more, only to tell a
  // damaged file from a missing one.
  bool check() const {
    if (reader && reader->ok()) return true;
    log_message(LogLevel::error, "%s", failure_text());
    if (LoadedFile::open(path)) {
      warn_damaged_data_file(path);
    } else {
      warn_missing_data_file(path);
    }
    return false;
  }

  const char* failure_text() const {
    if (kind == FileKind::normalisation || kind == FileKind::pre_classifier) {
      return "0672 fxem_chlang: cannot open binary";
    }
    return kind == FileKind::classes && reader ? "ats load failed" : "csem_init: cannot open binary";
  }

  FileKind kind;
  std::string path;
  std::optional<TableReader> reader;
};

}  // namespace

std::unique_ptr<const LanguageData> load_language_data(const std::string& folder, RavlinLanguage language) {
  // Without this, data_file_path would throw, as it looks the language up with at().
  if (number_of(language) >= ravlin_language_count) return nullptr;
  DataFile normalisation(folder, FileKind::normalisation, RavlinLanguage::english);
  DataFile pre_classifier(folder, FileKind::pre_classifier, language);
  DataFile directory(folder, FileKind::directory, language);
  DataFile classes(folder, FileKind::classes, language);
  const auto all_sound = [&] {
    return normalisation.check() && pre_classifier.check() && directory.check() && classes.check();
  };
  // Has to come before the readers are dereferenced below, since a file that was refused has none.
  // The chain stops at the first bad file, so a call warns of one file at most.
  if (!all_sound()) return nullptr;

  auto data = std::make_unique<LanguageData>();
  read_normalisation(*normalisation.reader, data->normalisation);
  read_pre_classifier(*pre_classifier.reader, data->pre_classifier);
  LibraryReader(*directory.reader, *classes.reader).csem_init(*data);
  // Parsing may have found damage that opening could not, so the flags are asked again and partly
  // filled data is dropped.
  if (!all_sound()) return nullptr;
  return data;
}

}  // namespace zelk::csel
