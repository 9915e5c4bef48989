// A picture of the bullet candidates, with the reason for each rejection.
#include "engine/postprocess/letters/bullet_candidates.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"
#include "host/services/debug_window.h"
#include "host/services/log.h"

namespace zelk {
namespace {

INT_THRESHOLD postprocess_display_bullets{"postprocess_display_bullets", 0};  // draws a debug picture

std::string label(int index, const BulletCandidate& candidate, const CPage& page) {
  if (!candidate.alive()) return formatted("%d,err: %d", index, static_cast<int>(candidate.rejection));
  if (candidate.letter_count == 0) return formatted("%d,c:-,g:%d", index, candidate.gap);
  return formatted("%d,c:0X%X,g:%d", index, unsigned{page.GetText()[candidate.first_letter].code}, candidate.gap);
}

}  // namespace

void display_bullets(std::span<const BulletCandidate> candidates, const CPage& page) {
  if (!postprocess_display_bullets) return;
  const auto window = MANWIN::create_window("Bullets", PIXELS(page.GetImage(IMAGEINDEX::bilevel)));
  window->text_size(20);
  for (int index = 0; const BulletCandidate& candidate : candidates) {
    const MW_COLOR colour = candidate.alive() ? MW_COLOR::green : MW_COLOR::red;
    window->pen_color(colour);
    window->text_color(colour);
    window->rectangle(candidate.box);
    window->text({candidate.box.right, candidate.box.top}, label(index++, candidate, page));
  }
}

}  // namespace zelk
