// Break points for a debugger, and pictures of words and their surroundings. Nothing here changes a result.
#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/choice/choice_order.h"
#include "engine/run/debug_control.h"
#include "host/services/debug_window.h"

namespace zelk {

extern DEBUGCLASS word_debug_control;

// The debugger's own number for the kind of dialogue to show.
enum class DLG_TYPE {};

// Whoever steps through the engine installs these; it does not do so itself.
struct DebugHooks {
  int (*break_point)(int level, const char* title, const char* choices, DLG_TYPE type) = nullptr;
  void (*word)(int, int) = nullptr;
};
inline DebugHooks debug_hooks;

// The hook's answer; 0 without one.
int show_brk(int level, const char* title, const char* choices, DLG_TYPE type = {});
void call_word_debug_hook(int first, int second);

// The image behind the debug pictures, which must outlive its use. With null it is the page's recognition image.
void set_debug_page_image(PIXELS* image);
// Null without an image.
std::unique_ptr<MANWIN> create_page_image_window(std::string_view title);
// Saves a picture of a box with the page behind it.
void show_box_window(std::string_view title, const I2BOX& box, const std::function<void(MANWIN&)>& draw = {});

void plot_clump(const CLUMP& clump, MANWIN& window, MW_COLOR colour);

// Saves a picture of the word with a row for each of the candidates at a clump, and logs its hypotheses and choices.
void display_word(WORDGRP& word, POLY_REGN& region, ChoiceDisplay display = nullptr);

// Makes the box the area of interest, or the word around it if it holds no whole clump. False if it finds neither.
bool set_word_box(const I2BOX& box, const POLY_BASE_ILIST& regions);

}  // namespace zelk
