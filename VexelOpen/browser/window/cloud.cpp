// How the cloud is reached from VexelOpen.

#include <QMenu>
#include <QTemporaryDir>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/import/ScanTypesDialog.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/list/SignalHandlers.h"
#include "VexelOpen/browser/window/TVexelOpenToolbar.h"
#include "VexelOpen/browser/window/VexelOpen.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/xError.h"

// Connects the cloud with the toolbar, the list and this window. The constructor calls it once,
// after m_cloud was made; a second call would double the connections, and each request would then
// run twice.
void VexelOpen::ServeCloud() {
    m_toolbar->ShowAccount(tr("Click to login"));
    connect(m_cloud, &BrowserCloud::stateChanged, m_toolbar, &TVexelOpenToolbar::ShowAccount);
    connect(m_cloud, &BrowserCloud::settingsWanted, this, &VexelOpen::showSettings);
    connect(m_cloud, &BrowserCloud::projectWanted, this, &VexelOpen::LoadFiles);
    connect(m_toolbar->accountButton(), &TButton::clicked, this, [this] {
        // The menu is filled anew at each click, so it fits the state of that moment. It can live
        // on the stack because exec() waits for the choice.
        QMenu menu(m_toolbar);
        m_cloud->fillMenu(menu);
        menu.exec(m_toolbar->accountButton()->mapToGlobal(m_toolbar->accountButton()->rect().bottomLeft()));
    });
    // Queued, so the cloud starts only after the list's handler has returned to the event loop. A
    // slot that asks questions or changes the list then doesn't run in the middle of the click
    // that caused it. The signals' arguments are copied for this, so their types must be known to
    // Qt's meta-type system.
    const auto serve = [&](const auto* sender, auto signal, auto slot) {
        connect(sender, signal, m_cloud, slot, Qt::QueuedConnection);
    };
    serve(&m_list->projects(), &ProjectSignalHandler::uploadProject, &BrowserCloud::upload);
    serve(&m_list->projects(), &ProjectSignalHandler::downloadProject, &BrowserCloud::download);
    serve(&m_list->projects(), &ProjectSignalHandler::shareProject, &BrowserCloud::share);
    serve(&m_list->projects(), &ProjectSignalHandler::transferOwnership, &BrowserCloud::transferOwnership);
    serve(&m_list->projects(), &ProjectSignalHandler::shareAsPro, &BrowserCloud::shareAsPro);
    serve(&m_list->projects(), &ProjectSignalHandler::shareWithThirdParty, &BrowserCloud::shareWithThirdParty);
    serve(&m_list->projects(), &ProjectSignalHandler::sendToZazadaz, &BrowserCloud::order);
    serve(&m_list->projects(), &ProjectSignalHandler::openInZazadaz, &BrowserCloud::openOrder);
    serve(&m_list->projects(), &ProjectSignalHandler::acceptRevision, &BrowserCloud::acceptRevision);
    serve(&m_list->studies(), &StudySignalHandler::uploadStudy, &BrowserCloud::uploadStudy);
    serve(&m_list->studies(), &StudySignalHandler::shareStudy, &BrowserCloud::shareStudy);
    serve(&m_list->studies(), &StudySignalHandler::openChat, &BrowserCloud::openChat);
    serve(&m_list->studies(), &StudySignalHandler::openCloudStudy, &BrowserCloud::openStudyPage);
    serve(&m_list->series(), &SeriesSignalHandler::uploadSeries, &BrowserCloud::uploadSeries);
    serve(&m_list->files(), &FileSignalHandler::uploadFile, &BrowserCloud::uploadFile);
    serve(&m_list->files(), &FileSignalHandler::downloadFile, &BrowserCloud::downloadFile);
    // Fetched images take the same way as images chosen by hand, with the folder as the only
    // source. This connection isn't made by `serve`, so within one thread the import runs before
    // the signal returns.
    connect(m_cloud, &BrowserCloud::imagesFetched, this,
            [this](const QString& folder, const QString& study) { importSources({folder}, study); });
    // This only stores the flag; the portals' entries follow when the import menu is next opened
    // for a patient.
    connect(m_cloud, &BrowserCloud::onlineChanged, m_toolbar, &TVexelOpenToolbar::SetOnline);
    // Last, so that what signing in reports about state and connection finds its receivers
    // connected.
    m_cloud->signInAgain();
}

// One folder takes the case as fetched, the other the scans that the user picks from it. The chain
// stops at the first step that fails, and without a cloud it gives false at once. Both folders are
// deleted on return, so the import has to be done with the files by then, which is why it is
// called directly and not queued.
bool VexelOpen::importFromPortal(const QString& portal, const QString& targetStudy) {
    const QTemporaryDir folder, chosen;
    return m_cloud && m_cloud->fetchCase(portal, folder.path()) &&
           Succeeded(ChooseScans(folder.path(), chosen.path(), this), tr("Import"), this) &&
           importSources({chosen.path()}, targetStudy);
}

void VexelOpen::openLink(const QString& link) {
    // Returning here keeps the message below for the case without a cloud.
    if (m_cloud) return m_cloud->openLink(QUrl(link));
    xError::ShowError(tr("This program works without a cloud server. Its address belongs into the settings."),
                      tr("Open project from a web page"), false, this);
}
