#pragma once

#include <QPixmap>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <string>
#include <vector>

/// Small conveniences over Qt.
namespace QtUtil {

/// Runs the function at once on the GUI thread, or hands it over from another one without waiting.
void postToMainThread(const std::function<void()>& function);

QString joinPaths(const QStringList& parts);
QString joinPaths(const std::vector<std::string>& parts);
/// Skips empty parts.
QString joinPathsVariant(const QList<QVariant>& parts);

/// Sharp on high-resolution screens: sizes are logical, the result has the screen's pixel ratio.
QPixmap scalePixmapToHeight(const QPixmap& pixmap, int height);
QPixmap scalePixmapToFit(const QPixmap& pixmap, const QSize& size);

}  // namespace QtUtil
