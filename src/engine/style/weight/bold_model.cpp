// Reads and writes the bold model's file.

#include "engine/style/weight/bold_model.h"

#include <algorithm>
#include <limits>

#include "engine/style/letters/letter_traits.h"
#include "host/services/files.h"

namespace zelk::style {
namespace {

// Turns the records of the model file into lists of samples, one list for each table and
// character, and writes records in the same layout. `load_bold_model` opens the file and hands its
// bytes to `BoldModel::read`, which checks each record before it stores anything from it. Apart
// from that, `partner_row` links the typeface rows of the regular and bold tables.
constexpr std::size_t tag_size = 4;
// Three single bytes and a 16-bit ink value as stored in the file; `sizeof(BoldSample)` may be
// larger through padding.
constexpr std::size_t sample_size = 5;

std::optional<BoldTable> table_tagged(ByteSpan tag) {
  for (int number = 0; number < BoldTable::count; ++number) {
    if (std::ranges::equal(BoldTable::numbered(number).tag(), tag)) return BoldTable::numbered(number);
  }
  return std::nullopt;
}

}  // namespace

// The rows follow the trainer's list of families, in which some have only one of the weights. The zeros at the end of a
// bold list stand for rows that its table does not have.
std::optional<int> partner_row(BoldTable table, int row) {
  // The position in a list is the row asked for, and the value is the row in the other weight:
  // regular serif row 9 gives 8, and bold serif row 8 gives 9. Italic makes no difference. The row
  // must not be negative.
  constexpr int none = -1;
  using Rows = std::array<int, 12>;
  constexpr Rows of_regular_serif{0, 1, 2, 3, 4, 5, 6, 7, none, 8, 9, 10};
  constexpr Rows of_bold_serif{0, 1, 2, 3, 4, 5, 6, 7, 9, 10, 11, 0};
  constexpr Rows of_regular_sans{0, 1, 3, 4, none, 5, 6, none, none, 7, 8, none};
  constexpr Rows of_bold_sans{0, 1, none, 2, 3, 5, 6, 9, 10, 0, 0, 0};
  const Rows& rows =
      table.serif ? (table.bold ? of_bold_serif : of_regular_serif) : (table.bold ? of_bold_sans : of_regular_sans);
  return row < std::ssize(rows) && rows[row] != none ? std::optional(rows[row]) : std::nullopt;
}

std::optional<int> BoldModel::index_of(Ravlin code) {
  const std::optional<int> index = character_class(code);
  // An empty optional compares less than any number, so it passes this test and is returned empty.
  return index < character_count ? index : std::nullopt;
}

bool BoldModel::read(ByteSpan file) {
  DataReader reader(file);
  // Fewer than four bytes left over at the end are ignored, and the read still succeeds.
  while (reader.remaining() >= tag_size) {
    const std::optional<BoldTable> table = table_tagged(reader.read_bytes(tag_size));
    const std::optional<int> index = index_of(reader.read<Ravlin>());
    const int count = reader.read<std::int16_t>();
    if (!reader.require(table && count >= 0)) return false;
    // The samples are taken from the reader before the character is looked at, so that a record
    // for an unknown character is skipped whole and the next tag is found.
    DataReader record(reader.read_bytes(count * sample_size));
    if (!reader.ok()) return false;
    if (!index) continue;

    std::vector<BoldSample>& samples = tables_[table->number()][*index];
    // Records with the same tag and character add up, but their total must still fit the 16-bit
    // count of one written record.
    if (std::ssize(samples) + count > std::numeric_limits<std::int16_t>::max()) return false;
    samples.reserve(samples.size() + count);
    while (!record.at_end()) {
      // Braces evaluate their items from left to right, which keeps these reads in the order of
      // the file.
      samples.push_back({record.read<std::int8_t>(), record.read<std::int8_t>(), record.read<std::int8_t>(),
                         record.read<std::int16_t>()});
    }
  }
  return true;
}

// The order and widths must match those in `read`. The count is 16 bits, so pass at most 32767
// samples.
void BoldModel::write_record(DataWriter& file, BoldTable table, Ravlin code, std::span<const BoldSample> samples) {
  file.write_text(table.tag());
  file.write(code);
  file.write(static_cast<std::int16_t>(samples.size()));
  for (const BoldSample& sample : samples) {
    file.write_all(std::array{sample.width, sample.height, sample.stem});
    file.write(sample.ink);
  }
}

std::optional<BoldModel> load_bold_model() {
  const std::optional<LoadedFile> file = open_data_file(bold_model_file);
  if (!file) return std::nullopt;
  BoldModel model;
  if (!model.read(file->bytes())) warn_damaged_data_file(data_path(bold_model_file));
  return model;
}

}  // namespace zelk::style
