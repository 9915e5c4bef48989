// A page as JSON.
#include <algorithm>
#include <nlohmann/json.hpp>
#include <utility>

#include "cli/page_report.h"
#include "host/language/utf8.h"

namespace zelk::cli {
namespace {

using Json = nlohmann::ordered_json;

constexpr std::pair<LetterStyle, const char*> style_names[] = {
    {LetterStyle::bold, "bold"},
    {LetterStyle::italic, "italic"},
    {LetterStyle::underlined, "underline"},
    {LetterStyle::struck_through, "strikethrough"},
    {LetterStyle::subscript, "subscript"},
    {LetterStyle::superscript, "superscript"},
    {LetterStyle::small_capital, "small_caps"},
    {LetterStyle::serif, "serif"},
    {LetterStyle::sans_serif, "sans_serif"},
    {LetterStyle::fixed_pitch, "monospace"},
};

Json box_json(const CPage& page, const tagRECT& rect) {
  const tagRECT box = in_input_pixels(page, rect);
  return {box.left, box.top, box.right, box.bottom};
}

Json zone_json(const CPage& page, const CZone& zone) {
  Json json{{"type", zone_type_name(zone.type)}, {"box", box_json(page, zone.bounds())}};
  if (zone.type == ZONETYPE::table) json["cells"] = Json::array();
  if (!zone.table) return json;
  for (const CELL_INFO& cell : zone.table->cells()) {
    json["cells"].push_back({{"box", box_json(page, cell.rect.moved(zone.bounds().left, zone.bounds().top))}});
  }
  return json;
}

const char* line_style_name(LineStyle style) {
  if (style == LineStyle::doubled) return "double";
  if (style == LineStyle::dashed) return "dashed";
  return style == LineStyle::dotted ? "dotted" : "solid";
}

Json rule_json(const CPage& page, const RLINE& line) {
  const auto [left, right] = std::minmax(line.x1, line.x2);
  const auto [top, bottom] = std::minmax(line.y1, line.y2);
  const int before = line.width / 2;
  const int after = std::max(line.width - before, 1);
  const tagRECT ink = line.horizontal() ? tagRECT{left, top - before, right, bottom + after}
                                        : tagRECT{left - before, top, right + after, bottom};
  return {{"box", box_json(page, ink)}, {"style", line_style_name(line.style)}};
}

Json letter_json(const CPage& page, const LETTER& letter) {
  Json alternatives = Json::array();
  for (const std::u16string& reading : page.GetLetters().alternatives(letter)) alternatives.push_back(to_utf8(reading));
  Json style = Json::array();
  for (const auto& [flag, name] : style_names) {
    if (letter.style.has(flag)) style.push_back(name);
  }
  return {{"text", to_utf8(letter_text(letter))},
          {"box", box_json(page, letter.rect())},
          {"zone", letter.zone},
          {"confidence", std::max(100 - letter.error_estimate(), 0)},
          {"alternatives", std::move(alternatives)},
          {"style", std::move(style)}};
}

Json frame_json(const CPage& page, const CELL_INFO& frame) { return {{"box", box_json(page, frame.rect)}}; }

template <class Record>
Json list_json(const CPage& page, std::span<const Record> records, Json (*record_json)(const CPage&, const Record&)) {
  Json list = Json::array();
  for (const Record& record : records) list.push_back(record_json(page, record));
  return list;
}

}  // namespace

std::string page_json(const CPage& page, int input_dpi) {
  Json json;
  json["width"] = page.GetOriginalSize().width;
  json["height"] = page.GetOriginalSize().height;
  json["dpi"] = input_dpi;
  json["zones"] = list_json(page, page.ocr_zones(), zone_json);
  json["rules"] = list_json(page, page.lines(), rule_json);
  json["frames"] = list_json(page, page.frames(), frame_json);
  json["letters"] = list_json(page, page.GetText(), letter_json);
  return json.dump() + '\n';
}

}  // namespace zelk::cli
