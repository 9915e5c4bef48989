// Places for a debugger to look at the page between the stages.
#pragma once

namespace zelk {

class CPage;

inline void debug_show_page(const char* /*stage*/, const CPage& /*page*/) {}

}  // namespace zelk
