// Lets a later stage hang its own record on a region or a text line without the geometry knowing its type.
#pragma once

namespace zelk {

enum class EXTENDER_TYPE {
  page_maps = 0,        // TTBK_INFO
  region_blocking = 1,  // BK_REGN
  line_blocking = 2,    // BK_LINE
};

class EXTENDER {
 public:
  virtual ~EXTENDER() = default;

  EXTENDER_TYPE type() const { return type_; }

 protected:
  explicit EXTENDER(EXTENDER_TYPE type) : type_(type) {}
  EXTENDER(const EXTENDER&) = default;
  EXTENDER& operator=(const EXTENDER&) = default;

 private:
  EXTENDER_TYPE type_;
};

}  // namespace zelk
