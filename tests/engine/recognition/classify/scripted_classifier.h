// Classifiers that answer what a test tells them to, and note what they are asked.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/registry.h"

namespace zelk::test {

using Answers = std::vector<std::pair<char16_t, int>>;  // character and distance

struct Script {
  std::map<CLASSIFIER_NAME, Answers> answers;
  std::vector<CLASSIFIER_NAME> asked;
  std::u16string taught;
};

inline Script script;

template <CLASSIFIER_NAME name>
CLASSAPI& install_scripted(CLASS_MGR& registry) {
  const ClassifierCallbacks callbacks{.init = [](const ClassifierSetup&) { return name; },
                                      .adapt_to_pixels =
                                          [](const Glyph&, const CLASS_CH& accepted) {
                                            script.taught += accepted.get_str();
                                            return 0;
                                          },
                                      .classify_pixels =
                                          [](const Glyph&, CLASS_CH_LIST& answers) {
                                            script.asked.push_back(name);
                                            for (const auto& [ch, distance] : script.answers[name])
                                              answers.emplace_back(name, distance, ch);
                                          }};
  registry.slot(name).setup("scripted", nullptr, nullptr, 300, {}, callbacks);
  return registry.slot(name);
}

inline Answers choices_of(const CLUMPGRP& group) {
  Answers choices;
  for (const CLASS_CH& choice : group.choices) choices.emplace_back(choice.get_ch(), choice.distance);
  return choices;
}

}  // namespace zelk::test
