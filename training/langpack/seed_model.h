// A language model from rules of thumb. It reads clean pages, which lets a trainer gather the samples for a better one.
#pragma once

namespace zelk {
class LANGPACK;
}

namespace zelk::training {

// Replaces the model and chop_valuer's tree. They take effect once written and read back.
void fill_seed_model(LANGPACK& model);

}  // namespace zelk::training
