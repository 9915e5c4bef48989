/*
 * Pairs translated languages with their prose and fonts, and weighs each so that its script group
 * keeps a fixed share.
 */
#include "training/langpack/foreign_sources.h"

#include "host/language/script_groups.h"

namespace zelk::training {
namespace {

// The six shares add up to 1.
double share_of_group(ScriptGroup group) {
  switch (group) {
    case ScriptGroup::western:
      return 0.22;
    case ScriptGroup::central_european:
      return 0.18;
    case ScriptGroup::turkish:
    case ScriptGroup::baltic:
      return 0.06;
    case ScriptGroup::greek:
      return 0.2;
    case ScriptGroup::cyrillic:
      return 0.28;
  }
  return 0;
}

}  // namespace

ForeignSources::ForeignSources() {
  for (const LANGUAGES language : translated_languages()) {
    sources_.push_back({TranslatedText(language), fonts_for(language, font_catalogue(FontSet::training)),
                        fonts_for(language, font_catalogue(FontSet::held_out))});
    const ScriptGroup group = script_group_of(language);
    // The lottery grows in step with `sources_`, as its draw is the index there. Two Baltic
    // languages would weigh 0.03 each.
    lottery_.add(share_of_group(group) / languages_of(group).size());
  }
}

// Picks again until the language is Western, so the shares play no part.
const ForeignSource& ForeignSources::western(Random& random) const {
  while (true) {
    const ForeignSource& source = random.pick(sources_);
    if (script_group_of(source.text.language()) == ScriptGroup::western) return source;
  }
}

}  // namespace zelk::training
