#include "VexelOpen/browser/list/MeshThumbnail.h"

#include <QFileInfo>
#include <QSaveFile>

#include "stllib/chooser/MeshPicture.h"

QImage MeshThumbnail(const QString& mesh) {
    const QFileInfo info(mesh);
    const QString path = info.path() + '/' + info.completeBaseName() + ".thumb.png";
    if (QImage saved(path); !saved.isNull()) return saved;
    QFile file(mesh);
    if (!file.open(QIODevice::ReadOnly)) return {};
    const auto triangles = stllib::readStl(file.readAll());
    if (!triangles) return {};
    const QImage image = stllib::drawPart(*triangles, {500, 500}, QColor(208, 212, 218));
    // On a disc it is drawn each time.
    if (QSaveFile copy(path); copy.open(QIODevice::WriteOnly) && image.save(&copy, "PNG")) copy.commit();
    return image;
}
