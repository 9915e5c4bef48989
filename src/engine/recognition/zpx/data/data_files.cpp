/*
 * Reads a whole file into memory and passes each tagged chunk to the module that owns its content.
 * Both loaders check the engine state, read the shared header and then loop over chunks, crossing
 * off a set of those still wanted, so chunks may come in whatever order. The script file must
 * supply all of its set, while a language file may stop early. Chunks already handed over are not
 * undone here when a later one fails.
 */
#include "engine/recognition/zpx/data/data_files.h"

#include <set>

#include "engine/recognition/zpx/data/file_format.h"
#include "engine/recognition/zpx/data/shape_tables.h"
#include "engine/recognition/zpx/dictionary/dictionary_registry.h"
#include "engine/recognition/zpx/runtime/engine_state.h"
#include "engine/recognition/zpx/runtime/results.h"
#include "engine/recognition/zpx/runtime/streams.h"
#include "engine/recognition/zpx/shape/network_chunk.h"
#include "engine/recognition/zpx/shape/template_tables.h"

namespace zelk {
namespace {

using enum ZpxChunk;

// Answers the code page.
int read_header(ZpxReader& reader, ZpxSignature signature) {
  reader.field();
  reader.require(reader.field() == signature.kind);
  reader.require(reader.field() == signature.version);
  reader.field();
  return reader.field();
}

// The pairs have to be parsed to get past them, since their texts vary in length. An empty list is
// still a success.
int zpx_skip_text_pairs(ZpxReader& reader) { return zpx_read_text_pairs(reader) ? 0 : zpx_error::short_read; }

int read_script_chunk(ZpxChunk chunk, int code_page, ZpxReader& reader) {
  switch (chunk) {
    case text_pairs:
      return zpx_skip_text_pairs(reader);
    case dictionaries:
      return zpx_read_dictionary_chunk(true, reader);
    case networks:
      return zpx_read_net_chunk(reader);
    case shapes:
      return zpx_read_shape_script(zpx_script_key, code_page, reader);
    case templates:
      return zpx_read_template_tables(reader);
    default:
      return zpx_error::bad_file;
  }
}

int read_language_text(int language, ZpxReader& reader) {
  constexpr int longest = 126;
  const int length = reader.byte();
  reader.require(length >= 1 && length <= longest);
  const std::string text = reader.text(length);
  // The reader is tested first, so a bad length or a failed read never reaches
  // zpx_set_language_text.
  return reader.ok() && zpx_set_language_text(language, text) ? 0 : zpx_error::bad_file;
}

// Statistics of the language, which nothing here uses.
int skip_numbers(ZpxReader& reader) {
  constexpr int count = 23;
  constexpr int field_size = 16;
  reader.skip(count * field_size);
  return reader.ok() ? 0 : zpx_error::bad_file;
}

// Nothing for a chunk that is not a language's.
std::optional<int> read_language_chunk(ZpxChunk chunk, int language, int code_page, ZpxReader& reader) {
  switch (chunk) {
    case text_pairs:
      return zpx_skip_text_pairs(reader);
    case language_text:
      return read_language_text(language, reader);
    case dictionaries:
      return zpx_read_dictionary_chunk(false, reader);
    case numbers:
      return skip_numbers(reader);
    case shapes:
      return zpx_read_shape_script(language, code_page, reader);
    default:
      return std::nullopt;
  }
}

}  // namespace

int zpx_load_shape_file(CIoObj& stream) {
  if (const int error = zpx_check_api_state(ZpxOperation::load_file)) return error;
  if (zpx_state_flags().has(ZpxStateFlag::script_loaded)) return zpx_error::script_already_loaded;
  const std::vector<std::uint8_t> bytes = stream.read_to_end();
  ZpxReader reader(bytes);
  const int code_page = read_header(reader, zpx_script_signature);
  if (!zpx_code_page_compatible(code_page)) return zpx_error::other_code_page;
  // Set before the chunks are read, so after a failure further on a new attempt is refused for as
  // long as the flag stands. A clash of code pages returns earlier and leaves it unset.
  zpx_set_state_flags(ZpxStateFlag::script_loaded);
  if (!reader.require(code_page > 0)) return zpx_error::bad_file;

  for (std::set pending{text_pairs, dictionaries, networks, shapes, templates}; !pending.empty();) {
    const auto chunk = static_cast<ZpxChunk>(reader.field());
    // A repeated chunk is read again but crosses nothing off. An unknown tag fails in
    // read_script_chunk.
    pending.erase(chunk);
    if (const int error = read_script_chunk(chunk, code_page, reader)) {
      // A chunk's own error gets through only when no other chunk is still wanted; otherwise the
      // answer is bad_file.
      return pending.empty() ? error : zpx_error::bad_file;
    }
  }
  // Stored only after complete success, which is why the shape chunk gets the code page as an
  // argument.
  zpx_set_state_value(zpx_state::code_page, code_page);
  return code_page;
}

int zpx_load_language_file(CIoObj& stream) {
  if (const int error = zpx_check_api_state(ZpxOperation::load_file)) return error;
  const std::vector<std::uint8_t> bytes = stream.read_to_end();
  ZpxReader reader(bytes);
  const int code_page = read_header(reader, zpx_language_signature);
  const int language = reader.field();
  if (!reader.require(language != zpx_script_key)) return zpx_error::bad_file;

  // Running out of data ends the loop without an error, even with chunks still wanted. Text pairs
  // are accepted but not waited for, so they are not in the set.
  for (std::set pending{language_text, dictionaries, numbers, shapes}; !pending.empty() && !reader.at_end();) {
    const auto chunk = static_cast<ZpxChunk>(reader.field());
    const std::optional<int> result = read_language_chunk(chunk, language, code_page, reader);
    // An unknown tag ends the reading quietly; the language still loads if the reader is in order.
    if (!result) break;
    if (*result != 0) return *result;
    pending.erase(chunk);
  }
  return reader.ok() ? language : zpx_error::bad_file;
}

std::optional<std::vector<ZpxTextPair>> zpx_read_text_pairs(ZpxReader& reader) {
  reader.skip(4);
  const int count = reader.be32();
  const auto divisor = static_cast<std::int16_t>(reader.be16());
  std::vector<ZpxTextPair> pairs;
  // The reader is tested on each round, so a count larger than the data stops at the first failed
  // read.
  while (std::ssize(pairs) < count && reader.ok()) {
    // The braces matter: they fix the evaluation order from left to right, so each length byte is
    // read just before its own text and the first text before the second.
    ZpxTextPair pair{reader.text(reader.byte()), reader.text(reader.byte())};
    const auto value = static_cast<std::int16_t>(reader.be16());
    // A value of 3 with divisor 4 gives 0.75. With divisor 0 the weight stays 0, but the value has
    // been consumed all the same.
    if (divisor != 0) pair.weight = static_cast<float>(value) / divisor;
    pairs.push_back(std::move(pair));
  }
  if (!reader.ok()) return std::nullopt;
  return pairs;
}

}  // namespace zelk
