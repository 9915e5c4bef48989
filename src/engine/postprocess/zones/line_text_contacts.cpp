// Fits a baseline to each text line, sets aside the ruling lines that lie within one, and then looks at what the ends
// of the other horizontal lines meet.
#include "engine/postprocess/zones/line_text_contacts.h"

#include <algorithm>
#include <cstdlib>

#include "host/base/statistics.h"

namespace zelk {
namespace {

// Pixels allowed for ends that stop short of, or run past, what they meet.
constexpr int joint_slack = 4;

struct FittedTextLine {
  tagRECT box;
  CLMS::Line baseline;

  // The fit runs in page pixels, with y growing downwards.
  double baseline_at(int x) const { return baseline.slope * x + baseline.intercept; }
};

// Letters that fail here would pull the fitted baseline away from that of the line, so they count
// neither for the fit nor for the box.
bool stands_on_level_baseline(const LETTER& letter) {
  return !letter.is_space() && !letter.style.has_any({LetterStyle::drop_capital, LetterStyle::raised_capital}) &&
         !letter.ends.has_any({LetterEnd::vertical, LetterEnd::turned, LetterEnd::right_to_left});
}

std::vector<FittedTextLine> fit_text_lines(std::span<const LETTER> letters) {
  std::vector<FittedTextLine> lines;
  tagRECT box;
  CLMS fit;
  for (const LETTER& letter : letters) {
    if (stands_on_level_baseline(letter)) {
      box |= letter.rect();
      fit.Add(letter.rect().centre_x(), letter.baseline);
    }
    // Tested for skipped letters too, since a space may end the line. Comparing addresses closes
    // the last line even if it has no end mark.
    if (!letter.ends_line() && &letter != &letters.back()) continue;
    // A line without a single accepted letter yields no entry.
    if (fit.count() > 0) lines.push_back({box, fit.Calc()});
    box = {};
    fit = {};
  }
  return lines;
}

bool lies_inside_text(const RLINE& line, const FittedTextLine& text, int dpi) {
  // Sorted, as the ends may come in either order.
  const tagRECT ends{std::min(line.x1, line.x2), std::min(line.y1, line.y2), std::max(line.x1, line.x2),
                     std::max(line.y1, line.y2)};
  // An underline among the descenders may lie in the box as well; being below the baseline keeps
  // it a rule.
  const bool below_baseline = ends.top > text.baseline_at(ends.centre_x());
  return std::max(ends.width(), ends.height()) < dpi && text.box.contains(ends) && !below_baseline;
}

// Measured at the first end only. Below a text box 40 pixels high, a depth from 0 to 20 counts.
bool runs_just_below(const RLINE& line, const FittedTextLine& text) {
  const double depth = line.y1 - text.baseline_at(line.x1);
  return depth >= 0 && depth <= text.box.height() / 2;
}

// Widths of 6 and 4 give a reach of 5 + 4 = 9 pixels. The vertical line is placed by its x1 and
// must have y1 above y2.
bool end_meets(tagPOINT end, const RLINE& line, const RLINE& vertical) {
  const int reach = (line.width + vertical.width) / 2 + joint_slack;
  return std::abs(end.x - vertical.x1) <= reach && end.y >= vertical.y1 - reach && end.y <= vertical.y2 + reach;
}

LineContacts contacts_of_ends(const RLINE& line, std::span<const RLINE> verticals,
                              std::span<const FittedTextLine> text_lines) {
  LineContacts contacts;
  for (const RLINE& vertical : verticals) {
    if (end_meets({line.x1, line.y1}, line, vertical)) contacts.set(LineContact::joined_left);
    if (end_meets({line.x2, line.y2}, line, vertical)) contacts.set(LineContact::joined_right);
  }
  // A single joint settles it: text over the other end is then not reported.
  if (contacts != LineContacts{}) return contacts;
  for (const FittedTextLine& text : text_lines) {
    if (!runs_just_below(line, text)) continue;
    // The two ends may be covered by different text lines.
    const auto covers = [&](int x) { return x >= text.box.left - joint_slack && x <= text.box.right + joint_slack; };
    if (covers(line.x1)) contacts.set(LineContact::text_over_left);
    if (covers(line.x2)) contacts.set(LineContact::text_over_right);
  }
  return contacts;
}

}  // namespace

std::vector<LineContacts> analyse_line_text_contacts(const CPage& page) {
  const int dpi = page.GetImage(IMAGEINDEX::bilevel)->resolution().y;
  const std::vector<FittedTextLine> text_lines = fit_text_lines(page.GetText());
  std::vector<LineContacts> contacts(page.LineCount());
  // All vertical lines must be known before the first end is tested, hence two loops. Those inside
  // text are left out and so make no joints.
  std::vector<RLINE> verticals;
  for (int i = 0; i < page.LineCount(); ++i) {
    const RLINE& line = page.Line(i);
    const auto holds_line = [&](const FittedTextLine& text) { return lies_inside_text(line, text, dpi); };
    if (std::ranges::any_of(text_lines, holds_line)) {
      contacts[i].set(LineContact::inside_text);
    } else if (!line.horizontal()) {
      verticals.push_back(line);
    }
  }
  for (int i = 0; i < page.LineCount(); ++i) {
    // A vertical line outside text keeps an empty entry, so that indexes match the page's lines.
    if (!page.Line(i).horizontal() || contacts[i].has(LineContact::inside_text)) continue;
    contacts[i] = contacts_of_ends(page.Line(i), verticals, text_lines);
  }
  return contacts;
}

}  // namespace zelk
