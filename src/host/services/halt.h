// Reports of internal errors that are known by their number alone.
#pragma once

#include <initializer_list>

namespace zelk {

// As `s_halt`, with the values that help to find the cause in place of a message. It returns, and the caller goes on.
void i_halt(int number, std::initializer_list<long> values = {});

}  // namespace zelk
