// A page on which text may be set anywhere. The order in which it is set is the order in which it is read.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "training/pages/rendered_page.h"
#include "training/pages/typesetter.h"

namespace zelk::training {

struct TextStyle {
  bool bold = false;
  float scale = 1;
  bool justified = false;
};

enum class Alignment { left, centre, right };

// All lengths are in pixels.
class Sheet {
 public:
  // Without a bold font there is no bold text. Of the design, only what concerns the type and the paper counts.
  Sheet(PageDesign design, std::string bold_font) : design_(std::move(design)), bold_font_(std::move(bold_font)) {}

  float em() const { return design_.em_pixels(); }
  float line_step(const TextStyle& style = {}) const { return style.scale * em() * design_.leading; }
  // The leading, from baseline to baseline, in ems.
  void set_leading(float leading) { design_.leading = leading; }

  float width_of(std::u16string_view text, const TextStyle& style = {}) const;
  // At `width` 0 only a line feed breaks a line.
  std::vector<SetLine> lines_of(std::u16string_view text, float width, const TextStyle& style = {}) const;

  // Both return where the next line would begin.
  float set(std::vector<SetLine> lines, float left, float top, float width, Alignment alignment = Alignment::left,
            const TextStyle& style = {});
  float set(std::u16string_view text, float left, float top, float width, Alignment alignment = Alignment::left,
            const TextStyle& style = {}) {
    return set(lines_of(text, width, style), left, top, width, alignment, style);
  }
  void rule(float left, float top, float right, float bottom);

  // What is set from now on belongs to the next part of the page; see TrueLine::paragraph.
  void begin_part() { ++part_; }

  RenderedPage print(float width, float height) &&;

 private:
  PageDesign design_;
  std::string bold_font_;
  SetPage page_;
  int part_ = -1;
};

}  // namespace zelk::training
