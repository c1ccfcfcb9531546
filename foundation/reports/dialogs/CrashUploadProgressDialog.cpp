/*
 * Packs the files of a report on a worker thread and posts the archive to the server while a
 * dialog shows the progress. uploadAttachmentsExec starts the packing and blocks in the dialog's
 * event loop. A signal carries the archive's path back to the GUI thread, where uploadAttachment
 * sends it, and Finish turns the reply into the dialog's result. Failures go through the error
 * signal, which shows a message and then closes the dialog.
 */
#include "foundation/reports/dialogs/CrashUploadProgressDialog.h"

#include <QHttpMultiPart>
#include <QLabel>
#include <QNetworkReply>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include "foundation/paths/server.h"
#include "foundation/reports/CompressUtil.h"
#include "foundation/reports/CrashHandler.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"

namespace {

/// Empty when nothing may be sent there: a report holds patients' data.
QUrl UploadAddress(const QString& reportId) {
    const QUrl url(CrashHandler::serverAddress() + QString("/upload-item/%1").arg(reportId));
    return IsSafeAddress(url) ? url : QUrl();
}

}  // namespace

CrashUploadProgressDialog::CrashUploadProgressDialog(QWidget* parent)
    : QDialog(parent, Qt::Window | Qt::WindowTitleHint | Qt::WindowMinimizeButtonHint),
      m_action(new QLabel),
      m_bar(new QProgressBar),
      m_cancel(new QPushButton(tr("Cancel"))) {
    setObjectName("CrashUploadProgressDialog");
    setWindowTitle(tr("Quvero Crash Report"));
    resize(417, 161);
    auto* label =
        new QLabel(tr("A problem has been identified with Quvero. We will forward a report to the server for "
                      "the development team's analysis. We appreciate your patience."));
    label->setObjectName("label");
    label->setWordWrap(true);
    m_action->setObjectName("labelAction");
    m_bar->setObjectName("progressBar");
    m_bar->setTextVisible(false);
    // An empty range makes the bar show activity without a percentage until the first upload
    // progress sets a maximum.
    m_bar->setRange(0, 0);
    m_cancel->setObjectName("btnCancel");
    m_cancel->setEnabled(false);
    auto* layout = new QVBoxLayout(this);
    layout->setObjectName("verticalLayout");
    for (QWidget* widget : std::initializer_list<QWidget*>{label, m_action, m_bar, m_cancel}) layout->addWidget(widget);

    connect(m_cancel, &QPushButton::clicked, this, &CrashUploadProgressDialog::reject);
    // Both signals can be emitted by the worker thread. With the dialog as receiver Qt queues
    // them, so widgets and network are touched only on the GUI thread.
    connect(this, &CrashUploadProgressDialog::compressionFinished, this, &CrashUploadProgressDialog::uploadAttachment);
    connect(this, &CrashUploadProgressDialog::error, this, [this](const QString& text) {
        xError::ShowError(text, tr("Error"), false, this);
        // Calls the base class by name, because the override here only aborts a running upload and
        // would leave the dialog open.
        QDialog::reject();
    });
}

// The worker writes m_archive, so it has to be finished before that is read. The reply is
// disconnected so that it can't call into a dialog being destroyed. The archive's whole folder is
// removed, so it must hold nothing else.
CrashUploadProgressDialog::~CrashUploadProgressDialog() {
    m_tasks.clear();  // waits
    if (m_reply) m_reply->disconnect(this);
    if (!m_archive.isEmpty()) QFileInfo(m_archive).dir().removeRecursively();
}

void CrashUploadProgressDialog::showDialog() {
    m_action->setText(tr("Preparing crash report..."));
    open();
}

bool CrashUploadProgressDialog::uploadAttachmentsExec(XVexelProject project) {
    m_project = std::move(project);
    // The task reads the project from the member, which outlives this call's parameter.
    m_tasks.push_back(std::async(std::launch::async, [this] {
        const std::optional<QString> archive = CompressUtil::CompressQVProjectFiles(m_project.files);
        if (archive) m_archive = *archive;
        if (archive)
            emit compressionFinished(*archive, QString::fromStdString(m_project.id));
        else
            emit error(tr("Error compressing project files. The project will not be included."));
    }));
    // A quick task may emit before this loop runs; the queued signal waits for it and isn't lost.
    return exec() == Accepted;
}

void CrashUploadProgressDialog::uploadAttachment(const QString& archivePath, const QString& reportId) {
    auto* body = new QHttpMultiPart(QHttpMultiPart::FormDataType);
    auto* file = new QFile(archivePath, body);
    const QUrl url = UploadAddress(reportId);
    if (url.isEmpty() || !file->open(QIODevice::ReadOnly)) {
        // The file is a child of the body and goes with it. There is no reply yet that could own
        // them.
        delete body;
        emit error(tr("The report could not be sent: there is no safe connection to a report server."));
        return;
    }
    QHttpPart part;
    part.setHeader(QNetworkRequest::ContentTypeHeader, "application/octet-stream");
    part.setHeader(QNetworkRequest::ContentDispositionHeader,
                   R"(form-data; name="project_file"; filename="archive.zip")");
    part.setBodyDevice(file);
    body->append(part);
    QNetworkRequest request(url);
    request.setRawHeader("Vexel-Secret", ReadStringSetting("Reports", "UploadSecret", {}).toUtf8());
    m_reply = m_network.post(request, body);
    // The body and its open file must last as long as the transfer, so the reply takes them over.
    body->setParent(m_reply);

    connect(m_reply, &QNetworkReply::uploadProgress, this, [this](qint64 sent, qint64 total) {
        if (total <= 0) return;
        // In thousandths, because a large project's bytes don't fit the bar.
        m_bar->setMaximum(1000);
        // With 3 of 4 million bytes sent, the bar stands at 750 and the text says 75%. An unknown
        // total is reported as -1 and was skipped above.
        m_bar->setValue(static_cast<int>(sent * 1000 / total));
        m_action->setText(tr("Uploading crash report...(%1%)").arg(sent * 100 / total));
    });
    connect(m_reply, &QNetworkReply::finished, this, &CrashUploadProgressDialog::Finish);
    m_action->setText(tr("Uploading crash report..."));
    m_cancel->setEnabled(true);
}

void CrashUploadProgressDialog::Finish() {
    // This runs inside a signal of the reply, so it can't be deleted at once.
    m_reply->deleteLater();
    switch (m_reply->error()) {
        case QNetworkReply::NoError:
            return accept();
        case QNetworkReply::OperationCanceledError:
            return QDialog::reject();
        default:
            // The full text may name the server's address with the report's id.
            qWarning() << "Report upload failed:" << m_reply->error();
            emit error(tr("The report could not be sent. Please check your connection and try again later."));
    }
}

void CrashUploadProgressDialog::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    setWindowState((windowState() & ~Qt::WindowMinimized) | Qt::WindowActive);
    raise();
    activateWindow();
}

// Cancel and the Escape key both end here. Aborting makes the reply finish with
// OperationCanceledError, and Finish then closes the dialog without a message.
void CrashUploadProgressDialog::reject() {
    // While the files are being packed there is nothing to stop yet.
    if (m_reply && m_reply->isRunning()) m_reply->abort();
}
