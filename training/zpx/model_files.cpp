/*
 * Serialises trained shapes and networks into the script, language and charset table files of the
 * ZPX engine. A script file is a header followed by chunks for text pairs, dictionary, shapes,
 * templates and networks, each appended to one ZpxWriter in turn. Nothing is patched afterwards,
 * so the order of the writes is the format. The charset table lists the characters of each trained
 * language under the same id that its language file carries.
 */
#include "training/zpx/model_files.h"

#include <algorithm>
#include <stdexcept>

#include "engine/recognition/classify/zpx_languages.h"
#include "engine/recognition/zpx/data/file_format.h"
#include "engine/recognition/zpx/runtime/streams.h"
#include "host/language/alphabets.h"
#include "host/language/is_one_of.h"
#include "host/services/log.h"

namespace zelk::training {
namespace {

// The engine's own ids start at 31, and it expects its Russian and Polish word lists under these.
constexpr std::pair<std::string_view, int> file_ids[] = {
    {"english.lng", 1},  {"german.lng", 2},  {"french.lng", 3},  {"spanish.lng", 4},
    {"italian.lng", 5},  {"dutch.lng", 6},   {"swedish.lng", 7}, {"norsk.lng", 8},
    {"finnish.lng", 9},  {"danish.lng", 10}, {"port.lng", 11},   {zpx_ascii_english_file, 12},
    {"russian.lng", 13}, {"czech.lng", 14},  {"hungar.lng", 15}, {"turkish.lng", 16},
    {"greek.lng", 17},   {"polish.lng", 32}};

// A name missing from the table throws, so a new language file needs its id entered there first.
int id_of_file(std::string_view name) {
  const auto* found = std::ranges::find(file_ids, name, &std::pair<std::string_view, int>::first);
  if (found == std::end(file_ids)) throw std::logic_error(std::string(name) + " has no id");
  return found->second;
}

// All other signs are recognised without being listed.
bool is_listed(const ZpxLanguage& language, const ZPX_SHAPE_RECORD& record) {
  // Ligatures are left out, and for the ASCII variant so is each code above 122, the small z.
  if (record.code >= zpx_first_ligature || (language.ascii_only && record.code > 'z')) return false;
  return (record.classes.has_any(zpx_letters) || is_one_of(record.unicode, u"¡¿")) &&
         in_alphabet(language.language, record.unicode);
}

void write_header(ZpxWriter& file, ZpxSignature signature, ScriptGroup group) {
  // Indexed by the value of ScriptGroup, so the order here must follow that enumeration.
  constexpr int code_pages[] = {windows_western, windows_central_european, windows_turkish,
                                windows_greek,   windows_baltic,           windows_cyrillic};
  const int code_page = code_pages[static_cast<int>(group)];
  for (const int field : {0, signature.kind, signature.version, 0, code_page}) file.be32(field);
}

void begin_chunk(ZpxWriter& file, ZpxChunk chunk) { file.be32(static_cast<int>(chunk)); }

void write_no_text_pairs(ZpxWriter& file) {
  begin_chunk(file, ZpxChunk::text_pairs);
  file.zeros(8);
  file.be16(1);
}

// A script must bring a dictionary. Ours has no alphabet and no words; the host's dictionaries do that work.
void write_empty_dictionary(ZpxWriter& file) {
  constexpr int header_size = 72;
  constexpr int descriptor_at = header_size + 2;
  constexpr int body_end = descriptor_at + 36;
  constexpr int arc_bytes = 2;
  // Offsets and values of the bytes that are not zero. Each value fills a single byte, so the
  // sizes above must stay under 256. The largest is body_end with 72 + 2 + 36 = 110, and the whole
  // dictionary takes 112 bytes.
  const std::pair<int, int> header_bytes[] = {
      {9, 1},             // labels start one above the far references: one page of arcs
      {19, body_end},     //
      {21, header_size},  // the class tables, of which there are none
      {32, header_size},  //
      {43, header_size},  // the table of sub-dictionaries
      {47, 1},            // their number
      {71, arc_bytes},    //
      {header_size + 1, descriptor_at},
  };
  std::vector<std::uint8_t> dictionary(body_end + arc_bytes);
  for (const auto& [offset, value] : header_bytes) dictionary[offset] = value;
  begin_chunk(file, ZpxChunk::dictionaries);
  file.be32(1);
  file.write_all(dictionary);
}

void write_record(ZpxWriter& file, const ZPX_SHAPE_RECORD& record) {
  for (const int word : {record.code, int{record.unicode}, record.unused_word}) file.be16(word);
  // Each of these takes one byte, so a code above 255 would not fit.
  for (const int code : {record.related_code, record.composition[0], record.composition[1], record.accent_family}) {
    file.byte(code);
  }
  file.text(record.name, ZPX_SHAPE_RECORD::name_size);
  for (const int word : {int{record.traits.bits()}, record.value, record.caller_marks, int{record.alternates.bits()}}) {
    file.be16(word);
  }
  file.be32(record.classes.bits());
  file.byte(record.components.size());
  // All texts come before all flags, which is why the components are walked twice.
  for (const ZpxComponent& component : record.components) file.byte(component.text);
  for (const ZpxComponent& component : record.components) file.be16(component.flags.bits());
  for (const int value : {record.export_code, record.extra_value, record.weight}) file.byte(value);
}

void write_shapes(ZpxWriter& file, const ZpxCharacters& characters) {
  begin_chunk(file, ZpxChunk::shapes);
  file.byte(zpx_shape_script_version);
  // Ligatures and accent rows are counted in one byte and records in two, which limits the first
  // two to 255 each.
  file.byte(characters.ligatures().size());
  for (const std::string& text : characters.ligatures()) file.text(text, zpx_script_text_size);
  file.byte(characters.accent_rows().size());
  file.write_all(characters.accent_rows());
  file.be16(characters.records().size());
  for (const ZPX_SHAPE_RECORD& record : characters.records()) write_record(file, record);
}

// The tree is a single leaf: comparing all prototypes is fast enough, and misses nothing.
void write_table(ZpxWriter& file, int slot, const std::vector<ZPX_PROTOTYPE>& prototypes) {
  constexpr int has_tree = 1;
  constexpr int node_count = 1;
  const ZpxTemplateSize size;
  file.be32(slot);
  for (const int value : {has_tree, 0, size.width, size.height, 0}) file.byte(value);
  file.be16(node_count);
  file.byte(zpx_leaf_node_flag);
  // The leaf names its prototypes by index and the prototypes themselves follow, with the count
  // before both lists. Three prototypes give 3, 0, 1, 2, then 3 again and the three records; an
  // empty table gives two zero counts.
  file.be16(prototypes.size());
  for (std::size_t index = 0; index < prototypes.size(); ++index) file.be16(index);
  file.be16(prototypes.size());
  for (const ZPX_PROTOTYPE& prototype : prototypes) {
    file.be16(prototype.code_word);
    file.write_all(prototype.bits.bytes);
    file.byte(prototype.threshold);
    file.byte(prototype.aspect_byte);
  }
}

void write_templates(ZpxWriter& file, const ZpxModel& model) {
  begin_chunk(file, ZpxChunk::templates);
  file.be32(zpx_oldest_template_format);
  file.be32(zpx_table_count);
  for (int slot = 0; slot < zpx_table_count; ++slot) write_table(file, slot, model.tables[slot]);
}

void write_net(ZpxWriter& file, const ZPX_NET& net, int code_mark = 0) {
  file.byte(ZPX_NET::wide_codes);
  file.byte(net.layers.size());
  file.byte(0);
  int kind = 0;
  for (const ZPX_NET_LAYER& layer : net.layers) {
    // Sizes take one byte, so a layer can have at most 255 inputs and 255 outputs. The layer's
    // position doubles as its kind: 0 for the first, 1 for the second.
    for (const int value : {kind++, layer.in_count, layer.out_count}) file.byte(value);
    file.write_all(layer.bias);
    for (int output = 0; output < layer.out_count; ++output) file.write_all(layer.weights_of(output));
    file.be16(layer.scale);
  }
  for (const int code : net.codes) file.be16(code | code_mark);
}

void write_networks(ZpxWriter& file, const ZpxModel& model) {
  constexpr int format_with_both_checks = 3;
  constexpr int has_selector = 1;
  constexpr int group_count = 1;
  constexpr int takes_all_features = 0;
  const ZPX_NET unused = zpx_net_create(1, 1, 1);
  begin_chunk(file, ZpxChunk::networks);
  file.be16(format_with_both_checks);
  file.be32(0);
  file.be16(has_selector);
  file.be16(group_count);
  // No name or number is written with a network, so its position alone identifies it. The two
  // unused places get a minimal net to keep the accent and digit nets third and fourth.
  for (const ZPX_NET* net : {&unused, &unused, &model.accent_net, &model.digit_net}) write_net(file, *net);
  file.byte(takes_all_features);
  write_net(file, model.small_net);
  file.byte(takes_all_features);
  write_net(file, model.main_net, ZPX_NET::group_mark);
}

}  // namespace

std::vector<ZpxLanguage> zpx_trained_languages() {
  // The ASCII variant goes in first under id 12, so a row that names its file is taken as already
  // present.
  std::vector<ZpxLanguage> languages{
      {LANGUAGES::english, ScriptGroup::western, id_of_file(zpx_ascii_english_file), zpx_ascii_english_file, true}};
  for (const ZpxLanguageRow& row : zpx_language_rows()) {
    const int id = row.file ? id_of_file(row.file) : row.id;
    // Rows that lead to the same id count once, and the first to pass both checks is kept.
    const bool is_new = std::ranges::count(languages, id, &ZpxLanguage::id) == 0;
    if (is_new && std::ranges::count(languages_of(row.group), row.language) > 0) {
      languages.push_back({row.language, row.group, id, row.file ? row.file : ""});
    }
  }
  return languages;
}

std::vector<std::uint8_t> zpx_script_file(const ZpxCharacters& characters, const ZpxModel& model) {
  ZpxWriter file;
  write_header(file, zpx_script_signature, characters.group());
  write_no_text_pairs(file);
  write_empty_dictionary(file);
  write_shapes(file, characters);
  write_templates(file, model);
  write_networks(file, model);
  return file.bytes();
}

std::vector<std::uint8_t> zpx_language_file(const ZpxLanguage& language) {
  ZpxWriter file;
  write_header(file, zpx_language_signature, language.group);
  // After the header's five fields the id is the whole content, 24 bytes in all.
  file.be32(language.id);
  return file.bytes();
}

std::vector<std::uint8_t> zpx_charset_table_file() {
  std::string text = "type=S names= \"";
  for (const ZpxLanguage& language : zpx_trained_languages()) {
    const ZpxCharacters characters(language.group);
    text += std::string(language_code(language.language)) + formatted("\" 0, %d, 0,\n", language.id);
    for (const ZPX_SHAPE_RECORD& record : characters.records()) {
      // Codes are written in hexadecimal, so a listed A at 65 becomes 41.
      if (is_listed(language, record)) text += formatted("%02X,\n", record.code);
    }
    // The first two quotes are an empty string that ends the list, the third opens the name of the
    // next language.
    text += "\"\"\"";
  }
  return {text.begin(), text.end()};
}

}  // namespace zelk::training
