// What kind of region one is, as far as the steps of layout treat kinds alike.
#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// The user's zones. Such text is neither joined nor given another polygon, and such a graphic stays as it is.
inline bool is_forced_text(const POLY_REGN& region) { return region.textcol_flag() == PARSE_CONTROL::forced; }
inline bool is_forced_graphic(const POLY_REGN& region) { return region.graphics_flag() == PARSE_CONTROL::forced; }
inline bool is_forced_table(const POLY_REGN& region) { return region.table_flag() == PARSE_CONTROL::forced; }

inline bool seeks_columns(const POLY_REGN& region) {
  return region.textcol_flag() != PARSE_CONTROL::off && !is_forced_text(region);
}
inline bool may_be_split(const POLY_REGN& region) { return seeks_columns(region) && region.parent; }

inline bool is_graphic(const POLY_REGN& region) {
  return region.type == REGN_TYPE::GRPH || region.type == REGN_TYPE::PICT;
}
inline bool is_free_graphic(const POLY_REGN& region) { return is_graphic(region) && !is_forced_graphic(region); }
inline bool is_graphic_or_nonblock(const POLY_REGN& region) {
  return is_graphic(region) || region.type == REGN_TYPE::NONB;
}
inline bool is_table_or_frame(const POLY_REGN& region) {
  return region.type == REGN_TYPE::TABL || region.type == REGN_TYPE::BOXR;
}

// Holds the place of something that another pass has found or will read.
inline bool is_set_aside_zone(const POLY_REGN& region) {
  return region.type == REGN_TYPE::IGN && region.region_flag(REGN_FLAGS::set_aside);
}
inline bool is_plain_noise(const POLY_REGN& region) {
  return region.type == REGN_TYPE::NOIS && !region.region_flag(REGN_FLAGS::set_aside);
}

// Text may grow into no region that is not text; a graphic may into all but tables and frames.
inline bool must_keep_out_of(const POLY_REGN& growing, const POLY_REGN& non_text) {
  return is_graphic(growing) ? is_table_or_frame(non_text) : growing.type == REGN_TYPE::TEXT;
}

}  // namespace zelk
