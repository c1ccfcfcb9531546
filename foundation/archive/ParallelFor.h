#pragma once

// Qt's keyword is a member's name in oneTBB.
#pragma push_macro("emit")
#undef emit
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>
#pragma pop_macro("emit")
