// PCC, the host's character classifier: a small neural network that names a character image or rejects it.
//
// The model and the languages belong to the process and must not change while a thread classifies. The bitmap, its
// sublines and the answer belong to the calling thread.
#pragma once

#include <array>
#include <cstdint>

#include "host/language/languages.h"
#include "host/services/errors.h"

namespace zelk {

// A code in the low half and a score in the high half. The code functions take the whole value.
using PccCandidate = std::uint32_t;

// 0 is best. Clean characters score up to 20; 39 is right 99 times in 100, 70 nine times in ten, 91 every other time.
constexpr int pcc_score(PccCandidate candidate) { return static_cast<std::int16_t>(candidate >> 16); }
inline constexpr int pcc_unused_score = 127;

struct PccAnswer {
  std::uint32_t flags = 0;  // non-zero: it looks like a piece of a character
  // In order of strictly rising score, up to 99; the rest have `pcc_unused_score`. Only the first can be a reject.
  // A bitmap that is hardly more like one shape than another gets a single candidate, with a score above 100.
  std::array<PccCandidate, 3> candidates{};
  bool certain = false;  // never for a character that has a look-alike, such as l or o
};

// The data folder; null is the host's own.
void _pcc_set_path(const char* path);
// Loads the model, if need be, and admits all its characters. 0 on success; otherwise it has warned, naming the file.
int _pcc_init();
int _pcc_error_code();
const char* _pcc_error_text();
RECERR _pcc_error_family();
void _pcc_end();
bool pcc_has_model();

// Receipts have a network of their own: of the coarse and faded letters of a till's printer, a few dots are all that
// tells one from another. It answers while such a scope lives; where it can't be loaded, the common one goes on. The
// model must have been loaded.
class PccReceiptScope {
 public:
  explicit PccReceiptScope(bool is_receipt);
  PccReceiptScope(const PccReceiptScope&) = delete;
  PccReceiptScope& operator=(const PccReceiptScope&) = delete;
  ~PccReceiptScope();
};

// Only characters of these languages are answered; a foreign accented letter is read as its base letter.
void _pcc_set_langs(const LANGUAGES* languages, int count);
// PCC learns nothing from a page, so these only forget the bitmap.
void _pcc_page_init();
void _pcc_page_end();

// A tight image at (left, top) on the page: 1 is ink, the leftmost pixel is the highest bit. It is copied, and the
// sublines become unknown. Returns 0 for an image that is empty or has a side above 1200 pixels.
int _pcc_set_bitmap(int top, int left, const unsigned char* data, int width, int height, int bytes_per_line);
// Two heights above the baseline, which are 0 when unknown, and two page rows.
void _pcc_set_sublines(int cap_height, int x_height, int baseline, int x_line);

// Both answer null without a model or a bitmap. The answer lasts until the thread's next call. There is only one mode.
const PccAnswer* _pcc_classify_bitmap1(int mode);
// Rates the bitmap as the given code, which is then the only candidate.
const PccAnswer* _pcc_classify_bitmap2(int mode, int code);

// Bridges the narrow gaps between the pieces of the bitmap. 1 if there were any, and otherwise 0.
int _pcc_join_bitmap(int mode);
void _pcc_get_bitmap(unsigned char* data, int width, int height, int bytes_per_line);

// How many characters the code stands for: 1, also for a reject, or the letters of a ligature.
int _pcc_length(PccCandidate code);
// Writes the codes of at most `capacity` of them and returns their number.
int _pcc_decompose(PccCandidate code, std::uint16_t* codes, int capacity);
// 0 for a reject.
char16_t _pcc_int_2_U(PccCandidate code);
std::uint16_t _pcc_U_2_int(char16_t character);
std::uint16_t _pcc_compose(const std::uint16_t* codes, int count);

}  // namespace zelk
