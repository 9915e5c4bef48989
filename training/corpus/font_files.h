// Where the font files are.
#pragma once

#include <string>

namespace zelk::training {

// The file of the font with this name, such as "NimbusRoman-Regular". Throws when there is none.
//
// Tests and benchmarks find only the fonts that every developer has, so that they draw the same glyphs on every
// machine. zelk-train asks for the others too.
std::string find_font_file(const std::string& name);
bool is_installed(const std::string& font);
void allow_training_fonts();
bool is_test_font(const std::string& name);

}  // namespace zelk::training
