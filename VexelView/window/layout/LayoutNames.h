#pragma once

#include <QString>

#include "VexelView/scene/ViewTypes.h"

/// The names under which settings and logs know layouts and desktop views.
QString GetStringFromLayoutType(TLayoutType type);
QString GetStringFromDesktopView(TDesktopView view);
