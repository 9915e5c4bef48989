// Follows the marks in a page's content stream, which tie what is drawn to the document's structure tree.
#pragma once

#include <Object.h>

#include <string_view>
#include <vector>

namespace zelk::pdf {

// A marked-content identifier of the page, from 0, or one of these.
using Mark = int;
inline constexpr Mark unmarked = -1;
inline constexpr Mark artifact = -2;  // declared to be outside the structure, as a running head is

class MarkStack {
 public:
  void begin(std::string_view name, const Dict* properties) {
    Mark mark = name == "Artifact" ? artifact : current();
    if (int identifier = 0; properties && properties->lookupInt("MCID", nullptr, &identifier) && identifier >= 0) {
      mark = identifier;
    }
    open_.push_back(mark);
  }
  void end() {
    if (!open_.empty()) open_.pop_back();
  }
  Mark current() const { return open_.empty() ? unmarked : open_.back(); }

 private:
  std::vector<Mark> open_;
};

}  // namespace zelk::pdf
