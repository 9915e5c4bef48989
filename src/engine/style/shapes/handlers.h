// The shape handlers. Where a slant or a serif can be seen depends on the letter: the left stem of a "B", the foot of a
// "T". So each handler knows one character, or a few of one shape. It first makes sure that the glyph looks like them,
// since a misread or damaged letter would give a wrong answer, and then reports what its letters can show.
//
// In their tests, directions and turns are in degrees, and a negative turn is a hollow; `of_rows` takes and
// `percent_of` gives percent, as do the shares of rows. Other lengths are pixels of a glyph that was halved until it
// fits into 64 x 64.
#pragma once

#include "engine/style/shapes/shape_context.h"

namespace zelk::style {

// capitals.cpp
Verdict shape_A(const LetterShapeContext& shape);
Verdict shape_B(const LetterShapeContext& shape);
Verdict shape_D(const LetterShapeContext& shape);
Verdict shape_E(const LetterShapeContext& shape);
Verdict shape_F(const LetterShapeContext& shape);
Verdict shape_H(const LetterShapeContext& shape);
Verdict shape_K(const LetterShapeContext& shape);
Verdict shape_L(const LetterShapeContext& shape);
Verdict shape_M(const LetterShapeContext& shape);
Verdict shape_N(const LetterShapeContext& shape);
Verdict shape_R(const LetterShapeContext& shape);
Verdict shape_T(const LetterShapeContext& shape);
// For any letter that stands on one stem, with and without its slant. No character is given to them.
Verdict shape_extra_a(const LetterShapeContext& shape);
Verdict shape_extra_b(const LetterShapeContext& shape);

// digits.cpp
Verdict shape_0Oo(const LetterShapeContext& shape);
Verdict shape_2(const LetterShapeContext& shape);
Verdict shape_4(const LetterShapeContext& shape);
Verdict shape_5(const LetterShapeContext& shape);
Verdict shape_dollar(const LetterShapeContext& shape);

// single_stroke.cpp
Verdict shape_1Il(const LetterShapeContext& shape);

// bowls.cpp
Verdict shape_b(const LetterShapeContext& shape);
Verdict shape_d(const LetterShapeContext& shape);
Verdict shape_Pp(const LetterShapeContext& shape);
Verdict shape_q(const LetterShapeContext& shape);

// curves.cpp
Verdict shape_Cc(const LetterShapeContext& shape);
Verdict shape_e(const LetterShapeContext& shape);
Verdict shape_Ss(const LetterShapeContext& shape);

// stems.cpp
Verdict shape_f(const LetterShapeContext& shape);
Verdict shape_ij(const LetterShapeContext& shape);
Verdict shape_r(const LetterShapeContext& shape);
Verdict shape_t(const LetterShapeContext& shape);

// arches.cpp
Verdict shape_h(const LetterShapeContext& shape);
Verdict shape_k(const LetterShapeContext& shape);
Verdict shape_m(const LetterShapeContext& shape);
Verdict shape_n(const LetterShapeContext& shape);
Verdict shape_Uu(const LetterShapeContext& shape);

// forks.cpp
Verdict shape_Ww(const LetterShapeContext& shape);
Verdict shape_Yy(const LetterShapeContext& shape);

}  // namespace zelk::style
