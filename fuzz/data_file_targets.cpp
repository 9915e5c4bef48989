// The readers of the trained files. Checksums are left off or made right, and a model that loads is put to use.

#include "engine/face/zelk.h"
#include "engine/recognition/classify/zpx_face.h"
#include "engine/recognition/csel/engine_driver.h"
#include "engine/recognition/csel/library/block_file.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/model_file.h"
#include "engine/recognition/zpx/data/file_format.h"
#include "engine/recognition/zpx/dictionary/automaton.h"
#include "engine/recognition/zpx/engine.h"
#include "engine/recognition/zpx/passes/classify_char.h"
#include "engine/recognition/zpx/runtime/streams.h"
#include "fuzz/files.h"
#include "fuzz/print.h"
#include "fuzz/targets.h"
#include "host/base/checksum.h"
#include "host/language/word_machine.h"
#include "host/language/word_trie.h"
#include "host/pcc/verdict.h"
#include "host/services/files.h"

namespace zelk::fuzz {
namespace {

// Each target turns the fuzzer's bytes into a damaged data file, tries to load it and, if it
// loads, runs the recognition or language code that relies on it. Most targets edit a shipped
// file, while the dictionaries are read straight from the input. A file that is refused ends the
// run early, which is an ordinary outcome. The functions are handed out by name through
// `data_file_targets` at the end.
constexpr int x_height = 20;  // of the sample print
constexpr int cap_height = 29;
constexpr int descent = 10;

// Copies files that belong together into the scratch folder, one of them edited.
void write_with_one_edited(std::span<const std::string_view> names, Input edits, Bytes (*read)(std::string_view)) {
  // The first choice from the input settles which file is damaged; what follows in the same input
  // drives the edits. The others are written as shipped, so the set is complete.
  const std::string_view damaged = edits.one_of(names);
  for (const std::string_view name : names)
    write_scratch_file(name, name == damaged ? edited(read(name), edits) : read(name));
}

Bytes unchecked_block_file(std::string_view name) {
  Bytes file = shipped_file(name);
  // Overwrites the checksum mark with zeros in place, so the file keeps its length and all offsets
  // stay true. If the mark is not found, the range is empty and nothing changes.
  std::ranges::fill(std::ranges::search(file, csel::BlockFile::checksum_mark), 0);
  return file;
}

void fuzz_csel(ByteSpan input) {
  constexpr std::string_view files[] = {"qvengz.bin", "qvengb.bin", "qvengp.bin", "qvengf.bin"};
  write_with_one_edited(files, Input(input), unchecked_block_file);
  csel::Engine engine(scratch_folder());
  for (const csel::Mode mode : {csel::Mode::general, csel::Mode::numeric, csel::Mode::alphabetic}) {
    if (!engine.cs_engine_page({.mode = mode})) return;
    for (const PIXELS& glyph : trial_glyphs()) {
      segment_struct segment = pixels_to_segment(glyph, {});
      const int baseline = glyph.y_size();
      // Only the general mode is given line positions, with the bottom of the glyph as baseline: a
      // glyph 30 rows high gets 1, 10, 30 and 40.
      if (mode == csel::Mode::general)
        segment.lines = {baseline - cap_height, baseline - x_height, baseline, baseline + descent};
      engine.cs_classify(engine.prepare(segment));
    }
  }
}

void fuzz_zpx(ByteSpan input) {
  constexpr std::string_view files[] = {"latin1.shp", zpx_charset_file, "english.lng"};
  constexpr LANGUAGES languages[] = {LANGUAGES::english};
  write_with_one_edited(files, Input(input), shipped_file);
  // The engine outlives a single run, so whatever is loaded is dropped before the folder changes.
  zpx_end_recog();
  set_data_folder(scratch_folder());
  if (zpx_init({.dpi = standard_dpi, .languages = languages}) == CLASSIFIER_NAME::ZPX) {
    for (const PIXELS& glyph : trial_glyphs()) {
      ZPX_CHAR character = zpx_char_of(glyph, 0, 0);
      const int baseline = glyph.y_size();
      zpx_classify_char(character,
                        {.lines = {baseline - cap_height, baseline - x_height, baseline, baseline + descent}});
    }
  }
  zpx_end_recog();
  // Later targets in the same process must not go on reading from the scratch folder.
  set_data_folder("");
}

void use_word_list(ZPX_DICT& words) {
  for (const char* word : {"a", "ab", "cb", "bbbbbbbb"}) {
    words.lookup(word);
    // A word that can be encoded is also decoded, which takes both directions through the loaded
    // tables.
    if (const auto symbols = words.encode_word(word)) words.decode_word(*symbols);
    words.add_word(word, 1);
  }
  // The additions are dropped once all the words have been added, so discarding is exercised with
  // entries present.
  words.discard_additions();
}

void fuzz_zpx_dictionary(ByteSpan input) {
  zpx_end_recog();
  // The engine is started without data files; the dictionary comes from the input alone.
  zpx_engine_start({});
  ZpxReader reader(input);
  if (std::optional<ZPX_DICT> words = ZPX_DICT::load(reader)) use_word_list(*words);
  zpx_engine_stop();
}

void fuzz_pcc(ByteSpan input) {
  Bytes file = shipped_file(pcc::model_file_name);
  // Cuts off the four bytes of the old checksum, so that the edits fall on the model itself.
  file.resize(file.size() - sizeof(std::uint32_t));
  Input edits(input);
  DataWriter stamped;
  stamped.write_all(edited(std::move(file), edits));
  // The new checksum covers the edited bytes, so damage gets past that test and reaches the
  // parser.
  stamped.write(checksum_of(stamped.bytes()));
  const std::optional<pcc::Model> model = pcc::parse_model(stamped.bytes());
  if (!model) return;

  const PIXELS& glyph = trial_glyphs().front();
  const pcc::GlyphBitmap bitmap{glyph.row(0), glyph.x_size(), glyph.y_size(), glyph.bytes_per_line()};
  const pcc::Admission admission = pcc::admit(model->classes, {LANGUAGES::english});
  const pcc::Verdict verdict(*model, admission, model->network.sum_pixels(pcc::extract_pixel_features(bitmap)),
                             pcc::extract_geometry_features(bitmap, {cap_height, x_height, glyph.y_size()}));
  verdict.best();
  verdict.rating_of(u'e');
}

void fuzz_language_model(ByteSpan input) {
  // Being static, this loads the shipped files once for the process; later runs replace only the
  // language model.
  static const RECERR other_files = langpack.init_recognition(nullptr);
  require(other_files == RECERR::ok, "the shipped files load");
  Input edits(input);
  const Bytes file = edited(shipped_file(language_model_file_name), edits);
  if (!langpack.deserialize(write_scratch_file(language_model_file_name, file).c_str())) return;

  const std::unique_ptr<CPage> page = page_of_few_words();
  LocateTarvoZones(page.get(), automatic_page.bits(), 0, nullptr, nullptr);
  TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0);
  // The page's data is released before the language pack is cleared.
  FreeTarvoData(page.get(), false);
  langpack.clear_all();
}

void fuzz_viterbi(ByteSpan input) {
  constexpr std::u16string_view text = u"  The 2nd café, (1.50) ";
  Input edits(input);
  const std::optional<ClassModel> model = ClassModel::parse(edited(shipped_file(viterbi_file_name), edits));
  // Slides a window of three characters over the text, starting with two spaces and the T. The 23
  // characters give 21 windows, each scored in both alphabets. Without a model the loop does not
  // start.
  for (std::size_t last = 2; model && last < text.size(); ++last) {
    for (const ViterbiAlphabet alphabet : {ViterbiAlphabet::shapes, ViterbiAlphabet::letters})
      model->score({text[last - 2], text[last - 1], text[last]}, LANGUAGES::english, alphabet);
  }
}

// Most characters follow the machine's own hints, which lead deep into it.
void walk(PFSM_HANDLE machine, Input steps) {
  constexpr int max_characters = 0x2100;
  // Ends when the machine has no state left after a character, or when the steps run out.
  while (machine.is_set() && !steps.empty()) {
    const ADVANCE_HINT hint = machine.hint();
    // One in four steps passes over the hints and takes a character below 0x2100, as does every
    // step from a state without hints.
    const bool is_hinted = hint.get_count() > 0 && !steps.one_in(4);
    machine = machine.advance(is_hinted ? hint.get_choice(steps.below(hint.get_count()))
                                        : static_cast<char16_t>(steps.below(max_characters)));
  }
}

// The input is the steps for the word machines, and then a dictionary.
constexpr std::size_t steps_size = 32;

void fuzz_dictionary(ByteSpan input) {
  if (input.size() < steps_size) return;
  // Everything after the first 32 bytes is the dictionary file, so the steps can change without
  // touching it.
  const std::optional<Lexicon> words = Lexicon::open(write_scratch_file("words.bin", input.subspan(steps_size)));
  if (!words) return;
  for (const LANGUAGES language : {LANGUAGES::english, LANGUAGES::french, LANGUAGES::german}) {
    const Dictionary dictionary{language, *words};
    const Dictionary* const dictionaries[] = {&dictionary};
    PFSM_FACTORY factory;
    factory.setup(language, dictionaries, TRIE(), TRIE());
    // Every machine gets a fresh reader over the same 32 bytes, so none depends on how many steps
    // another used.
    for (const PFSM_HANDLE& machine :
         {factory.get_dict_machine(), factory.get_alpha_machine(), factory.get_number_machine()})
      walk(machine, Input(input.first(steps_size)));
  }
}

std::vector<Bytes> dictionary_seeds() {
  constexpr std::size_t trailer_size = 12;
  std::vector<LexiconEntry> entries{{u"l'", {EntryFlag::lower_case, EntryFlag::elided}},
                                    {u"haus", {EntryFlag::capitalised, EntryFlag::compounds}}};
  for (const std::u16string_view word : {u"a", u"an", u"McCoy", u"Maß", u"it's"})
    std::ranges::copy(entries_for(word), std::back_inserter(entries));
  const std::string path = scratch_folder() + "words.bin";
  require(Lexicon::compile(entries).save(path), "a dictionary can be written");
  Bytes seed = bytes_of(path);
  // The last 12 bytes are cut off, so that the seed has the form in which the fuzzer's own input
  // arrives.
  seed.resize(seed.size() - trailer_size);
  // Puts 32 zero bytes in front as steps, which moves the dictionary to the offset where
  // `fuzz_dictionary` looks for it.
  seed.insert(seed.begin(), steps_size, 0);
  return {seed};
}

}  // namespace

std::vector<Target> data_file_targets() {
  // Only the last target brings seeds of its own.
  return {{"csel", fuzz_csel},
          {"zpx", fuzz_zpx},
          {"zpx_dictionary", fuzz_zpx_dictionary},
          {"pcc", fuzz_pcc},
          {"language_model", fuzz_language_model},
          {"viterbi", fuzz_viterbi},
          {"dictionary", fuzz_dictionary, dictionary_seeds}};
}

}  // namespace zelk::fuzz
