/*
 * Hands work to the GUI thread, joins path parts and scales pictures for the screen. The overloads
 * convert their input and leave the real work to one function.
 */
#include "foundation/qt/QtUtil.h"

#include <QDir>
#include <QGuiApplication>

void QtUtil::postToMainThread(const std::function<void()>& function) {
    // The application object lives in the GUI thread, and its thread decides between a direct and
    // a queued call.
    QMetaObject::invokeMethod(QCoreApplication::instance(), function, Qt::AutoConnection);
}

QString QtUtil::joinPaths(const QStringList& parts) {
    return QDir::cleanPath(parts.join(QDir::separator()));
}

QString QtUtil::joinPaths(const std::vector<std::string>& parts) {
    QStringList texts;
    for (const std::string& part : parts) texts << QString::fromStdString(part);
    return joinPaths(texts);
}

QString QtUtil::joinPathsVariant(const QList<QVariant>& parts) {
    QStringList texts;
    for (const QVariant& part : parts)
        if (const QString text = part.toString(); !text.isEmpty()) texts << text;
    return joinPaths(texts);
}

QPixmap QtUtil::scalePixmapToHeight(const QPixmap& pixmap, int height) {
    // A null pixmap has height 0, which the next line would divide by.
    if (pixmap.isNull()) return {};
    // Multiplying first keeps the precision: 300 x 200 at height 50 gives 300 * 50 / 200 = 75.
    return scalePixmapToFit(pixmap, QSize(pixmap.width() * height / pixmap.height(), height));
}

QPixmap QtUtil::scalePixmapToFit(const QPixmap& pixmap, const QSize& size) {
    const double ratio = qGuiApp->devicePixelRatio();
    const QSize pixels(static_cast<int>(ratio * size.width()), static_cast<int>(ratio * size.height()));
    QPixmap scaled = pixmap.scaled(pixels, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    scaled.setDevicePixelRatio(ratio);
    return scaled;
}
