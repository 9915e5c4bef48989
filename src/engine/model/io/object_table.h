// The classes of an outline file and their members. Both are matched by position: add only at the ends, and retire a
// member by negating its width. object_members.h says what each member carries.
#pragma once

#include "engine/model/io/serial_header.h"

namespace zelk {

enum class StoredClass {
  point,
  float_point,
  box,
  colour,
  chop_point,
  choice,
  candidate,
  clump,
  word,
  word_break,
  bezier,
  spline,
  text_line,
  outline,
  region,
  metric,
  font,
  font_table,
};

ClassTable outline_file_classes();

// The fields that composite members are made of.
namespace stored {

inline constexpr int outline_tag = 1;
inline constexpr int region_tag = 3;
inline constexpr int tag_bits = 4;
inline constexpr int count_bits = 32;
inline constexpr int chop_link_bits = 10;

}  // namespace stored

}  // namespace zelk
