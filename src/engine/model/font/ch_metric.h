// The running mean and spread of one measure of a font.
#pragma once

namespace zelk {

// A weak sample is a default that stands in until something has really been measured.
struct CH_METRIC {
  float mean = 0;
  int count = 0;  // -k: holds only k weak samples
  float reference = 0;
  float spread = 0;  // sample standard deviation
  double sum_of_squares = 0;

  static CH_METRIC estimate(double value);  // one weak sample

  bool measured() const { return count > 0; }
  void clear() { *this = {}; }

  // Returns the new count. The first real sample discards the weak ones.
  int add(double sample, bool weak = false);
  CH_METRIC& operator+=(const CH_METRIC& other);
};

}  // namespace zelk
