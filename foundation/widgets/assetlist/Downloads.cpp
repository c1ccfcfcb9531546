/*
 * Runs a modal dialog that lists the names on offer and fetches the chosen ones on one worker
 * thread. A click goes from the list to Fetch, which starts a job; the job's progress and its end
 * are posted back to the dialog's thread, so m_running, m_fetched and the widgets are touched
 * there alone. End then fills the list anew. The names fetched by then are given back once the
 * dialog closes.
 */
#include "foundation/widgets/assetlist/Downloads.h"

#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QThreadPool>
#include <QVBoxLayout>
#include <map>
#include <memory>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/assetlist/STLListWidget.h"

namespace {

class DownloadsDialog : public QDialog {
public:
    DownloadsDialog(const Downloads& downloads, QWidget* parent)
        : QDialog(parent),
          m_downloads(downloads),
          m_search(Named(new QLineEdit, "edtSearch")),
          m_list(Named(new STLListWidget, "downloadList")) {
        setObjectName("downloadsDialog");
        setWindowTitle(downloads.title);
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(20, 16, 20, 16);
        column->setSpacing(12);
        m_search->setPlaceholderText(QObject::tr("Search"));
        column->addWidget(m_search);
        auto* const none = new QLabel(QObject::tr("Everything that the server offers is here already."));
        none->setVisible(downloads.names.isEmpty());
        column->addWidget(none);
        column->addWidget(m_list, 1);
        auto* const close = Named(new QPushButton(QObject::tr("Close")), "closeButton");
        // An auto-default button would be pressed by Return in the search field and close the
        // dialog.
        close->setAutoDefault(false);
        column->addWidget(close, 0, Qt::AlignRight);
        connect(close, &QPushButton::clicked, this, &QDialog::accept);
        connect(m_search, &QLineEdit::textChanged, this, [this] { Search(); });
        // The list goes on with the row after it has told.
        connect(
            m_list, &STLListWidget::downloadClicked, this, [this](const QString& name) { Fetch(name); },
            Qt::QueuedConnection);
        // Fetches run one after another; those that wait show an empty progress bar.
        m_workers.setMaxThreadCount(1);
        resize(adjustWidth(520), adjustHeight(560));
        Fill();
    }
    ~DownloadsDialog() override {
        // The jobs are told to stop before the wait, which blocks until the workers are done with
        // this and m_downloads.
        for (const auto& [name, job] : m_running) job->Cancel();
        m_workers.waitForDone();
    }

    const QStringList& Fetched() const { return m_fetched; }

private:
    void Fill() {
        m_list->clear();
        for (const QString& name : m_downloads.names) {
            m_fetched.contains(name) ? m_list->addTextItem(name) : m_list->addRemoteItem(name);
            // A new row has no progress yet; without this a running fetch would show a download
            // button until its next report.
            if (m_running.count(name)) m_list->updateRemoteItemProgress(name, 0);
        }
        Search();
    }
    void Search() {
        m_search->text().trimmed().isEmpty() ? m_list->RemoveFilter() : m_list->ApplyFilter(m_search->text());
    }
    void Fetch(const QString& name) {
        if (m_running.count(name) || m_fetched.contains(name)) return;
        const auto job = std::make_shared<Job>([=, this](double part) {
            QMetaObject::invokeMethod(this, [=, this] {
                if (m_running.count(name)) m_list->updateRemoteItemProgress(name, static_cast<float>(part));
            });
        });
        m_running[name] = job;
        m_list->updateRemoteItemProgress(name, 0);
        // The worker's own copy of job keeps it alive whatever happens to the one in m_running.
        m_workers.start([=, this] {
            const Status got = m_downloads.fetch(name, *job);
            QMetaObject::invokeMethod(
                this, [=, this] { End(name, got); }, Qt::QueuedConnection);
        });
    }
    void End(const QString& name, const Status& got) {
        // Erased before Fill, so that a failed name gets its button back and can be fetched again,
        // while a fetched one becomes plain text.
        m_running.erase(name);
        if (got) m_fetched << name;
        Fill();
        Succeeded(got, m_downloads.title, this);
    }

    const Downloads& m_downloads;
    QLineEdit* const m_search;
    STLListWidget* const m_list;
    std::map<QString, std::shared_ptr<Job>> m_running;
    QStringList m_fetched;
    QThreadPool m_workers;
};

}  // namespace

QStringList ShowDownloads(const Downloads& downloads, QWidget* parent) {
    DownloadsDialog dialog(downloads, parent);
    dialog.exec();
    return dialog.Fetched();
}
