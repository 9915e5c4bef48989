/*
 * Stores samples as lines of text and reads them back. The first word of a line tells its kind;
 * "page" opens a sample, and the lines after it belong to that one until the next. Writers and
 * readers must agree on the order of the fields, so a change to one needs the same change to the
 * other. Free text comes last on its line because it may hold spaces.
 */
#include "training/columns/samples.h"

#include <fstream>
#include <sstream>
#include <stdexcept>

#include "host/language/utf8.h"
#include "training/corpus/alphabet.h"

namespace zelk::training {
namespace {

// Left, top, right, bottom, as the operator below reads them.
std::ostream& operator<<(std::ostream& out, const tagRECT& box) {
  return out << box.left << ' ' << box.top << ' ' << box.right << ' ' << box.bottom;
}

std::istream& operator>>(std::istream& in, tagRECT& box) {
  return in >> box.left >> box.top >> box.right >> box.bottom;
}

// The rest of the line, without the space before it.
std::string rest_of(std::istream& in) {
  std::string text;
  // With nothing left on the line getline() fails, and the reader takes the line for damaged; the
  // part of a line and the text of a piece must therefore not be empty.
  std::getline(in >> std::ws, text);
  return text;
}

void write(std::ostream& out, const TextPiece& piece) {
  // The four flags are written without spaces between them: a bold piece of prose gives "1100".
  // The number of gaps goes before the gaps, so that the reader knows where the text begins.
  out << "piece " << piece.box << ' ' << piece.baseline << ' ' << piece.size << ' ' << piece.zone << ' ' << piece.line
      << ' ' << piece.first_letter << ' ' << piece.letter_count << ' ' << piece.bold << piece.prose
      << piece.evenly_spaced << piece.ends_behind_leader << ' ' << piece.word_offset << ' ' << piece.gaps.size();
  for (const TextPiece::Gap& gap : piece.gaps) out << ' ' << gap.left << ' ' << gap.right << ' ' << gap.next;
  out << ' ' << to_utf8(piece.text) << '\n';
}

TextPiece read_piece(std::istream& in) {
  TextPiece piece;
  std::string flags;
  std::size_t gaps = 0;
  in >> piece.box >> piece.baseline >> piece.size >> piece.zone >> piece.line >> piece.first_letter >>
      piece.letter_count >> flags >> piece.word_offset >> gaps;
  // Must come before the flags are looked at one by one, since a short word would be read past its
  // end.
  if (!in || flags.size() != 4) throw std::runtime_error("a sample is damaged");
  piece.bold = flags[0] == '1';
  piece.prose = flags[1] == '1';
  piece.evenly_spaced = flags[2] == '1';
  piece.ends_behind_leader = flags[3] == '1';
  // Stops as soon as a number is missing, so a count that is too high does not add gaps without
  // end. The stream stays failed and the caller reports it.
  for (; gaps > 0 && in; --gaps) {
    TextPiece::Gap& gap = piece.gaps.emplace_back();
    in >> gap.left >> gap.right >> gap.next;
  }
  piece.text = to_utf16(rest_of(in));
  return piece;
}

RLINE read_rule(std::istream& in) {
  RLINE rule;
  bool is_upright = false;
  in >> rule.x1 >> rule.y1 >> rule.x2 >> rule.y2 >> rule.width >> is_upright;
  // One bit is enough, since as_text() leaves out rules that are neither horizontal nor vertical.
  rule.flags = {is_upright ? LineFlag::vertical : LineFlag::horizontal};
  return rule;
}

}  // namespace

std::string as_text(const ColumnsSample& sample) {
  std::ostringstream out;
  out << "page " << sample.seed << '\n';
  for (const ColumnsSample::Line& line : sample.lines) out << "line " << line.box << ' ' << line.part << '\n';
  for (const TextPiece& piece : sample.pieces) write(out, piece);
  for (const RLINE& rule : sample.rules)
    if (rule.horizontal() || rule.vertical())
      out << "rule " << rule.x1 << ' ' << rule.y1 << ' ' << rule.x2 << ' ' << rule.y2 << ' ' << rule.width << ' '
          << rule.vertical() << '\n';
  return out.str();
}

std::vector<ColumnsSample> read_columns_samples(const std::string& path) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error("cannot read " + path);
  std::vector<ColumnsSample> samples;
  for (std::string text; std::getline(file, text);) {
    std::istringstream in(text);
    std::string kind;
    in >> kind;
    if (kind == "page") {
      in >> samples.emplace_back().seed;
      continue;
    }
    // Lines before the first "page" have no sample to go into.
    if (samples.empty()) throw std::runtime_error(path + " holds no pages of columns");
    ColumnsSample& sample = samples.back();
    if (kind == "line") {
      ColumnsSample::Line& line = sample.lines.emplace_back();
      in >> line.box;
      line.part = rest_of(in);
    } else if (kind == "piece") {
      sample.pieces.push_back(read_piece(in));
    } else if (kind == "rule") {
      sample.rules.push_back(read_rule(in));
    }
    // A failed stream stays failed, so one test serves the three kinds. A blank line fails as
    // well, having no kind to read.
    if (in.fail()) throw std::runtime_error(path + " is damaged");
  }
  return samples;
}

}  // namespace zelk::training
