#include "engine/postprocess/letters/bullets.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <ranges>
#include <string_view>

#include "engine/model/clump/clump.h"
#include "engine/postprocess/letters/bullet_candidates.h"
#include "host/language/is_one_of.h"
#include "host/services/errors.h"

namespace zelk {
namespace {

constexpr char16_t check_mark_code = u'\u2713';
constexpr char16_t small_square_code = u'\u25AA';
// A line that starts with one of these starts with a bullet; with an "o" only if that is a word, and not the only one.
constexpr std::u16string_view bullet_code_table =
    u"\u2756\u2713\u2666\u21D2\u25CA\u25BA\u2022\u2751o\u00B7\u30FB\u25CF\u25CB\u220E\u25A0\u25AA\u27A2";

constexpr double min_pair_fill = 0.6;
constexpr double square_fill = 0.807;  // a disc fills 0.785 of its box
constexpr int max_model_distance = 1000;

bool is_marked(const LETTER& letter) { return letter.marks.has(LetterMark::bullet); }

// In the order of the text; none when they are too few or too doubtful to change the text for.
std::vector<BulletCandidate> convincing_bullets(std::vector<BulletCandidate> bullets, const BulletLimits& limits) {
  std::erase_if(bullets, [](const BulletCandidate& candidate) { return !candidate.alive(); });
  if (bullets.size() < 2) return {};
  if (bullets.size() == 2 && (std::min(bullets[0].fill, bullets[1].fill) < min_pair_fill ||
                              std::abs(bullets[0].box.top - bullets[1].box.top) > limits.max_pair_distance)) {
    return {};
  }
  std::ranges::stable_sort(bullets, {}, &BulletCandidate::first_letter);
  const auto share_letters = [](const BulletCandidate& a, const BulletCandidate& b) {
    return std::max(a.first_letter, a.last_letter) >= b.first_letter;
  };
  if (std::ranges::adjacent_find(bullets, share_letters) != bullets.end()) return {};
  return bullets;
}

bool ruled_off_from_text(const BulletCandidate& bullet, const PageLetters& letters) {
  const int text_left = letters[bullet.first_letter + (bullet.letter_count > 0)].left;
  return std::ranges::any_of(letters.page().lines(), [&](const RLINE& line) {
    return !line.horizontal() && line.y1 < bullet.box.top && line.y2 > bullet.box.bottom &&
           bullet.clump->box.right < line.x1 && line.x1 < text_left;
  });
}

LETTER new_letter(char16_t code, const tagRECT& box, const LETTER& model) {
  LETTER letter;
  letter.code = code;
  letter.set_rect(box);
  letter.size = model.size;
  letter.baseline = model.baseline;
  letter.zone = model.zone;
  letter.style = model.style;
  letter.marks = model.marks;
  letter.source = model.source;
  letter.source_part = model.source_part;
  letter.language = letter.second_language = LETTER::no_language;
  return letter;
}

void mark_as_bullet(LETTER& letter) {
  letter.ends.set(LetterEnd::word);
  letter.marks.set(LetterMark::bullet);
}

void insert_bullet(const BulletCandidate& bullet, char16_t code, const PageLetters& letters) {
  LETTER letter = new_letter(code, bullet.box, letters[bullet.first_letter]);
  mark_as_bullet(letter);
  letters.container().insertAltern(letter, {&bullet_code, 1});
  letters.container().InsertLetter(bullet.first_letter, letter);
}

void insert_unread_bullet(const BulletCandidate& bullet, const PageLetters& letters) {
  const LETTER text = letters[bullet.first_letter];
  const tagRECT& box = bullet.box;
  const char16_t blob = bullet.fill > square_fill ? small_square_code : bullet_code;
  insert_bullet(bullet, bullet.shape >= BulletShape::pointer ? u'-' : blob, letters);
  if (text.is_space() || text.left <= box.right) return;
  LETTER space = new_letter(LETTER::space_code, {box.right, box.top, text.left, box.bottom}, text);
  space.count = 1;
  letters.container().InsertLetter(bullet.first_letter + 1, space);
}

char16_t as_bullet(char16_t code) {
  switch (code) {
    case u'\u00B0':
      return u'o';
    case u'\u00B7':
      return bullet_code;
    case u'V':
    case u'r':
    case u'v':
      return check_mark_code;
    case u'0':
      return u'O';
    default:
      return code;
  }
}

// The old reading becomes the first alternative.
void recode_letter(LETTER& letter, CLetterCont& container) {
  mark_as_bullet(letter);
  if (as_bullet(letter.code) == letter.code) return;
  const std::span<const std::u16string> held = container.alternatives(letter);
  const std::vector<std::u16string> others(held.begin(), held.end());
  letter.alternative_count = 0;
  container.insertAltern(letter, {&letter.code, 1});
  for (const std::u16string& reading : others) container.insertAltern(letter, reading);
  letter.code = as_bullet(letter.code);
}

// Answers whether the text has a bullet there now.
bool recode(const BulletCandidate& bullet, const PageLetters& letters) {
  LETTER& first = letters[bullet.first_letter];
  if (is_marked(first) || ruled_off_from_text(bullet, letters)) return false;
  if (bullet.letter_count == 0) {
    insert_unread_bullet(bullet, letters);
  } else if (bullet.letter_count == 1) {
    recode_letter(first, letters.container());
  } else if (bullet.letter_count == 2 && first.code == u',' && letters[bullet.last_letter].code == u'/') {
    insert_bullet(bullet, check_mark_code, letters);
    letters.container().DeleteLetters(bullet.first_letter + 1, bullet.last_letter - bullet.first_letter + 1);
  } else {
    return false;
  }
  return true;
}

// To the text, across the space that follows a bullet.
int gap_after(const PageLetters& letters, int index) {
  const int next = index + (is_inner_space(letters[index + 1]) && letters.at(index + 2) ? 2 : 1);
  return letters[next].left - letters[index].right();
}

// Only a bullet that was recoded has its old reading as the first alternative. That of a "½" is a rival, such as "1".
bool may_stand_for(char16_t bullet, char16_t letter) {
  return as_bullet(letter) == bullet || bullet == u'-' || is_one_of(bullet, bullet_code_table);
}

// The nearest bullet that was first read as this letter is, and that stands as it does.
const LETTER* model_bullet(const PageLetters& letters, int index, const BulletLimits& limits) {
  const LETTER& letter = letters[index];
  const int gap = gap_after(letters, index);
  if (gap <= limits.min_gap) return nullptr;
  const LETTER* nearest = nullptr;
  int min_distance = max_model_distance;
  for (int other = 0; other + 1 < letters.count(); ++other) {
    const LETTER& bullet = letters[other];
    if (!is_marked(bullet) || !may_stand_for(bullet.code, letter.code)) continue;
    const std::span<const std::u16string> readings = letters.container().alternatives(bullet);
    const int distance = std::abs(bullet.top - letter.top);
    if (!readings.empty() && readings.front().starts_with(letter.code) && distance < min_distance &&
        std::abs(bullet.left - letter.left) <= limits.x_tolerance &&
        std::abs(bullet.height - letter.height) <= limits.y_tolerance &&
        std::abs(gap_after(letters, other) - gap) <= 2 * limits.x_tolerance) {
      nearest = &bullet;
      min_distance = distance;
    }
  }
  return nearest;
}

void propagate_codes(const PageLetters& letters, const BulletLimits& limits) {
  for (int index = 0; index + 1 < letters.count(); ++index) {
    LETTER& letter = letters[index];
    if (!letters.starts_line(index) || !ends_word(letter) || is_marked(letter)) continue;
    if (const LETTER* model = model_bullet(letters, index, limits)) {
      letter.code = model->code;
      mark_as_bullet(letter);
    }
  }
}

int recode_bullets(const POLY_BASE_ILIST& text_regions, const PageLetters& letters, const BulletLimits& limits) {
  for (LETTER& letter : letters.all()) letter.marks.clear(LetterMark::bullet);
  std::vector<BulletCandidate> candidates = find_bullet_candidates(text_regions, letters, limits);
  judge_bullet_groups(candidates, letters, limits);
  display_bullets(candidates, letters.page());

  const std::vector<BulletCandidate> bullets = convincing_bullets(std::move(candidates), limits);
  bool recoded = false;
  for (const BulletCandidate& bullet : std::views::reverse(bullets)) recoded |= recode(bullet, letters);
  if (recoded) propagate_codes(letters, limits);
  return static_cast<int>(bullets.size());
}

bool has_bullet_code(const LETTER& letter) {
  return is_one_of(letter.code, bullet_code_table) && (letter.code != u'o' || ends_word(letter));
}

int mark_bullet_codes(const PageLetters& letters) {
  const auto heads_line = [&](int index) {
    return letters.starts_line(index) && letters[index + 1].code != letters[index].code;
  };
  std::map<char16_t, int> counts;
  for (int index = 0; index + 1 < letters.count(); ++index) {
    const LETTER& letter = letters[index];
    if ((is_marked(letter) || heads_line(index)) && has_bullet_code(letter)) ++counts[letter.code];
  }
  int marked = 0;
  for (int index = 0; index + 1 < letters.count(); ++index) {
    LETTER& letter = letters[index];
    if (!heads_line(index) || letters[index + 1].ends_line() || is_marked(letter) || !has_bullet_code(letter)) continue;
    if (letter.code == u'o' && counts[letter.code] < 2) continue;
    letter.marks.set(LetterMark::bullet);
    ++marked;
  }
  return marked;
}

}  // namespace

int signbullets(const POLY_BASE_ILIST* text_regions, CPage& page) {
  const CImage* image = page.GetImage(IMAGEINDEX::recognition);
  if (!image) {
    kRecSetError(RECERR::no_image, "bullets");
    return 0;
  }
  const PageLetters letters(page);
  const int recoded = text_regions ? recode_bullets(*text_regions, letters, BulletLimits(image->resolution())) : 0;
  return recoded + mark_bullet_codes(letters);
}

}  // namespace zelk
