// Marks a function of plain integer loops to be compiled once more for wider vectors; the loader picks the copy.
// Such a function must not allocate or throw: GCC 12 lets no exception out of it, and the process would abort.
#pragma once

// The loader would pick before the thread sanitizer is set up.
#if defined(__x86_64__) && defined(__GLIBC__) && !defined(__clang__) && !defined(__SANITIZE_THREAD__)
#define ZELK_VECTORISED [[gnu::target_clones("arch=x86-64-v4", "avx2", "default"), gnu::flatten]]
#else
#define ZELK_VECTORISED
#endif
