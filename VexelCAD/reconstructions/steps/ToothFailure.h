#pragma once

#include "foundation/Result.h"

/// "Tooth 36", in the numbering of the user.
std::string ToothName(int tooth);

/// The same failure, which tells the user its tooth. A cancel stays as it is.
tl::unexpected<Failure> OfTooth(int tooth, const Failure& failure);
