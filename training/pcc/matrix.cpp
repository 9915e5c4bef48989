#include "training/pcc/matrix.h"

#include <algorithm>
#include <cstring>

#include "host/base/vectorised.h"

namespace zelk::training {
namespace {

using Lanes = float __attribute__((vector_size(64)));
constexpr int lanes = sizeof(Lanes) / sizeof(float);
constexpr int tile_rows = 4;
constexpr int tile_vectors = matrix_block / lanes;
constexpr int panel_depth = 128;  // a panel this deep stays in the first-level cache

struct View {
  const float* values;
  int row_step;
  int column_step;

  float at(int row, int column) const { return values[row * row_step + column * column_step]; }
  View from(int row, int column) const {
    return {values + row * row_step + column * column_step, row_step, column_step};
  }
};

View plain(const Matrix& matrix) { return {matrix.values.data(), matrix.columns, 1}; }
View transposed(const Matrix& matrix) { return {matrix.values.data(), 1, matrix.columns}; }

using Panel = float[panel_depth][matrix_block];

void add_tile(View a, const Panel& panel, int depth, float* product, int product_step) {
  Lanes sums[tile_rows][tile_vectors];
  for (int row = 0; row < tile_rows; ++row) {
    for (int i = 0; i < tile_vectors; ++i) {
      std::memcpy(&sums[row][i], product + row * product_step + i * lanes, sizeof(Lanes));
    }
  }
  for (int k = 0; k < depth; ++k) {
    for (int i = 0; i < tile_vectors; ++i) {
      Lanes b;
      std::memcpy(&b, panel[k] + i * lanes, sizeof b);
      for (int row = 0; row < tile_rows; ++row) sums[row][i] += a.at(row, k) * b;
    }
  }
  for (int row = 0; row < tile_rows; ++row) {
    for (int i = 0; i < tile_vectors; ++i) {
      std::memcpy(product + row * product_step + i * lanes, &sums[row][i], sizeof(Lanes));
    }
  }
}

ZELK_VECTORISED void multiply(View a, View b, int inner, Matrix& product) {
  std::ranges::fill(product.values, 0.f);
  alignas(Lanes) Panel panel;
  for (int start = 0; start < inner; start += panel_depth) {
    const int depth = std::min(panel_depth, inner - start);
    for (int column = 0; column < product.columns; column += matrix_block) {
      for (int k = 0; k < depth; ++k) {
        for (int i = 0; i < matrix_block; ++i) panel[k][i] = b.at(start + k, column + i);
      }
      for (int row = 0; row < product.rows; row += tile_rows) {
        add_tile(a.from(row, start), panel, depth, product.row(row) + column, product.columns);
      }
    }
  }
}

}  // namespace

void multiply(const Matrix& a, const Matrix& b, Matrix& product) { multiply(plain(a), plain(b), a.columns, product); }

void multiply_first_transposed(const Matrix& a, const Matrix& b, Matrix& product) {
  multiply(transposed(a), plain(b), a.rows, product);
}

void multiply_second_transposed(const Matrix& a, const Matrix& b, Matrix& product) {
  multiply(plain(a), transposed(b), a.columns, product);
}

}  // namespace zelk::training
