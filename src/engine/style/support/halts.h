// How letter style detection reports an inconsistency. A halt is only a report: the pass goes on after it.
#pragma once

#include "host/services/halt.h"

namespace zelk::style {

template <class... Values>
void fc_halt(int code, Values... values) {
  static_assert(sizeof...(values) <= 8);
  i_halt(code, {static_cast<long>(values)...});
}

// A place for a breakpoint.
inline void fc_trace(int) {}

// Buffers of 256 bytes for names that nothing has set. The first use of each is reported, and finds it empty.
char* halt_name_a();
char* halt_name_b();
char* halt_name_c();

}  // namespace zelk::style
