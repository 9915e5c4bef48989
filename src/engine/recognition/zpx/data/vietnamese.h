// The Vietnamese letters, which borrow unused codes of the Western script.
#pragma once

#include <span>
#include <vector>

#include "engine/recognition/zpx/data/shape_tables.h"

namespace zelk {

inline constexpr int zpx_vietnamese_id = 31;

struct VietnameseLetter {
  int code;
  char16_t unicode;
  const char* name;
  int weight;
  int caller_marks;
  int family;
  int accent_class;
};

namespace vietnamese_family {
enum { u_horn = 21, o_horn = 135, a_breve = 155, a_circumflex = 226, e_circumflex = 234, o_circumflex = 244 };
}

std::span<const VietnameseLetter> vietnamese_letters();

// Codes that the script uses itself are left alone.
void add_vietnamese_letters(ZPX_SHAPE_TABLES& script);
void add_vietnamese_accent_rows(std::vector<ZpxAccentRow>& rows);

}  // namespace zelk
