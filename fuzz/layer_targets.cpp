// Pages from MRC layers in memory, whose files and numbers both come from outside.
#include <climits>
#include <memory>

#include "engine/face/zelk.h"
#include "fuzz/files.h"
#include "fuzz/targets.h"

namespace zelk::fuzz {
namespace {

constexpr int max_layers = 4;
// The largest range that two bytes cover, so a drawn length is just those two, high byte first.
// The seeds write their lengths that way.
constexpr int longest_layer_file = 0xFFFF;

int draw_layer_number(Input& input) {
  constexpr int extremes[] = {INT_MIN, INT_MAX, -1, 1 << 16, 1 << 30};
  return input.one_in(8) ? input.one_of(extremes) : input.between(0, 80);
}

// All files are drawn before any of the numbers. The layers point into the files' own buffers, so
// the files must stay unchanged until the load is over.
void fuzz_memory_layers(ByteSpan bytes) {
  constexpr std::uint16_t depths[] = {24, 8, 1, 0, 32};
  Input input(bytes);
  std::vector<Bytes> files(input.between(1, max_layers));
  std::vector<MrcMemLayer> layers;
  for (Bytes& file : files) {
    const ByteSpan taken = input.bytes(input.between(0, longest_layer_file));
    file.assign(taken.begin(), taken.end());
  }
  const auto number = [&] { return draw_layer_number(input); };
  for (Bytes& file : files) {
    // Values in braces are evaluated from left to right, which fixes the order in which the
    // numbers are drawn.
    layers.push_back({file.data(), static_cast<int>(file.size()), number(), number(), number(), number()});
  }
  const MrcMemLayerList list{
      layers.data(), static_cast<int>(layers.size()), number(), number(), number(), number(), input.one_of(depths)};

  CPage* made = nullptr;
  const RECERR result = LoadMrcMemLayers(&list, &made);
  // Takes ownership before the checks, so that a page is freed whatever the result was.
  const std::unique_ptr<CPage> page(made);
  require(result != RECERR::exception_caught, "nothing is thrown in an entry");
  require((result == RECERR::ok) == (page && page->GetImage(IMAGEINDEX::preprocessed)), "only success gives a page");
}

// A bilevel page with one picture of each kind pasted on, a pixel to the unit.
std::vector<Bytes> memory_layer_seeds() {
  std::vector<Bytes> seeds;
  for (const char* picture : {"colour.jpg", "grey.pgm", "palette.png", "colour.tif"}) {
    // The count is drawn as 1 + value % 4, so this byte of 1 stands for two files.
    Bytes& seed = seeds.emplace_back(Bytes{1});
    for (const std::string name : {"bilevel.png", picture}) {
      const Bytes file = bytes_of(source_path("fuzz/cases/image_file/" + name));
      seed.insert(seed.end(), {static_cast<std::uint8_t>(file.size() >> 8), static_cast<std::uint8_t>(file.size())});
      seed.insert(seed.end(), file.begin(), file.end());
    }
    // Each number is a pair: the 0 declines an extreme, and the second byte is the value itself.
    // The first four belong to the bilevel layer, the next four to the picture, and the last four
    // to the list. The input ends there, so the depth is the first choice, 24.
    for (const std::uint8_t number : {0, 0, 0, 0, 2, 2, 20, 12, 1, 1, 1, 1}) seed.insert(seed.end(), {0, number});
  }
  return seeds;
}

}  // namespace

std::vector<Target> layer_targets() { return {{"memory_layers", fuzz_memory_layers, memory_layer_seeds}}; }

}  // namespace zelk::fuzz
