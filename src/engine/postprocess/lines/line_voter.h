// Weighs the lines that the host found against the rules that the engine's regions hold.
#pragma once

#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/postprocess/lines/vote_records.h"

namespace zelk {

class CLineVoter {
 public:
  // The page must have its bilevel image; it is not changed.
  explicit CLineVoter(const CPage& page);

  void Vote(const POLY_BASE_LIST& tree);
  // The accepted lines; of two solid ones that lie on each other, the longer.
  std::vector<RLINE> result() const;

 private:
  struct Lines {
    DirectedPage page;
    VoteLineList records;
    VoteGroups groups;
  };

  // Answers whether the regions hold any rule.
  bool CollectCandidates(const POLY_BASE_LIST& tree);
  void add_record(const RLINE& line, VoteState state);

  const CPage& page_;
  Lines horizontal_;
  Lines vertical_;
};

}  // namespace zelk
