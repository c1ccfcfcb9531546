#include "VexelOpen/browser/list/QMLImageProvider.h"

#include "foundation/widgets/Icons.h"

QImage QMLImageProvider::requestImage(const QString& id, QSize* size, const QSize& requested) {
    QImage image = m_source(id);
    if (!image.isNull() && requested.width() > 0 && requested.height() > 0)
        image = image.scaled(requested, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    if (size) *size = image.size();
    return image;
}

QPixmap IconImageProvider::requestPixmap(const QString& id, QSize* size, const QSize& requested) {
    const QColor colour('#' + id.section('/', 1));
    const QPixmap icon = IconPixmap(id.section('/', 0, 0), requested.isEmpty() ? QSize(24, 24) : requested,
                                    colour.isValid() ? colour : QColor(Qt::white));
    if (size) *size = icon.size();
    return icon;
}
