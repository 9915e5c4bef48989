// Break points and the page image for a debugger.
#pragma once

namespace zelk {

class PIXELS;

enum class DLG_TYPE {};

// Answers 0 unless a debugger has installed its hook.
int show_brk(int level, const char* title, const char* choices, DLG_TYPE type);

// May be null.
void set_debug_page_image(PIXELS* image);

}  // namespace zelk
