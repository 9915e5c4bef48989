/*
 * Answers which character a bitmap shows, using networks shared by the process and a question that
 * each thread holds for itself. A model is loaded and languages are admitted to it; then a bitmap
 * is set, its sublines after it, and a classifying call judges them together. Pixel sums and
 * finished answers stay in a memory for each thread, keyed by the pixels, so a moved line costs
 * just the geometry and the later layers. Admitting languages or leaving a receipt scope raises
 * the library's edition, and a thread drops what it remembers from another edition at its next
 * lookup.
 */
#include "host/pcc/pcc.h"

#include <algorithm>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "host/base/data_file.h"
#include "host/language/is_one_of.h"
#include "host/pcc/codes.h"
#include "host/pcc/stroke_joining.h"
#include "host/pcc/verdict.h"
#include "host/services/files.h"

namespace zelk {

namespace {

struct Failure {
  int code = 0;
  RECERR family = RECERR::ok;
  std::string text;
};

// `load` fills the path and the model but not the admission, so `admit` must follow before the
// network judges anything.
struct TrainedNetwork {
  std::string path;
  std::optional<pcc::Model> model;
  pcc::Admission admission;
};

struct Library {
  std::string folder;
  TrainedNetwork common;
  TrainedNetwork for_receipts;  // loaded with the first of them
  const TrainedNetwork* in_use = &common;
  LanguageSet languages;
  std::u16string signs_for_money;  // those of the languages
  Failure failure;
  int edition = 0;  // changes with the network and with the languages
};

// The character that a thread is asking about.
struct Question {
  // `bitmap.data` points into these bytes, and is null while there is nothing to classify.
  std::vector<std::uint8_t> bits;
  pcc::GlyphBitmap bitmap;
  int top = 0;
  pcc::LinePosition line;
  PccAnswer answer;
};

// The engine often asks again about the same pixels, mostly after it has moved their line a little.
class PixelMemory {
 public:
  struct Shape {
    std::optional<pcc::Network::PixelSums> sums;
    std::optional<pcc::Network::PixelSums> common_sums;  // see sign_for_money
    std::vector<std::pair<pcc::LinePosition, PccAnswer>> answers;
  };

  // Empty if the pixels are new to this edition of the library. Valid until the next call.
  Shape& shape_of(const Question& question, int edition) {
    // A full memory is emptied as a whole, even if the shape asked for is in it. That is why a
    // reference from an earlier call can't be kept.
    if (edition != edition_ || shapes_.size() >= max_shapes) shapes_.clear();
    edition_ = edition;
    std::string key;
    key.reserve(sizeof question.bitmap.width + question.bits.size());
    // The width tells apart bitmaps with equal bytes: 9 by 2 and 16 by 2 pixels both take 4 bytes.
    // The height follows from the width and the number of bytes.
    key.append(reinterpret_cast<const char*>(&question.bitmap.width), sizeof question.bitmap.width);
    key.append(reinterpret_cast<const char*>(question.bits.data()), question.bits.size());
    return shapes_[std::move(key)];
  }

  void clear() { shapes_.clear(); }

 private:
  static constexpr std::size_t max_shapes = 4096;

  std::unordered_map<std::string, Shape> shapes_;
  int edition_ = 0;
};

Library library;
thread_local Question question;
thread_local PixelMemory memory;

// A wider gap is meant to be there, as under the dot of an i.
constexpr int sizes_per_break = 12;
constexpr int widest_break = 6;

constexpr int missing_model = 1;
constexpr int damaged_model = 2;

int fail(int code, RECERR family, std::string text) {
  library.failure = {code, family, std::move(text)};
  return code;
}

// Returns an error code.
int load(TrainedNetwork& network, std::string_view file_name) {
  std::string path = library.folder.empty() ? kRecGetDataPathU8() : library.folder;
  if (!path.ends_with('/')) path += '/';
  path += file_name;
  // The page's preparation asks for the model first, and then the engine.
  if (network.model && network.path == path) return 0;
  // Dropped before the file is opened, so a failed load leaves no model rather than one from
  // another path.
  network.model.reset();
  const auto file = LoadedFile::open(path);
  if (!file) {
    warn_missing_data_file(path);
    return fail(missing_model, RECERR::file_open_failed, "cannot open " + path);
  }
  network.model = pcc::parse_model(file->bytes());
  if (!network.model) {
    warn_damaged_data_file(path);
    return fail(damaged_model, RECERR::no_engine_data, path + " is damaged");
  }
  network.path = path;
  return 0;
}

// Each network has classes of its own and so gets its own admission; one that isn't loaded is
// passed over. The new edition keeps answers given under the old languages from being reused.
void admit(const LanguageSet& languages) {
  library.languages = languages;
  library.signs_for_money = pcc::signs_for_money_of(languages);
  ++library.edition;
  for (TrainedNetwork* network : {&library.common, &library.for_receipts}) {
    if (network->model) network->admission = pcc::admit(network->model->classes, languages);
  }
}

// The width is in pixels and the strides are in bytes, so 9 pixels copy 2 bytes a row. Bits beyond
// the width come along, and target bytes beyond the copied ones stay as they were.
void copy_rows(const std::uint8_t* source, int source_stride, std::uint8_t* target, int target_stride, int width,
               int height) {
  for (int y = 0; y < height; ++y) std::copy_n(source + y * source_stride, (width + 7) / 8, target + y * target_stride);
}

bool can_judge() { return library.in_use->model && question.bitmap.data; }

// Needs a loaded model and a bitmap. `sums` must be the slot for this same network: if it is empty
// it is filled, and otherwise its contents are taken as they are.
pcc::Verdict judge(const TrainedNetwork& network, std::optional<pcc::Network::PixelSums>& sums) {
  const auto& [path, model, admission] = network;
  if (!sums) sums = model->network.sum_pixels(pcc::extract_pixel_features(question.bitmap));
  return pcc::Verdict(*model, admission, *sums, pcc::extract_geometry_features(question.bitmap, question.line));
}

// The score is cut off: 0x0014006F, an o with score 20, gives 0x006F.
char16_t code_in(PccCandidate candidate) { return static_cast<char16_t>(candidate & 0xFFFF); }

// The network for receipts has learnt no sign for money such as "₺", and takes that of "₺32,53" for a 6. The common one
// knows it, but reads other worn characters worse.
std::optional<PccAnswer> sign_for_money(PixelMemory::Shape& shape) {
  // Without this test every character would go through two networks, even where no sign for money
  // is admitted.
  if (library.in_use != &library.for_receipts || library.signs_for_money.empty()) return std::nullopt;
  const PccAnswer answer = judge(library.common, shape.common_sums).best();
  if (!is_one_of(code_in(answer.candidates.front()), library.signs_for_money)) return std::nullopt;
  return answer;
}

}  // namespace

// Takes effect at the next load; a model already loaded stays in use until then.
void _pcc_set_path(const char* path) { library.folder = path ? path : ""; }

int _pcc_init() {
  if (const int error = load(library.common, pcc::model_file_name)) return error;
  library.failure = {};
  // This also resets the languages, even if the model was already loaded, so they have to be set
  // after this call.
  admit({});
  return 0;
}

PccReceiptScope::PccReceiptScope(bool is_receipt) {
  if (!is_receipt || !pcc_has_model() || load(library.for_receipts, pcc::receipt_model_file_name) != 0) return;
  // Needed even if the network was already loaded: the new edition discards pixel sums made by the
  // common network, which mean nothing to this one.
  admit(library.languages);
  library.in_use = &library.for_receipts;
}

PccReceiptScope::~PccReceiptScope() {
  // The edition changes just when the receipt network was in use, so an ordinary page keeps what
  // its thread remembers.
  if (std::exchange(library.in_use, &library.common) != &library.common) ++library.edition;
}

int _pcc_error_code() { return library.failure.code; }
const char* _pcc_error_text() { return library.failure.text.c_str(); }
RECERR _pcc_error_family() { return library.failure.family; }
void _pcc_end() {
  // Both models go, so classifying answers null until the next `_pcc_init`, which finds no model
  // and reads the file again.
  library.in_use = &library.common;
  library.common.model.reset();
  library.for_receipts.model.reset();
}

bool pcc_has_model() { return library.common.model.has_value(); }

void _pcc_set_langs(const LANGUAGES* languages, int count) {
  LanguageSet wanted;
  for (int i = 0; i < count; ++i) {
    if (is_language(number_of(languages[i]))) wanted.insert(languages[i]);
  }
  // An unchanged set is skipped, because admitting it again would throw away all remembered sums
  // and answers. Without a model the set isn't kept.
  if (pcc_has_model() && wanted != library.languages) admit(wanted);
}

void _pcc_page_init() { question.bitmap = {}; }
void _pcc_page_end() {
  question.bitmap = {};
  memory.clear();
}

int _pcc_set_bitmap(int top, int /*left*/, const unsigned char* data, int width, int height, int bytes_per_line) {
  // Forgotten first, so a refused image leaves no bitmap behind, and no pointer outlives the
  // resizing of `bits`.
  question.bitmap = {};
  const int stride = (width + 7) / 8;
  if (!data || std::min(width, height) < 1 || std::max(width, height) > pcc::longest_side || bytes_per_line < stride) {
    return 0;
  }
  question.bits.resize(stride * height);
  // Rows are packed to the fewest bytes, so the caller's row length has no influence on the key in
  // the pixel memory.
  copy_rows(data, bytes_per_line, question.bits.data(), stride, width, height);
  question.bitmap = {question.bits.data(), width, height, stride};
  question.top = top;
  question.line = {};
  return 1;
}

void _pcc_set_sublines(int cap_height, int x_height, int baseline, int /*x_line*/) {
  // Turns a page row into a bitmap row: with the top at 100, a baseline at 130 becomes 30. The
  // bitmap must be set first, since setting it replaces `top` and clears the line.
  question.line = {cap_height, x_height, baseline - question.top};
}

const PccAnswer* _pcc_classify_bitmap1(int /*mode*/) {
  if (!can_judge()) return nullptr;
  PixelMemory::Shape& shape = memory.shape_of(question, library.edition);
  const auto known = std::ranges::find(shape.answers, question.line, &std::pair<pcc::LinePosition, PccAnswer>::first);
  // Copied out of the memory, because the caller's pointer must survive a later clearing of the
  // shapes.
  if (known != shape.answers.end()) return &(question.answer = known->second);
  const std::optional<PccAnswer> money = sign_for_money(shape);
  question.answer = money ? *money : judge(*library.in_use, shape.sums).best();
  shape.answers.emplace_back(question.line, question.answer);
  return &question.answer;
}

const PccAnswer* _pcc_classify_bitmap2(int /*mode*/, int code) {
  if (!can_judge()) return nullptr;
  PixelMemory::Shape& shape = memory.shape_of(question, library.edition);
  // The pixel sums are shared with `_pcc_classify_bitmap1`, but the rating isn't stored among the
  // answers: it depends on the code as well as the line.
  return &(question.answer = judge(*library.in_use, shape.sums).rating_of(code_in(code)));
}

int _pcc_join_bitmap(int /*mode*/) {
  const pcc::GlyphBitmap& bitmap = question.bitmap;
  if (!bitmap.data) return 0;
  CImage glyph;
  // The image is laid over the thread's own copy, so joining works on those bits in place. Changed
  // bits give a new key, and the next question doesn't meet the old answers.
  glyph.Attach({question.bits.data(), {bitmap.width, bitmap.height}, bitmap.bytes_per_line, 1, {}});
  const int size = question.line.cap_height > 0 ? question.line.cap_height : bitmap.height;
  // A height of 36 allows gaps of 3, a height of 10 still allows 1, and from 72 on the limit stays
  // at 6.
  return pcc::join_broken_strokes(glyph, std::clamp(size / sizes_per_break, 1, widest_break));
}

void _pcc_get_bitmap(unsigned char* data, int width, int height, int bytes_per_line) {
  const pcc::GlyphBitmap& bitmap = question.bitmap;
  // Without a bitmap both sides are 0 and nothing is copied. A smaller target gets the top left
  // part.
  copy_rows(bitmap.data, bitmap.bytes_per_line, data, bytes_per_line, std::min(width, bitmap.width),
            std::min(height, bitmap.height));
}

int _pcc_length(PccCandidate code) { return std::max(1, static_cast<int>(pcc::text_of(code_in(code)).size())); }

int _pcc_decompose(PccCandidate code, std::uint16_t* codes, int capacity) {
  const std::u16string text =
      pcc::is_reject(code_in(code)) ? std::u16string{code_in(code)} : pcc::text_of(code_in(code));
  const int count = std::min(capacity, static_cast<int>(text.size()));
  std::copy_n(text.begin(), count, codes);
  return count;
}

char16_t _pcc_int_2_U(PccCandidate code) { return pcc::is_reject(code_in(code)) ? u'\0' : code_in(code); }

// A character whose value is that of a reject code must not pass for a reject, so it becomes
// `no_code`.
std::uint16_t _pcc_U_2_int(char16_t character) { return pcc::is_reject(character) ? pcc::no_code : character; }

std::uint16_t _pcc_compose(const std::uint16_t* codes, int count) {
  return pcc::code_of(std::u16string(codes, codes + count));
}

}  // namespace zelk
