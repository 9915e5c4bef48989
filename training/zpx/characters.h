// The characters of a script group as ZPX numbers and describes them.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/recognition/zpx/data/shape_record.h"
#include "host/language/script_groups.h"

namespace zelk::training {

class ZpxCharacters {
 public:
  explicit ZpxCharacters(ScriptGroup group = ScriptGroup::western);

  ScriptGroup group() const { return group_; }
  const std::vector<ZPX_SHAPE_RECORD>& records() const { return records_; }
  const std::vector<std::string>& ligatures() const { return ligatures_; }
  const std::vector<ZpxAccentRow>& accent_rows() const { return accent_rows_; }

  // 0 for a text that the script lacks. A Greek or Cyrillic letter that has a Latin twin goes by the twin's code.
  int code_of(std::u16string_view text) const;
  // The code under which the text's shape is learnt: that of the small letter where a capital looks the same.
  int shape_code_of(std::u16string_view text) const;
  std::u16string text_of(int code) const;

 private:
  int code_of(char16_t character) const;
  void add_character(int code);
  void add_ligature(std::u16string_view text);
  void relate_same_shapes();
  void group_accent_families();

  ScriptGroup group_;
  std::map<int, int> small_of_capital_;  // where the two have the same shape
  std::vector<ZPX_SHAPE_RECORD> records_;
  std::vector<std::string> ligatures_;
  std::vector<ZpxAccentRow> accent_rows_;
};

zpx_accent::Class accent_class_of(char16_t letter);

}  // namespace zelk::training
