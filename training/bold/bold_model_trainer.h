// Makes the bold model: draws each character in regular and bold faces at eleven sizes, and measures it as the engine
// measures a letter on a page.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/style/weight/bold_model.h"

namespace zelk::training {

// The faces of a table, in the order of its rows.
std::vector<std::string> bold_model_faces(style::BoldTable table);

// One sample for each face and size. A face that lacks the character repeats the row before it. Empty when the first
// face lacks it.
std::vector<style::BoldSample> measure_bold_samples(std::span<const std::string> faces, Ravlin code, bool serif);

// The file. It is the same in every run.
std::vector<std::uint8_t> train_bold_model();

}  // namespace zelk::training
