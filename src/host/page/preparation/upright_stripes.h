// A piece of the page with stripes, as if they stood upright.
#pragma once

#include <vector>

#include "host/page/preparation/edited_page.h"
#include "host/page/preparation/stripes.h"

namespace zelk {

// The piece is sheared, so that each of its pixels is one of the page's. It has a margin for the longest stripes and
// for those at either end.
class UprightStripes {
 public:
  UprightStripes(EditedPage page, const Stripes& stripes);

  // In 8 bits, also of a bilevel page. White beyond the page's end.
  const CImage& shades() const { return shades_; }
  int width() const { return shades_.width(); }
  int height() const { return shades_.height(); }
  double length() const { return stripes_.length; }

  // The columns with stripes, without the margins beside them.
  int first_column() const { return side_margin(); }
  int end_column() const { return width() - side_margin(); }
  // Of the stripes. It may lie outside the piece, for stripes may run off the page.
  int middle_row(int column) const;
  // From there to where the stripes are over for certain.
  int rows_to_ground() const { return static_cast<int>(stripes_.length / 2 + stripes_.doubtful_end); }
  // Whether the page goes on beyond the piece at either end of such a stroke.
  bool runs_on(int top, int bottom) const;

  void paint(int column, int row, int shade);  // on the page

 private:
  bool is_bilevel() const { return page_->bits_per_pixel() == 1; }
  double across_per_column() const { return lie_ ? stripes_.dy : stripes_.dx; }
  int side_margin() const { return 4 * margin_; }  // over a wide gap to the last bars
  int row_of(double across, double along) const;
  int across_at(int column, int row) const;
  int shade_at(int across, int row) const;
  void cut_out();
  void measure_lean(int width);

  EditedPage page_;
  const Stripes stripes_;
  const bool lie_;
  const int margin_;
  int left_ = 0;
  int top_ = 0;
  std::vector<double> lean_;  // of each column, beside that of the stripes on average
  CImage shades_;
};

}  // namespace zelk
