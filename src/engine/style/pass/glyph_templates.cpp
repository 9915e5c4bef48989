// Keeps a cache of the page's glyphs, each with a mask of where a like glyph must be white and one of where it must be
// black. When the cache is full, the glyphs that have not been met for longest give way.

#include "engine/style/pass/glyph_templates.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <functional>
#include <optional>

#include "engine/style/pass/private_heap.h"
#include "engine/style/support/halts.h"

namespace zelk::style {
namespace {

constexpr int halt_no_template_to_release = 6101;
constexpr int template_heap_size = 307200;  // in bytes
// In pixels.
constexpr int widest_template = 191;
constexpr int highest_template = 127;

constexpr int last_template_number = 32767;

// Rows of pixels with room for one more on the right. All beyond them is white.
struct BitPlane {
  std::uint8_t* bytes;
  int rows;
  int stride;

  std::uint8_t& at(int y, int x) const { return bytes[y * stride + x]; }
  std::uint8_t get(int y, int x) const { return y >= 0 && y < rows && x >= 0 && x < stride ? at(y, x) : 0; }
};

// Whether `inner` has ink only where `outer` has.
bool lies_within(const BitPlane& inner, const BitPlane& outer) {
  for (int y = 0; y < inner.rows; ++y) {
    for (int x = 0; x < inner.stride; ++x) {
      if (inner.at(y, x) & ~outer.get(y, x)) return false;
    }
  }
  return true;
}

// Combines each pixel with its eight neighbours. `work` is as large as `glyph`.
template <class Combine>
void combine_neighbours(const BitPlane& glyph, const BitPlane& work, const BitPlane& result, Combine combine) {
  for (int y = 0; y < glyph.rows; ++y) {
    for (int x = 0; x < glyph.stride; ++x) {
      const int byte = glyph.at(y, x);
      const int from_left = byte >> 1 | glyph.get(y, x - 1) << 7;
      const int from_right = byte << 1 | glyph.get(y, x + 1) >> 7;
      work.at(y, x) = static_cast<std::uint8_t>(combine(combine(from_left, byte), from_right));
    }
  }
  for (int y = 0; y < result.rows; ++y) {
    for (int x = 0; x < result.stride; ++x) {
      result.at(y, x) =
          static_cast<std::uint8_t>(combine(combine(work.get(y - 1, x), work.get(y, x)), work.get(y + 1, x)));
    }
  }
}

// Answers the number of ink pixels.
int copy_glyph(const CImage& image, const tagRECT& box, const BitPlane& glyph) {
  const int first_byte = box.left / 8;
  int ink = 0;
  for (int y = 0; y < glyph.rows; ++y) {
    const std::uint8_t* row = image.row(box.top + y);
    const auto source = [&](int x) { return first_byte + x < image.bytes_per_line() ? row[first_byte + x] : 0; };
    for (int x = 0; x < glyph.stride; ++x) {
      const int wanted = 0xFF00 >> std::min(8, box.right - box.left - 8 * x);
      glyph.at(y, x) = static_cast<std::uint8_t>((source(x) << 8 | source(x + 1)) >> (8 - box.left % 8) & wanted);
      ink += std::popcount(glyph.at(y, x));
    }
  }
  return ink;
}

struct GlyphTemplate {
  PrivateHeap::Handle block{};
  int rows = 0;
  int width = 0;
  int ink = 0;
  int number = 0;

  int stride() const { return width / 8 + 1; }
  int plane_size() const { return ((rows + 1) * stride() + 3) / 4 * 4; }
  // What a template takes from the heap's budget: its own record, the glyph and three planes.
  int size() const { return 24 + (rows * ((width + 7) / 8) + 3) / 4 * 4 + 3 * plane_size(); }
};

class TemplateCache {
 public:
  // The number of the template that the record's glyph matches, or else of a new one; 0 when it cannot have one.
  int tm_record(const CImage& image, const CPS& record) {
    const std::optional<GlyphTemplate> glyph = make_glyph_template(image, record.box());
    if (!glyph) return 0;
    const std::optional<int> known = match_template(*glyph);
    const bool may_recur = record.code != graphic_code || record.is_symbol;
    if (!known && may_recur) return tm_add_template(*glyph);
    heap_.heap_free(glyph->block);
    return known.value_or(0);
  }

  void clear() {
    for (const GlyphTemplate& glyph : templates_) heap_.heap_free(glyph.block);
    templates_.clear();
    last_number_ = 0;
  }

 private:
  struct Planes {
    BitPlane glyph;
    BitPlane grown;  // by a pixel all round, which adds a row below
    BitPlane core;   // shrunk likewise
  };

  Planes planes_of(const GlyphTemplate& glyph) {
    std::uint8_t* bytes = heap_.data(glyph.block).data();
    return {{bytes, glyph.rows, glyph.stride()},
            {bytes + glyph.plane_size(), glyph.rows + 1, glyph.stride()},
            {bytes + 2 * glyph.plane_size(), glyph.rows, glyph.stride()}};
  }

  int tm_add_template(GlyphTemplate glyph) {
    glyph.number = last_number_ = last_number_ % last_template_number + 1;
    heap_.allow_moving(glyph.block);
    templates_.push_back(glyph);
    return glyph.number;
  }

  PrivateHeap::Handle template_alloc(int size) {
    for (;;) {
      if (const auto block = heap_.heap_alloc(size)) return *block;
      // With a fifth of the heap free, moving the blocks together makes room without losing a template.
      if (heap_.free_bytes() >= template_heap_size / 5) {
        heap_.heap_compact();
      } else if (!release_oldest(PrivateHeap::length_for(size))) {
        fc_halt(halt_no_template_to_release);
        heap_.heap_add_chunk(template_heap_size);
      }
    }
  }

  // Until that has made a free block of the length; false when the cache ran empty first.
  bool release_oldest(int length) {
    auto kept = templates_.begin();
    bool enough = false;
    while (!enough && kept != templates_.end()) enough = heap_.heap_free(kept++->block) >= length;
    templates_.erase(templates_.begin(), kept);
    return enough;
  }

  std::optional<GlyphTemplate> make_glyph_template(const CImage& image, const tagRECT& box) {
    GlyphTemplate glyph{.rows = box.bottom - box.top, .width = box.right - box.left};
    if (glyph.width > widest_template || glyph.rows > highest_template) return std::nullopt;
    if (box.right >= image.width() || box.bottom >= image.height()) return std::nullopt;

    glyph.block = template_alloc(glyph.size());
    const Planes planes = planes_of(glyph);
    glyph.ink = copy_glyph(image, box, planes.glyph);
    const std::span<std::uint8_t> scratch = arena_.arena_alloc(glyph.plane_size());
    const BitPlane work{scratch.data(), glyph.rows, glyph.stride()};
    combine_neighbours(planes.glyph, work, planes.grown, std::bit_or<int>());
    combine_neighbours(planes.glyph, work, planes.core, std::bit_and<int>());
    arena_.arena_free(scratch);
    return glyph;
  }

  bool are_alike(const GlyphTemplate& query, const GlyphTemplate& known) {
    // Of the known glyph's ink.
    constexpr int min_ink_percent = 87;
    constexpr int max_ink_percent = 115;
    if (std::abs(query.rows - known.rows) > 1 || std::abs(query.width - known.width) > 1) return false;
    if (known.ink != 0) {
      const int percent = 100 * query.ink / known.ink;
      if (percent < min_ink_percent || percent > max_ink_percent) return false;
    }
    const Planes a = planes_of(query);
    const Planes b = planes_of(known);
    return lies_within(a.glyph, b.grown) && lies_within(b.core, a.glyph) && lies_within(b.glyph, a.grown) &&
           lies_within(a.core, b.glyph);
  }

  // The number of the match, which becomes the newest template. Specks match anything, and so are not looked up.
  std::optional<int> match_template(const GlyphTemplate& query) {
    constexpr int min_side = 3;
    if (query.width < min_side || query.rows < min_side) return std::nullopt;
    const auto found = std::find_if(templates_.rbegin(), templates_.rend(),
                                    [&](const GlyphTemplate& known) { return are_alike(query, known); });
    if (found == templates_.rend()) return std::nullopt;
    std::rotate(found.base() - 1, found.base(), templates_.end());
    return templates_.back().number;
  }

  PrivateHeap heap_ = *PrivateHeap::heap_create(template_heap_size);
  WorkArena arena_{(highest_template + 1) * (widest_template / 8 + 1)};
  std::vector<GlyphTemplate> templates_;  // the one met last is at the back
  int last_number_ = 0;
};

std::optional<TemplateCache> template_cache;

}  // namespace

void setTemplIdx2CPS(const CImage& image, std::span<CPS> stream) {
  if (!template_cache) template_cache.emplace();
  PageState page("tm");
  for (CPS& record : stream) {
    if (record.is_for(StreamChannel::template_pass)) page.follow(record.control);
    if (record.is_control() || record.is_separator() || record.glyph_template > 0) continue;
    record.glyph_template = template_cache->tm_record(image, record);
  }
}

void end_templ_pass() {
  if (template_cache) template_cache->clear();
}

void shutdown_templ_heap() { template_cache.reset(); }

}  // namespace zelk::style
