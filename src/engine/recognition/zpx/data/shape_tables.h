// Which characters the ZPX engine knows and which it may answer. The script has one set of tables, and each language
// brings its own or has it derived from the script's. One set is active.
#pragma once

#include <array>
#include <bitset>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/recognition/zpx/data/shape_record.h"

namespace zelk {

class ZpxReader;

inline constexpr int zpx_script_key = 0;  // any other key is a language's id

using ZpxCodeSet = std::bitset<zpx_code_count>;

struct ZPX_SHAPE_TABLES {
  std::array<std::optional<ZPX_SHAPE_RECORD>, zpx_code_count> records;
  std::vector<int> code_list;  // offered along with every match that asks for them
  ZpxCodeSet recognisable;
  ZpxCodeSet defined;  // the recognisable codes and those they are composed of
  std::bitset<zpx_accent::class_count> accent_classes;
  bool has_accents = false;
  bool has_expected_accents = false;  // on letters other than excluded variants
  std::string language_text;

  // Makes `defined` follow from `recognisable`, to which it adds the classifier's verdicts.
  void close_over_composition();
};

// Defines these codes, and all that they are composed of.
void zpx_set_defined_table(ZPX_SHAPE_TABLES& tables, ZpxCodeSet codes);
// Makes the switches, the accent classes and the defined codes follow from the recognisable ones.
void zpx_recompute_switches(ZPX_SHAPE_TABLES& tables);
// A defined code without a record gets that of `source`; when there is none either, it is no longer defined.
void zpx_copy_missing_records(ZPX_SHAPE_TABLES& tables, const ZPX_SHAPE_TABLES& source);
// Adds the classes, and as many of the components as fit.
void zpx_shape_record_merge(ZPX_SHAPE_RECORD& into, const ZPX_SHAPE_RECORD& from);

// A character that two letters can be mistaken for.
struct ZpxLetterPair {
  std::string letters;
  int code = 0;
};

struct ZpxShapeData {
  std::map<int, ZPX_SHAPE_TABLES> tables;  // by key
  const ZPX_SHAPE_TABLES* active = nullptr;
  std::vector<std::string> texts;  // of all components
  int code_page = 0;
  std::vector<ZpxAccentRow> accent_rows;
  std::vector<ZpxLetterPair> letter_pairs;

  ZPX_SHAPE_TABLES* find(int key);
  const ZpxAccentRow* accent_row(int family) const;
  bool has_foreign_letters() const;  // Greek or Cyrillic, beside the ASCII ones
};
inline ZpxShapeData zpx_shapes;

// Reads the tables for `key`, which become active. When it has some already, nothing is read.
int zpx_read_shape_script(int key, int code_page, ZpxReader& reader);
// For every language of a language set that has letters in the character-set table, and no tables yet.
void zpx_derive_language_tables(bool activate);
void zpx_free_shape_tables();

// Both are false when there are no tables for the key, and activate them otherwise.
bool zpx_activate_language_tables(int key);
bool zpx_set_language_text(int key, const std::string& text);

// Activate tables and answer their recognisable characters.
std::string zpx_select_script_tables();
std::string zpx_select_language_tables(int language);
std::string zpx_get_charset_string();

}  // namespace zelk
