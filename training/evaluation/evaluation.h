// Measures the trained classifiers on font families that none of them has seen.
#pragma once

#include <iosfwd>
#include <map>
#include <string>
#include <string_view>

#include "training/corpus/glyph_sampler.h"

namespace zelk::training {

struct Evaluation {
  std::string data_folder = "data";
  int samples = 40'000;  // glyphs; a quarter as many of each kind of reject
  float severity = 1;

  // The held-out faces, degraded but not redrawn.
  SamplerOptions held_out() const;
};

struct NamedKind {
  SampleKind kind;
  const char* name;
};

// What a classifier should refuse to read.
inline constexpr NamedKind non_character_kinds[] = {{SampleKind::touching_pair, "touching pairs"},
                                                    {SampleKind::loose_pair, "loose pairs"},
                                                    {SampleKind::fragment, "half letters"},
                                                    {SampleKind::dirt, "dirt"}};

// How often something held.
struct Rate {
  int hits = 0;
  int total = 0;

  void add(bool hit) {
    hits += hit;
    ++total;
  }
  double percent() const { return total == 0 ? 0 : 100. * hits / total; }
};

// Counts answers against the truth, with same-shape twins merged. An empty answer is a reject.
class Confusions {
 public:
  // Returns whether the answer was right.
  bool add(std::u16string_view truth, std::u16string_view answer);

  double percent_right() const { return right_.percent(); }
  // Such as "e→c 12, h→b 7".
  std::string commonest(int count) const;

 private:
  Rate right_;
  std::map<std::string, int> mistakes_;
};

// One section of the report for each classifier. They throw when its data cannot be loaded.
void evaluate_csel(const Evaluation& evaluation, std::ostream& report);
void evaluate_pcc(const Evaluation& evaluation, std::ostream& report);
void evaluate_zpx(const Evaluation& evaluation, std::ostream& report);

}  // namespace zelk::training
