// Trains the language model in rounds: the engine reads practice pages with the model it has, and the next model is
// fitted to what the answers should have been. The model decides which candidates come about, so one round is not
// enough.
#pragma once

#include <string>

namespace zelk::training {

struct LangpackTraining {
  std::string folder = "data";  // holds the classifiers and dictionaries, and receives the model
  int rounds = 5;               // the last renews only the word trees
  int pages = 900;              // in the largest round; the early ones take fewer
  int test_pages = 80;
  int workers = 4;
  bool resume = false;  // from the folder's model instead of the seed model
};

// Reports each round, and leaves in the folder the model that read the test pages best. Throws on failure.
void train_langpack(const LangpackTraining& options);

}  // namespace zelk::training
