// Pages of what an engine must not "correct": names that resemble words, abbreviations, codes, figures and signs. On
// them a look-alike or a dictionary word that wins against clear print shows at once.
#pragma once

#include <cstdint>
#include <vector>

#include "host/language/languages.h"
#include "training/corpus/font_catalogue.h"
#include "training/pages/rendered_page.h"

namespace zelk::training {

// The same seed gives the same page. Throws for a language that has no such text here.
RenderedPage things_page(LANGUAGES language, const std::vector<FontEntry>& fonts, std::uint64_t seed, float severity);

}  // namespace zelk::training
