// Photographs and drawings become graphic zones, and the text round them or in them is not lost.
#include <gmock/gmock.h>

#include <cmath>
#include <functional>

#include "host/image/image_ops.h"
#include "host/image/resample.h"
#include "host/language/is_one_of.h"
#include "host/language/utf8.h"
#include "host/page/figures/figure_finder.h"
#include "tests/pages/read_page.h"

namespace zelk::test {
namespace {

// Left, top, right and bottom, with the last two just outside the area, so 800 by 500 pixels. It
// stays clear of the two lines that FigurePage writes at 120 and 920, and a test may fill it
// without touching them.
constexpr tagRECT figure_place{200, 350, 1000, 850};

// A grey page with a line of text above and below the figure's place.
class FigurePage {
 public:
  // The image is declared at the end of the class, yet it exists before this body runs. White must
  // come first, since write() adds only black. A test that counts on these two lines must not
  // replace the image or paint over them.
  FigurePage() {
    paint(image.bounds(), 255);
    write(u"The quick brown fox jumps over the lazy dog,", 100, 120);
    write(u"and the picture above this line shows how.", 100, 920);
  }

  // Level 0 is black and 255 is white, so a call with 255 clears an area again. Later calls cover
  // earlier ones, which makes the order of drawing matter in the tests.
  void paint(const tagRECT& area, int level = 0) { image.FillRect(&area, level); }

  // Returns the row below the text.
  int write(std::u16string_view text, int left, int top) {
    // The text is rendered by itself first, so that its ink can be measured before it is placed.
    const CImage line = bilevel_scan(render_line(text));
    tagRECT extent;
    const Components letters(line);
    // The union of all letters' boxes gives the true edges of the ink. Thus `left` and `top` mean
    // the first inked column and row, not a baseline: a word without tall letters puts its low
    // letters higher than "The" would at the same `top`.
    for (const Component& letter : letters) extent |= letter.box;
    // Only the black runs are copied, each as a strip one row high. Whatever was painted before
    // still shows between the letters, be it a tint, a photograph or a rule.
    letters.for_each_run([&](int, int y, const PixelRun& run) {
      paint(tagRECT{run.start, y, run.end, y + 1}.moved(left - extent.left, top - extent.top));
    });
    return top + extent.height();
  }

  // The border lies wholly inside the box. With a width of 30 and a left edge at 200, the clear
  // space within begins at 230.
  void frame(const tagRECT& box, int width = 3) {
    paint({box.left, box.top, box.right, box.top + width});
    paint({box.left, box.bottom - width, box.right, box.bottom});
    paint({box.left, box.top, box.left + width, box.bottom});
    paint({box.right - width, box.top, box.right, box.bottom});
  }

  // The stroke is centred on the ellipse and so reaches outside the box by half its thickness. An
  // even thickness comes out one pixel wider: 4 gives a reach of 2 and thus squares of 5.
  void oval(const tagRECT& box, int thickness = 3) {
    const int reach = thickness / 2;
    // A full turn is about 6.283, so 6.3 closes the ring with a little overlap. For the widest
    // oval here, with a half width of 400, a step moves at most 0.8 pixels and leaves no gap.
    for (double angle = 0; angle < 6.3; angle += 0.002) {
      paint(tagRECT{-reach, -reach, reach + 1, reach + 1}.moved(
          box.centre_x() + static_cast<int>(box.width() / 2 * std::cos(angle)),
          box.centre_y() + static_cast<int>(box.height() / 2 * std::sin(angle))));
    }
  }

  void rounded_frame(const tagRECT& box, int radius) {
    // The corners of this inner box are the centres of the four arcs. If the radius is half the
    // height, its top and bottom fall together: {200, 350, 1000, 450} with 50 gives 400 for both,
    // and the ends become half circles.
    const tagRECT middle = box.grown(-radius, -radius);
    for (double angle = 0; angle < 6.3; angle += 0.002) {
      // The signs of cosine and sine choose the arc's centre, so one turn draws all four corners.
      // Rows count downwards, hence a positive sine belongs to the bottom.
      const int x = std::cos(angle) > 0 ? middle.right : middle.left;
      const int y = std::sin(angle) > 0 ? middle.bottom : middle.top;
      paint(tagRECT{-1, -1, 2, 2}.moved(x + static_cast<int>(std::lround(radius * std::cos(angle))),
                                        y + static_cast<int>(std::lround(radius * std::sin(angle)))));
    }
    // The straight sides run only between the arcs' centres and are three pixels thick, like the
    // arcs, with the box's edge in the middle.
    for (const int y : {box.top, box.bottom}) paint({middle.left, y - 1, middle.right, y + 2});
    for (const int x : {box.left, box.right}) paint({x - 1, middle.top, x + 2, middle.bottom});
  }

  // A square that would cross the right or bottom edge is left out whole. The pitch counts from
  // one square's start to the next, so a side of 14 and a pitch of 27 leave gaps of 13.
  void dots(const tagRECT& area, int side, int x_pitch, int y_pitch) {
    for (int y = area.top; y + side <= area.bottom; y += y_pitch) {
      for (int x = area.left; x + side <= area.right; x += x_pitch) paint({x, y, x + side, y + side});
    }
  }

  void photograph(const tagRECT& area) {
    for (int y = area.top; y < area.bottom; ++y) {
      // The levels swing between 85 and 135 in wavy bands. None is near black or white, and they
      // lie on both sides of 128, so one threshold in the middle would break the area into
      // patches.
      for (int x = area.left; x < area.right; ++x) image.row(y)[x] = 110 + 25 * std::sin(x / 30.0 + std::sin(y / 50.0));
    }
  }

  // A corner piece with a row of holes along each arm.
  void working_drawing() {
    // The two arms overlap in the upper left corner. Right of 350 and below 500 the page stays
    // white, and the tests write their text there.
    frame({200, 350, 1000, 500});
    frame({200, 350, 350, 850});
    paint({200, 424, 1000, 427});
    paint({274, 350, 277, 850});
    // The holes are centred on the lines drawn above, seven along the upper arm and three down the
    // left one, so these lines join them to the rest of the drawing.
    for (int x = 400; x < 950; x += 90) oval({x, 400, x + 50, 450});
    for (int y = 530; y < 800; y += 90) oval({250, y, 300, y + 50});
  }

  // Eight bits for each pixel, as the grey levels need. Some tests put a whole rendered page here
  // instead, and the two standard lines are then gone.
  CImage image{{1200, 1100}, {}, 8};
};

TEST(Figures, AFigureGetsOneGraphicZoneOfItsSizeAndYieldsNoText) {
  constexpr tagRECT at_edge{1000, 250, 1200, 850};
  const struct {
    const char* name;
    std::function<void(FigurePage&)> draw;
    // A case that draws elsewhere must give its own place, since the check of the zone's bounds
    // uses it.
    tagRECT place = figure_place;
  } cases[] = {
      {"black photograph", [](FigurePage& page) { page.paint(figure_place); }},
      {"dull photograph", [](FigurePage& page) { page.photograph(figure_place); }},
      {"photograph at the edge", [&](FigurePage& page) { page.photograph(at_edge); }, at_edge},
      {"photograph beside a scanner's border",
       [](FigurePage& page) {
         page.photograph({800, 250, 1200, 850});
         // The dark strip is painted over the photograph's last 40 columns. The expected figure
         // therefore ends at 1160, where the strip begins, and not at the page's edge.
         page.paint({1160, 0, 1200, 1100}, 8);
       },
       {800, 250, 1160, 850}},
      {"weave", [](FigurePage& page) { page.dots(figure_place, 14, 27, 27); }},
      {"drawing", [](FigurePage& page) { page.working_drawing(); }},
  };
  for (const auto& [name, draw, place] : cases) {
    SCOPED_TRACE(name);
    FigurePage sheet;
    draw(sheet);
    const auto page = make_page(prepare_page(sheet.image, {.dpi = 300}));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_LE(
        error_percent(text_of(*page),
                      u"The quick brown fox jumps over the lazy dog,\nand the picture above this line shows how.\n"),
        3)
        << to_utf8(text_of(*page));
    // This has to stop the test if it fails, because the next statement dereferences what find()
    // returns and would otherwise use the end iterator.
    ASSERT_EQ(std::ranges::count(page->ocr_zones(), ZONETYPE::graphic, &CZone::type), 1);
    const tagRECT box = std::ranges::find(page->ocr_zones(), ZONETYPE::graphic, &CZone::type)->bounds();
    // The zone must contain the place shrunk by 25 pixels and lie within the place grown by 25.
    // For a left edge at 200, anything from 175 to 225 passes.
    EXPECT_TRUE(box.contains(place.grown(-25, -25)) && place.grown(25, 25).contains(box));
  }
}

// As on a photographed calendar that leans a little.
TEST(Figures, ALargeLetterWithARaggedFootIsNoPhotograph) {
  FigurePage sheet;
  // A stem and a foot, each 80 pixels thick, form an "L" as large as a small picture.
  sheet.paint({300, 300, 380, 760});
  sheet.paint({300, 680, 600, 760});
  // Twenty-five teeth, one row high, make the lower edge ragged, as a slight lean does when a
  // nearly level edge falls between two rows.
  for (int x = 300; x < 600; x += 12) sheet.paint({x, 760, x + 6, 761});
  const CImage bilevel = ImageCutThreshold(sheet.image, 128);
  // The finder is asked directly with the bilevel image alone, so the result doesn't depend on the
  // page's other steps.
  EXPECT_TRUE(find_figures({.bilevel = bilevel}).empty());
}

TEST(Figures, TextSetIntoTheCornerOfADrawingIsRead) {
  FigurePage sheet;
  sheet.working_drawing();
  sheet.write(u"Fig. 3.   A corner piece", 400, 560);
  sheet.write(u"Bore the holes with care, and", 400, 720);
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  const std::string text = to_utf8(text_of(*page));
  EXPECT_THAT(text, testing::HasSubstr("Fig. 3."));
  EXPECT_THAT(text, testing::HasSubstr("Bore the holes with care, and"));
}

TEST(Figures, TheMeasuresInAWorkingDrawingAreRead) {
  FigurePage sheet;
  sheet.working_drawing();
  // These two strokes close the open corner into a full rectangle. The numbers then stand in a
  // field with lines on all sides, unlike the text of the test above.
  sheet.paint({350, 847, 1000, 850});
  sheet.paint({997, 350, 1000, 850});
  sheet.write(u"378", 660, 800);
  sheet.write(u"25", 420, 640);
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  // The whole text is compared, so a hole read as an "o" or a line read as a letter fails too.
  EXPECT_EQ(to_utf8(text_of(*page)),
            "The quick brown fox jumps over the lazy dog,\n25\n378\nand the picture above this line shows how.\n");
}

// Its rivers and roads cross, and some names stand in fields that they enclose.
TEST(Figures, TheNamesOnAMapAreRead) {
  FigurePage sheet;
  sheet.frame({100, 250, 1100, 850});
  // The curves take fractions of the frame, which is 1000 by 600. A step of 0.0005 moves half a
  // pixel across, less than the five pixels of a dot, so each curve is unbroken from edge to edge.
  for (double t = 0; t <= 1; t += 0.0005) {
    const auto dot = [&](double x, double y) {
      sheet.paint(tagRECT{-2, -2, 3, 3}.moved(100 + static_cast<int>(1000 * x), 250 + static_cast<int>(600 * y)));
    };
    dot(t, 0.3 + 0.1 * std::sin(7 * t));
    dot(t, 0.7 - 0.1 * std::sin(5 * t));
    dot(0.35 + 0.08 * std::sin(6 * t), t);
    dot(0.7 - 0.08 * std::sin(8 * t), t);
  }
  const std::u16string_view names[] = {u"Ashford", u"Kelso", u"Marlow", u"Redcar", u"Ludlow",
                                       u"Corby",   u"Yarm",  u"Oakham", u"Selby"};
  // Three columns and three rows: the name at 5, "Corby", goes to column 2 and row 1, that is to
  // 880, 520.
  for (int i = 0; i < 9; ++i) sheet.write(names[i], 180 + i % 3 * 350, 290 + i / 3 * 230);
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  const std::string text = to_utf8(text_of(*page));
  for (const std::u16string_view name : names) EXPECT_THAT(text, testing::HasSubstr(to_utf8(name)));
}

TEST(Figures, TheCaptionInTheFrameOfAPhotographIsRead) {
  for (const char16_t* caption : {u"The old mill", u"The old harbour wall in winter"}) {
    FigurePage sheet;
    sheet.frame(figure_place);
    // The photograph ends at 770 and the frame's lower stroke begins at 847, so the caption at 795
    // stands between them, inside the frame.
    sheet.photograph({220, 370, 980, 770});
    sheet.write(caption, 450, 795);
    const auto page = make_page(prepare_page(sheet.image, {.dpi = 300}));
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_THAT(to_utf8(text_of(*page)), testing::HasSubstr(to_utf8(caption)));
    // The frame and the photograph together must give one zone, not one each.
    EXPECT_EQ(std::ranges::count(page->ocr_zones(), ZONETYPE::graphic, &CZone::type), 1);
  }
}

// Without its dot, the "i" of "bridge" may be read as a part of an "n".
TEST(Figures, TheCaptionCloseBelowAPhotographKeepsItsDots) {
  constexpr int gap = 3;
  FigurePage sheet;
  sheet.photograph(figure_place);
  sheet.write(u"The bridge at midday", 220, figure_place.bottom + gap);
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  const int dots_in_caption = static_cast<int>(std::ranges::count_if(page->GetText(), [](const LETTER& letter) {
    // The caption's ink begins in this row. An "i" whose box starts there has kept its dot;
    // without the dot its top would be lower. "bridge" and "midday" have one each.
    return letter.code == u'i' && letter.top == figure_place.bottom + gap;
  }));
  EXPECT_EQ(dots_in_caption, 2);
}

// Without tall letters, the row begins below its dots. Whether these fall into a cell of the rule goes by its place.
TEST(Figures, WordsCloseBelowARuleKeepTheirDots) {
  constexpr int rows = 9;
  FigurePage sheet;
  for (int row = 0; row < rows; ++row) {
    // The pitch of 67 shifts the rules against any regular grid of another size, so the rows try
    // several positions. Three white rows part each rule from the dots.
    const int y = 250 + 67 * row;
    sheet.paint({100, y, 1000, y + 2});
    sheet.write(u"six mice, one name", 100, y + 5);
  }
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  const std::span<const LETTER> letters = page->GetText();
  int dotted = 0;
  for (std::size_t at = 1; at < letters.size(); ++at) {
    // Both words have their "i" after a low letter, "s" or "m". In the two standard lines an "i"
    // follows "u", "p", "h" or "l", so those are not counted.
    const bool is_in_row = letters[at].code == u'i' && is_one_of(letters[at - 1].code, u"sm");
    // A dotted "i" begins higher than the low letter before it, and one that lost its dot does
    // not.
    dotted += is_in_row && letters[at].top < letters[at - 1].top;
  }
  EXPECT_EQ(dotted, 2 * rows);
}

TEST(Figures, ACaptionSetIntoAPhotographIsReadAndNothingElseOfIt) {
  FigurePage sheet;
  sheet.photograph(figure_place);
  // Black squares about as large as letters cover the photograph, as bait for the reader. The
  // white box must come after them, to clear the place for the caption.
  sheet.dots(figure_place, 25, 60, 45);
  sheet.paint({380, 560, 800, 650}, 255);
  sheet.write(u"The old mill", 450, 585);
  const auto page = make_page(prepare_page(sheet.image, {.dpi = 300}));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)),
            "The quick brown fox jumps over the lazy dog,\nThe old mill\nand the picture above this line shows how.\n");
}

TEST(Figures, ALetterThatTouchesAThickFrameIsRead) {
  FigurePage sheet;
  sheet.frame(figure_place, 30);
  // The frame's inner edge is at 230 and the ink begins at 228, so the first letter of both lines
  // runs two pixels into the frame and hangs together with it.
  sheet.write(u"members were asked to read", figure_place.left + 28, 500);
  sheet.write(u"every page of the report", figure_place.left + 28, 560);
  sheet.write(u"7", 800, 700);
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_THAT(to_utf8(text_of(*page)), testing::AllOf(testing::HasSubstr("members were asked to read\nevery page"),
                                                      testing::HasSubstr("\n7\n")));
}

// As a fax machine shows shades of grey.
CImage dithered(const CImage& grey) {
  CImage page(grey.size(), {}, 1);
  std::vector<int> errors(grey.width() + 2);  // those of the row above, and then of this one
  for (int y = 0; y < grey.height(); ++y) {
    int error = 0;
    int next = 0;
    for (int x = 0; x < grey.width(); ++x) {
      // Column x has its carried error at x + 1, which leaves a spare entry at the left for the
      // first pixel's share. A level of 190 turns white with an error of -65, so the next pixel
      // gets -28 and counts as 162.
      const int level = grey.row(y)[x] + errors[x + 1] + 7 * error / 16;
      page.SetPixel(x, y, level < 128);
      error = level < 128 ? level : level - 255;
      errors[x] += 3 * error / 16;
      // The entry for this column has been read by now and can take the next row's share. `next`
      // holds the sixteenth that the pixel to the left sent here; adding it to the old value
      // instead would count the row above twice.
      errors[x + 1] = next + 5 * error / 16;
      next = error / 16;
    }
  }
  return page;
}

TEST(Figures, TextInFramedBoxesOfDitheredGreyIsRead) {
  FigurePage sheet;
  std::string expected;
  for (int row = 0; row < 4; ++row) {
    const tagRECT box = tagRECT{100, 200, 1100, 330}.moved(0, 150 * row);
    // The tint alternates between 190 and 210, which give dots of different density. It must be
    // painted before the frame and the text, or it would cover them.
    sheet.paint(box, 190 + 20 * (row % 2));
    sheet.frame(box, 1);
    sheet.write(u"members were asked to read", 130, box.top + 40);
    expected += "members were asked to read\n";
  }
  const int width = 800;  // the letters are as small as on a fax
  // The height follows from the width to keep the proportions: 800 * 1100 / 1200 is 733.
  const ImageSize size{width, width * sheet.image.height() / sheet.image.width()};
  // Scaling comes before dithering, so that the dots have the size of the final pixels and aren't
  // blurred into grey again.
  const auto page = load(dithered(scale_smoothly(sheet.image, size)));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_THAT(to_utf8(text_of(*page)), testing::HasSubstr(expected));
}

TEST(Figures, TheEndsOfRoundedFramesAreNoBrackets) {
  FigurePage sheet;
  sheet.rounded_frame({200, 350, 1000, 450}, 50);
  sheet.write(u"members were asked to read", 260, 385);
  sheet.rounded_frame({200, 500, 390, 600}, 35);
  sheet.write(u"Save", 255, 535);
  sheet.rounded_frame({450, 500, 1000, 600}, 20);  // a field to fill in
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  // Nothing may stand between "Save" and the line below, so the empty field must yield no text
  // either.
  EXPECT_THAT(to_utf8(text_of(*page)), testing::HasSubstr("dog,\nmembers were asked to read\nSave\nand the picture"));
}

// Its boxes hang together by their arrows, one of which leads back.
TEST(Figures, TheWordsOfAFlowChartAreRead) {
  for (const bool is_framed : {false, true}) {
    FigurePage sheet;
    if (is_framed) sheet.frame({250, 175, 1050, 720});
    sheet.rounded_frame({350, 200, 750, 290}, 45);
    sheet.write(u"Start", 510, 230);
    sheet.paint({549, 290, 552, 350});
    sheet.oval({330, 350, 770, 500});
    sheet.write(u"Is it full?", 470, 405);
    sheet.paint({549, 500, 552, 560});
    sheet.frame({350, 560, 750, 660});
    sheet.write(u"Close the tap", 440, 595);
    // This line leaves the oval at its right, and the next two strokes lead up and back to the
    // first box. They close a loop, so the boxes and arrows are one connected shape with the word
    // "no" beside it.
    sheet.paint({770, 424, 950, 427});
    sheet.write(u"no", 840, 385);
    sheet.paint({947, 243, 950, 427});
    sheet.paint({750, 243, 950, 246});
    const auto page = load(sheet.image);
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    const std::string text = to_utf8(text_of(*page));
    for (const char* words : {"\nStart\n", "\nIs it full?\n", "\nClose the tap\n", "\nno\n"}) {
      EXPECT_THAT(text, testing::HasSubstr(words)) << is_framed;
    }
  }
}

TEST(Figures, TextThatAPenRingedOrCrossedIsRead) {
  const RenderedPage printed = render_page(sample_text.substr(0, 400), {.width = 1200});
  for (const bool is_ringed : {true, false}) {
    FigurePage sheet;
    sheet.image = grey_scan(printed);
    if (is_ringed) {
      // Every ninth word from the fifth on gets a ring, 14 pixels away at the sides and 16 above
      // and below, which may cut into the neighbouring words and lines.
      for (std::size_t word = 4; word < printed.words.size(); word += 9) {
        const auto& box = printed.words[word].box;
        sheet.oval(tagRECT{box.left, box.top, box.right, box.bottom}.grown(14, 16));
      }
    } else {
      // One slanting stroke falls one row in three columns, from 150, 50 to about 1050, 350, and
      // so crosses several lines of text.
      for (int x = 150; x < 1050; ++x) sheet.paint(tagRECT{x, x / 3, x + 2, x / 3 + 3});
    }
    const auto page = load(sheet.image);
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_LE(error_percent(text_of(*page), printed.text()), 4) << to_utf8(text_of(*page));
  }
}

// Hardly any text stands round it, and a thin one touches the sum below.
TEST(Figures, TheTotalOfAReceiptIsReadInThePensRing) {
  const struct {
    tagRECT ring;
    int thickness;
    const char* text;
  } cases[] = {{{760, 296, 940, 382}, 3, "\n22.15\nCash\n50.00\n"}, {{750, 287, 940, 371}, 9, "22.15\nCash\n50.00\n"}};
  for (const auto& [ring, thickness, text] : cases) {
    FigurePage sheet;
    const std::u16string_view lines[] = {u"Chicken rice", u"Iced tea", u"Total", u"Cash", u"Change"};
    const std::u16string_view sums[] = {u"18.40", u"3.75", u"22.15", u"50.00", u"27.85"};
    for (int line = 0; line < 5; ++line) {
      sheet.write(std::u16string(lines[line]), 250, 200 + 60 * line);
      sheet.write(std::u16string(sums[line]), 800, 200 + 60 * line);
    }
    sheet.oval(ring, thickness);
    const auto page = load(sheet.image);
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_THAT(to_utf8(text_of(*page)), testing::HasSubstr(text));
  }
}

// In old-style faces it runs on under the next letters.
TEST(Figures, TheLongTailOfAQIsNoPenStroke) {
  const RenderedPage printed =
      render_page(u"The Queen had a question. Quite a few were left when the Quakers went home.",
                  {.font = "LiberationSerif-Regular", .width = 1200});
  FigurePage sheet;
  sheet.image = grey_scan(printed);
  for (const auto& [text, box, ink, word] : printed.glyphs) {
    if (text != u"Q") continue;
    for (double x = 0; x < 50; x += 0.2) {
      // The tail starts inside the letter's box, sinks by nearly 14 pixels and rises a little
      // again. It ends about 42 pixels past the box, under the letters that follow.
      const int depth = static_cast<int>(14 * std::sin(x / 20));
      sheet.paint(tagRECT{0, 0, 3, 3}.moved(box.right - 8 + static_cast<int>(x), box.bottom - 4 + depth));
    }
  }
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// It begins beside the first letter, as the tail of a "Q" would.
TEST(Figures, APenStrokeThatRunsOnUnderAWordIsNoTail) {
  const RenderedPage printed =
      render_page(u"Nobody knew where the river came from, and few men went there alone in the winter.",
                  {.font = "LiberationSerif-Regular", .width = 1200});
  FigurePage sheet;
  sheet.image = grey_scan(printed);
  // These are "knew" and "there", counted from zero.
  for (const std::size_t word : {1, 11}) {
    const auto& box = printed.words[word].box;
    const int width = box.right - box.left;
    for (double t = 0; t <= 1; t += 0.002) {
      const double u = 1 - t;
      // A cubic Bézier curve whose points lie at -4, 4, width - 8 and width from the word's left
      // edge. The rows below go from 20 above the word's bottom to 4 under it; halfway along, the
      // stroke is nearly 11 pixels below.
      const double x = -4 * u * u * u + 12 * u * u * t + 3 * (width - 8) * u * t * t + width * t * t * t;
      const double y = -20 * u * u * u + 47 * u * u * t + 55 * u * t * t + 4 * t * t * t;
      sheet.paint(tagRECT{0, 0, 3, 3}.moved(box.left + static_cast<int>(x), box.bottom + static_cast<int>(y)));
    }
  }
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_EQ(to_utf8(text_of(*page)), to_utf8(printed.text()));
}

// It may end in the line of the name, or run on through it.
TEST(Figures, ASignatureTakesNoLetterOfTheNameThatItTouches) {
  // The first number is the column where the stroke is lowest, the second sets how far down it
  // comes. With 18 it ends some 6 to 9 rows into the name; with 56 it goes 38 rows deeper.
  for (const auto& [touched, reach] : {std::pair(470, 18), {520, 18}, {570, 18}, {460, 56}, {550, 56}}) {
    FigurePage sheet;
    sheet.write(u"Yours sincerely,", 400, 200);
    const int name_top = 480;
    for (double x = -60; x < 240; x += 0.1) {
      // Despite its name, this is subtracted and so lifts the stroke. Up to 40 columns past the
      // touching point it draws a narrow "V" with a rounded tip, 12 rows up at its lowest; after
      // that come waves high above the name.
      const double depth = x < 40 ? 2.5 * std::hypot(x, 5) : 100 + 30 * std::sin(x / 12);
      sheet.paint(tagRECT{0, 0, 3, 3}.moved(touched + static_cast<int>(x), name_top + reach - static_cast<int>(depth)));
    }
    sheet.write(u"Margaret Ellison", 400, name_top);
    sheet.write(u"Head of the laboratory", 400, 540);
    const auto page = load(sheet.image);
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_THAT(to_utf8(text_of(*page)), testing::HasSubstr("Margaret Ellison\n"));
  }
}

TEST(Figures, TextOnGraphPaperIsRead) {
  const RenderedPage printed = render_page(sample_text.substr(0, 400), {.width = 1200});
  FigurePage sheet;
  sheet.image = grey_scan(printed);
  // The bounds are taken after the scan has replaced the image, because its height need not be
  // that of the blank sheet.
  const tagRECT area = sheet.image.bounds();
  for (int x = 20; x < area.right; x += 59) sheet.paint({x, 0, x + 2, area.bottom});
  for (int y = 20; y < area.bottom; y += 59) sheet.paint({0, y, area.right, y + 2});
  const auto page = load(sheet.image);
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_LE(error_percent(text_of(*page), printed.text()), 4) << to_utf8(text_of(*page));
}

// Its rules hide some of the letters' feet.
TEST(Figures, TextThatStandsOnTheRulesOfATableIsRead) {
  for (const int hidden : {1, 2}) {
    FigurePage sheet;
    // The two standard lines are wiped out, as the table covers the page and `truth` holds only
    // its words.
    sheet.paint(sheet.image.bounds(), 255);
    std::u16string truth;
    sheet.paint({100, 100, 1060, 103});
    for (int top = 130; top < 900; top += 60) {
      for (int left = 100; left < 1060; left += 240) {
        const std::u16string word =
            std::vector<std::u16string>{u"harbour", u"jumpy", u"window"}[(left / 240 + top / 60) % 3];
        const int below = sheet.write(word, left + 20, top);
        // write() returns the row below the ink, so a rule that starts `hidden` rows higher covers
        // that many of the word's last rows. Each cell has its own piece of rule, which lies where
        // that word ends.
        sheet.paint({left, below - hidden, left + 240, below - hidden + 3});
        // The words are expected row by row from left to right, each as a line of its own.
        truth += word + u'\n';
      }
    }
    for (int x = 100; x <= 1060; x += 240) sheet.paint({x, 100, x + 3, 910});
    const auto page = load(sheet.image);
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_LE(error_percent(text_of(*page), truth), 5) << hidden << to_utf8(text_of(*page));
  }
}

TEST(Figures, WhatHoldsTextIsNoFigure) {
  const struct {
    const char* name;
    std::function<void(FigurePage&)> draw;
  } cases[] = {
      {"a short word in an oval",
       [](FigurePage& page) {
         page.oval({300, 400, 700, 560});
         page.write(u"Yes", 460, 460);
       }},
      {"a word in an ornate frame",
       [](FigurePage& page) {
         for (const int inset : {0, 20, 40}) page.oval(figure_place.grown(-inset, -inset));
         // The three rings have their left ends at 200, 220 and 240 in the middle row. This bar
         // crosses them all and makes them one connected ornament round the word.
         page.paint({200, 598, 245, 601});
         page.write(u"FINIS", 540, 580);
       }},
      {"a figure on a tint",
       [](FigurePage& page) {
         page.paint(figure_place, 150);
         page.write(u"42", 580, 580);
       }},
      {"a column of blotted sums",
       [](FigurePage& page) {
         page.dots({700, 350, 850, 600}, 26, 32, 60);
       }},
      {"leaders", [](FigurePage& page) { page.dots(figure_place, 7, 20, 42); }},
      {"figures in a grid",
       [](FigurePage& page) {
         for (int i = 0; i < 20; ++i) {
           // The cells are 163 by 128 but only 160 by 125 apart. The overlap of three is the width
           // of the frame, so neighbours share one rule and the grid hangs together.
           const tagRECT cell = tagRECT{200, 350, 363, 478}.moved(i % 5 * 160, i / 5 * 125);
           page.frame(cell);
           page.write(u"7", cell.left + 70, cell.top + 50);
         }
         // This rings the "7" in the second cell of the second row, without touching the cell's
         // rules.
         page.oval({375, 490, 520, 600});
       }},
      {"figures between thick rules",
       [](FigurePage& page) {
         page.paint({200, 440, 1000, 450});
         for (const int x : {460, 730}) page.paint({x, 350, x + 10, 850});
         for (const int left : {250, 520, 790}) {
           page.write(u"£68", left, 470);
           for (int top = 530; top < 840; top += 60) page.write(u"800 GB", left, top);
         }
       }},
  };
  for (const auto& [name, draw] : cases) {
    FigurePage sheet;
    draw(sheet);
    // Only the preparation runs here, and the finder is then asked directly. A failure thus points
    // to these two and not to the reading of the text.
    const PreparedPage page = prepare_page(sheet.image, {.dpi = 300});
    EXPECT_TRUE(find_figures({page.bilevel, &page.shaded, nullptr}).empty()) << name;
  }
}

}  // namespace
}  // namespace zelk::test
