/*
 * Makes the adaptive matcher's memory visible: as windows, log lines, picture files and calls to a
 * display hook. A pattern holds two bitmaps, one for certain ink and one for certain paper, which
 * are merged into a single grey picture that most of the functions here pass on. Matches are drawn
 * in colour instead, with pattern and sample laid over each other at a given shift. The prototypes
 * come from amm_memory, by placement, and the tree is drawn from its root downwards.
 */
#include "engine/recognition/classify/amm/amm_debug.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/recognition/classify/amm/maintenance.h"
#include "engine/recognition/classify/amm/memory.h"
#include "host/image/pixels.h"
#include "host/services/debug_window.h"
#include "host/services/files.h"

namespace zelk {
namespace {

// The serial of a single prototype to trace. At 0 none is picked out, and only the debug mask
// turns tracing on.
INT_THRESHOLD amm_traced_serial{"amm_traced_serial", 0};  // writes to the log

// The two shades share no bits, so they can be combined with "or". Certain ink gives 0, a pixel
// that is neither gives 80, and certain paper, which is not ink either, gives 160 + 80 = 240. A
// pixel claimed by both would show as 160.
constexpr int paper_shade = 160;
constexpr int doubt_shade = 80;
constexpr int tree_gap = 8;

// Paired by position with the names below. The assertion compares only the counts, so a sign put
// in the wrong place would go unnoticed and give files a wrong name.
constexpr std::u16string_view named_signs = u"!\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~";
constexpr const char* sign_names[] = {
    "bang",    "doubleq", "hash",    "dollar", "percent", "and",   "quote",  "lround", "rround",  "asterisk", "plus",
    "comma",   "minus",   "dot",     "slash",  "colon",   "semic", "less",   "equal",  "greater", "question", "at",
    "lsquare", "backsl",  "rsquare", "uparr",  "unders",  "grave", "lbrace", "bar",    "rbrace",  "tilde"};
static_assert(std::size(sign_names) == named_signs.size());

// `not_ink` is the value that the black image has wherever ink is not certain.
PIXELS shaded(const PIXELS& black, int not_ink, const PIXELS& white) {
  // The size is that of the black image, so the white one must be at least as large.
  PIXELS out(black.x_size(), black.y_size(), 8, standard_dpi, standard_dpi, true);
  for (int y = 0; y < out.y_size(); ++y) {
    for (int x = 0; x < out.x_size(); ++x) {
      out.set_pixel(x, y,
                    (white.pixel(x, y) == 1 ? paper_shade : 0) | (black.pixel(x, y) == not_ink ? doubt_shade : 0));
    }
  }
  return out;
}

// The order of the values matters here and in Found: they are the row and the column in
// match_colours.
enum class Expected { ink, paper, either, nothing };
enum class Found { ink, paper, nothing };

constexpr std::uint8_t match_colours[4][3][3] = {{{0, 0, 0}, {255, 0, 0}, {255, 0, 255}},
                                                 {{0, 0, 255}, {255, 255, 255}, {0, 255, 0}},
                                                 {{64, 64, 64}, {192, 192, 192}, {128, 128, 128}},
                                                 {{0, 255, 255}, {255, 255, 0}, {127, 127, 127}}};

void show_picture(std::string_view title, const PIXELS& picture) { MANWIN::create_window(title, picture)->update(); }

// Counts whole words, as the pictures are drawn with their padding.
int picture_width(const MM_PATTERN& pattern) { return pattern.black.stride() * MM_DATA::word_bits; }

// A gap follows every item, the last one too: two prototypes 32 pixels wide take 2 * (32 + 8) =
// 80. The node's own picture is not counted, so a node with nothing below it has width 0.
int tree_width(const MM_TREE& node) {
  int width = 0;
  for (const MM_PROTO* prototype : node.prototypes) width += picture_width(*prototype) + tree_gap;
  for (const MM_TREE& child : node.children) width += tree_width(child) + tree_gap;
  return width;
}

int tree_depth(const MM_TREE& node) {
  // Prototypes hang one row below their node, at the same level as its children.
  int depth = node.prototypes.empty() ? 1 : 2;
  for (const MM_TREE& child : node.children) depth = std::max(depth, 1 + tree_depth(child));
  return depth;
}

// Centres the node above its subtree, then sets out prototypes and children from left to right in
// the next row. The steps in x must stay the same as the sums in tree_width, or subtrees would
// overlap and the lines miss their pictures.
void draw_node(MANWIN& window, const MM_TREE& node, int x, int y, int row_height) {
  const F4COORD foot(x + tree_width(node) / 2, y + node.black.height());
  window.image(node.make_pixels(), static_cast<int>(foot.x) - picture_width(node) / 2, y);
  y += row_height;
  for (MM_PROTO* prototype : node.prototypes) {
    // The shrunken picture drawn below needs the shrinks to be made first.
    prototype->make_shrinks();
    window.image(prototype->make_pixels(), x, y);
    window.image(prototype->make_shrink_pixels(), x, y + prototype->black.height());
    window.line(foot, {x + picture_width(*prototype) / 2, y});
    x += picture_width(*prototype) + tree_gap;
  }
  for (const MM_TREE& child : node.children) {
    draw_node(window, child, x, y, row_height);
    window.line(foot, {x + tree_width(child) / 2, y});
    x += tree_width(child) + tree_gap;
  }
}

void draw_tree_window(const MM_TREE& root) {
  // A prototype takes one picture height plus the shrunken picture under it; the second height
  // leaves room for the lines to the next row. The root's height serves for the whole tree.
  const int row_height = 2 * root.black.height() + MM_SHRINK::side;
  MANWIN window("AMMTree", {0, 0, tree_width(root) + 1, tree_depth(root) * row_height + 1});
  draw_node(window, root, 0, 0, row_height);
}

// Writes PNG files in spite of its name, numbered from 0 within a character, such as
// "protos.bl.cA.0.png".
void dump_tiff(const MM_ACHAR& record, const char* prefix) {
  const std::string name = mm_char_file_name(record.label.get_str());
  for (int i = 0; const MM_PROTO& prototype : record.prototypes) {
    prototype.make_pixels().write_file(debug_path(formatted("%s.%s.%d.png", prefix, name.c_str(), i++)));
  }
}

}  // namespace

PIXELS MM_PATTERN::make_pixels() const { return shaded(black.make_pixels(), 0, white.make_pixels()); }

PIXELS MM_PROTO::make_shrink_pixels() const {
  // In the shrunken black bitmap a 1 stands for "not certainly ink", the reverse of the full-size
  // one, hence the different second argument.
  return shaded(black_shrink.make_pixels(), 1, white_shrink.make_pixels());
}

// Called on the black bitmap. Words and rows are counted from the centre, so bitmaps of different
// sizes lie centre on centre. The height allows for the shift: a sample 40 high, shifted by 3,
// needs 2 * (20 + 3) = 46 rows.
PIXELS MM_DATA::make_match_image(int shift, const MM_DATA& white, const MM_DATA& sample) const {
  const int words = std::max(stride_, sample.stride_);
  PIXELS out(words * word_bits, std::max(height_, 2 * (sample.height_ / 2 + shift)), 24, standard_dpi, standard_dpi,
             true);
  for (int x = 0; x < out.x_size(); ++x) {
    const int word = x / word_bits - words / 2;
    const Column ink = column(word);
    const Column paper = white.column(word);
    const Column seen = sample.column(word, shift);
    for (int row = 0; row < out.y_size(); ++row) {
      const int y = row - out.y_size() / 2;
      // The leftmost pixel is the highest bit of a word. Shifting left drops the pixels before x,
      // and shifting right leaves x alone.
      const auto is_set = [&](const Column& bits) { return (bits[y] << x % word_bits >> (word_bits - 1)) != 0; };
      const Expected expected = !ink.holds(y)   ? Expected::nothing
                                : is_set(ink)   ? Expected::ink
                                : is_set(paper) ? Expected::paper
                                                : Expected::either;
      // A set bit in the sample means paper, unlike in the pattern's black bitmap.
      const Found found = !seen.holds(y) ? Found::nothing : is_set(seen) ? Found::paper : Found::ink;
      std::ranges::copy(match_colours[static_cast<int>(expected)][static_cast<int>(found)], out.image_data(x, row));
    }
  }
  return out;
}

void mm_trace_learning(const MM_PROTO& prototype) {
  if (!amm_debug_mask.has(AmmDebug::trace_learning) &&
      (amm_traced_serial == 0 || prototype.serial != amm_traced_serial)) {
    return;
  }
  log_message(LogLevel::trace, "prototype %d of %s has learnt %d samples and keeps %d", prototype.serial,
              prototype.record->label.debug_short().c_str(), prototype.sample_count, prototype.kept_samples.size());
}

void mm_show_match(int alignment, bool second_bitmap, int shift, const MM_PATTERN& pattern, const MM_DATA& sample) {
  // Scores and picture use the same shift, so the numbers in the window belong to the colours
  // shown.
  const int black = pattern.black.match_black(shift, sample);
  const int white = pattern.white.match_white(shift, sample);
  const auto window = MANWIN::create_window(formatted("Shift=(%d,%d)", second_bitmap, shift),
                                            pattern.black.make_match_image(shift, pattern.white, sample));
  window->text_size(2);
  window->text_color(MW_COLOR::green);
  window->text({0, 2}, formatted("P %d, R=%d+%d=%d", alignment, black, white, black + white));
}

void mm_show_learning(const MM_SAMP& sample, const MM_PROTO* prototype) {
  show_picture("Sample", sample.make_pixels());
  if (!prototype) return;
  show_picture("Prototype", prototype->make_pixels());
  // The result is dropped; the call is made for its effect alone.
  prototype->score(sample, true);
}

void mm_show_proto_by_serial() {
  static int last_shown = 0;
  // Remembers the serial and compares it in one step, so a prototype is shown once per change of
  // the setting and not at each call. As the memory starts at 0, a setting of 0 shows nothing at
  // first.
  if (std::exchange(last_shown, amm_shown_serial) == amm_shown_serial) return;
  for (const MM_PROTO* prototype : amm_memory.prototypes(Placement::baseline)) {
    if (prototype->serial != last_shown) continue;
    show_picture(formatted("Proto %d in char %s", last_shown, prototype->record->label.debug_short().c_str()),
                 prototype->make_pixels());
  }
}

void mm_show_protos() {
  if (!mm_display_hook) return;
  for (const Placement placement : all_placements) {
    for (const MM_PROTO* prototype : amm_memory.prototypes(placement)) {
      // The image lives only until the end of this round, so the hook must copy whatever it wants
      // to keep.
      const PIXELS image = prototype->make_pixels();
      mm_display_hook(&image, prototype->record->label.get_ch(), prototype->serial);
    }
  }
  // The null image tells the hook that there are no more prototypes.
  mm_display_hook(nullptr, 0, 0);
}

void mm_draw_tree() {
  if (amm_memory.tree) draw_tree_window(*amm_memory.tree);
}

void mm_dump_protos() {
  // The same character may have records under both placements; the prefixes keep their files
  // apart.
  for (const MM_ACHAR& record : amm_memory.records(Placement::centroid)) dump_tiff(record, "protos.cog");
  for (const MM_ACHAR& record : amm_memory.records(Placement::baseline)) dump_tiff(record, "protos.bl");
}

std::string mm_char_file_name(std::u16string_view text) {
  if (text.size() == 1 && text[0] > u' ' && text[0] <= u'~') {
    if (const std::size_t sign = named_signs.find(text[0]); sign != named_signs.npos) return sign_names[sign];
    // The "c" keeps "A" and "a" apart where file names ignore case.
    return formatted(text[0] >= u'A' && text[0] <= u'Z' ? "c%c" : "%c", static_cast<char>(text[0]));
  }
  std::string name;
  // Strings, spaces and characters beyond ASCII are spelt as codes: "rn" becomes "0x720x6e".
  for (const char16_t ch : text) name += formatted("0x%x", static_cast<unsigned>(ch));
  return name;
}

bool mm_write_table_header(std::FILE* file) {
  // Rows written below must keep this order of columns, separated by tabs. False means that the
  // write failed.
  return std::fputs("Value\txwiggle\tywiggle\tminblack\tminwhite\n", file) >= 0;
}

}  // namespace zelk
