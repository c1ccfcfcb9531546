/*
 * Turns the addresses in QML's image requests into pictures. The plain provider answers directly,
 * while the asynchronous one hands back a response at once and fills it from a pool thread.
 * Response and job share an Answer, whose mutex guards the way back to a response that may have
 * been deleted meanwhile.
 */
#include "VexelOpen/browser/list/QMLImageProvider.h"

#include <QMutex>

#include "foundation/widgets/Icons.h"

namespace {

// Both sides must be positive, or the picture keeps its own size. The proportions stay: 400x200
// asked for as 100x100 becomes 100x50.
QImage Fit(const QImage& image, const QSize& requested) {
    const bool isWanted = !image.isNull() && requested.width() > 0 && requested.height() > 0;
    return isWanted ? image.scaled(requested, Qt::KeepAspectRatio, Qt::SmoothTransformation) : image;
}

class QMLImageResponse : public QQuickImageResponse {
public:
    /// QML may drop the response while its picture is being made.
    struct Answer {
        QMutex mutex;
        QMLImageResponse* response;
        QImage image;
    };
    QMLImageResponse() { m_answer->response = this; }
    ~QMLImageResponse() override {
        // Waits while a job is delivering; afterwards the job finds null and tells nobody.
        const QMutexLocker lock(&m_answer->mutex);
        m_answer->response = nullptr;
    }
    const std::shared_ptr<Answer>& answer() const { return m_answer; }

    QQuickTextureFactory* textureFactory() const override {
        return QQuickTextureFactory::textureFactoryForImage(m_answer->image);
    }
    QString errorString() const override { return m_answer->image.isNull() ? "There is no picture." : QString(); }

private:
    const std::shared_ptr<Answer> m_answer = std::make_shared<Answer>();
};

}  // namespace

QImage QMLImageProvider::requestImage(const QString& id, QSize* size, const QSize& requested) {
    const QImage image = Fit(m_source(id), requested);
    if (size) *size = image.size();
    return image;
}

QMLAsyncImageProvider::QMLAsyncImageProvider(QMLImageSource source) : m_source(std::move(source)) {
    // Two jobs may run at once, so the source has to bear being called from two threads together.
    m_pool.setMaxThreadCount(2);
}

QQuickImageResponse* QMLAsyncImageProvider::requestImageResponse(const QString& id, const QSize& requested) {
    auto* const response = new QMLImageResponse;
    m_pool.start([this, id, requested, answer = response->answer()] {
        const QImage image = Fit(m_source(id), requested);
        const QMutexLocker lock(&answer->mutex);
        answer->image = image;
        // Tested and posted under the lock, so the response can't vanish in between. The queued
        // call lets the signal come from the response's own thread.
        if (answer->response)
            QMetaObject::invokeMethod(answer->response, &QQuickImageResponse::finished, Qt::QueuedConnection);
    });
    return response;
}

QPixmap IconImageProvider::requestPixmap(const QString& id, QSize* size, const QSize& requested) {
    // "name/ff0000" gives "#ff0000"; without a slash only "#" is left, which is no colour, and the
    // icon turns white.
    const QColor colour('#' + id.section('/', 1));
    const QPixmap icon = IconPixmap(id.section('/', 0, 0), requested.isEmpty() ? QSize(24, 24) : requested,
                                    colour.isValid() ? colour : QColor(Qt::white));
    if (size) *size = icon.size();
    return icon;
}
