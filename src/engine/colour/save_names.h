// Names of debug files, made from a template and the page they show.
#pragma once

#include <string>
#include <string_view>

namespace zelk {

std::string expand_save_name_template(std::string_view name_template, std::string_view source_path, int page_number);

}  // namespace zelk
