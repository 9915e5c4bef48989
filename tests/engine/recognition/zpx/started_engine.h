// An engine that runs for the length of a test.
#pragma once

#include <gtest/gtest.h>

#include "engine/recognition/zpx/engine.h"

namespace zelk::test {

class StartedEngine : public testing::Test {
 protected:
  void SetUp() override { ASSERT_EQ(zpx_engine_start({}), 0); }
  void TearDown() override { zpx_engine_stop(); }
};

}  // namespace zelk::test
