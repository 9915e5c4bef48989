/*
 * Prints a set page as ink coverage, wears it like a scan, and records which glyph, word and line
 * each piece of ink belongs to. The Press fills the coverage and a map of owners together, where
 * an owner is an index into the page's glyphs and no_owner stands for paper, dirt, rules and
 * pictures. Its scan turns coverage into grey and ink; only then can claim_spread_ink hand out the
 * ink beyond the outlines, and measure_boxes build boxes from ink and owners.
 */
#include "training/pages/rendered_page.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "training/corpus/dirt.h"
#include "training/corpus/rasteriser.h"
#include "training/pages/typesetter.h"

namespace zelk::training {

namespace {

constexpr float pi = std::numbers::pi_v<float>;

// Puts ink on the skewed page, and notes whose it is.
class Press {
 public:
  Press(const PageDesign& design, int width, int height)
      : design_(design),
        random_(design.seed),
        centre_{width / 2.f, height / 2.f},
        sine_(std::sin(design.skew_degrees * pi / 180)),
        cosine_(std::cos(design.skew_degrees * pi / 180)),
        coverage_(width, height) {
    page_.dpi = design.dpi;
    page_.owners = {width, height, no_owner};
  }

  void print(const SetLine& line) {
    // The face of the first word gives the heights for the whole line, so a line needs at least
    // one word.
    const FontMetrics& metrics = line.words.front().typeface->metrics();
    const auto pixels = [&](float ems) { return line.em_pixels * design_.variation.height_of(ems, metrics); };
    TrueLine truth;
    truth.first_word = std::ssize(page_.words);
    truth.word_count = std::ssize(line.words);
    truth.column = line.column;
    truth.paragraph = line.paragraph;
    truth.is_title = line.is_title;
    truth.origin = skewed({line.words.front().left, line.baseline});
    // The tangent of the skew: at 1 degree the baseline falls about 17 pixels over 1000.
    truth.slope = sine_ / cosine_;
    truth.x_height = pixels(metrics.x_height);
    truth.cap_height = pixels(metrics.cap_height);
    // height_of gets the descender with its sign turned, and the result is turned back.
    truth.descender = -pixels(-metrics.descender);
    for (const SetWord& word : line.words) {
      print(word, line);
      truth.text += (truth.text.empty() ? u"" : u" ") + page_.words.back().text;
    }
    // Added after its words, which have already noted the number of lines as the index this one
    // now gets.
    page_.lines.push_back(std::move(truth));
  }

  // Uses the set words only as places for dirt and adds no line, word or glyph to the truth. About
  // three places in ten stay empty, and a crowding below 1 makes the shapes run into each other.
  void print_debris(const SetLine& line) {
    const float size = line.em_pixels * random_.uniform(0.6f, 1.3f);
    const float crowding = random_.uniform(0.6f, 1.1f);
    for (const SetWord& word : line.words) {
      if (random_.chance(0.3f)) continue;
      for (float left = word.left; left < word.left + word.width - size / 2;) {
        const GlyphOutline dirt = random_dirt(random_);
        stamp(placed(dirt.contours, {left, line.baseline}, size), no_owner);
        left += dirt.advance * size * crowding;
      }
    }
  }

  void print_rule(const Rect& rule) { page_.rules.push_back(stamp({outline_of(rule)}, no_owner)); }

  void print_picture(const Rect& frame) {
    constexpr float screen_lines_per_inch = 40;
    // Turns pixels into an angle: at 300 dpi the screen repeats every 7.5 pixels.
    const float screen = 2 * pi * screen_lines_per_inch / design_.dpi;
    const Point phase{random_.uniform(0, 2 * pi), random_.uniform(0, 2 * pi)};
    page_.picture = stamp({outline_of(frame)}, no_owner, [&](int x, int y) {
      const float u = 9.f * x / frame.width();
      // Divided by the width as well, so that the pattern is not stretched in a frame of another
      // shape.
      const float v = 9.f * y / frame.width();
      const float tone = 0.55f + 0.22f * std::sin(u + phase.x + 2 * std::sin(1.3f * v)) +
                         0.18f * std::sin(2.7f * v + phase.y + 3 * std::sin(1.9f * u));
      if (design_.picture == Picture::photograph) return tone;
      // The tone lies between 0.15 and 0.95, the threshold between 0 and 1 across a cell of the
      // screen. So the middle of each dot is inked and the middle of each gap stays bare, and
      // darker tones give larger dots.
      return tone > 0.5f + 0.25f * (std::cos(screen * x) + std::cos(screen * y)) ? 1.f : 0.f;
    });
  }

  void print_speck() { print_blot(anywhere(), 3.5f); }

  void print_smudge() {
    const Point centre = anywhere();
    // Width and height are drawn apart, so a smudge can be long and narrow. What falls off the
    // page is cut away by stamp.
    const Point spread{random_.log_uniform(3, 25), random_.log_uniform(3, 25)};
    for (int count = random_.between(2, 12); count > 0; --count)
      print_blot({centre.x + random_.normal(spread.x), centre.y + random_.normal(spread.y)}, 6);
  }

  // Ends the Press, as it moves both the coverage and the page out of it. All printing has to be
  // done before.
  RenderedPage scan() && {
    page_.grey = degrade(std::move(coverage_), design_.degradation, random_);
    page_.ink = binarise(page_.grey);
    return std::move(page_);
  }

 private:
  Point anywhere() { return {random_.uniform(0, coverage_.width), random_.uniform(0, coverage_.height)}; }

  void print_blot(Point centre, float max_radius) {
    const float radius = random_.log_uniform(0.9f, max_radius) * design_.dpi / 300;
    Contour blot;
    // Steps of a seventh of a turn, each with its own reach, give a ragged outline.
    for (float angle = 0; angle < 2 * pi; angle += pi / 3.5f) {
      const float reach = radius * random_.uniform(0.6f, 1.4f);
      blot.push_back({centre.x + reach * std::cos(angle), centre.y + reach * std::sin(angle)});
    }
    stamp({blot}, no_owner);
  }

  void print(const SetWord& word, const SetLine& line) {
    TrueWord truth;
    truth.first_glyph = std::ssize(page_.glyphs);
    truth.glyph_count = std::ssize(word.glyphs);
    truth.line = std::ssize(page_.lines);
    truth.is_hyphenated = word.is_hyphenated;
    truth.is_italic = word.typeface->is_italic();
    truth.is_bold = word.typeface->is_bold();
    truth.in_small_capitals = word.in_small_capitals;
    truth.is_fixed_pitch = word.typeface->is_fixed_pitch();
    float pen = 0;
    for (const ShapedGlyph& glyph : word.glyphs) {
      const float baseline = line.baseline + random_.normal(design_.baseline_jitter);
      // The spread is given in pixels and the weight in ems: one pixel at 50 pixels to the em adds
      // 0.02.
      const float spread = design_.degradation.ink_spread / line.em_pixels + jitter(design_.weight_jitter);
      TypeVariation variation = design_.variation;
      variation.weight = {variation.weight.x + spread, variation.weight.y + spread};
      // The shift is not added to pen, so it moves this letter alone and the next one stands where
      // it would have.
      const float left = pen + jitter(design_.sideways_jitter);
      const Rect box = stamp(placed(variation.apply(*glyph.outline, word.typeface->metrics(), left),
                                    {word.left, baseline}, line.em_pixels),
                             std::ssize(page_.glyphs));
      // Has to come before the glyph is added, because batter takes the number of glyphs so far as
      // this one's index.
      if (design_.battered_share > 0 && random_.chance(design_.battered_share)) batter(box, line.em_pixels);
      // Its box and ink stay empty until measure_boxes counts what the wear has left.
      page_.glyphs.push_back({glyph.text, {}, 0, static_cast<int>(page_.words.size())});
      truth.text += glyph.text;
      pen += glyph.advance;
    }
    page_.words.push_back(std::move(truth));
  }

  // A bite out of the glyph just printed, or a blot on one of its strokes. Small signs are spared.
  void batter(const Rect& box, float em_pixels) {
    constexpr int attempts = 30;
    // This also turns back a glyph with an empty box, so there are pixels to choose from below.
    if (box.height() < 0.35f * em_pixels) return;
    const auto glyph = static_cast<std::int32_t>(page_.glyphs.size());
    tagPOINT centre;
    // The box holds paper too, so up to 30 points are tried for one on the glyph itself; failing
    // that, the last one serves.
    for (int count = 0; count < attempts; ++count) {
      centre = {random_.between(box.left, box.right - 1), random_.between(box.top, box.bottom - 1)};
      if (page_.owners.at(centre.x, centre.y) == glyph) break;
    }
    const bool is_blot = random_.chance(0.35f);
    const float radius = em_pixels * (is_blot ? random_.uniform(0.04f, 0.09f) : random_.uniform(0.05f, 0.12f));
    const int reach = static_cast<int>(radius) + 1;
    for (int y = centre.y - reach; y <= centre.y + reach; ++y) {
      for (int x = centre.x - reach; x <= centre.x + reach; ++x) {
        if (!coverage_.contains(x, y) || std::hypot(x - centre.x, y - centre.y) > radius) continue;
        // A blot first takes bare pixels for the glyph, so that the next line inks them; pixels of
        // other glyphs keep their ink and owner. A bite clears only the glyph's own coverage, and
        // measure_boxes later drops the owner where no ink is left.
        if (is_blot && page_.owners.at(x, y) == no_owner) page_.owners.at(x, y) = glyph;
        if (page_.owners.at(x, y) == glyph) coverage_.at(x, y) = is_blot;
      }
    }
  }

  // Without a deviation nothing is drawn, so a jitter left at 0 does not shift the later draws.
  float jitter(float deviation) { return deviation > 0 ? random_.normal(deviation) : 0; }

  // From ems to the skewed page.
  std::vector<Contour> placed(std::vector<Contour> contours, Point origin, float em_pixels) const {
    // Outlines count upwards from the baseline and the page downwards, hence the minus.
    for (Contour& contour : contours)
      for (Point& p : contour) p = skewed({origin.x + p.x * em_pixels, origin.y - p.y * em_pixels});
    return contours;
  }

  // Turns about the middle of the page. Rows count downwards, so a positive angle lowers the right
  // side.
  Point skewed(Point point) const {
    const float x = point.x - centre_.x;
    const float y = point.y - centre_.y;
    return {centre_.x + x * cosine_ - y * sine_, centre_.y + x * sine_ + y * cosine_};
  }

  Contour outline_of(const Rect& box) const {
    const auto corner = [&](float x, float y) { return skewed({x, y}); };
    return {corner(box.left, box.top), corner(box.right, box.top), corner(box.right, box.bottom),
            corner(box.left, box.bottom)};
  }

  static float solid(int /*x*/, int /*y*/) { return 1; }

  // Returns the box of what was inked. Where shapes overlap, a pixel belongs to the one that covers more of it.
  template <class Tone = decltype(&solid)>
  Rect stamp(const std::vector<Contour>& contours, std::int32_t owner, Tone tone = &solid) {
    const Rect area = bounds_of(contours);
    const Coverage shape = rasterise(contours, area);
    // Outlines may reach past the edge. The shape keeps its full area, so it is read relative to
    // area and not to the visible part.
    const Rect visible = area & Rect{0, 0, coverage_.width, coverage_.height};
    Rect inked;
    for (int y = visible.top; y < visible.bottom; ++y) {
      for (int x = visible.left; x < visible.right; ++x) {
        const float share = shape.at(x - area.left, y - area.top);
        if (share < 0.01f) continue;
        if (share >= 0.5f) inked |= {x, y, x + 1, y + 1};
        float& total = coverage_.at(x, y);
        // Compared before the new share is added. A pixel covered 0.6 keeps its owner when 0.3 is
        // added, but goes to a shape that covers 0.7, and its total stops at 1. Dirt takes pixels
        // from glyphs by the same rule.
        if (share > total) page_.owners.at(x, y) = owner;
        total = std::min(total + share * tone(x, y), 1.f);
      }
    }
    return inked;
  }

  const PageDesign& design_;
  Random random_;
  Point centre_;
  float sine_;
  float cosine_;
  Coverage coverage_;
  RenderedPage page_;
};

std::int32_t owner_beside(const Image<std::int32_t>& owners, tagPOINT at) {
  // Left, right, above, below: the first that has an owner wins.
  for (const auto [dx, dy] : {tagPOINT{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
    if (owners.contains(at.x + dx, at.y + dy) && owners.at(at.x + dx, at.y + dy) != no_owner)
      return owners.at(at.x + dx, at.y + dy);
  return no_owner;
}

// Ink that has spread beyond the outlines goes to the nearest glyph within reach.
void claim_spread_ink(RenderedPage& page, int reach) {
  std::vector<tagPOINT> unclaimed;
  for (int y = 0; y < page.ink.height; ++y)
    for (int x = 0; x < page.ink.width; ++x)
      if (page.ink.at(x, y) && page.owners.at(x, y) == no_owner) unclaimed.push_back({x, y});
  for (int step = 0; step < reach; ++step) {
    std::vector<std::int32_t> claims;
    // All claims are made before one is written, so ownership grows by one pixel a step in every
    // direction. Written at once, it would run along a whole row in the first step. Specks farther
    // away than the reach stay without an owner.
    for (const tagPOINT at : unclaimed) claims.push_back(owner_beside(page.owners, at));
    for (std::size_t i = 0; i < claims.size(); ++i) page.owners.at(unclaimed[i].x, unclaimed[i].y) = claims[i];
    std::erase_if(unclaimed, [&](tagPOINT at) { return page.owners.at(at.x, at.y) != no_owner; });
  }
}

void measure_boxes(RenderedPage& page) {
  for (int y = 0; y < page.ink.height; ++y) {
    for (int x = 0; x < page.ink.width; ++x) {
      std::int32_t& owner = page.owners.at(x, y);
      // Coverage too faint to become ink had an owner too; it is dropped, so that owners and ink
      // agree.
      if (!page.ink.at(x, y)) owner = no_owner;
      if (owner == no_owner) continue;
      page.glyphs[owner].box |= {x, y, x + 1, y + 1};
      ++page.glyphs[owner].ink;
    }
  }
  // Boxes are passed upwards, from glyphs to words and then from words to lines, so the words must
  // be complete first.
  for (const TrueGlyph& glyph : page.glyphs) page.words[glyph.word].box |= glyph.box;
  for (const TrueWord& word : page.words) page.lines[word.line].box |= word.box;
}

}  // namespace

std::u16string RenderedPage::text() const {
  std::u16string result;
  for (const TrueLine& line : lines) result += line.text + u'\n';
  return result;
}

RenderedPage render_page(std::u16string_view text, const PageDesign& design) {
  return render_page(typeset(text, design), design);
}

RenderedPage render_page(const SetPage& set, const PageDesign& design) {
  Press press(design, set.width, set.height);
  // The last debris_lines lines are dirt; when there are no more lines than that, the whole text
  // is.
  const int text_lines = static_cast<int>(set.lines.size()) - design.debris_lines;
  for (int index = 0; index < std::ssize(set.lines); ++index) {
    if (index < text_lines) {
      press.print(set.lines[index]);
    } else {
      press.print_debris(set.lines[index]);
    }
  }
  // These come after the letters and draw from the same Random, so more specks leave the jitter of
  // the letters as it was.
  for (const Rect& rule : set.rules) press.print_rule(rule);
  if (!set.picture.is_empty()) press.print_picture(set.picture);
  for (int count = 0; count < design.specks; ++count) press.print_speck();
  for (int count = 0; count < design.smudges; ++count) press.print_smudge();
  RenderedPage page = std::move(press).scan();
  claim_spread_ink(page, reach_of(design.degradation) + 1);
  measure_boxes(page);
  return page;
}

}  // namespace zelk::training
