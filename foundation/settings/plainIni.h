#pragma once

#include <QMap>
#include <QString>

#include "foundation/Result.h"

/// Settings files that travel with patients. `QSettings` would build whatever object such a file describes; here all
/// values are texts.
namespace plainIni {

/// The values outside every section or in "General". Empty when the file can't be read; what isn't a text is left out.
QMap<QString, QString> Read(const QString& path);

/// Replaces the file by one that `QSettings` reads too.
Status Write(const QString& path, const QMap<QString, QString>& values);

}  // namespace plainIni
