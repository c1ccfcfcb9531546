#pragma once

/// Before a function: it is compiled for each of these abilities of processors too, and the program takes the best that
/// its processor knows.
#if defined(__x86_64__) && defined(__GNUC__) && !defined(__clang__) && !defined(__SANITIZE_THREAD__) && \
    !defined(__SANITIZE_ADDRESS__)
#define ML_CLONES(...) __attribute__((target_clones(__VA_ARGS__, "default")))
#else
#define ML_CLONES(...)
#endif
