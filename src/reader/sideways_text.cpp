// All such pieces of a page are turned upright and pasted below each other on a page of their own, with a zone for
// each. That page is read as a whole, since the engine knows a typeface the better the more it sees of it, and its
// letters are carried back. Which way a short word is turned hardly shows before it is read, so what makes no words is
// turned over and read again.
#include "reader/sideways_text.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "host/image/components.h"
#include "reader/missed_text.h"

namespace zelk::reader {
namespace {

constexpr int max_side = 30000;

struct Piece {
  tagRECT area;  // on the page
  ZONETYPE type;
  int zone = 0;
  int cell = 0;
  tagRECT upright{};  // on the page of pieces
  std::vector<LETTER> letters{};

  bool is_turned() const { return is_turned_text(type); }
  int length() const { return is_turned() ? area.height() : area.width(); }
  int height() const { return is_turned() ? area.width() : area.height(); }

  // From 0 to 2. Upside down, most words are in no dictionary and their letters in doubt.
  double legibility() const {
    double sum = 0;
    for (const LETTER& letter : letters)
      sum += (letter.in_suspect_word() ? 0 : 1) + 1 - letter.error_estimate() / 100.0;
    return sum / std::max<std::size_t>(letters.size(), 1);
  }
  void turn_over() {
    type = type == ZONETYPE::left_text ? ZONETYPE::right_text : ZONETYPE::left_text;
    letters.clear();
  }
};

std::vector<Piece> sideways_pieces(const CPage& page, const tagRECT& picture) {
  std::vector<Piece> pieces;
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    const CZone& zone = page.OCRZone(index);
    const tagRECT& bounds = zone.bounds();
    if (is_turned_text(zone.type)) pieces.push_back({bounds.grown(1, 1), zone.type, index});
    if (!zone.table) continue;
    const std::span<const CELL_INFO> cells = zone.table->cells();
    for (int cell = 0; cell < std::ssize(cells); ++cell) {
      if (is_turned_text(cells[cell].type)) {
        pieces.push_back({cells[cell].rect.moved(bounds.left, bounds.top), cells[cell].type, index, cell});
      }
    }
  }
  for (Piece& piece : pieces) piece.area &= picture;
  std::erase_if(pieces, [](const Piece& piece) { return piece.area.is_empty(); });
  return pieces;
}

std::optional<Piece> piece_in_cell(const CPage& page, const tagRECT& line) {
  const std::optional<CellPlace> place = cell_around(page, line);
  if (!place) return std::nullopt;
  return Piece{line.grown(1, 1), ZONETYPE::left_text, place->zone, place->cell};
}

// Before what stands beside it on the right, such as the numbers of its axis, or else before what it stands over, as
// the heading of a column does, or at the end.
void insert_sideways_zone(CPage& page, const tagRECT& line) {
  constexpr int max_gap = 3;  // in heights of the line
  const auto is_beside = [&](const CZone& zone) {
    const tagRECT& box = zone.bounds();
    return box.v_overlap(line) > 0 && box.centre_x() > line.right && box.left - line.right <= max_gap * line.width();
  };
  const auto is_below = [&](const CZone& zone) {
    return zone.bounds().h_overlap(line) > 0 && zone.bounds().top >= line.bottom;
  };
  const auto zones = page.ocr_zones();
  auto next = std::ranges::find_if(zones, is_beside);
  if (next == zones.end()) next = std::ranges::find_if(zones, is_below);
  const int place = static_cast<int>(next - zones.begin());
  page.InsertOCRZone(place, CZone(ZONETYPE::left_text, line));
  for (LETTER& letter : page.GetText()) letter.zone += letter.zone >= place;
}

// Gives each its place. Those for which there is no more room are dropped.
ImageSize lay_out(std::vector<Piece>& pieces, int margin) {
  ImageSize size{0, margin};
  std::erase_if(pieces, [&](Piece& piece) {
    piece.upright = tagRECT{0, 0, piece.length(), piece.height()}.moved(margin, size.height);
    if (std::max(piece.upright.right, piece.upright.bottom) + margin > max_side) return true;
    size = {std::max(size.width, piece.upright.right + margin), piece.upright.bottom + margin};
    return false;
  });
  return size;
}

// Without the borders of its cell, and whatever else reaches in from outside.
CImage turned_upright(const CImage& page, const Piece& piece) {
  CImage image;
  image.GetImageArea(page, &piece.area);
  const tagRECT inside = image.bounds().grown(-1, -1);
  Components(image).paint(image, false, [&](const Component& mark) { return !inside.contains(mark.box); });
  if (piece.is_turned())
    image.RotateImageArea(image, nullptr, piece.type == ZONETYPE::left_text ? IMG_ROTATE::right : IMG_ROTATE::left);
  return image;
}

std::unique_ptr<CPage> page_of_pieces(const CPage& page, const CImage& ink, std::vector<Piece>& pieces) {
  const int margin = ink.resolution().y / 4;
  const auto image = std::make_shared<CImage>(lay_out(pieces, margin), ink.resolution(), 1);
  auto result = std::make_unique<CPage>();
  for (const Piece& piece : pieces) {
    const CImage upright = turned_upright(ink, piece);
    image->paste(piece.upright.left, piece.upright.top, upright, upright.bounds());
    result->InsertUserZone(-1, CZone(ZONETYPE::text, piece.upright));
  }
  result->Attach(IMAGEINDEX::preprocessed, image);
  result->Attach(IMAGEINDEX::bilevel, image);
  result->SetEnabledLanguages(page.GetEnabledLanguages());
  result->SetPageDescriptor(user_zones_only_page);
  return result;
}

// Its box is that of the turned letter, and its baseline the column that the letter stands on.
LETTER carried_back(LETTER letter, const Piece& piece) {
  const tagRECT box = letter.rect().moved(-piece.upright.left, -piece.upright.top);
  const int baseline = letter.baseline - piece.upright.top;
  const tagRECT& area = piece.area;
  if (!piece.is_turned()) {
    letter.set_rect(box.moved(area.left, area.top));
    letter.baseline = area.top + baseline;
  } else if (piece.type == ZONETYPE::left_text) {
    letter.set_rect({area.left + box.top, area.bottom - box.right, area.left + box.bottom, area.bottom - box.left});
    letter.baseline = area.left + baseline;
  } else {
    letter.set_rect({area.right - box.bottom, area.top + box.left, area.right - box.top, area.top + box.right});
    letter.baseline = area.right - baseline;
    letter.ends.set(LetterEnd::vertical);
  }
  if (piece.is_turned()) letter.ends.set(LetterEnd::turned);
  letter.zone = piece.zone;
  letter.cell = piece.cell;
  return letter;
}

void read_pieces(std::vector<Piece>& pieces, const CPage& page, const CImage& ink,
                 const std::function<void(CPage&)>& read) {
  if (pieces.empty()) return;
  const std::unique_ptr<CPage> upright = page_of_pieces(page, ink, pieces);
  read(*upright);
  for (LETTER letter : upright->GetText()) {
    const int zone = letter.zone < upright->OCRZoneCount() ? upright->OCRZone(letter.zone).user_zone : -1;
    if (zone < 0 || zone >= std::ssize(pieces)) continue;
    // These are kept by the other page's container.
    letter.alternative_count = 0;
    letter.colour_entry = 0;
    pieces[zone].letters.push_back(carried_back(letter, pieces[zone]));
  }
}

// Layout has sorted the lines from left to right, not knowing which way they are turned. Of those that read downwards,
// the first is the rightmost. The headings of columns are shorter or further apart, and stay in order.
void reverse_lines_turned_right(CPage& page) {
  constexpr int max_gap = 3;     // in heights of the line
  constexpr int min_length = 8;  // in gaps between the lines; headings of three words are up to 7 long
  const auto gap_between = [](const CZone& line, const CZone& next) {
    return next.bounds().left - line.bounds().right;
  };
  const auto is_next_line = [&](const CZone& line, const CZone& next) {
    const tagRECT& box = line.bounds();
    return line.type == ZONETYPE::right_text && next.type == ZONETYPE::right_text && box.v_overlap(next.bounds()) > 0 &&
           next.bounds().left > box.left && gap_between(line, next) <= max_gap * box.width();
  };
  for (int first = 0, end = 1; first < page.OCRZoneCount(); first = end++) {
    int length = page.OCRZone(first).bounds().height();
    int widest_gap = 0;
    while (end < page.OCRZoneCount() && is_next_line(page.OCRZone(end - 1), page.OCRZone(end))) {
      length = std::max(length, page.OCRZone(end).bounds().height());
      widest_gap = std::max(widest_gap, gap_between(page.OCRZone(end - 1), page.OCRZone(end)));
      ++end;
    }
    const int last = end - 1;
    if (first == last || length < min_length * widest_gap) continue;
    for (LETTER& letter : page.GetText()) {
      if (letter.zone >= first && letter.zone <= last)
        letter.zone = static_cast<std::uint16_t>(first + last - letter.zone);
    }
    for (int left = first, right = last; left < right; ++left, --right) page.SwapOCRZones(left, right);
  }
}

}  // namespace

void add_sideways_zones(CPage& page, std::span<const SidewaysLine> lines) {
  for (const SidewaysLine& line : lines) {
    if (!piece_in_cell(page, line.area)) insert_sideways_zone(page, line.area);
  }
}

void read_sideways_text(CPage& page, std::span<const SidewaysLine> lines, const std::function<void(CPage&)>& read) {
  constexpr double surely_legible = 1.5;
  const CImage* ink = page.GetImage(IMAGEINDEX::bilevel);
  if (!ink) return;
  add_sideways_zones(page, lines);
  std::vector<Piece> pieces = sideways_pieces(page, ink->bounds());
  for (const SidewaysLine& line : lines) {
    if (std::optional<Piece> piece = piece_in_cell(page, line.area)) {
      piece->area &= ink->bounds();
      pieces.push_back(std::move(*piece));
    }
  }
  for (const MissedText& text : missed_text(page)) {
    const CellPlace place = text.cell.value_or(CellPlace{page.OCRZoneCount()});
    pieces.push_back({text.area & ink->bounds(), ZONETYPE::text, place.zone, place.cell});
    if (!text.cell) page.InsertOCRZone(-1, CZone(ZONETYPE::text, text.area));
  }
  if (pieces.empty()) return;
  read_pieces(pieces, page, *ink, read);

  std::vector<Piece> turned_over;
  for (const Piece& piece : pieces) {
    if (piece.is_turned() && piece.legibility() < surely_legible) turned_over.emplace_back(piece).turn_over();
  }
  read_pieces(turned_over, page, *ink, read);
  for (Piece& other : turned_over) {
    const auto same = std::ranges::find_if(
        pieces, [&](const Piece& piece) { return piece.zone == other.zone && piece.cell == other.cell; });
    if (same != pieces.end() && other.legibility() > same->legibility()) *same = std::move(other);
  }

  for (const Piece& piece : pieces) {
    ZONETYPE& zone_type = page.OCRZone(piece.zone).type;
    if (is_turned_text(zone_type)) zone_type = piece.type;
    for (const LETTER& letter : piece.letters) page.GetLetters().AddLetter(letter);
  }
  reverse_lines_turned_right(page);
  SortLettersByCells(page);
  SetMakeUpEOFFlags(page);
}

}  // namespace zelk::reader
