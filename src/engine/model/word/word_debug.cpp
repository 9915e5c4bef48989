// The debugger's hooks, and the pictures of words. What a screen would print beside a picture goes to the trace log.

#include "engine/model/word/word_debug.h"

#include <algorithm>

#include "engine/geometry/measure/plot.h"
#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/run/global_info.h"
#include "host/image/pixels.h"
#include "host/page/page.h"
#include "host/services/log.h"

namespace zelk {

DEBUGCLASS word_debug_control{"word_debug_control"};

namespace {

// In pixels: the height of a candidate's row, and also the margin around a word's picture.
constexpr int row_height = 10;

// Not owned. While it is null, page_image falls back on the page.
PIXELS* debug_page_image = nullptr;

// A view, or empty.
PIXELS page_image() {
  if (debug_page_image) return *debug_page_image;
  // Without a page the view is built from null; callers test empty() before they draw it.
  return PIXELS(GlobalInfo::thePage ? GlobalInfo::thePage->GetImage(IMAGEINDEX::recognition) : nullptr);
}

// Green and blue mean that the best_path flag and the first hypothesis agree on the candidate.
// Magenta has the flag but is not in the hypothesis, and red is the reverse, so either shows that
// the marks and the hypothesis have drifted apart. A null `best` counts as reading nothing.
MW_COLOR colour_of(const CLUMPGRP& group, const WORD_CH* best) {
  const bool read = best && std::ranges::find(best->pairs(), &group, &GRPNCH::group) != best->pairs().end();
  if (group.flag(CLUMPGRP_FLAGS::best_path)) return read ? MW_COLOR::green : MW_COLOR::magenta;
  return read ? MW_COLOR::red : MW_COLOR::blue;
}

void draw_candidate(const CLUMPGRP& group, int top, MW_COLOR colour, MANWIN& window) {
  // As wide as the candidate's ink, so that it stands below the clumps it covers. A row at top 100
  // fills 101 to 110 and the next starts at 111, which keeps the frames apart.
  const I2BOX cell(group.box.left, top + 1, group.box.right, top + row_height);
  window.pen_color(colour);
  window.rectangle(cell);
  const std::string reading = group.top_choice ? group.top_choice->debug_short() : "";
  window.text({cell.left + 1, cell.bottom - 1}, formatted("%d %s", group.clump_count, reading.c_str()));
}

void log_hypotheses(const WORDGRP& word) {
  for (const WORD_CH& hypothesis : word.hypotheses) log_message(LogLevel::trace, "%s", hypothesis.debug_str().c_str());
  // The boxes and choices that follow are those of the first hypothesis alone.
  if (word.hypotheses.empty()) return;
  for (const auto& [group, choice] : word.hypotheses.front()->pairs()) {
    const I2BOX& box = group->box;
    log_message(LogLevel::trace, "(%d,%d)->(%d,%d):%s", box.left, box.top, box.right, box.bottom,
                choice->debug_str().c_str());
  }
}

}  // namespace

int show_brk(int level, const char* title, const char* choices, DLG_TYPE type) {
  return debug_hooks.break_point ? debug_hooks.break_point(level, title, choices, type) : 0;
}

void call_word_debug_hook(int first, int second) {
  // Needs both an installed hook and the control switched on.
  if (debug_hooks.word && word_debug_control.enabled()) debug_hooks.word(first, second);
}

void set_debug_page_image(PIXELS* image) { debug_page_image = image; }

std::unique_ptr<MANWIN> create_page_image_window(std::string_view title) {
  const PIXELS image = page_image();
  return image.empty() ? nullptr : MANWIN::create_window(title, image);
}

void show_box_window(std::string_view title, const I2BOX& box, const std::function<void(MANWIN&)>& draw) {
  // One pixel wider on each side, so the frame runs around the box and not over its edge.
  const I2BOX frame = box.grown(1, 1);
  MANWIN window(title, to_rect(frame));
  if (const PIXELS image = page_image(); !image.empty()) window.image(image);
  window.rectangle(frame);
  // Called last, so the caller's drawing lies on top of the page and the frame.
  if (draw) draw(window);
  window.await_event_any();
}

void plot_clump(const CLUMP& clump, MANWIN& window, MW_COLOR colour) {
  for (const POLY_BASE& outline : clump.outlines) plot_full_polygon(outline, window, colour);
}

void print_poset(CLUMPGRP& group, WORDGRP* word, MANWIN& window, POLY_REGN* region, ChoiceDisplay display) {
  const I2BOX& box = group.box;
  log_message(LogLevel::trace, "Poset of (%d,%d)->(%d,%d) has %d entries%s\n", box.left, box.top, box.right, box.bottom,
              static_cast<int>(group.choices.size()),
              group.flag(CLUMPGRP_FLAGS::pcc_certain) ? " (PCC is certain)" : "");
  // Each choice is logged before `display` gets it. `word` and `region` are merely handed on to
  // that callback, so without one they may be null.
  for (CLASS_CH& choice : group.choices) {
    log_message(LogLevel::trace, "%s", choice.debug_str().c_str());
    if (display) display(&window, &choice, &group, word, region);
  }
}

void display_word(WORDGRP& word, POLY_REGN& region, ChoiceDisplay display) {
  int rows = 0;
  // The tallest stack of candidates at one clump decides how far the window reaches down. With
  // three candidates it gains 30 pixels, beyond the margin of 10.
  for (const CLUMP& clump : word.clumps()) rows = std::max(rows, clump.groups.size());
  tagRECT view = to_rect(word.box.grown(row_height, row_height));
  view.bottom += rows * row_height;
  MANWIN window("Word", view);
  window.text_size(row_height - 2);

  log_hypotheses(word);
  for (CLUMP& clump : word.clumps()) {
    plot_clump(clump, window, MW_COLOR::black);
    // Every clump starts again at the first row, directly below the word. A candidate of several
    // clumps is drawn once, at the clump that lists it, and may reach under its neighbours.
    int top = word.box.bottom;
    for (CLUMPGRP& group : clump.groups) {
      draw_candidate(group, top, colour_of(group, word.hypotheses.front()), window);
      print_poset(group, &word, window, &region, display);
      top += row_height;
    }
  }
}

bool set_word_box(const I2BOX& box, const POLY_BASE_ILIST& regions) {
  // Set before the search, so the box stays the area of interest even when the result is false.
  GlobalInfo::area_of_interest = box;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (!region.box.touches(box)) continue;
    // One whole clump inside is enough to keep the box as given. This is tested before the runs,
    // so widening is left for a box that holds no clump of the region, such as one drawn inside a
    // single letter.
    if (std::ranges::any_of(region.clumps, [&](const CLUMP& clump) { return box.contains(clump.box); })) return true;
    for (const WORDBRK& run : region.wordbrks) {
      if (!run.box.contains(box)) continue;
      // Widens the area to the entire run around the box.
      GlobalInfo::area_of_interest = run.box;
      return true;
    }
  }
  return false;
}

}  // namespace zelk
