#pragma once

#include <QString>

/// The look that the planner's dialog forms set while they are built. Most owners replace it by a
/// style sheet file.
QString DialogStyleSheet();
