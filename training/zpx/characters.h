// The characters of the Western script as ZPX numbers and describes them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/recognition/zpx/data/shape_record.h"

namespace zelk::training {

class ZpxCharacters {
 public:
  ZpxCharacters();

  const std::vector<ZPX_SHAPE_RECORD>& records() const { return records_; }
  const std::vector<std::string>& ligatures() const { return ligatures_; }
  const std::vector<ZpxAccentRow>& accent_rows() const { return accent_rows_; }

  // 0 for a text that the script lacks.
  int code_of(std::u16string_view text) const;
  // The code under which the text's shape is learnt: that of the small letter where a capital looks the same.
  int shape_code_of(std::u16string_view text) const;
  std::u16string text_of(int code) const;

 private:
  void add_character(char16_t character, int code);
  void add_ligature(std::u16string_view text);
  void group_accent_families();

  std::vector<ZPX_SHAPE_RECORD> records_;
  std::vector<std::string> ligatures_;
  std::vector<ZpxAccentRow> accent_rows_;
};

zpx_accent::Class accent_class_of(char16_t letter);

}  // namespace zelk::training
