// Accepts runs of digits with single marks between them (amounts, dates, times, ranges, fractions, telephone
// numbers, angles, feet and inches), with a sign and a currency before them or a unit after.

#include "host/language/machines/token_machine.h"

namespace zelk {
namespace {

constexpr std::u16string_view digits = u"0123456789¼½¾⅓⅔⅛⅜⅝⅞";
constexpr std::u16string_view fractions = digits.substr(10);
constexpr std::u16string_view signs = u"+-−±≤≥≈@©®";
constexpr std::u16string_view prefixes = u"$£€¥₺₽₴₹#§√↑↓";
constexpr std::u16string_view separators = u".,:/-–)";

// Marks the digits after a point, which no fraction follows: "27.3⅜" is a misread "27.3%".
constexpr std::uint32_t after_point = 0x8000;

// Where in the minutes of an angle such as 52°31'12.5"N a reading stands. In the seconds it is more by `seconds`, and
// so it is in the inches of 5'11".
enum AnglePlace : std::uint32_t {
  at_start,
  after_figure,
  after_two_figures,
  after_angle_point,
  in_decimals,
  after_mark
};
constexpr std::uint32_t seconds = 8;

// Three figures follow the apostrophe of a Swiss "1'250.50", and that of the "£'000" over a column of accounts. How
// many are still to come stands above the last one.
constexpr std::uint32_t thousands_joint = 3;
constexpr int to_come_shift = 16;

std::uint32_t figures_to_come(Phase phase, std::uint32_t position) {
  if (phase == Phase::digits) return position >> to_come_shift;
  return phase == Phase::number_joint && position == thousands_joint ? 3 : 0;
}

enum Lead { seen_sign = 1, seen_unit_prefix = 2 };

// None may begin like a digit, and none may turn a common word into a number ("1e", "1s").
struct Unit {
  std::u16string_view text;
  std::u16string_view after = digits;
};
constexpr Unit units[] = {
    {u"%"},        {u"‰"},        {u"°"},        {u"°C"},       {u"°F"},       {u"€"},
    {u"$"},        {u"₺"},        {u"₽"},      {u"₴"},        {u"£"},        {u"¢"},
    {u"º"},        {u"ª"},        {u"kg"},       {u"mg"},       {u"km"},       {u"cm"},
    {u"mm"},       {u"th"},       {u"ème"},      {u"s", u"0"},  {u"'s", u"0"}, {u"e", u"023456789"},
    {u"st", u"1"}, {u"nd", u"2"}, {u"rd", u"3"}, {u"er", u"1"},
};
constexpr std::uint32_t unit_stride = 4;  // more than the longest unit

void continue_unit(std::uint32_t position, MachineStep& step) {
  const std::u16string_view rest = units[position / unit_stride].text.substr(position % unit_stride);
  if (rest.front() != step.ch) return;
  const bool complete = rest.size() == 1;
  step.offer(complete ? reading_at(Phase::closing) : reading_at(Phase::unit, position + 1), MachineType::unit_suffix,
             complete);
}

void continue_lead(std::uint32_t seen, MachineStep& step) {
  if (!(seen & seen_sign) && step.is_any_of(signs)) {
    step.offer(reading_at(Phase::number_lead, seen | seen_sign), MachineType::uncounted, step.ch == u'@');
  }
  if (!(seen & seen_unit_prefix) && step.is_any_of(prefixes)) {
    step.offer(reading_at(Phase::number_lead, seen | seen_unit_prefix), MachineType::unit_prefix);
  }
  if (step.ch == u'.') step.offer(reading_at(Phase::number_joint), MachineType::uncounted);
  if ((seen & seen_unit_prefix) && step.ch == u'\'') {
    step.offer(reading_at(Phase::number_joint, thousands_joint), MachineType::joiner);
  }
}

void continue_digits(std::uint32_t position, MachineStep& step) {
  const auto last_digit = static_cast<char16_t>(position & ~after_point);
  const bool is_whole = !(position & after_point);
  step.offer_closing();
  if (is_whole && step.ch == u'°') step.offer(reading_at(Phase::angle), MachineType::joiner);
  if (is_whole && step.ch == u'\'') step.offer(reading_at(Phase::angle, seconds), MachineType::joiner);
  if (step.ch == u'\'') step.offer(reading_at(Phase::number_joint, thousands_joint), MachineType::joiner);
  if (step.is_any_of(separators)) step.offer(reading_at(Phase::number_joint, step.joint()), MachineType::joiner);
  for (std::uint32_t i = 0; i < std::size(units); ++i) {
    if (units[i].text.front() == step.ch && is_one_of(last_digit, units[i].after)) {
      continue_unit(i * unit_stride, step);
    }
  }
}

// A mark must end the minutes and the seconds: a zero may pass for a "°", and "490250" is no "49°25°".
void continue_angle(std::uint32_t position, MachineStep& step) {
  const std::uint32_t part = position / seconds * seconds;
  const std::uint32_t place = position % seconds;
  const auto offer = [&](std::uint32_t next, MachineType type) { step.offer(reading_at(Phase::angle, next), type); };
  const bool may_end = place == after_figure || place == after_two_figures || place == in_decimals;
  if (step.is_any_of(digits.substr(0, 10))) {
    if (place < after_two_figures) offer(part + place + 1, MachineType::digit);
    if (place == after_angle_point || place == in_decimals) offer(part + in_decimals, MachineType::digit);
    if (place == after_mark && part == 0) offer(seconds + after_figure, MachineType::digit);
  } else if (step.is_any_of(u".,") && (place == after_figure || place == after_two_figures)) {
    offer(part + after_angle_point, MachineType::joiner);
  } else if (may_end && step.is_any_of(part == 0 ? u"'′" : u"\"”″")) {
    step.offer(reading_at(Phase::angle, part + after_mark), MachineType::joiner, true);
  } else if (place == after_mark) {
    step.offer_closing();
    if (step.is_any_of(u"NSEWO")) step.offer(reading_at(Phase::closing), MachineType::unit_suffix, true);
  }
}

}  // namespace

void advance_number(TokenReading reading, MachineStep& step) {
  const Phase phase = phase_of(reading);
  if (phase == Phase::unit) {
    continue_unit(reading.position, step);
  } else if (phase == Phase::angle) {
    continue_angle(reading.position, step);
  } else if (step.is_any_of(digits)) {
    const bool is_decimal = phase == Phase::number_joint ? reading.position != hyphen_joint
                                                         : phase == Phase::digits && (reading.position & after_point);
    if (is_decimal && step.is_any_of(fractions)) return;
    const std::uint32_t to_come = figures_to_come(phase, reading.position);
    const std::uint32_t left = to_come > 0 ? to_come - 1 : 0;
    step.offer(reading_at(Phase::digits, step.ch | (is_decimal ? after_point : 0) | left << to_come_shift),
               MachineType::digit, left == 0);
  } else if (figures_to_come(phase, reading.position) > 0) {
    return;
  } else if (phase == Phase::digits) {
    continue_digits(reading.position, step);
  } else if (phase != Phase::number_joint) {
    continue_lead(phase == Phase::number_lead ? reading.position : 0, step);
  } else if (reading.position == hyphen_joint && step.ch == line_feed) {
    step.offer(reading_at(Phase::number_joint), MachineType::uncounted);
  }
}

}  // namespace zelk
