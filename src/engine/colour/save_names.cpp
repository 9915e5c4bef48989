// Expands the templates of the "_save_" tunables.
#include "engine/colour/save_names.h"

#include <algorithm>
#include <atomic>
#include <optional>

#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Shared by all templates in the process and not reset; being atomic, it gives no number twice to
// threads that expand names at once.
std::atomic<int> automatic_number = 0;

struct NumberField {
  std::string_view prefix;
  int offset = 0;
  int width = 0;
  int counter_steps = 0;
  bool shows_name = false;
};

// Moves `text` on only when the sign is there, so callers can use it as test and step in one.
bool skip_sign(std::string_view& text, char sign) {
  if (!text.starts_with(sign)) return false;
  text.remove_prefix(1);
  return true;
}

// `text` follows the opening percent sign. It is moved past the closing one, or left alone when there is no field.
std::optional<NumberField> parse_number_field(std::string_view& text) {
  // Keeps the next multiplication within an int: ten times this plus 9 is 999,999,999.
  constexpr int max_offset = 99'999'999;
  NumberField field;
  std::string_view rest = text;
  if (skip_sign(rest, '/')) {
    // Without a second slash the prefix swallows the rest, the closing percent sign is not found,
    // and there is no field.
    field.prefix = rest.substr(0, rest.find('/'));
    rest.remove_prefix(field.prefix.size());
    skip_sign(rest, '/');
    while (skip_sign(rest, '/')) ++field.offset;
  }
  // Leading zeros count towards the width: 001 gives width 3 and offset 1.
  for (; !rest.empty() && rest[0] >= '0' && rest[0] <= '9'; rest.remove_prefix(1), ++field.width) {
    field.offset = std::min(10 * field.offset + (rest[0] - '0'), max_offset);
  }
  while (skip_sign(rest, '+')) ++field.counter_steps;
  // After a nonzero offset a star is not taken, so %5*% fails the next test and is no field.
  field.shows_name = field.offset == 0 && skip_sign(rest, '*');
  if (!skip_sign(rest, '%')) return std::nullopt;
  text = rest;
  return field;
}

std::string field_text(const NumberField& field, std::string_view stem, int page_number) {
  // The counter yields its value before the advance, so %++% gives 0, 2, 4.
  const int number = field.counter_steps > 0 ? automatic_number.fetch_add(field.counter_steps) : page_number;
  const bool shows_number = field.prefix.empty() || number != 0 || field.width != 0;
  std::string text(shows_number ? field.prefix : "");
  if (field.shows_name) return text.append(std::max<int>(field.width - std::ssize(stem), 0), '0').append(stem);
  // A zero printed with precision 0 yields no digits, which is why %% adds nothing for page 0.
  return shows_number ? text + formatted("%.*d", field.width, number + field.offset) : text;
}

}  // namespace

std::string expand_save_name_template(std::string_view name_template, std::string_view source_path, int page_number) {
  const std::string_view file = find_name(source_path);
  const std::string_view extension = find_ext(source_path);
  const std::string_view stem = file.substr(0, file.size() - extension.size());

  std::string name;
  char previous = 0;
  for (std::string_view rest = name_template; !rest.empty();) {
    const char sign = rest.front();
    rest.remove_prefix(1);
    // A percent sign that opens no field is copied as it stands, and the signs after it are read
    // again as ordinary ones.
    if (const auto field = sign == '%' ? parse_number_field(rest) : std::nullopt) {
      name += field_text(*field, stem, page_number);
    } else if (sign != '*') {
      name += sign;
    } else if (skip_sign(rest, '/')) {
      name += source_path.substr(0, source_path.size() - file.size());
    } else {
      // The template has already supplied the dot, so the extension's own is dropped: *.* gives
      // doc.tif.
      name += previous == '.' ? extension.substr(extension.empty() ? 0 : 1) : stem;
    }
    previous = sign;
  }
  return name;
}

}  // namespace zelk
