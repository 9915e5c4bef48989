/*
 * Turns samples into lines of seven fields separated by tabs, and back. Line feeds within the text
 * are shown as another character, since a real one would end the sample. The test for plain
 * letters serves both the thinning of samples and their weighing, so a change to it touches both.
 */
#include "training/look_alikes/samples.h"

#include <charconv>
#include <cmath>
#include <fstream>
#include <limits>
#include <sstream>
#include <stdexcept>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/utf8.h"
#include "host/services/log.h"
#include "training/corpus/alphabet.h"

namespace zelk::training {
namespace {

constexpr char16_t line_feed = u'\n';
constexpr char16_t shown_line_feed = u'¶';

std::string shown(std::u16string text) {
  // A tab would be taken for the end of a field. It becomes a space, and hidden() leaves it one.
  for (char16_t& c : text) c = c == line_feed ? shown_line_feed : c == u'\t' ? u' ' : c;
  return to_utf8(text);
}

std::u16string hidden(const std::string& text) {
  std::u16string result = to_utf16(text);
  for (char16_t& c : result) c = c == shown_line_feed ? line_feed : c;
  return result;
}

}  // namespace

bool is_plain_letter(const LookAlikeSample& sample) {
  // A misread character is never plain, so errors are neither thinned out nor given extra weight.
  return sample.truth == latin_twin(sample.read) && !sample.before.empty() && ChrUIsLower(sample.before.back()) &&
         !sample.after.empty() && ChrUIsLower(sample.after.front());
}

std::string as_line(const LookAlikeSample& sample) {
  std::string line = shown({sample.truth}) + '\t' + shown({sample.read}) + '\t' + std::to_string(sample.page) + '\t' +
                     sample.set + '\t' + shown(sample.before) + '\t' + shown(sample.after) + '\t';
  for (const float measure : sample.measures) line += std::isnan(measure) ? "- " : formatted("%.4g ", measure);
  // Each measure leaves a space behind it, and the last one gives way to the end of the line.
  line.back() = '\n';
  return line;
}

std::vector<LookAlikeSample> read_samples(const std::string& path) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error("cannot read " + path);
  std::vector<LookAlikeSample> samples;
  for (std::string line; std::getline(file, line);) {
    std::istringstream fields(line);
    std::string field[7];
    // A line with too few tabs leaves the later fields empty, which the check below refuses.
    for (std::string& text : field) std::getline(fields, text, '\t');
    const std::u16string truth = hidden(field[0]);
    const std::u16string read = hidden(field[1]);
    if (truth.size() != 1 || read.size() != 1 || field[6].empty()) throw std::runtime_error(path + " holds no samples");
    LookAlikeSample sample{.truth = truth[0],
                           .read = read[0],
                           .page = std::stoull(field[2]),
                           .set = field[3],
                           .before = hidden(field[4]),
                           .after = hidden(field[5]),
                           .measures = {}};
    std::istringstream measures(field[6]);
    for (std::string measure; measures >> measure;) {
      // from_chars leaves the value alone when it finds no number, so the "-" that as_line writes
      // for an unknown measure comes back as NaN.
      float value = std::numeric_limits<float>::quiet_NaN();
      std::from_chars(measure.data(), measure.data() + measure.size(), value);
      sample.measures.push_back(value);
    }
    samples.push_back(std::move(sample));
  }
  return samples;
}

}  // namespace zelk::training
