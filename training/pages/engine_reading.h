// A scan as the engine reads it.
#pragma once

#include <memory>

#include "host/image/resample.h"
#include "host/language/languages.h"
#include "host/page/page.h"

namespace zelk::training {

// Frees what the engine keeps with a page, too.
struct PageDeleter {
  void operator()(CPage* page) const;
};

struct EngineReading {
  std::unique_ptr<CPage, PageDeleter> page;
  PageTransform to_scan;
};

// Throws when the engine fails.
EngineReading read_scan(const CImage& scan, const LanguageSet& languages);

}  // namespace zelk::training
