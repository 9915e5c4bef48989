// Names of debug files, made from a template and the page they show.
#pragma once

#include <string>
#include <string_view>

namespace zelk {

// For page 3 of scans/doc.tif:
//
//   *        doc      the file's name; "*/" is its folder, and a star after a dot its extension
//   %%       3        the page number; nothing for page 0
//   %001%    004      digits give a least width, and are added
//   %/p/5%   p8       a prefix, left out when there is no number to show; each further slash adds 1
//   %+%      0, 1...  a counter that runs through the process, advanced once for each plus
//   %00000*% 00doc    the file's name, padded
std::string expand_save_name_template(std::string_view name_template, std::string_view source_path, int page_number);

}  // namespace zelk
