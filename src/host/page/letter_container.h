// The letters of a page in reading order. A word's last letter carries LetterEnd::word; a gap between
// words is a record of its own, and every line ends with a space of no width that carries LetterEnd::line.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "host/language/correction.h"
#include "host/page/colour.h"
#include "host/page/letter.h"

namespace zelk {

class CPage;

// Every insertion and deletion answers the new array; spans and references into the old one are void.
class CLetterCont {
 public:
  std::span<LETTER> GetText() { return letters_; }
  std::span<const LETTER> GetText() const { return letters_; }
  int size() const { return static_cast<int>(letters_.size()); }
  bool empty() const { return letters_.empty(); }
  LETTER& back() { return letters_.back(); }

  // Replaces the letters; their alternatives and colours stay valid.
  void Attach(std::vector<LETTER> letters) { letters_ = std::move(letters); }

  void AddLetter(const LETTER& letter) { letters_.push_back(letter); }
  // A space from the last letter to x = `right`. Nothing on an empty container.
  void AddSpace(int right, int count, bool underlined);
  // Nothing on an empty container or after another line end.
  void AddLineEnd();

  // The new record takes `index`.
  std::span<LETTER> InsertLetter(int index, LETTER letter);
  // A space from the letter before `index` to x = `right`, of no width when that lies further left.
  std::span<LETTER> InsertSpace(int index, int right, int count, bool underlined);
  // The same in right-to-left text: from x = `left` to the letter before.
  std::span<LETTER> InsertBiDiSpace(int index, int left, int count, bool underlined);
  // The leader takes zone, cell, baseline and font from the letter that now stands at `neighbour`.
  std::span<LETTER> InsertLeader(int index, int neighbour, const tagRECT& rect, int count, LeaderKind kind);
  std::span<LETTER> DeleteLetter(int index) { return DeleteLetters(index, 1); }
  std::span<LETTER> DeleteLetters(int first, int count);

  // Adds a further reading after those the letter has.
  void insertAltern(LETTER& letter, std::u16string_view reading);
  std::span<const std::u16string> alternatives(const LETTER& letter) const;
  bool has_alternative(const LETTER& letter, char16_t code) const;
  // Corrects the letter, which is then in doubt. What it was read as becomes its first alternative.
  void read_as(char16_t code, LETTER& letter);

  struct Colours {
    Colour text = no_colour;
    Colour background = no_colour;
    bool operator==(const Colours&) const = default;
  };
  void AddFGColour(LETTER& letter, Colour colour);
  void AddBGColour(LETTER& letter, Colour colour);
  Colours colours(const LETTER& letter) const { return colours_[letter.colour_entry]; }
  // Calls `change(Colour&)` for every colour that a letter may have.
  template <class Change>
  void ChangeColours(Change change) {
    for (Colours& colours : colours_) {
      change(colours.text);
      change(colours.background);
    }
  }

  // Writes the letters as UTF-8 text, for debugging. False when the file cannot be written.
  bool WriteText(const std::string& path) const;

 private:
  void set_colours(LETTER& letter, Colours colours);

  std::vector<LETTER> letters_;
  std::vector<std::u16string> alternatives_;
  std::vector<Colours> colours_{Colours{}};
};

// The letters, each in its place, with a line feed where a line ends.
std::u16string text_of(std::span<const LETTER> letters);

// One box for each word.
std::vector<tagRECT> DecompCreateWordRects(const CLetterCont& letters);

// What they say, for the log of corrections.
std::vector<PrintedWord> words_of(const CLetterCont& letters);

// Orders the page's letters by zone and, within a table, by cell; otherwise they keep their order.
void SortLettersByCells(CPage& page);

// Marks the last record of each cell, each zone and the page.
void SetMakeUpEOFFlags(CPage& page);

}  // namespace zelk
