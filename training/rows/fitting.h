// Fits the weights of the judge that tells rows of text from entries that wrap.
#pragma once

#include <iosfwd>
#include <map>
#include <span>
#include <string>

#include "training/rows/drawn_rows.h"

namespace zelk::training {

// The share of true rows that the judge finds, by kind of table.
std::map<std::string, double> rows_found(std::span<const RowsSample> samples, int threads);

// Changes a few weights at a time, and keeps what helps. The judge has them until the program ends.
void fit_row_judge(std::span<const RowsSample> samples, int tries, int threads, std::ostream& log);

// The judge's source, with its weights as they are now. Throws when it lacks one.
std::string with_fitted_weights(std::string source);

}  // namespace zelk::training
