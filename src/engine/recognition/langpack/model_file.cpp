// Reads and writes the model. After the serial header come: the version, the chop valuer, the class index, the
// widths, the junk classes, the size tables, the trees and the choice pruner.

#include "engine/recognition/langpack/model_file.h"

#include <algorithm>
#include <cmath>

#include "engine/model/io/serial_header.h"
#include "engine/recognition/langpack/chop_valuer.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Turns the model into a bit stream and back. deserialize empties the model, checks the header and
// the version, lets read_body fill the tables and then reads the pruner; internal_serialize writes
// the same fields in the same order. The stream has no markers between most parts, so a change of
// order or bit width on one side must be made on the other, with a new version number. Many checks
// while reading drop their result, and the state of the stream decides at the end whether the
// model counts as loaded.
constexpr int model_version = 16;
constexpr int version_bits = 20;
constexpr int count_bits = 16;
constexpr int junk_class_bits = 32;
// The size of one CHAR_SIZER in the file: a 16-bit reference and four 32-bit floats, 144 bits. It
// must follow write_sizer, since read_sizes uses it to judge whether the announced pairs can fit.
constexpr int sizer_bits = count_bits + 4 * 32;

// Only the pruner is described in the header.
enum SerialClass { pruner_class, pruner_array_class, pruner_set_class };
constexpr MEMBER_INFO pruner_members[] = {
    {MemberKind::integer, 8}, {MemberKind::integer_vector, 10}, {MemberKind::integer_vector, 8}};
constexpr MEMBER_INFO pruner_array_members[] = {{MemberKind::array, 1, pruner_class}};
constexpr MEMBER_INFO pruner_array{MemberKind::embedded, 1, pruner_array_class};
// One embedded array for each entry of pruned_classifiers; the two lists have to keep the same
// length.
constexpr MEMBER_INFO pruner_set_members[] = {pruner_array, pruner_array, pruner_array, pruner_array};
// Indexed by SerialClass, so the order here must be that of the enum.
constexpr CLASS_INFO serial_classes[] = {pruner_members, pruner_array_members, pruner_set_members};

// The position in this list is the position in the file. Reordering it would give one classifier
// the margins of another.
constexpr CLASSIFIER_NAME pruned_classifiers[] = {CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::PCC, CLASSIFIER_NAME::ZPX,
                                                  CLASSIFIER_NAME::AMM};
constexpr int max_pruned_classes = 1 << 10;

// In the order of the file.
template <class Tables, class Visit>
void for_each_tree(Tables& tables, Visit visit) {
  // The two kinds of class tree alternate, type by type. The index runs over cls_tree but is used
  // for both, so Il1cls_tree must have at least as many entries.
  for (std::size_t type = 0; type < tables.cls_tree.size(); ++type) {
    visit(tables.cls_tree[type]);
    visit(tables.Il1cls_tree[type]);
  }
  for (auto& tree : tables.seg_tree) visit(tree);
  for (auto& tree : tables.word_tree) visit(tree);
}

float number_or_zero(float value) { return std::isnan(value) ? 0 : value; }

void write_sizer(const CHAR_SIZER& sizer, BIT_SERIAL& stream) {
  stream.write_bits(sizer.reference, count_bits);
  // The order is a, b, d, c, not alphabetical, and read_sizer repeats it.
  for (const float value : {sizer.a, sizer.b, sizer.d, sizer.c}) stream.write_float(value);
}

CHAR_SIZER read_sizer(BIT_SERIAL& stream) {
  CHAR_SIZER sizer{.reference = stream.read_bits(count_bits)};
  for (float* value : {&sizer.a, &sizer.b, &sizer.d, &sizer.c}) *value = stream.read_float();
  stream.require(std::isfinite(sizer.a) && std::isfinite(sizer.b));
  return sizer;
}

// Works in two passes: first the pair count and the two single sizers of every entry, then all the
// pairs. A reader thus knows every count before it meets the first pair.
void write_sizes(const SizeTables& tables, BIT_SERIAL& stream) {
  for (const auto& table : tables) {
    for (const CHAR_SIZE_ARRAY& sizes : table) {
      stream.write_bits(sizes.pairs.size(), count_bits);
      write_sizer(sizes.leading, stream);
      write_sizer(sizes.trailing, stream);
    }
  }
  for (const auto& table : tables) {
    for (const CHAR_SIZE_ARRAY& sizes : table) {
      for (const CHAR_SIZER& sizer : sizes.pairs) write_sizer(sizer, stream);
    }
  }
}

void read_sizes(SizeTables& tables, int class_count, BIT_SERIAL& stream) {
  std::int64_t pair_count = 0;
  for (auto& table : tables) {
    table.resize(class_count);
    for (CHAR_SIZE_ARRAY& sizes : table) {
      const int count = stream.read_bits(count_bits);
      // The sum over all tables is tested, not the single count, and before any memory is taken
      // for it. Counts of 10, 20 and 30 are tested as 10, 30 and 60 pairs, the last needing 60 *
      // 144 = 8640 bits. Where the test fails, the entry's pairs stay empty.
      if (stream.require_room(pair_count += count, sizer_bits)) sizes.pairs.resize(count);
      sizes.leading = read_sizer(stream);
      sizes.trailing = read_sizer(stream);
    }
  }
  for (auto& table : tables) {
    for (CHAR_SIZE_ARRAY& sizes : table) {
      for (CHAR_SIZER& sizer : sizes.pairs) sizer = read_sizer(stream);
    }
  }
}

void write_pruner(const ModelTables& tables, BIT_SERIAL& stream) {
  for (const CLASSIFIER_NAME classifier : pruned_classifiers) {
    const CP_ARRAY& array = tables.pruner[static_cast<int>(classifier)];
    // The count goes before the entries because read_pruner_array sizes the array from it.
    MemberWriter(stream, serial_classes, pruner_array_class).write_count(static_cast<int>(array.size()));
    for (const CHOICE_PRUNER& entry : array) {
      MemberWriter members(stream, serial_classes, pruner_class);
      members.write(entry.default_margin);
      members.write_vector(entry.keys);
      members.write_vector(entry.margins);
    }
  }
}

void read_pruner_array(CP_ARRAY& array, const SerialHeader& header, BIT_SERIAL& stream) {
  const int count = MemberReader(stream, header, serial_classes, pruner_array_class).read_count();
  // A count outside 0 to 1024 leaves the array empty, so the loop below reads nothing.
  if (stream.require(count >= 0 && count <= max_pruned_classes)) array.resize(count);
  for (CHOICE_PRUNER& entry : array) {
    MemberReader members(stream, header, serial_classes, pruner_class);
    members.read(entry.default_margin);
    members.read_vector(entry.keys);
    members.read_vector(entry.margins);
    // Restores the sign of a margin kept in eight bits: a stored 250 becomes -6, while 0 to 127
    // stay as they are.
    for (int& margin : entry.margins) margin = static_cast<std::int8_t>(margin);
    // Keys and margins are parallel lists, so their lengths must agree, and the keys must ascend.
    stream.require(entry.keys.size() == entry.margins.size() && std::ranges::is_sorted(entry.keys));
  }
}

void read_pruner(ModelTables& tables, const SerialHeader& header, BIT_SERIAL& stream) {
  MemberReader arrays(stream, header, serial_classes, pruner_set_class);
  for (const CLASSIFIER_NAME classifier : pruned_classifiers) {
    // If the header describes fewer arrays than there are classifiers, the remaining ones stay
    // empty, as clear_all left them.
    if (arrays.next()) read_pruner_array(tables.pruner[static_cast<int>(classifier)], header, stream);
  }
}

bool read_version(BIT_SERIAL& stream) {
  const int version = stream.read_bits(version_bits);
  if (version != model_version) log_message(LogLevel::error, "The language model has version %d", version);
  // Only an exact match is accepted; an older model is refused just like a newer one.
  return version == model_version;
}

}  // namespace

bool LANGPACK::deserialize(const char* path) {
  // Done before anything can fail, so the early return for a file that does not open also leaves
  // an empty model.
  clear_all();
  BIT_SERIAL stream;
  if (!path) {
    stream.open_array(builtin_language_model());
  } else if (!stream.open(path)) {
    warn_missing_data_file(path);
    return false;
  }

  const std::optional<SerialHeader> header = read_serial_header(stream);
  // The order matters: the version is read only after a valid header, and the body only after a
  // matching version, because its layout depends on it.
  if (header && read_version(stream) && read_body(stream)) {
    // Read from a file only. With the built-in copy the pruner tables stay empty.
    if (path) read_pruner(*this, *header, stream);
    // Looked at after the last read, so that a failure in the pruner also makes the load fail.
    loaded_ = !stream.eof();
  }
  if (loaded_) return true;
  clear_all();
  if (path) warn_damaged_data_file(path);
  return false;
}

bool LANGPACK::read_body(BIT_SERIAL& stream) {
  if (!chop_valuer.deserialize(stream) || !CLASSIND::deserialize(stream)) return false;
  class_count = stream.read_bits(count_bits);
  // The class index has to be read before this, since ch_count() is the upper limit. There may be
  // fewer classes than strings in the index, but not more.
  if (!stream.require(class_count <= ch_count())) return false;

  // Needs class_count, and must precede the loop, which takes its length from widths.
  init_width_mem();
  for (ClassWidth& width : widths) {
    width.mean = number_or_zero(stream.read_float());
    width.sd = number_or_zero(stream.read_float());
  }
  for (int& junk : junk_chars) junk = stream.read_bits(-junk_class_bits);
  read_sizes(size_table, class_count, stream);
  // The template argument is given because ModelTables is a private base: deduced from *this it
  // would be LANGPACK, whose trees a free function cannot reach.
  for_each_tree<ModelTables>(*this, [&](TREE_PROB& tree) { stream.require(tree.deserialize(stream)); });
  return !stream.eof();
}

bool LANGPACK::serialize(const char* path) const {
  BIT_SERIAL stream;
  if (!write_serial_header(path, serial_classes, stream)) return false;
  internal_serialize(stream);
  // The result of close() is the result of the whole write, so it must not be ignored.
  return stream.close();
}

void LANGPACK::internal_serialize(BIT_SERIAL& stream) const {
  stream.write_bits(model_version, version_bits);
  chop_valuer.serialize(stream);
  CLASSIND::serialize(stream);
  stream.write_bits(class_count, count_bits);
  for (const ClassWidth& width : widths) {
    stream.write_float(width.mean);
    // A spread that is not a number is written as 0. The mean is written unchanged, and read_body
    // replaces it by 0 if need be.
    stream.write_float(number_or_zero(width.sd));
  }
  for (const int junk : junk_chars) stream.write_bits(junk, junk_class_bits);
  write_sizes(size_table, stream);
  for_each_tree(tables(), [&](const TREE_PROB& tree) { tree.serialize(stream); });
  // Stays last and is written in every case, since deserialize reads the pruner after the body.
  write_pruner(tables(), stream);
}

}  // namespace zelk
