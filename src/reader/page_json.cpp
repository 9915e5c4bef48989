// A page as JSON. docs/json.md describes the fields.
#include <nlohmann/json.hpp>

#include "host/services/log.h"
#include "zelk/reader.h"

namespace zelk::reader {
namespace {

using Json = nlohmann::ordered_json;

// Records without entries give an empty array, not null, so a reader of the JSON can loop over the
// list unasked.
template <class Record>
Json list_json(const std::vector<Record>& records, Json (*record_json)(const Record&)) {
  Json list = Json::array();
  for (const Record& record : records) list.push_back(record_json(record));
  return list;
}

// Four bare numbers in braces become an array, such as [10,20,110,40].
Json box_json(const Box& box) { return {box.left, box.top, box.right, box.bottom}; }

// The inner braces hold a name and its value, which makes this an object: {"box":[10,20,110,40]}.
Json area_json(const Box& box) { return {{"box", box_json(box)}}; }

// Without a colour the field is left out altogether. Two digits for each part keep the length
// fixed, so 255, 128, 0 gives "#ff8000" and not "#ff800".
void add_colour(Json& json, const char* name, const std::optional<Rgb>& colour) {
  if (colour) json[name] = formatted("#%02x%02x%02x", colour->red, colour->green, colour->blue);
}

Json cell_json(const Cell& cell) {
  Json json = area_json(cell.box);
  json["row"] = cell.row;
  json["column"] = cell.column;
  json["row_span"] = cell.row_span;
  json["column_span"] = cell.column_span;
  if (cell.sideways) json["sideways"] = true;
  add_colour(json, "background", cell.background);
  return json;
}

Json zone_json(const Zone& zone) {
  Json json{{"type", zone.type}, {"box", box_json(zone.box)}};
  add_colour(json, "background", zone.background);
  // A table shows its cells even when it has none, so that an empty list can be told from a zone
  // that is no table.
  if (zone.type == "table" || !zone.cells.empty()) json["cells"] = list_json(zone.cells, cell_json);
  return json;
}

Json rule_json(const Rule& rule) { return {{"box", box_json(rule.box)}, {"style", rule.style}}; }

Json letter_json(const Letter& letter) {
  Json json{{"text", letter.text}, {"box", box_json(letter.box)}, {"zone", letter.zone}};
  // Tested as an optional, not as a number, so the first cell, 0, is written too.
  if (letter.cell) json["cell"] = *letter.cell;
  json["confidence"] = letter.confidence;
  json["alternatives"] = letter.alternatives;
  json["style"] = letter.style;
  if (letter.size > 0) json["size"] = letter.size;
  add_colour(json, "colour", letter.colour);
  add_colour(json, "background", letter.background);
  if (letter.bullet) json["bullet"] = true;
  return json;
}

}  // namespace

// The fields come out in the order in which they are set here, as ordered_json keeps it.
std::string to_json(const Page& page) {
  Json json;
  json["file"] = page.file;
  json["page"] = page.number;
  json["width"] = page.width;
  json["height"] = page.height;
  json["dpi"] = page.dpi;
  if (!page.damage.empty()) json["damage"] = page.damage;
  json["zones"] = list_json(page.zones, zone_json);
  json["rules"] = list_json(page.rules, rule_json);
  json["frames"] = list_json(page.frames, area_json);
  json["signatures"] = list_json(page.signatures, area_json);
  json["letters"] = list_json(page.letters, letter_json);
  // A file's name need not be UTF-8.
  constexpr int one_line = -1;
  // By default dump throws on bytes that are not UTF-8; here they become replacement characters.
  // Line breaks within strings are escaped, so each page takes exactly one line.
  return json.dump(one_line, ' ', /*ensure_ascii=*/false, Json::error_handler_t::replace) + '\n';
}

}  // namespace zelk::reader
