// The pages on which the language model is trained: old books, office papers and typescripts, as scanners deliver them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/image/image.h"
#include "host/image/resample.h"
#include "host/language/languages.h"
#include "training/langpack/english_pages.h"
#include "training/langpack/foreign_sources.h"

namespace zelk::training {

enum class PageKind { old_book, office, mixed };
inline constexpr int page_kind_count = 3;
PageKind kind_of_page(std::uint64_t seed);

struct PracticePage {
  PageKind kind = PageKind::mixed;
  LanguageSet languages{LANGUAGES::english};
  bool has_dictionary = true;
  RenderedPage printed;
  CImage scan;
  PageTransform scan_to_print;
};

// A page of this kind in one of the fonts, still without its title.
PageDesign design_for(PageKind kind, std::vector<FontEntry> fonts, Random& random);
// Scans what is printed, as paper of this kind is.
void scan(PracticePage& page, float em_pixels, Random& random);
CImage as_image(const GreyImage& grey);

class PracticePages {
 public:
  // Throws when a text or a font is not installed.
  PracticePages();

  // The same seed gives the same page. Training pages use the held-out families too, since those show how the
  // classifiers fare on type that they have never seen; so a page for measuring differs by its seed alone.
  PracticePage page(std::uint64_t seed) const;

 private:
  EnglishPages english_;
  ForeignSources foreign_;
  std::vector<FontEntry> known_fonts_;
  std::vector<FontEntry> unseen_fonts_;
};

}  // namespace zelk::training
