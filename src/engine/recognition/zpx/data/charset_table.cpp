/*
 * Parses the character set text into a map keyed by language id and serves entries from it.
 * Loading runs a one-pass Scanner over the stream: the header is consumed up to the first name's
 * opening quote, then read_entries takes entries until only blanks remain. The walk through the
 * entries shares one position, last_listed, so two walks cannot be interleaved.
 */
#include "engine/recognition/zpx/data/charset_table.h"

#include <algorithm>
#include <map>

#include "engine/recognition/zpx/runtime/engine_state.h"
#include "engine/recognition/zpx/runtime/results.h"
#include "engine/recognition/zpx/runtime/streams.h"

namespace zelk {
namespace {

constexpr int id_limit = 90;
constexpr std::size_t longest_name = 35;
constexpr std::size_t longest_list = 255;
constexpr int kind_without_lists = 1;

std::map<int, ZPX_CHARSET_ENTRY> zpx_charset_table;
int last_listed = 0;

bool is_blank(char ch) { return ch <= ' '; }

// The text ends with the stream, or at the first byte that is zero or no ASCII.
class Scanner {
 public:
  explicit Scanner(CIoObj& stream) : stream_(stream) {}

  // Once set, the end is final: next() then gives zero without touching the stream. The other
  // readers return what they had so far, so the caller has to ask here whether an item was
  // complete.
  bool at_end() const { return at_end_; }

  char next() {
    const int byte = at_end_ ? 0 : stream_.getc();
    at_end_ = byte <= 0 || byte > 127;
    return at_end_ ? '\0' : static_cast<char>(byte);
  }

  // Consumes the stop character but leaves it out of the result.
  std::string up_to(char stop) {
    std::string text;
    for (char ch = next(); !at_end_ && ch != stop; ch = next()) text += ch;
    return text;
  }

  int number() {
    std::string text = up_to(',');
    std::erase_if(text, is_blank);
    return zpx_leading_number(text);
  }

  // Whatever follows a code's comma on its line is a comment.
  std::string list() {
    std::string codes;
    std::string token;
    for (char ch = next(); !at_end_ && ch != '"'; ch = next()) {
      if (ch != ',') {
        if (!is_blank(ch)) token += ch;
        continue;
      }
      codes += static_cast<char>(zpx_leading_number(token, 16));
      token.clear();
      while (ch >= ' ' || ch == '\t') ch = next();
    }
    // Going through c_str() cuts the list at the first zero code.
    return codes.c_str();
  }

 private:
  CIoObj& stream_;
  bool at_end_ = false;
};

int read_entries(Scanner& scanner) {
  while (true) {
    // The opening quote is already consumed, by the header for the first entry and by the closing
    // quote of the variants for later ones. Blanks up to the end of the stream are therefore the
    // normal finish.
    ZPX_CHARSET_ENTRY entry{.name = scanner.up_to('"')};
    if (scanner.at_end()) return std::ranges::all_of(entry.name, is_blank) ? 0 : zpx_error::bad_file;
    entry.kind = scanner.number();
    entry.id = scanner.number();
    entry.code = scanner.number();
    entry.letters = scanner.list();
    scanner.up_to('"');
    entry.variants = scanner.list();
    if (scanner.at_end() || entry.id < 0 || entry.id >= id_limit || entry.name.size() > longest_name ||
        entry.letters.size() > longest_list || entry.variants.size() > longest_list) {
      return zpx_error::bad_file;
    }
    // A later entry with the same id replaces the earlier one.
    zpx_charset_table[entry.id] = entry;
  }
}

}  // namespace

// The loaded flag is set only after every entry has been read. A failure leaves the entries read
// so far in the map, and the next attempt clears them first.
int zpx_load_charset_table(CIoObj& stream) {
  if (zpx_state_flags().has(ZpxStateFlag::charsets_loaded)) return zpx_error::charsets_already_loaded;
  zpx_free_charset_table();
  Scanner scanner(stream);
  scanner.up_to('=');
  if (scanner.next() != 'S') return zpx_error::bad_charset_header;
  scanner.up_to('=');
  scanner.next();
  scanner.up_to('"');
  if (scanner.at_end()) return zpx_error::bad_charset_header;
  if (const int error = read_entries(scanner)) return error;
  zpx_set_state_flags(ZpxStateFlag::charsets_loaded);
  return 0;
}

void zpx_free_charset_table() { zpx_charset_table.clear(); }

void zpx_charset_rewind() { last_listed = 0; }

const ZPX_CHARSET_ENTRY* zpx_next_charset_entry() {
  // The search is for an id strictly above the last one given, so entries come in ascending order
  // and a rewound walk starts above 0.
  const auto next = zpx_charset_table.upper_bound(last_listed);
  if (next == zpx_charset_table.end()) return nullptr;
  last_listed = next->first;
  return &next->second;
}

const ZPX_CHARSET_ENTRY* zpx_charset_lists(int language) {
  const auto found = zpx_charset_table.find(language);
  if (found == zpx_charset_table.end()) return nullptr;
  // An entry of kind 1 counts as having no lists, even if its letters were filled in.
  return found->second.kind == kind_without_lists || found->second.letters.empty() ? nullptr : &found->second;
}

}  // namespace zelk
