// Writes the files of the ZPX engine. The formats are in the readers under src/engine/recognition/zpx.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "engine/recognition/zpx/shape/network.h"
#include "engine/recognition/zpx/shape/prototype.h"
#include "host/language/languages.h"
#include "training/zpx/characters.h"

namespace zelk::training {

struct ZpxModel {
  std::array<std::vector<ZPX_PROTOTYPE>, zpx_table_count> tables;
  ZPX_NET main_net;
  ZPX_NET small_net;
  ZPX_NET accent_net;
  ZPX_NET digit_net;
};

struct ZpxLanguage {
  LANGUAGES language;
  ScriptGroup group;
  int id;
  std::string_view file;  // empty for a language whose id the engine knows
  bool ascii_only = false;
};

// Those of all script groups.
std::vector<ZpxLanguage> zpx_trained_languages();

std::vector<std::uint8_t> zpx_script_file(const ZpxCharacters& characters, const ZpxModel& model);
std::vector<std::uint8_t> zpx_language_file(const ZpxLanguage& language);
std::vector<std::uint8_t> zpx_charset_table_file();

}  // namespace zelk::training
