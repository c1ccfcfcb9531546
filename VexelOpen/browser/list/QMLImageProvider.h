#pragma once

#include <QQuickImageProvider>
#include <functional>

/// Answers QML's requests for pictures with a function, which is called on a thread of QML's own.
class QMLImageProvider : public QQuickImageProvider {
public:
    /// From the address behind the provider's name; null for an empty picture.
    using Source = std::function<QImage(const QString& id)>;
    explicit QMLImageProvider(Source source)
        : QQuickImageProvider(Image, ForceAsynchronousImageLoading), m_source(std::move(source)) {}
    QImage requestImage(const QString& id, QSize* size, const QSize& requested) override;

private:
    Source m_source;
};

/// The program's icons: "name/rrggbb".
class IconImageProvider : public QQuickImageProvider {
public:
    IconImageProvider() : QQuickImageProvider(Pixmap) {}
    QPixmap requestPixmap(const QString& id, QSize* size, const QSize& requested) override;
};
