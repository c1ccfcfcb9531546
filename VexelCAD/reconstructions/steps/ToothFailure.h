#pragma once

#include "foundation/Result.h"

/// The same failure, which tells the user its tooth. A cancel stays as it is.
tl::unexpected<Failure> OfTooth(int tooth, const Failure& failure);
