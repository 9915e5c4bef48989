// An address is known by its end: a line with a house number and a line with a post code and a town.
#include "host/page/tables/unruled/addresses.h"

#include <algorithm>
#include <cstdlib>

#include "host/language/character_classes.h"
#include "host/page/tables/unruled/prose_lines.h"

namespace zelk {
namespace {

constexpr double widest_step = 3;  // in sizes, from line to line
constexpr int min_lines = 3;
constexpr std::u16string_view end_of_british_code = u"9AA";  // as in "SY8 2BT"; see shape_of()

std::vector<std::u16string_view> words_of(std::u16string_view text) {
  std::vector<std::u16string_view> words;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(u' '), text.size());
    if (end > 0) words.push_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return words;
}

bool is_word(std::u16string_view word) { return word.size() > 2 && std::ranges::none_of(word, ChrUIsDigit); }
bool is_name(std::u16string_view word) { return is_word(word) && ChrUIsUpper(word[0]); }

// Letters are written A and digits 9.
std::u16string shape_of(std::u16string_view text) {
  std::u16string shape;
  for (const char16_t character : text) {
    shape += ChrUIsDigit(character) ? u'9' : ChrUIsUpper(character) ? u'A' : character;
  }
  return shape;
}

// "50674 Cologne", "Fairview, Ohio 44126", "1010 Wien" or "Ludlow SY8 2BT", but not "Serial no. 20335".
bool has_post_code(const TextPiece& line) {
  if (std::ranges::none_of(line.text, ChrUIsDigit)) return false;
  const std::vector<std::u16string_view> words = words_of(line.text);
  if (words.size() < 2 || words.size() > 6) return false;
  const std::u16string first = shape_of(words.front());
  const std::u16string last = shape_of(words.back());
  if (is_name(words[1]) && (first == u"99999" || first == u"9999")) return true;
  if (!is_name(words[0])) return false;
  const std::u16string area = shape_of(words[words.size() - 2]);
  if (last == u"99999" || last == u"99999-9999") return area.front() == u'A';
  return words.size() > 2 && last == end_of_british_code && area.size() <= 4 && area.front() == u'A' &&
         area.find(u'9') != area.npos;
}

// "14 Hazel Road", "Gartenweg 8", "Flat 6, Garden Court" or "36, rue des lilas". But "lpswich KW10 1EN" is the town of
// another address, misread.
bool has_house_number(const TextPiece& line) {
  constexpr std::size_t longest_number = 5;
  const std::vector<std::u16string_view> words = words_of(line.text);
  // A letter of the street may have been misread as a figure: "Parkstraf3e 70".
  const auto is_street = [](std::u16string_view word) {
    return word.size() > 2 && 4 * std::ranges::count_if(word, ChrUIsDigit) < std::ssize(word);
  };
  return std::ranges::any_of(words, is_street) && std::ranges::any_of(words, [](std::u16string_view word) {
           return ChrUIsDigit(word[0]) && word.size() <= longest_number && word.find(u'.') == word.npos &&
                  shape_of(word) != end_of_british_code;
         });
}

TextPiece* line_above(const TextPiece& line, std::vector<TextPiece>& pieces) {
  TextPiece* above = nullptr;
  for (TextPiece& piece : pieces) {
    const int step = line.baseline - piece.baseline;
    if (2 * std::abs(piece.box.left - line.box.left) > line.size || step < line.size) continue;
    if (step <= widest_step * line.size && (!above || piece.baseline > above->baseline)) above = &piece;
  }
  return above;
}

using Address = std::vector<TextPiece*>;  // from the last line up

std::vector<Address> find_addresses(std::vector<TextPiece>& pieces) {
  std::vector<Address> addresses;
  for (TextPiece& last : pieces) {
    if (!has_post_code(last)) continue;
    Address address{&last};
    // A column of towns has a post code in every line.
    for (TextPiece* line = line_above(last, pieces); line && !has_post_code(*line); line = line_above(*line, pieces)) {
      address.push_back(line);
    }
    if (std::ssize(address) >= min_lines && has_house_number(*address[1])) addresses.push_back(std::move(address));
  }
  return addresses;
}

// A list of customers may have whole addresses in one column, and figures beside each.
bool is_in_list(const Address& address, const std::vector<Address>& addresses, const std::vector<TextPiece>& pieces) {
  constexpr int farthest_next = 12;  // in sizes, from end to end
  const TextPiece& last = *address.front();
  const bool is_repeated = std::ranges::any_of(addresses, [&](const Address& other) {
    const TextPiece& other_last = *other.front();
    return &other != &address && 2 * std::abs(other_last.box.left - last.box.left) <= last.size &&
           std::abs(other_last.baseline - last.baseline) <= farthest_next * last.size;
  });
  return is_repeated && std::ranges::any_of(address, [&](const TextPiece* line) {
           return std::ranges::any_of(pieces, [&](const TextPiece& piece) {
             return piece.box.left > line->box.right && share_baseline(piece, *line) && piece.is_figure();
           });
         });
}

// "Name:", "Address:" and "VAT ID:" have the lines of an address for values, and each of those belongs to its label.
bool stands_beside_labels(const Address& address, const std::vector<TextPiece>& pieces) {
  const auto has_label = [&](const TextPiece* line) {
    const TextPiece* before = nullptr;
    for (const TextPiece& piece : pieces) {
      const bool is_nearer = piece.box.right <= line->box.left && (!before || piece.box.left > before->box.left);
      if (is_nearer && share_baseline(piece, *line)) before = &piece;
    }
    return before && before->text.ends_with(u':');
  };
  const auto labelled = std::ranges::count_if(address, has_label);
  return labelled > 1 && 2 * labelled >= std::ssize(address);
}

}  // namespace

void mark_addresses(std::vector<TextPiece>& pieces) {
  const std::vector<Address> addresses = find_addresses(pieces);
  for (const Address& address : addresses) {
    // "Mandate 25558" or "Item: 20335" may stand below an item and look like a town.
    if (std::ranges::any_of(address, [&](const TextPiece* line) { return is_priced(*line, pieces); })) continue;
    if (is_in_list(address, addresses, pieces)) continue;
    // Values are no prose, though they may look like a paragraph.
    const bool holds_values = stands_beside_labels(address, pieces);
    for (TextPiece* line : address) line->prose = !holds_values;
  }
}

bool is_contact_detail(const TextPiece& piece) {
  constexpr int min_digits = 7;  // more than a date has
  const std::vector<std::u16string_view> words = words_of(piece.text);
  return words.size() > 1 && is_name(words[0]) && std::ranges::count_if(piece.text, ChrUIsDigit) >= min_digits &&
         piece.text.find_first_of(u"/.") == piece.text.npos;
}

}  // namespace zelk
