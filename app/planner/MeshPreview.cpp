/*
 * Reads a mesh, turns it into triangles, draws them and saves the picture, stopping with 0 at the
 * first step that fails.
 */
#include <QSaveFile>

#include "VexelCAD/io/meshes/MeshFiles.h"
#include "foundation/log/xLog.h"
#include "stllib/chooser/MeshPicture.h"

/// Draws a mesh file of any kind into a PNG file. 1 when that was written. Any thread.
extern "C" int xGetSTLPreview(const char* mesh, const char* picture, int width, int height) {
    const auto file = xFileUtils::ReadMeshFile(QString::fromUtf8(mesh));
    if (!file) {
        logging::xGlobalLogger::GetLogger()->WriteString(
            QString("No preview of %1: %2").arg(QString::fromUtf8(mesh), QString::fromStdString(file.error().text)),
            true);
        return 0;
    }
    const auto triangles = stllib::readStl(xFileUtils::LoadSTLToStreamData(file->mesh.get()));
    if (!triangles) return 0;
    const QImage image = stllib::drawPart(*triangles, {width, height}, QColor(208, 212, 218));
    // The data goes to a temporary file that replaces the target only on commit. If an earlier
    // step fails, an existing picture stays as it was.
    QSaveFile written(QString::fromUtf8(picture));
    return written.open(QIODevice::WriteOnly) && image.save(&written, "PNG") && written.commit();
}
