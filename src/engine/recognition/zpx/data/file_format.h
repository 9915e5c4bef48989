// The names and marks of the ZPX engine's files, for those who read them and those who write them.
#pragma once

#include <string_view>

namespace zelk {

inline constexpr std::string_view zpx_charset_file = "charsettable.chr";

// The second and third fields of a file's header.
struct ZpxSignature {
  int kind;
  int version;
};
inline constexpr ZpxSignature zpx_script_signature{124, 86};
inline constexpr ZpxSignature zpx_language_signature{125, 83};

enum class ZpxChunk {
  text_pairs = 'c',
  language_text = 'f',
  dictionaries = 'm',
  networks = 'n',
  numbers = 'q',
  shapes = 's',
  templates = 't',
};

// Files name their code page by its Windows number.
inline constexpr int windows_central_european = 1250;
inline constexpr int windows_cyrillic = 1251;
inline constexpr int windows_western = 1252;
inline constexpr int windows_greek = 1253;
inline constexpr int windows_turkish = 1254;
inline constexpr int windows_baltic = 1257;

}  // namespace zelk
