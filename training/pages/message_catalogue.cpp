/*
 * Finds a language's compiled gettext catalogue by its locale and returns each original with its
 * translation. Strings are reached through two tables, entry by entry, with the same index in
 * both. The reader's state is asked in the loop and once more at the end, where a reader that is
 * not ok turns the whole result into an exception.
 */
#include "training/pages/message_catalogue.h"

#include <array>
#include <map>
#include <stdexcept>

#include "host/base/data_file.h"

namespace zelk::training {
namespace {

constexpr std::string_view catalogue_folder = "/usr/lib/libreoffice/program/resource/";

std::string locale_of(LANGUAGES language) {
  // Built on the first call and then shared. The folders go by locale, which can't be cut from the
  // three letters: nor is nb, and pob is pt_BR. A language without an entry throws.
  static const std::map<std::string_view, std::string> locales{
      {"bul", "bg"}, {"cat", "ca"}, {"ces", "cs"},    {"dan", "da"}, {"deu", "de"}, {"ell", "el"}, {"est", "et"},
      {"fin", "fi"}, {"fra", "fr"}, {"hrv", "hr"},    {"hun", "hu"}, {"ita", "it"}, {"lav", "lv"}, {"lit", "lt"},
      {"nld", "nl"}, {"nor", "nb"}, {"pob", "pt_BR"}, {"pol", "pl"}, {"por", "pt"}, {"ron", "ro"}, {"rus", "ru"},
      {"slk", "sk"}, {"slv", "sl"}, {"spa", "es"},    {"srp", "sr"}, {"swe", "sv"}, {"tur", "tr"}, {"ukr", "uk"}};
  const auto found = locales.find(language_code(language));
  if (found == locales.end()) throw std::runtime_error("there is no prose in " + std::string(language_code(language)));
  return found->second;
}

}  // namespace

// A gettext catalogue has two tables of lengths and offsets. An original may open with its context.
std::vector<Message> read_catalogue(LANGUAGES language, std::string_view name) {
  constexpr std::string_view signature = "\xDE\x12\x04\x95";
  constexpr char end_of_context = '\x04';
  const std::string path =
      std::string(catalogue_folder).append(locale_of(language)).append("/LC_MESSAGES/").append(name).append(".mo");
  const std::optional<LoadedFile> file = LoadedFile::open(path);
  if (!file) throw std::runtime_error("cannot read " + path);
  DataReader reader(file->bytes());
  reader.expect(signature);
  const auto [revision, count, originals, translations] = reader.read<std::array<std::uint32_t, 4>>();
  const auto text_at = [&](std::size_t table, std::size_t index) {
    // An entry takes eight bytes, a length and an offset, so entry 3 starts 24 bytes into its
    // table. The offset counts from the start of the file.
    reader.seek(table + 2 * sizeof(std::uint32_t) * index);
    const auto [length, offset] = reader.read<std::array<std::uint32_t, 2>>();
    reader.seek(offset);
    const ByteSpan bytes = reader.read_bytes(length);
    return std::string(bytes.begin(), bytes.end());
  };
  std::vector<Message> messages;
  // Asking ok here keeps a wrong count in a damaged file from running the loop to its end.
  for (std::uint32_t index = 0; index < count && reader.ok(); ++index) {
    const std::string original = text_at(originals, index);
    // Without a context find gives npos, and npos + 1 wraps to 0, so the whole original is kept.
    messages.push_back({original.substr(original.find(end_of_context) + 1), text_at(translations, index)});
  }
  if (!reader.ok()) throw std::runtime_error(path + " is no message catalogue");
  return messages;
}

}  // namespace zelk::training
