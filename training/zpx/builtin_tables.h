// Makes the tables that are compiled into the ZPX engine.
#pragma once

#include <iosfwd>
#include <string>

namespace zelk::training {

// The text of src/engine/recognition/zpx/shape/builtin_tables.inc.
std::string zpx_builtin_tables(std::ostream& log);

}  // namespace zelk::training
