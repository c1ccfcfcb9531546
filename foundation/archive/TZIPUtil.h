#pragma once

#include <QString>
#include <QVector>

/// ZIP archives behind the progress window. Both return 0 for success and 2 for failure.
namespace TZIPUtil {

/// Packs files and folders. The last argument has no effect.
int compress(const QVector<QString>& paths, const QString& archivePath, bool);
/// Afterwards every visible file in the folder can be read and written by its owner.
int decompress(const QString& archivePath, const QString& folder, bool showProgress);

}  // namespace TZIPUtil
