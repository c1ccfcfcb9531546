#pragma once

#include <QQuickImageProvider>
#include <QThreadPool>
#include <functional>

/// A picture from the address behind a provider's name; null when there is none. Any thread.
using QMLImageSource = std::function<QImage(const QString& id)>;

/// Answers QML's requests for pictures one after the other, on a thread of QML's own.
class QMLImageProvider : public QQuickImageProvider {
public:
    explicit QMLImageProvider(QMLImageSource source)
        : QQuickImageProvider(Image, ForceAsynchronousImageLoading), m_source(std::move(source)) {}
    QImage requestImage(const QString& id, QSize* size, const QSize& requested) override;

private:
    QMLImageSource m_source;
};

/// The same for pictures that take longer: others don't wait for them.
class QMLAsyncImageProvider : public QQuickAsyncImageProvider {
public:
    explicit QMLAsyncImageProvider(QMLImageSource source);
    /// Waits for the picture that is being made.
    ~QMLAsyncImageProvider() override { m_pool.clear(); }
    QQuickImageResponse* requestImageResponse(const QString& id, const QSize& requested) override;

private:
    QMLImageSource m_source;
    QThreadPool m_pool;
};

/// The program's icons: "name/rrggbb".
class IconImageProvider : public QQuickImageProvider {
public:
    IconImageProvider() : QQuickImageProvider(Pixmap) {}
    QPixmap requestPixmap(const QString& id, QSize* size, const QSize& requested) override;
};
