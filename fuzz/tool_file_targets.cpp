// The readers of the files that the engine exchanges with tools. The input is the file.

#include "engine/face/page_engine.h"
#include "engine/face/zelk.h"
#include "engine/model/choice/ambiguity_sets.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/io/box_file.h"
#include "engine/model/io/outline_file.h"
#include "engine/recognition/classify/amm/class_record.h"
#include "fuzz/files.h"
#include "fuzz/print.h"
#include "fuzz/targets.h"
#include "host/base/bit_serial.h"

namespace zelk::fuzz {
namespace {

// The seeds and the targets share this label, so that a seed holds the very class its target works
// with.
const CLASS_CH& some_class() {
  static const CLASS_CH label(CLASSIFIER_NAME::SYSTEM, 0, u'e');
  return label;
}

// What can be read is written back over the same file, to exercise the writer on whatever the
// reader accepted. The font manager outlives the call, so it is shut down after each input, read
// or refused.
void fuzz_outline_file(ByteSpan input) {
  POLY_BASE_LIST tree;
  const std::string path = write_scratch_file("outlines", input);
  if (read_cg_file(path, tree)) write_cg_file(path, tree);
  font_mgr.shutdown();
}

std::vector<Bytes> outline_file_seeds() {
  const std::string path = scratch_folder() + "outlines";
  const std::unique_ptr<CPage> page = page_of_few_words();
  const auto snapshot = [&](RECERR step) {
    require(step == RECERR::ok && write_cg_file(path, face_of(*page)->regions->tree), "the outlines can be written");
    return bytes_of(path);
  };
  // The braces make the first snapshot come before recognition begins. The two seeds are thus the
  // same page's outlines after its zones were located, and again after it was read.
  return {snapshot(LocateTarvoZones(page.get(), automatic_page.bits(), 0, nullptr, nullptr)),
          snapshot(TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0))};
}

void fuzz_box_file(ByteSpan input) {
  const std::string path = write_scratch_file("boxes", input);
  // A file that is refused is no fault, but boxes that the reader accepted must also suit the
  // writer.
  if (const std::optional<BoxFile> file = read_xybox_file(path))
    require(write_xybox_file(path, file->boxes), "boxes that were read can be written");
}

std::vector<Bytes> box_file_seeds() {
  const std::string path = scratch_folder() + "boxes";
  const boxstruct boxes[] = {{.right = 9, .bottom = 20, .code = 'a', .fixed_pitch = true},
                             {.left = 12, .right = 21, .bottom = 20, .code = 'b', .fixed_pitch = true}};
  require(write_xybox_file(path, boxes), "boxes can be written");
  return {bytes_of(path)};
}

void fuzz_prototypes(ByteSpan input) {
  MM_ACHAR record(some_class(), 0, Placement::centroid);
  DataReader file(input);
  // A negative answer means that the record was refused, so nothing is matched against it.
  if (record.load(file) < 0) return;
  // Made once, by the first input that loads. Each record is then compared with the same glyph, so
  // the result depends on the input alone.
  static const MM_SAMP sample = MM_SAMP::create(trial_glyphs().front(), 0);
  record.best_match(sample);
  DataWriter copy;
  record.save(copy);
}

std::vector<Bytes> prototype_seeds() {
  MM_ACHAR record(some_class(), 0, Placement::centroid);
  const MM_SAMP sample = MM_SAMP::create(trial_glyphs().front(), 0);
  MM_PROTO& prototype = *record.prototypes.emplace_back(&record);
  // There is just one sample, so both bitmaps are simply that sample.
  prototype.black = prototype.white = sample.bitmap(false);
  prototype.size = sample.size;
  prototype.sample_count = 1;
  prototype.state = ProtoState::active;
  DataWriter file;
  record.save(file);
  return {file.bytes()};
}

void fuzz_ambiguity_sets(ByteSpan input) {
  BIT_SERIAL stream(input);
  AMBIG_CH sets;
  // The lookup follows only a successful read, and goes through the sets just as the file
  // described them.
  if (sets.deserialize(stream)) sets.ch_to_ambigs(some_class());
}

std::vector<Bytes> ambiguity_set_seeds() {
  CLASSIND classes;
  classes.setup(1);
  classes.ch_to_index(some_class());
  // One list for each class that was set up, so its length must match the 1 given to setup().
  CLASS_CH_LIST look_alikes[1];
  look_alikes[0].emplace_back(CLASSIFIER_NAME::SYSTEM, 1, u'c');
  BIT_SERIAL stream;
  require(AMBIG_CH(classes, look_alikes).serialize(stream), "ambiguity sets can be written");
  return {stream.bytes()};
}

}  // namespace

std::vector<Target> tool_file_targets() {
  return {{"outline_file", fuzz_outline_file, outline_file_seeds},
          {"box_file", fuzz_box_file, box_file_seeds},
          {"prototypes", fuzz_prototypes, prototype_seeds},
          {"ambiguity_sets", fuzz_ambiguity_sets, ambiguity_set_seeds}};
}

}  // namespace zelk::fuzz
