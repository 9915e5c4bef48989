// Measures of regular and bold letters at 300 dpi, by which a letter is judged when the page has too few of its kind to
// compare it with.
//
// The file is a run of records: a tag of four letters, a 16-bit Ravlin code, a 16-bit count, and that many samples of
// five bytes. The samples of a tag and code form a grid, with a row for each typeface and a column for each size.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/model/characters/ravlin.h"
#include "host/base/data_file.h"

namespace zelk::style {

inline constexpr char bold_model_file[] = "bold300.knb";
inline constexpr int bold_model_dpi = 300;
inline constexpr int bold_model_sizes = 11;
// The cap height of a column, in pixels. The steps widen towards the end, so that the model reaches the sizes of
// headings; a letter finds a sample that is within three pixels of its own size.
constexpr int bold_model_cap_height(int column) {
  constexpr std::array<int, bold_model_sizes> cap_heights{18, 21, 24, 27, 30, 33, 37, 41, 46, 51, 56};
  return cap_heights[column];
}

struct BoldSample {
  std::int8_t width = 0;
  std::int8_t height = 0;
  std::int8_t stem = 0;
  std::int16_t ink = 0;  // pixels

  bool operator==(const BoldSample&) const = default;
};

struct BoldTable {
  bool serif = false;
  bool bold = false;
  bool italic = false;

  static constexpr int count = 8;
  static constexpr BoldTable numbered(int number) { return {(number & 4) != 0, (number & 1) != 0, (number & 2) != 0}; }
  constexpr int number() const { return serif * 4 + italic * 2 + bold; }
  std::string tag() const { return {'s', serif ? 'e' : 'a', bold ? 'b' : 'r', italic ? 'i' : 'e'}; }
};

// The row of the same family in the table of the other weight, if it has one there.
std::optional<int> partner_row(BoldTable table, int row);

class BoldModel {
 public:
  static constexpr int character_count = 125;
  // Nothing for a character that the model cannot hold.
  static std::optional<int> index_of(Ravlin code);

  // Adds the file's records. False when it stopped at a damaged one; those before it stay.
  bool read(ByteSpan file);
  static void write_record(DataWriter& file, BoldTable table, Ravlin code, std::span<const BoldSample> samples);

  std::span<const BoldSample> samples(BoldTable table, int index) const { return tables_[table.number()][index]; }

 private:
  std::array<std::array<std::vector<BoldSample>, character_count>, BoldTable::count> tables_;
};

// From the data folder. Nothing when the file is missing; an empty file is a valid model.
std::optional<BoldModel> load_bold_model();

}  // namespace zelk::style
