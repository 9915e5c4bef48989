/*
 * Turns texts into values and back, and keeps the list of live tunables. Each tunable enters
 * itself in the list when constructed and leaves it when destroyed; lookups by name walk that
 * list. Booleans and boxes are read through the integer parser, so they share its spellings and
 * its refusal of trailing characters.
 */
#include "host/base/threshold.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <locale>
#include <sstream>

namespace zelk {
namespace {

// Tunables are statics of many files, so the registry is made on first use.
std::vector<THRESHOLD*>& registry() {
  // The first tunable's constructor completes this vector before the tunable itself is complete,
  // so at exit it outlives the static tunables, whose destructors still use it.
  static std::vector<THRESHOLD*> tunables;
  return tunables;
}

bool equal_but_for_case(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, [](unsigned char x, unsigned char y) { return std::tolower(x) == std::tolower(y); });
}

template <class Real>
bool parse_real(std::string_view text, Real& value) {
  std::istringstream stream{std::string(text)};
  // Keeps the decimal point a point whatever the global locale is.
  stream.imbue(std::locale::classic());
  Real parsed = 0;
  // Without the test for the end, "1.5x" would pass as 1.5.
  if (!(stream >> parsed) || !stream.eof() || !std::isfinite(parsed)) return false;
  value = parsed;
  return true;
}

template <class Real>
std::string real_text(Real value) {
  char text[32];
  return {text, std::to_chars(std::begin(text), std::end(text), value).ptr};
}

}  // namespace

bool parse_value(std::string_view text, int& value) {
  if (equal_but_for_case(text, "true") || equal_but_for_case(text, "on")) text = "1";
  if (equal_but_for_case(text, "false") || equal_but_for_case(text, "off")) text = "0";
  const bool hexadecimal = text.starts_with("0x");
  // from_chars takes no "0x" itself: "0x1e" is read as "1e" in base 16, which gives 30.
  if (hexadecimal) text.remove_prefix(2);
  const char* const end = text.data() + text.size();
  int parsed = 0;
  const auto [stop, error] = std::from_chars(text.data(), end, parsed, hexadecimal ? 16 : 10);
  // An empty text or an overflow sets `error`; "12a" stops short of the end.
  if (error != std::errc() || stop != end) return false;
  value = parsed;
  return true;
}

bool parse_value(std::string_view text, bool& value) {
  int number = 0;
  if (!parse_value(text, number)) return false;
  value = number != 0;
  return true;
}

bool parse_value(std::string_view text, float& value) { return parse_real(text, value); }
bool parse_value(std::string_view text, double& value) { return parse_real(text, value); }

bool parse_value(std::string_view text, std::string& value) {
  value = text;
  return true;
}

bool parse_value(std::string_view text, I2BOX& value) {
  int edges[4] = {};
  if (text.empty()) {
    value = {};
    return true;
  }
  for (int& edge : edges) {
    // The last edge takes all that is left, so a fifth number fails to parse; a missing comma
    // gives npos.
    const std::size_t end = &edge == &edges[3] ? text.size() : text.find(',');
    if (end == text.npos || !parse_value(text.substr(0, end), edge) || std::abs(edge) > max_coordinate) return false;
    // After the last edge there is no comma to skip, and the minimum keeps the prefix within the
    // text.
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  value = {edges[0], edges[1], edges[2], edges[3]};
  return true;
}

std::string value_text(bool value) { return value ? "1" : "0"; }
std::string value_text(int value) { return std::to_string(value); }
std::string value_text(float value) { return real_text(value); }
std::string value_text(double value) { return real_text(value); }

std::string value_text(const I2BOX& value) {
  // The empty text is read back as a box without edges set.
  if (value.is_unset()) return "";
  std::string text = value_text(value.left);
  for (const int edge : {value.top, value.right, value.bottom}) text += ',' + value_text(edge);
  return text;
}

THRESHOLD::THRESHOLD(const char* name) : name_(name) { registry().push_back(this); }

THRESHOLD::~THRESHOLD() {
  // Statics die in reverse order, so the search from the back ends at once.
  auto& tunables = registry();
  // base() points one past the element found, hence the step back.
  tunables.erase(std::find(tunables.rbegin(), tunables.rend(), this).base() - 1);
}

// Names need not be unique, so there may be several, in order of registration; the pointers do not
// own.
std::vector<THRESHOLD*> THRESHOLD::find(std::string_view name) {
  std::vector<THRESHOLD*> found;
  for (THRESHOLD* tunable : registry()) {
    if (equal_but_for_case(tunable->name(), name)) found.push_back(tunable);
  }
  return found;
}

const std::vector<THRESHOLD*>& THRESHOLD::all() { return registry(); }

void THRESHOLD::update() const {
  // A callback must not add or remove callbacks of the same tunable, as that would invalidate this
  // loop's iterators.
  for (Callback callback : callbacks_) callback();
}

}  // namespace zelk
