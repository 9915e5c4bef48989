#include "engine/recognition/core/passes/rings/closed_letters.h"

#include <cstddef>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

struct Mend {
  WORD_CH* reading;
  std::vector<std::size_t> closed;  // the indices of the letters
};

// Which of the letters "o" have to be read as "c" to make a word of it. None if there are two ways or it is one
// already.
std::vector<std::size_t> closed_letters(const WORD_CH& reading, const PFSM_FACTORY& factory) {
  constexpr std::size_t shortest_word = 4;
  constexpr std::size_t max_rings = 5;
  const std::span<const GRPNCH> pairs = reading.pairs();
  std::u16string text;
  std::vector<std::size_t> rings;
  std::size_t letters = 0;
  for (std::size_t i = 0; i < pairs.size(); ++i) {
    const char16_t ch = char_at(pairs, i);
    if (ch == u' ') return {};
    letters += ChrUIsAlpha(ch);
    if (ch == u'o') rings.push_back(i);
    text += ch;
  }
  if (letters < shortest_word || rings.empty() || rings.size() > max_rings || langpack.is_word(text, factory))
    return {};

  std::vector<std::size_t> found;
  for (unsigned chosen = 1; chosen < 1U << rings.size(); ++chosen) {
    std::u16string spelt = text;
    std::vector<std::size_t> closed;
    for (std::size_t i = 0; i < rings.size(); ++i) {
      if (!(chosen >> i & 1U)) continue;
      spelt[rings[i]] = u'c';
      closed.push_back(rings[i]);
    }
    if (!langpack.is_word(spelt, factory)) continue;
    if (!found.empty()) return {};
    found = std::move(closed);
  }
  return found;
}

}  // namespace

void open_closed_letters(const CorePage& page) {
  // A name or a foreign word may differ from a word in just that letter, but not several.
  constexpr std::size_t fewest_words = 5;
  std::vector<Mend> mends;
  std::set<std::u16string> words;
  for_each_reading(page.regions, [&](const WORDGRP&, WORD_CH& reading) {
    if (reading.from_dictionary()) return;
    std::vector<std::size_t> closed = closed_letters(reading, page.factory);
    if (closed.empty()) return;
    words.insert(reading.string());
    mends.push_back({&reading, std::move(closed)});
  });
  if (words.size() < fewest_words) return;
  for (const auto& [reading, closed] : mends) {
    for (const std::size_t at : closed) read_as(u"c", reading->pairs()[at], *reading);
  }
}

}  // namespace zelk
