#pragma once

#include "foundation/Context.h"
#include "foundation/Result.h"

/// Fills the user's data folder when it is new, points the context to it and to the patient database, and
/// opens the settings. A failure of these is told to the user; the program goes on.
Status OpenUserData(Context& context, const QString& home);
