// The name buffers that report their use.

#include "engine/style/support/halts.h"

#include <array>
#include <utility>

namespace zelk::style {
namespace {

template <int halt_code>
char* unset_name() {
  static std::array<char, 256> name{};
  static bool reported = false;
  if (!std::exchange(reported, true)) fc_halt(halt_code);
  return name.data();
}

}  // namespace

char* halt_name_a() { return unset_name<2350>(); }
char* halt_name_b() { return unset_name<2351>(); }
char* halt_name_c() { return unset_name<2352>(); }

}  // namespace zelk::style
