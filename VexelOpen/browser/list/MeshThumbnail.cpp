/*
 * Returns the preview saved beside a mesh if it loads, and otherwise has the planner's library
 * draw one.
 */
#include "VexelOpen/browser/list/MeshThumbnail.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLibrary>
#include <QTemporaryDir>

QImage MeshThumbnail(const QString& mesh) {
    const QFileInfo info(mesh);
    QString picture = info.path() + '/' + info.completeBaseName() + ".thumb.png";
    if (QImage saved(picture); !saved.isNull()) return saved;

    // The planner knows every kind of mesh. Its libraries are there by now or on their way.
    using Draw = int (*)(const char* mesh, const char* picture, int width, int height);
    // Looked up once for the whole run, so a failed lookup isn't repeated.
    static const auto draw = reinterpret_cast<Draw>(QLibrary::resolve(
        QCoreApplication::applicationDirPath() + "/../lib/libquvero_planner_start", "xGetSTLPreview"));
    const QTemporaryDir scratch;
    // A read-only folder can't keep the picture, so it is drawn in a temporary one and loaded
    // before that vanishes.
    if (!QFileInfo(info.path()).isWritable()) picture = scratch.filePath("disc.png");
    const bool isDrawn = draw && draw(mesh.toUtf8(), picture.toUtf8(), 500, 500) == 1;
    return isDrawn ? QImage(picture) : QImage();
}
