// Ligatures and the byte code page.

#include "engine/style/support/code_expansion.h"

#include <algorithm>
#include <utility>

#include "engine/model/characters/character_tables.h"
#include "host/language/code_pages.h"

namespace zelk::style {
namespace {

constexpr std::pair<Ravlin, std::string_view> ligature_spellings[] = {
    {Ravlin::ff, "ff"},   {Ravlin::fi, "fi"},   {Ravlin::fl, "fl"}, {Ravlin::ft, "ft"},
    {Ravlin::ffi, "ffi"}, {Ravlin::ffl, "ffl"}, {Ravlin::il, "il"}, {Ravlin::li, "li"},
    {Ravlin::ll, "ll"},   {Ravlin::ij, "ij"},   {Ravlin::IJ, "IJ"}};

// The reject and the marks that the engine puts into its text.
constexpr std::array control_bytes_with_codes{0x0F, 0x1B, 0x1C, 0x1D, 0x1E};

std::array<Ravlin, 256> make_byte_codes() {
  std::array<Ravlin, 256> codes{};
  for (const int byte : control_bytes_with_codes) codes[byte] = static_cast<Ravlin>(byte);
  for (int byte = ' '; byte <= '~'; ++byte) codes[byte] = static_cast<Ravlin>(byte);
  for (int byte = 0x80; byte <= 0xFF; ++byte) {
    const auto character = ChrConvCP2Unicode(CodePage::western, byte);
    const int code = character ? ChrConvUnicode2CP(*character, CodePage::engine).value_or(0) : 0;
    if (code >= 0x80 && code < ravlin_count) codes[byte] = static_cast<Ravlin>(code);
  }
  return codes;
}

}  // namespace

const std::array<Ravlin, 256>& codepage_select_default() {
  static const std::array<Ravlin, 256> codes = make_byte_codes();
  return codes;
}

std::vector<Ravlin> expand_ligatures(std::span<const Ravlin> codes) {
  std::vector<Ravlin> expanded;
  for (const Ravlin& code : codes) {
    const CharTypes type = _Xtype(code);
    const std::span<const Ravlin> letters = type.has(CharType::digraph)    ? x_fromdigraph(code)
                                            : type.has(CharType::trigraph) ? x_fromtrigraph(code)
                                                                           : std::span(&code, 1);
    expanded.insert(expanded.end(), letters.begin(), letters.end());
  }
  return expanded;
}

std::vector<Ravlin> codes_split_ligatures(std::span<const Ravlin> codes) {
  std::vector<Ravlin> split;
  for (const Ravlin code : codes) {
    const auto* ligature = std::ranges::find(ligature_spellings, code, &std::pair<Ravlin, std::string_view>::first);
    if (ligature == std::end(ligature_spellings)) {
      split.push_back(code);
    } else {
      for (const char letter : ligature->second) split.push_back(ravlin(letter));
    }
  }
  return split;
}

std::optional<std::vector<Ravlin>> codepage_bytes_to_codes(std::string_view bytes) {
  std::vector<Ravlin> codes;
  for (const char byte : bytes) {
    codes.push_back(codepage_select_default()[static_cast<unsigned char>(byte)]);
    if (codes.back() == Ravlin::null) return std::nullopt;
  }
  return codes;
}

std::string codepage_codes_to_bytes(std::span<const Ravlin> codes) {
  const std::array<Ravlin, 256>& table = codepage_select_default();
  std::string bytes;
  for (const Ravlin code : codes_split_ligatures(codes)) {
    const auto entry = std::ranges::find(table, code);
    if (code != Ravlin::null && entry != table.end()) bytes += static_cast<char>(entry - table.begin());
  }
  return bytes;
}

}  // namespace zelk::style
