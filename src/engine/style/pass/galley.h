// Collects the records of a stream, and has them styled a batch of whole lines at a time.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

class Galley {
 public:
  static constexpr int capacity = 10000;

  using BatchHandler = std::function<void(std::span<GalleyLetter> batch)>;

  // Keeps the facade's dot-matrix mode and longest line up to date. Every stream starts with the end of a block.
  Galley(Facade& facade, BatchHandler process_batch);

  void md_fc_put(const CPS& record);
  // Hands over the entries up to the last line end, or all of them.
  enum class Flush { whole_lines, everything };
  void galley_flush(Flush flush);

 private:
  void md_fc_control(const CPS& record);
  void galley_add_letter(const CPS& record);
  void galley_add_separator(Ravlin code, bool breaks_line);
  void galley_append_entry(const GalleyLetter& entry);
  void send_page_break() { galley_add_separator(block_end_code, false); }

  Facade& facade_;
  BatchHandler process_batch_;
  PageState page_{"fc"};
  RavlinLanguage language_ = RavlinLanguage::english;
  std::vector<GalleyLetter> entries_;
  int since_line_end_ = 0;
};

}  // namespace zelk::style
