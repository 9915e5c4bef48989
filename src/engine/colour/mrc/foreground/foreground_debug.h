// Debug files and pictures of the foreground's objects, each behind its switch.
#pragma once

#include <span>
#include <string_view>

#include "engine/colour/mrc/foreground/object_rows.h"

namespace zelk {

// The ruling lines and the text of the tree, and the depth image.
void save_object_sources(const POLY_BASE_LIST& tree, const CImage& selector, const CImage& depth);
void log_dropped_object(std::string_view file_name, const CImage& picture, const FgObject& object);
void dump_rows(std::string_view file_name, std::span<const ObjectRow> rows);
// The objects that joined no row.
void show_single_objects(std::span<const ObjectRow> rows, const CImage& selector);

}  // namespace zelk
