// An area of the page with one kind of content. User zones are the caller's wishes, OCR zones the result.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "host/page/cell.h"
#include "host/page/table.h"

namespace zelk {

class POLY_BASE;  // the engine's; the host only keeps the pointer

// How the text was put on the paper.
enum class FILLINGMETHOD : std::uint8_t {
  standard = 0,
  print = 1,
  dot_matrix = 2,
  barcode = 3,
  checkmark = 4,
  handprint = 5,
  draft_dot_matrix = 7,
  magnetic = 10,
  barcode_2d = 11,
  no_text = 16,
};

// Which engine is to read a zone. Other values name engines that only other hosts have.
enum class RECOGNITIONMODULE : std::uint8_t {
  automatic = 0,
  dot_matrix = 2,
  draft_dot_matrix = 7,
  asian = 14,
  latin = 15,
  arabic = 17
};

enum class ZoneFlag {
  inverted = 0,  // light on dark
  from_user = 1,
  coloured = 2,
  tagged = 3,        // from the structure tags of a PDF page
  tagged_whole = 4,  // holds a complete paragraph
  tagged_cell = 5,
  turned = 6,  // a graphic that the vertical pass found
  sure_text = 7,
  fixed_layout = 8,
  locked = 10,
  undecided_colour = 11,
};
using ZoneFlags = Flags<ZoneFlag, std::uint16_t>;

std::string_view zone_type_name(ZONETYPE type);

class CZone {
 public:
  CZone() = default;
  CZone(ZONETYPE zone_type, const tagRECT& rect) : type(zone_type), bounds_(rect), rects_{rect} {}

  // The zone is the union of its rectangles.
  std::span<const tagRECT> rects() const { return rects_; }
  const tagRECT& bounds() const { return bounds_; }
  void SetRects(std::span<const tagRECT> rects);
  void AddRect(const tagRECT& rect);
  // Cuts `rect` out. Refused, with false, when nothing would be left.
  bool SubRect(const tagRECT& rect);

  // Whether the zone covers all of `rect`.
  bool RectInZone(const tagRECT& rect) const;
  // The index of the rectangle that holds the point, or -1.
  int PntInZone(int x, int y) const;
  // Whether the zone and `rect` share any area.
  bool intersects(const tagRECT& rect) const;

  // Null when the zone has no name.
  const std::u16string* GetFieldName() const { return field_name.empty() ? nullptr : &field_name; }
  void SetSeq(int number) { sequence = number; }
  bool is_barcode() const {
    return filling_method == FILLINGMETHOD::barcode || filling_method == FILLINGMETHOD::barcode_2d;
  }

  ZONETYPE type = ZONETYPE::text;
  FILLINGMETHOD filling_method = FILLINGMETHOD::standard;
  RECOGNITIONMODULE module = RECOGNITIONMODULE::automatic;
  std::uint32_t filter = 0;  // the character filters that apply, as a mask; 0 for all characters
  std::array<int, 2> languages{-1, -1};
  ZoneFlags flags;
  Colour colour = no_colour;
  int user_zone = -1;  // of an OCR zone: the user zone it came from
  int order = -1;      // sort key of the reading order
  int sequence = 0;
  int section = 0;
  std::u16string field_name;
  std::optional<CTable> table;
  POLY_BASE* region = nullptr;  // valid while the page has its engine object

 private:
  void set_bounds(const tagRECT& bounds);

  tagRECT bounds_{};
  std::vector<tagRECT> rects_;
};

}  // namespace zelk
