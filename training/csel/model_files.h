// Writes the shape classifier's data files. Both functions throw when a file cannot be written.
#pragma once

#include <string>

#include "training/csel/language_model.h"

namespace zelk::training {

// The one file that all languages share.
void write_normalisation_file(const std::string& folder);

// The class file, the directory and the pre-classifier of a language.
void write_language_files(const std::string& folder, RavlinLanguage language, const LanguageModel& model);

}  // namespace zelk::training
