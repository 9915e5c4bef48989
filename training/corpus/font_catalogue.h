// The faces that we train on, by family. All are Latin text faces whose glyphs look like what their codes say.
#pragma once

#include <string>
#include <vector>

namespace zelk::training {

enum class Genre { book, serif, sans, typewriter, dots };  // `book`: revivals of metal type

// Held-out families have no clone among the others. No classifier is trained on them; the language model sees some.
// Receipts are printed in faces made of dots and in plain ones from among the training faces.
enum class FontSet { training, held_out, receipts };

struct FontEntry {
  std::string name;  // of the file, without its extension
  std::string family;
  Genre genre = Genre::serif;
  bool is_body_face = false;  // the upright, regular face, in which most text is set
  bool ascii_only = false;    // its other codes are not to be trusted
};

std::vector<FontEntry> font_catalogue(FontSet set);

}  // namespace zelk::training
