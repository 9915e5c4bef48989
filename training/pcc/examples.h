// What PCC learns from: glyphs and rejects, with sublines as good and as bad as the engine's.
#pragma once

#include <cstdint>
#include <vector>

#include "host/pcc/model.h"
#include "host/pcc/pcc.h"
#include "training/corpus/glyph_sampler.h"

namespace zelk::training {

// The three rejects, then the characters of all scripts.
std::vector<pcc::CharacterClass> pcc_classes();

enum class SublineQuality { unknown, good, sloppy, wrong };

pcc::LinePosition line_position(const GlyphSample& sample, SublineQuality quality, Random& random);

// Puts the question to the host's PCC, which must be initialised.
PccAnswer ask_pcc(const Bitmap& ink, const pcc::LinePosition& line);

struct PccExample {
  pcc::Features features{};
  int label = 0;  // indexes `pcc_classes()`
};

class PccExamples {
 public:
  // With `receipts`, most of them are of worn thermal print.
  PccExamples(std::uint64_t seed, bool receipts);

  PccExample example(std::uint64_t index) const;

 private:
  std::uint64_t seed_;
  GlyphSampler sampler_;
  std::optional<GlyphSampler> receipts_;
  std::vector<pcc::CharacterClass> classes_ = pcc_classes();
};

}  // namespace zelk::training
