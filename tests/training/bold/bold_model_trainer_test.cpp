/*
 * Compares the bold model's tables of faces with each other, and the stored samples with samples
 * measured anew from the fonts.
 */
#include "training/bold/bold_model_trainer.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace zelk::training {
namespace {

using style::BoldTable;

TEST(BoldModelTrainer, PartnerRowsAreOfOneFamily) {
  for (int number = 0; number < BoldTable::count; ++number) {
    const BoldTable table = BoldTable::numbered(number);
    const std::vector<std::string> faces = bold_model_faces(table);
    // The partner table differs in boldness alone; serif and italic stay the same.
    const std::vector<std::string> others = bold_model_faces({table.serif, !table.bold, table.italic});
    for (int row = 0; row < std::ssize(faces); ++row) {
      const std::optional<int> partner = style::partner_row(table, row);
      if (partner) {
        // The first four letters of the face names stand for the family. A partner row outside the
        // other table makes at() throw.
        EXPECT_EQ(faces[row].substr(0, 4), others.at(*partner).substr(0, 4));
      }
    }
  }
}

TEST(BoldModelTrainer, TheCommittedModelHoldsWhatItMeasures) {
  const BoldTable table{.serif = true, .bold = true};
  const std::vector<std::string> faces = bold_model_faces(table);
  const std::vector<style::BoldSample> samples = measure_bold_samples(std::span(faces).first(2), ravlin('H'), true);
  for (int column = 0; column < style::bold_model_sizes; ++column) {
    // The samples run through all sizes of one face before the next, so the first ones are those
    // of the first face.
    EXPECT_NEAR(samples[column].height, style::bold_model_cap_height(column), 1);
  }
  const std::optional<style::BoldModel> model = style::load_bold_model();
  ASSERT_TRUE(model);
  const auto stored = model->samples(table, *style::BoldModel::index_of(ravlin('H')));
  ASSERT_EQ(stored.size(), 11u * style::bold_model_sizes);
  // Only two of the 11 faces are measured, so only the start of the stored samples is compared.
  // Equality is exact: a change in drawing or measuring fails here until the model is made again.
  EXPECT_TRUE(std::ranges::equal(samples, stored.first(samples.size())));
}

}  // namespace
}  // namespace zelk::training
