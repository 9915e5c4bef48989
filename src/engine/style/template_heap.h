// The memory of the glyph templates by which letter styles are measured.
#pragma once

namespace zelk {

void shutdown_templ_heap();

}  // namespace zelk
