// The steps of the underline and leader stage, in the order in which they run.
#pragma once

#include <span>

#include "engine/postprocess/underlines/horizontal_lines.h"
#include "engine/postprocess/underlines/stage.h"

namespace zelk {

// Sets aside the lines that draw a table, and ends the others at its column boundaries.
void apply_table_splitters(CPage& page, std::span<HLINE_REC> lines);

// Marks the letters that each line underlines or strikes. Runs the next two as well.
void assign_underlines(CPage& page, std::span<HLINE_REC> lines, UnderlineOptions options);
// Underlines words wholly or not at all, and gives a line that outruns its last word a space to lie under.
void complete_underlined_words(CPage& page, std::span<HLINE_REC> lines, UnderlineOptions options);
void mark_underline_page_lines(CPage& page, std::span<const HLINE_REC> lines);

// Turns the lines that are left and that start or end at a word into leaders or underscores. Runs the next as well.
void find_leader_lines(CPage& page, std::span<HLINE_REC> lines, bool textual_pdf);
// Turns a space into a leader when it has a line in it and ends where the leaders above it do.
void complete_leader_columns(CPage& page, std::span<HLINE_REC> lines);
// Does the same with runs of dots or dashes that were read as text.
void leaders_from_dot_runs(CPage& page);

// Does nothing unless the tunable "leader_window" is set.
void show_leader_window(const PIXELS& image, std::span<const HLINE_REC> lines, const CPage& page, const char* title);

}  // namespace zelk
