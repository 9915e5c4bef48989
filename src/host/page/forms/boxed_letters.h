#pragma once

namespace zelk {

class CPage;

// Makes words of the letters that were written into the page's letter boxes, one in each. An empty box parts two words.
// They follow the label at the left of the row, if there is one.
void join_boxed_letters(CPage& page);

}  // namespace zelk
