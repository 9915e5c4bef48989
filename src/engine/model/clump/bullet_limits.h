// How compact and how nearly square a mark must be to pass for a bullet.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

inline DOUBLE_THRESHOLD bullet_area_ratio{"bullet_area_ratio", 32.0};  // perimeter squared over area; a square has 16
inline DOUBLE_THRESHOLD bullet_aspect_ratio{"bullet_aspect_ratio", 1.125};  // a longer mark is no bullet

inline bool is_compact_as_bullet(int perimeter, int area) {
  return static_cast<float>(bullet_area_ratio * (area < 0 ? -area : area)) >=
         static_cast<double>(perimeter) * perimeter;
}

}  // namespace zelk
