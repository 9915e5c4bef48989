// Which files the ZPX engine needs for which of the host's languages.
#pragma once

#include <optional>
#include <span>

#include "host/language/script_groups.h"

namespace zelk {

// A language has either a file, which tells its id in the engine, or a fixed id.
struct ZpxLanguageRow {
  constexpr ZpxLanguageRow(LANGUAGES language, ScriptGroup group, const char* file)
      : language(language), group(group), file(file) {}
  constexpr ZpxLanguageRow(int language, ScriptGroup group, int id)
      : language(LANGUAGES{language}), group(group), id(id) {}

  LANGUAGES language;
  ScriptGroup group;
  const char* file = nullptr;
  int id = 0;
};

std::span<const ZpxLanguageRow> zpx_language_rows();
const char* zpx_script_file_name(ScriptGroup group);
// English beside another script, in whose code page the codes of é and æ are other letters.
inline constexpr const char* zpx_ascii_english_file = "asciieng.lng";

// Loads the character sets, the script that most of the languages use, and the languages' own files into a freshly
// started engine. Answers the script's code page; nothing, after a warning, when a file is missing or damaged.
std::optional<CodePage> zpx_face_load_data(const LanguageSet& languages);

}  // namespace zelk
