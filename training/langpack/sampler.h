// Reads a practice page with the engine, and notes the true answer to every question that it asks of the model.
#pragma once

#include "training/langpack/practice_pages.h"
#include "training/langpack/samples.h"

namespace zelk::training {

// With the model that `langpack` holds. Throws when the engine fails on the page.
PageLesson learn_from(const PracticePage& page);

}  // namespace zelk::training
