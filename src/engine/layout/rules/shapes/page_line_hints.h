// What the host's page already knows about an outline or a line. The page may be null.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"

namespace zelk {

// A bit of sts_DecompTableFlags: look harder for the short upright rules of forms.
inline constexpr int find_column_bars = 0x4;

// A solid upright bar on a vertical line of the page, between two long horizontal ones. Needs find_column_bars.
bool is_table_column_bar(const POLY_BASE& outline, const CPage* page, Resolution dpi);

// Wholly inside a table zone.
bool inside_type1_ocr_zone(const POLY_BASE& outline, const CPage* page);

// Whether a letter of the page's text layer stands just above the bar.
bool has_pdf_letter_above(const I2BOX& bar, const CPage* page);

bool page_line_clear_of_noise(const RLINE& line, const CPage& page);

}  // namespace zelk
