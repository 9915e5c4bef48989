// zelk-train dictionary: compiles word lists into a language's dictionary.

#include <CLI/CLI.hpp>
#include <fstream>
#include <memory>
#include <stdexcept>

#include "host/language/spell_check.h"
#include "training/commands/command.h"
#include "training/corpus/alphabet.h"
#include "training/dictionary/dictionary_compiler.h"

namespace zelk::training {
namespace {

// Reads all the given word lists into one vector and compiles that into a single dictionary, so
// several lists are merged. An unknown language, a list without words or a failed save throws, and
// the first two do so before anything is written.
struct Request {
  std::string language;
  std::vector<std::string> lists;
  std::string folder = "data";
};

void compile(const Request& request) {
  const std::optional<LANGUAGES> language = language_from_code(request.language);
  if (!language) throw std::runtime_error("unknown language '" + request.language + "'");

  std::vector<std::u16string> words;
  for (const std::string& list : request.lists) {
    // Remembering the count shows whether this list added anything. A file that cannot be opened
    // is caught the same way, since its first read fails.
    const std::size_t count_before = words.size();
    std::ifstream file(list);
    // Reading with >> splits at any whitespace, so a line may hold several words, and an entry
    // with a space in it becomes two.
    for (std::string word; file >> word;) words.push_back(to_utf16(word));
    if (words.size() == count_before) throw std::runtime_error("no words in " + list);
  }
  const std::string path = request.folder + '/' + dictionary_file_name(language);
  if (!compile_dictionary(*language, words).save(path)) throw std::runtime_error("cannot write " + path);
}

const Command dictionary_command("dictionary", "Compile a dictionary (words-LANGUAGE.bin)", [](CLI::App& app) {
  const auto request = std::make_shared<Request>();
  add_output_folder(app, request->folder);
  app.add_option("LANGUAGE", request->language, "Its code, such as eng")->required();
  app.add_option("LIST", request->lists, "Files of words in UTF-8")->required();
  app.callback([=] { compile(*request); });
});

}  // namespace
}  // namespace zelk::training
