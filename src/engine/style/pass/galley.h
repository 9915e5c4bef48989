// Collects the records of a stream, and has them styled a batch of whole lines at a time.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

class Galley {
 public:
  static constexpr int capacity = 10000;  // in entries

  using BatchHandler = std::function<void(std::span<GalleyLetter> batch)>;

  // Keeps the facade's dot-matrix mode and longest line up to date. Every stream starts with the end of a block.
  Galley(Facade& facade, BatchHandler process_batch);

  void md_fc_put(const CPS& record);
  // Hands over the entries up to the last line end, or all of them.
  enum class Flush { whole_lines, everything };
  void galley_flush(Flush flush);
  void md_fc_exit() { galley_flush(Flush::everything); }

  // Takes a letter that was made elsewhere. Answers its place among the entries that wait for their batch.
  int galley_append_entry(GalleyLetter letter);

 private:
  void md_fc_control(const CPS& record);
  void galley_add_letter(const CPS& record);
  void galley_add_separator(Ravlin code, bool breaks_line);
  void galley_mark_word_start(GalleyLetter& letter) const;
  void append(const GalleyLetter& entry);
  void galley_consume_batch(std::size_t length);
  void send_page_break() { galley_add_separator(block_end_code, false); }

  Facade& facade_;
  BatchHandler process_batch_;
  PageState page_{"fc"};
  RavlinLanguage language_ = RavlinLanguage::english;
  std::vector<GalleyLetter> entries_;
  int since_line_end_ = 0;
};

// An entry that belongs before the one at `position`; without a position, wherever the walk has got to.
struct ExtraEntry {
  std::optional<std::size_t> position;
  GalleyLetter letter;
};

// Walks a batch with extra entries merged in. Those must be in the order of their positions.
class GalleyIterator {
 public:
  GalleyIterator(std::span<GalleyLetter> entries, std::span<ExtraEntry> extras) : entries_(entries), extras_(extras) {}

  // Null at the end.
  GalleyLetter* galley_iter_next();

 private:
  std::span<GalleyLetter> entries_;
  std::span<ExtraEntry> extras_;
  std::size_t next_entry_ = 0;
  std::size_t next_extra_ = 0;
};

}  // namespace zelk::style
