#include "engine/layout/words/breaking/line_chars.h"

#include "engine/model/clump/candidate.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// In x-heights: a "j" or "o" that rises higher is an "l" or "O".
DOUBLE_THRESHOLD wordgap_j_to_l_factor{"wordgap_j_to_l_factor", 1.1};
DOUBLE_THRESHOLD wordgap_o_to_capital_factor{"wordgap_o_to_capital_factor", 1.1};

// The white that a figure or mark brings into the gaps beside it, in x-heights; negative, as it is taken off.
DOUBLE_THRESHOLD wordgap_kern_one{"wordgap_kern_one", -0.15};
DOUBLE_THRESHOLD wordgap_kern_l{"wordgap_kern_l", -0.15};
DOUBLE_THRESHOLD wordgap_kern_comma{"wordgap_kern_comma", -0.15};
DOUBLE_THRESHOLD wordgap_kern_point{"wordgap_kern_point", -0.15};
DOUBLE_THRESHOLD wordgap_kern_two{"wordgap_kern_two", -0.05};
DOUBLE_THRESHOLD wordgap_kern_three{"wordgap_kern_three", -0.03};
DOUBLE_THRESHOLD wordgap_kern_five{"wordgap_kern_five", -0.05};
DOUBLE_THRESHOLD wordgap_kern_seven{"wordgap_kern_seven", -0.05};
DOUBLE_THRESHOLD wordgap_kern_dollar{"wordgap_kern_dollar", 0.0};
DOUBLE_THRESHOLD wordgap_kern_percent{"wordgap_kern_percent", 0.0};

struct NumericKern {
  char16_t code;
  const DOUBLE_THRESHOLD& value;
  bool after;
  bool before;
};

constexpr NumericKern numeric_kerns[] = {
    {u'1', wordgap_kern_one, true, true},     {u'l', wordgap_kern_l, true, true},
    {u',', wordgap_kern_comma, true, true},   {u'.', wordgap_kern_point, true, true},
    {u'2', wordgap_kern_two, true, false},    {u'3', wordgap_kern_three, true, true},
    {u'5', wordgap_kern_five, true, true},    {u'7', wordgap_kern_seven, true, false},
    {u'$', wordgap_kern_dollar, true, false}, {u'%', wordgap_kern_percent, false, true},
};

double numeric_kern(char16_t code, bool NumericKern::*side) {
  for (const NumericKern& kern : numeric_kerns) {
    if (kern.code == code && kern.*side) return kern.value;
  }
  return 0;
}

bool is_digit(char16_t code) { return code >= u'0' && code <= u'9'; }
bool is_numeric_like(char16_t code) { return is_digit(code) || is_one_of(code, u"$%,.Ol"); }
// May lie between the figures of a number, or be one misread.
bool continues_number(char16_t code) { return is_one_of(code, u".Ol"); }

char16_t code_of(const CLUMP& clump, double x_height) {
  const CLASS_CH* choice = clump.first_choice();
  if (!choice) return 0;
  const char16_t code = choice->get_ch(choice->length() - 1);
  const int rise = clump.sublines.baseline - clump.box.top;
  if (code == u',' && clump.sublines.baseline - clump.box.bottom > x_height) return u'\'';
  if (code == u'j' && rise > wordgap_j_to_l_factor * x_height) return u'l';
  if (code == u'o' && rise > wordgap_o_to_capital_factor * x_height) return u'O';
  return code;
}

}  // namespace

LINE_CHARS::LINE_CHARS(const CLUMP_LIST& clumps, double x_height) {
  for (const CLUMP& clump : clumps) codes_.push_back(code_of(clump, x_height));
}

bool LINE_CHARS::closing(int i) const { return is_one_of((*this)[i], u"!\"'),.:?]}-/"); }
bool LINE_CHARS::opening(int i) const { return is_one_of((*this)[i], u"([{-/"); }

bool LINE_CHARS::in_numeric_context(int i) const {
  const LINE_CHARS& code = *this;
  if (is_digit(code[i])) return true;
  if (!is_numeric_like(code[i])) return false;

  int before = i - 1;
  while (continues_number(code[before])) --before;
  int after = i + 1;
  while (continues_number(code[after])) ++after;
  const int run_around = after - before - 2;
  return code[before] == u'$' || is_digit(code[before]) || code[after] == u'%' || is_digit(code[after]) ||
         run_around > 1;
}

double LINE_CHARS::numeric_kern_after(int i) const {
  return is_numeric_like((*this)[i + 1]) && in_numeric_context(i) ? numeric_kern((*this)[i], &NumericKern::after) : 0;
}

double LINE_CHARS::numeric_kern_before(int i) const {
  return is_numeric_like((*this)[i - 1]) && in_numeric_context(i) ? numeric_kern((*this)[i], &NumericKern::before) : 0;
}

}  // namespace zelk
