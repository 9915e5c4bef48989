/*
 * Carries candidates to PCC and its readings back. PCC works on the bitmap it was last given, so
 * each reading, rating or join first calls hand_over and then asks at once. On the way back PCC's
 * codes become text and its scores become distances. pcc_init has to succeed before any of this,
 * and pcc_end_recog clears the flag that makes the next pcc_init start PCC again.
 */
#include "engine/recognition/classify/pcc_face.h"

#include <algorithm>
#include <array>
#include <limits>
#include <vector>

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/candidate.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/pcc/pcc.h"
#include "host/services/log.h"

namespace zelk {
namespace {

INT_THRESHOLD pcc_skip_uncertain{"pcc_skip_uncertain", 1};  // a certain answer comes without its runners-up
Published<int> pcc_call_count{"pcc_call_count"};
INT_THRESHOLD pcc_classify_mode{"pcc_classify_mode", 0};  // passed on to PCC

constexpr int rating_mode = 5;
constexpr int join_mode = 1;
constexpr int join_changed_mask = 0xFF;
constexpr int join_reserved_mask = 0x100;
constexpr int worst_usable_score = 100;
constexpr int unrated_distance = 125;
constexpr int max_code_parts = 20;

bool initialised = false;

// False for an empty image or a bitmap that PCC refuses; the callers then ask nothing, since PCC
// would not be looking at this candidate.
bool hand_over(const PIXELS& image, const CLUMPGRP& group) {
  if (image.empty() || !_pcc_set_bitmap(group.box.top, group.box.left, image.image_data(), image.x_size(),
                                        image.y_size(), image.bytes_per_line())) {
    return false;
  }
  // Before blocking, the cap line may be on loan to the neighbourhood search.
  const Sublines& lines = group.start->sublines;
  _pcc_set_sublines(lines.known() ? lines.cap_height() : 0, lines.x_height(), lines.baseline, lines.x_line);
  return true;
}

// A single code of 0 becomes reject_char, so that no null character enters a choice. Longer codes
// are taken apart into at most max_code_parts characters.
std::u16string text_of(PccCandidate code) {
  if (_pcc_length(code) == 1) {
    const char16_t ch = _pcc_int_2_U(code);
    return {ch != 0 ? ch : reject_char};
  }
  std::array<std::uint16_t, max_code_parts> parts{};
  const int count = _pcc_decompose(code, parts.data(), max_code_parts);
  std::u16string text;
  for (const std::uint16_t part : std::span(parts).first(count)) text += _pcc_int_2_U(part);
  return text;
}

// The way back from text_of: one character gives its own code, while the three of "1/2" are
// composed into one. The text must not be empty.
int code_of(const CLASS_CH& choice) {
  std::vector<std::uint16_t> parts;
  for (const char16_t ch : choice.get_str()) parts.push_back(_pcc_U_2_int(ch));
  return parts.size() == 1 ? parts.front() : _pcc_compose(parts.data(), choice.length());
}

// A score of 100 is still used as the distance; 101 gives way to the caller's value, which is
// reject_distance when reading and 125 when rating.
void add_answer(PccCandidate candidate, int distance_if_unusable, CLASS_CH_LIST& answers) {
  const int score = pcc_score(candidate);
  const int distance = score <= worst_usable_score ? score : distance_if_unusable;
  insert_choice_into_poset(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::PCC, distance, text_of(candidate)), answers);
}

}  // namespace

CLASSIFIER_NAME pcc_init(const ClassifierSetup& setup) {
  if (!initialised) {
    _pcc_set_path(setup.path);
    if (_pcc_init() != 0) {
      log_message(LogLevel::error, "Can't initialize PCC: (%d) %s\n", _pcc_error_code(), _pcc_error_text());
      kRecSetError(_pcc_error_family());
      return CLASSIFIER_NAME::UNKNOWN;
    }
    initialised = true;
  }
  if (!setup.languages.empty()) _pcc_set_langs(setup.languages.data(), static_cast<int>(setup.languages.size()));
  if (!setup.languages.empty() || setup.dpi != 0) {
    // A call without a path comes after the set-up, when a page may be open, so that page is ended
    // before the next begins.
    if (!setup.path) _pcc_page_end();
    _pcc_page_init();
  }
  return CLASSIFIER_NAME::PCC;
}

void pcc_debug(int) {}

void pcc_end_recog() {
  initialised = false;
  _pcc_page_end();
  _pcc_end();
}

void pcc_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers) {
  // Wraps without overflow: the largest int leaves remainder 0, and the count goes on from 1.
  pcc_call_count = pcc_call_count % std::numeric_limits<int>::max() + 1;
  const PccAnswer* answer = hand_over(glyph.image, glyph.group) ? _pcc_classify_bitmap1(pcc_classify_mode) : nullptr;
  if (!answer) return;

  // The best candidate is answered even when its score is unusable, so a reading that PCC returns
  // never leaves the list empty.
  add_answer(answer->candidates.front(), reject_distance, answers);
  if (!answer->certain || !pcc_skip_uncertain) {
    for (const PccCandidate runner_up : std::span(answer->candidates).subspan(1)) {
      // Stricter than for the first candidate: a runner-up with a score of exactly 100 is left
      // out.
      if (pcc_score(runner_up) < worst_usable_score) add_answer(runner_up, reject_distance, answers);
    }
  }
  if (answer->flags != 0) glyph.group.set_flag(CLUMPGRP_FLAGS::pcc_fragment);
  if (answer->certain) glyph.group.set_flag(CLUMPGRP_FLAGS::pcc_certain);
}

void pcc_classify_pixels_as(const Glyph& glyph, CLASS_CH& proposed, CLASS_CH_LIST& answers) {
  if (proposed.length() == 0 || !hand_over(glyph.image, glyph.group)) return;
  if (const PccAnswer* answer = _pcc_classify_bitmap2(rating_mode, code_of(proposed))) {
    add_answer(answer->candidates.front(), unrated_distance, answers);
  }
}

JoinedStrokes join_image(PIXELS& image, const CLUMPGRP& group) {
  if (!hand_over(image, group)) return {};
  const int result = _pcc_join_bitmap(join_mode);
  const JoinedStrokes joined{.changed = (result & join_changed_mask) != 0,
                             .pcc_reserved = (result & join_reserved_mask) != 0};
  // The joined strokes overwrite the caller's image, which keeps its size. A result of 0x100 sets
  // only the reserved bit and leaves the image alone; 0x101 does both.
  if (joined.changed) _pcc_get_bitmap(image.image_data(), image.x_size(), image.y_size(), image.bytes_per_line());
  return joined;
}

}  // namespace zelk
