// The dictionaries of the enabled languages.
#pragma once

namespace zelk {

class DICT_MGR {
 public:
  void clear();
};

extern DICT_MGR dict_mgr;

}  // namespace zelk
