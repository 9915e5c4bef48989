// Text as varied as what people print, to learn from it which character stands where.
#pragma once

#include <memory>
#include <string>

#include "host/language/languages.h"
#include "training/corpus/random.h"

namespace zelk::training {

// The witness of the text must not have read what the practice pages say, or the witness of the print would learn to
// trust it more than it deserves.
enum class TextShare { network, pages, all };

class PracticeText {
 public:
  // Reads Debian's texts and the dictionaries in `data_folder`; throws when one is missing.
  explicit PracticeText(const std::string& data_folder = "data");
  ~PracticeText();

  // A few sentences, or some lines of a form, a list, a table or a listing. A line feed ends a line that ends in print
  // too; sentences may be broken at any space.
  std::u16string passage(Random& random, TextShare share) const;
  // The same in one language; the manuals and listings are English. Old papers have no programs.
  std::u16string passage(Random& random, TextShare share, LANGUAGES language, bool may_be_program = true) const;

 private:
  struct Sources;
  std::unique_ptr<const Sources> sources_;
};

}  // namespace zelk::training
