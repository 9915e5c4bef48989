// For the few inner loops that are written in x86 vector instructions. Each has a portable twin with the same results,
// which runs wherever the processor lacks them.
#pragma once

#if defined(__x86_64__) && defined(__GNUC__)
#define ZELK_X86_VECTORS 1
#define ZELK_AVX2 [[gnu::target("avx2")]]
#define ZELK_AVX512_VNNI [[gnu::target("avx512f,avx512bw,avx512vl,avx512vnni")]]
#include <immintrin.h>
#else
#define ZELK_X86_VECTORS 0
#endif

#include "host/base/threshold.h"

namespace zelk {

// 0 runs the portable twins on every processor, and 1 only such instructions as have registers of 256 bits.
inline INT_THRESHOLD use_vector_instructions{"use_vector_instructions", 2};

#if ZELK_X86_VECTORS
inline bool has_avx2() { return use_vector_instructions > 0 && __builtin_cpu_supports("avx2"); }
inline bool has_avx512_vnni() {
  return use_vector_instructions > 1 && __builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512vl") &&
         __builtin_cpu_supports("avx512vnni");
}
#endif

}  // namespace zelk
