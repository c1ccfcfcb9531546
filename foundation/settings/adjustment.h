#pragma once

#include "foundation/Context.h"

namespace qv::internals {
int* ScreenAdjustment();
}

/// Whether sizes follow the primary screen: null or 0 means that they are fixed.
inline constexpr SharedPointerName<int, &qv::internals::ScreenAdjustment> doAdjustments;

/// 1 scales on screens of at least 1620 lines; any other mode is stored as it is.
void setAdjustment(int mode);
