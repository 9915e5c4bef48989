// Which letters each language uses, from a text file of this form (the codes are hexadecimal, one on a line):
//
//   type=S names= "NAME" KIND, ID, CODE, LETTERS" "VARIANTS"NAME" KIND, ...
#pragma once

#include <string>

namespace zelk {

class CIoObj;

struct ZPX_CHARSET_ENTRY {
  int id = 0;
  int kind = 0;
  std::string name{};
  int code = -1;
  std::string letters{};
  std::string variants{};  // known, but not expected
};

// A file that ends inside its header or an entry is refused.
int zpx_load_charset_table(CIoObj& stream);
void zpx_free_charset_table();

void zpx_charset_rewind();
// Null after the last.
const ZPX_CHARSET_ENTRY* zpx_next_charset_entry();
// Null when the table has no letters for the language.
const ZPX_CHARSET_ENTRY* zpx_charset_lists(int language);

}  // namespace zelk
