// Puts a numbered internal error into words.

#include "host/services/halt.h"

#include <string>

#include "host/services/errors.h"

namespace zelk {

void i_halt(int number, std::initializer_list<long> values) {
  std::string message = "inconsistent state";
  for (const long value : values) message += ", " + std::to_string(value);
  s_halt(number, message);
}

}  // namespace zelk
