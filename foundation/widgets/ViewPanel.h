#pragma once

#include <QString>

/// Style of a frame that lies over a view. It has the theme's colours, as what stands on it does, and lets the view
/// shine through a little.
QString ViewPanelStyle(const QString& frame);
