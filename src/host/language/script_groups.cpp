/*
 * Maps languages to the groups that share a code page; the lists in languages_of are the one
 * source, which script_group_of searches and can_share_page relies on in turn.
 */
#include "host/language/script_groups.h"

#include <algorithm>

#include "host/language/alphabets.h"

namespace zelk {

CodePage code_page_of(ScriptGroup group) {
  using enum CodePage;
  // Indexed by the number of the group, so the order must be that of the enumerators in
  // ScriptGroup.
  constexpr CodePage pages[] = {western, central_european, turkish, greek, baltic, cyrillic};
  return pages[static_cast<int>(group)];
}

std::vector<LANGUAGES> languages_of(ScriptGroup group) {
  using enum LANGUAGES;
  switch (group) {
    case ScriptGroup::western:
      return {english, german,     french,  dutch,   norwegian, swedish,  finnish,
              danish,  portuguese, spanish, catalan, italian,   brazilian};
    case ScriptGroup::central_european:
      return {polish, czech, slovak, hungarian, slovenian, croatian, romanian};
    case ScriptGroup::turkish:
      return {turkish};
    case ScriptGroup::greek:
      return {greek};
    case ScriptGroup::baltic:
      return {estonian, latvian, lithuanian};
    case ScriptGroup::cyrillic:
      return {serbian, bulgarian, ukrainian, russian};
  }
  return {};
}

ScriptGroup script_group_of(LANGUAGES language) {
  for (const ScriptGroup group : script_groups) {
    if (std::ranges::count(languages_of(group), language) > 0) return group;
  }
  return ScriptGroup::western;
}

// Two different groups pass as soon as one is Latin: Russian goes with Polish but not with Greek.
// A language in no list counts as western, and so passes with any other.
bool can_share_page(LANGUAGES first, LANGUAGES second) {
  const ScriptGroup group = script_group_of(first);
  const ScriptGroup other = script_group_of(second);
  return group == other || is_latin(group) || is_latin(other);
}

}  // namespace zelk
