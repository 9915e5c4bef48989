// The little linear algebra that training a network needs, at the speed of the machine it runs on.
#pragma once

#include <cstddef>
#include <vector>

namespace zelk::training {

// Both sides of every matrix in a product are multiples of this.
inline constexpr int matrix_block = 64;

struct Matrix {
  Matrix() = default;
  Matrix(int rows, int columns) : rows(rows), columns(columns), values(static_cast<std::size_t>(rows) * columns) {}

  float* row(int index) { return values.data() + static_cast<std::size_t>(index) * columns; }
  const float* row(int index) const { return values.data() + static_cast<std::size_t>(index) * columns; }

  int rows = 0;
  int columns = 0;
  std::vector<float> values;
};

// `product` must have the right size already.
void multiply(const Matrix& a, const Matrix& b, Matrix& product);
void multiply_first_transposed(const Matrix& a, const Matrix& b, Matrix& product);
void multiply_second_transposed(const Matrix& a, const Matrix& b, Matrix& product);

}  // namespace zelk::training
