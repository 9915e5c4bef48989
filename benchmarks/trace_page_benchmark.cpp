// Traces a letter-size page of 300 dpi with several thousand glyph-like shapes into its outline tree.

#include <benchmark/benchmark.h>

#include "engine/geometry/region/trace_page.h"
#include "tests/support/outline_trees.h"

namespace zelk {
namespace {

PIXELS text_page() {
  const PIXELS word = test::pixels_from_art(
      {
          "##..............#.................##",
          "##................................##",
          "##.###...####..##..###.##...###.####",
          "###..##.##..##.##.##..###..##..##.##",
          "##...##.######.##.##...##..##...#.##",
          "##...##.##.....##.##...##..##..##.##",
          "##...##.##...#.##.##..###...####..##",
          "##...##..####..##..###.##.........##",
          "......................##............",
          "...................####.............",
      },
      3);
  PIXELS page(2550, 3300, 1);
  for (int y = 200; y < 3100; y += 50) {
    for (int x = 200; x < 2250; x += word.x_size() + 17) page.paste_in(x, y, word);
  }
  return page;
}

// With an argument of 1 the page has a child region, and is traced through a mask.
void trace_page(benchmark::State& state) {
  PIXELS image = text_page();
  image.invert();
  for (auto _ : state) {
    POLY_BASE_LIST tree;
    POLY_REGN* page = make_master_outline(image.x_size(), image.y_size(), tree);
    if (state.range(0)) page->add_child(std::make_unique<POLY_REGN>(I2BOX(500, 500, 1500, 1500)));
    complete_outline_tree(image, tree);
    state.counters["outlines"] = page->children.size();
  }
}
BENCHMARK(trace_page)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zelk
