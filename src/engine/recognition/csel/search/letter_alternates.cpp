/*
 * Deals with characters that share the class of "l" or otherwise look alike. cs_check_alternates
 * uses special prototypes to turn an "l" into "I" or "1"; cs_expand_alternates, called from
 * cs_work_finish, then spreads each remaining ambiguous candidate over the characters it may stand
 * for.
 */
#include "engine/recognition/csel/search/letter_alternates.h"

#include <algorithm>

#include "host/services/errors.h"

namespace zelk::csel {
namespace {

// What the library's alternate records stand for.
constexpr std::array alternates_of_l{ravlin('I'), ravlin('1')};

Ravlin sc_to_x(std::size_t record) { return alternates_of_l[record]; }

// How many alternate records may overrule an answer.
std::size_t cs_l_alt_count(Ravlin code, Mode mode) {
  return code == 'l' && mode == Mode::general ? alternates_of_l.size() : 0;
}

bool hasalts(Ravlin code, const cs_context_struct& context) {
  const bool foreign_i = code == 'I' && !context.in_language(code);
  switch (context.mode) {
    case Mode::general:
      return code == '1' || code == 'l' || foreign_i;
    case Mode::numeric:
      // An empty set also differs from the code alone, so getalts then returns nothing and the
      // candidate is dropped.
      return _xambiginlang(code, context.language, CharacterSet::numeric) != std::vector{code};
    case Mode::alphabetic:
      return code == 'l' || foreign_i;
    case Mode::verbatim:
      return false;
    default:
      s_halt(7302, "hasalts");
      return false;
  }
}

// Only for codes that have alternates.
std::vector<Ravlin> getalts(Ravlin code, const cs_context_struct& context) {
  if (context.mode == Mode::numeric) return _xambiginlang(code, context.language, CharacterSet::numeric);
  const bool cyrillic = is_cyrillic(context.language);
  std::vector<Ravlin> codes;
  // In general mode "l" gives "l", "I", "1" in a Latin language, but the Cyrillic capital and "1"
  // in a Cyrillic one. A "1" never turns into a capital, and a foreign "I" yields a capital only.
  if (code != 'I' && !cyrillic) codes.push_back(ravlin('l'));
  if (code != '1') codes.push_back(cyrillic ? Ravlin::cyrillic_capital_i : ravlin('I'));
  if (code != 'I' && context.mode == Mode::general) codes.push_back(ravlin('1'));
  return codes;
}

// Answers directly with the first prototype that covers the segment.
bool cs_proto_first(const std::vector<AlternatePrototype>& prototypes, Ravlin code, cs_work_struct& work) {
  for (const auto& [vector, radius] : prototypes) {
    const int margin = cs_proto_margin(radius, vector, work.probe.shape);
    // A margin of exactly 0 does not count as covered here, unlike in cs_test_class.
    if (margin >= 0) continue;
    work.answer_directly(code, AnswerSource::letter_alternate, {vector, radius, margin});
    return true;
  }
  return false;
}

bool answer_with_alternate(cs_work_struct& work, cs_context_struct& context) {
  if (context.recent_alternates.cs_history_b_match(work)) return true;
  const auto& records = context.library->alternates;
  // Runs backwards, so the "1" record is tried before the "I" record. The smaller size guards both
  // arrays, and with no records the loop does not run.
  for (std::size_t index = std::min(records.size(), alternates_of_l.size()); index-- > 0;) {
    if (!cs_proto_first(records[index], sc_to_x(index), work)) continue;
    // The history stores the work's direct answer, so this must follow the successful
    // cs_proto_first.
    context.recent_alternates.cs_history_add(work);
    return true;
  }
  return false;
}

}  // namespace

bool cs_is_l_alt(Ravlin code, Ravlin alternate, Mode mode) {
  // The order of arguments matters: `alternate` is the "l" that was answered and `code` the "I" or
  // "1" it may stand for. "l" itself is not its own alternate.
  return cs_l_alt_count(alternate, mode) > 0 && std::ranges::count(alternates_of_l, code) > 0;
}

void cs_check_alternates(cs_work_struct& work, cs_context_struct& context) {
  const auto has_records = [&](Ravlin code) { return cs_l_alt_count(code, context.mode) > 0; };
  if (work.direct) {
    if (has_records(work.direct->code)) answer_with_alternate(work, context);
    return;
  }
  if (!work.chosen_group) return;
  const ClassList& members = context.library->groups[*work.chosen_group].members;
  const bool holds_l =
      std::ranges::any_of(members, [&](ClassId id) { return has_records(context.shape_class(id).code); });
  if (!holds_l || !answer_with_alternate(work, context)) return;
  for (Candidate& candidate : work.candidates) {
    if (candidate.code == 'l') candidate.code = work.direct->code;
  }
  // The direct answer served only to carry the new code. Left in place, it would make
  // cs_work_finish replace all the group's candidates with this one.
  work.direct.reset();
}

void cs_expand_alternates(cs_work_struct& work, const cs_context_struct& context) {
  std::vector<Candidate> expanded;
  expanded.reserve(work.candidates.size() + alternates_of_l.size());
  for (Candidate candidate : work.candidates) {
    // Done before hasalts, so that the lookups below see the Cyrillic letter.
    if (candidate.code == 'o' && is_cyrillic(context.language)) candidate.code = Ravlin::cyrillic_o;
    if (!hasalts(candidate.code, context)) {
      expanded.push_back(candidate);
      continue;
    }
    for (const Ravlin code : getalts(candidate.code, context)) {
      // Alternates share score and rating, and the later sort is stable, so equal ones stay in the
      // order of getalts.
      expanded.push_back({code, candidate.score, candidate.rating});
    }
  }
  work.candidates = std::move(expanded);
}

}  // namespace zelk::csel
