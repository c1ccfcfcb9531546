// How BrowserCloud opens links from web pages.

#include <QDir>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/study/TLoader.h"
#include "cloud/UrlOpenContext.h"
#include "cloud/calls.h"
#include "cloud/transfers/ProjectContent.h"
#include "cloud/transfers/ProjectTransfer.h"
#include "foundation/cloud/ProductionOrders.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/paths/folders.h"
#include "foundation/paths/server.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/widgets/Succeeded.h"

namespace {

/// The record of the study, as whoever the link signs in may see it.
Result<ssc::Project> FindStudy(ssc::Client& client, const QString& studyId, Job& job) {
    // The page size also marks the end: pages count from 1, and a page with fewer than 200 records
    // is the last. With 450 studies the third page brings 50 and ends the search. With exactly 400
    // a third, empty page is needed to end it.
    constexpr int pageSize = 200;
    for (int page = 1;; ++page) {
        const auto got = client.Run(ssc::calls::Projects(page, pageSize), job);
        if (!got) return tl::unexpected(got.error());
        for (const ssc::Project& study : got->data)
            if (study.name == studyId) return study;
        if (got->data.size() < pageSize) return Fail(Failure::Kind::NotFound, "The server doesn't have this any more.");
    }
}

/// Apart from those in the patient list, where another copy of the same project may have been changed.
QString OwnVersions(const ssc::Client& client) {
    // Fetch and openLink both build their KnownVersions from this text, so what the download notes
    // is there again for the upload from the planner. Both do so only after the client has signed
    // in.
    return client.account() + " by link";
}

/// Fetches the project that the link names, and completes what opens it. Gives the study.
Result<ssc::Project> Fetch(ssc::Client& client, const QUrl& server, const UrlOpenContext& context, LoadRequest& request,
                           Job& job) {
    // The sign-in uses the token of the link. The kind of the failure is kept and only its text
    // replaced, so that a caller can still tell a cancelled job from a failed one.
    if (Status open = client.Open({server, {}, {}, context.serverLoginToken}, job); !open)
        return Fail(open.error().kind, context.type == UrlOpenContext::Type::Cloud
                                           ? "Could not open cloud project: login failed."
                                           : "Could not open Zazadaz project: login failed.");
    // The study's id in the link is compared with the name of the records, not with their numeric
    // id.
    const Result<ssc::Project> study = FindStudy(client, context.studyUID, job);
    if (!study) return tl::unexpected(study.error());
    // The folder is emptied first, so that nothing left by an earlier link can be taken for this
    // project below. Everything in request.projectFolder is lost, so the caller must name a folder
    // that holds nothing else.
    QDir scratch(request.projectFolder);
    if (!scratch.removeRecursively() || !scratch.mkpath("."))
        return Fail(Failure::Kind::Io, "The folder can't be written: " + scratch.path().toStdString());
    for (const ssc::ProjectFile& file : study->files) {
        if (file.name != CloudFileName(context.projectId)) continue;
        if (Status got = DownloadProject(client, study->name, file, scratch.path(), job); !got)
            return Fail(got.error().kind, "Could not open Zazadaz project: download failed.\n" + got.error().text);
        // The name on disk is looked up among the unpacked files instead of being taken from the
        // link. When there is none, the loop ends in the same NotFound as when the record lacks
        // the file.
        const auto name = xProjectFileUtil::ResolveProjectNameForOpen(scratch.path(), context.projectId);
        if (!name) break;
        request.projectFile = scratch.filePath(*name);
        const QString content = ContentOfProject(scratch.path(), *name, job);
        // The server's change date and the content as unpacked are noted together, before the
        // planner can change anything. Later transfers are compared with this state.
        KnownVersions versions(OwnVersions(client));
        if (Status noted = versions.Note(study->name, file.name, {file.file.changeDate, content}); !noted)
            return tl::unexpected(noted.error());
        const ssc::Patient& patient = study->patientData;
        // Trimming removes the space that is left when one of the names is missing: an empty first
        // name and "Doe" give "Doe". When both are missing, the request keeps its patient name as
        // it was.
        const QString whose = (patient.firstName + ' ' + patient.lastName).trimmed();
        if (!whose.isEmpty()) request.extra.patientName = whose;
        return study;
    }
    return Fail(Failure::Kind::NotFound, "Could not locate downloaded project files.");
}

}  // namespace

// Nothing goes to the server until the link has been parsed, its server compared with the
// configured one and the user asked. Fetch then fills in the request, and the planner gets it
// while the order hooks point to the link's session.
void BrowserCloud::openLink(const QUrl& link) {
    const std::optional<UrlOpenContext> context = UrlOpenContextParser::parse(link);
    const QString title = tr("Open project from a web page");
    if (!context) {
        xError::ShowError(tr("The URL is invalid."), title, false, m_window);
        return;
    }
    // Both addresses go through ServerApi, so that they are compared in the same form. This check
    // must stay ahead of Fetch, which hands the token to the server that the link names.
    const QUrl server = ServerApi(context->serverURL);
    if (!HasServer() || server != ServerApi()) {
        xError::ShowError(tr("The link leads to %1, which isn't the server of this program.").arg(server.host()), title,
                          false, m_window);
        return;
    }
    const QString question = tr("A web page wants to sign in to %1 and open a project from there. Do you want that?");
    xError::QtShowErrorConfig asks(title, true, m_window, true, false);
    asks.cautious = true;
    // Only the answer 0 means yes. Any other result leaves without a request.
    if (xError::ShowError(question.arg(server.host()), asks) != 0) return;

    LoadRequest request;
    request.isCommandLine = true;
    request.mode = EProjectSaveMode::DeepLink;
    request.projectFolder = getUserTempDir() + "tmp/zazadaz/";
    request.extra.cloudId = context->studyUID;
    // The user's own session stays as it is.
    ssc::Client client;
    const auto fetched = RunWithProgress(tr("Downloading project"),
                                         [&](Job& job) { return Fetch(client, server, *context, request, job); });
    if (Succeeded(fetched, tr("Error"), m_window)) {
        // The planner, which is open until this returns, sends it back as whom the link has signed in.
        KnownVersions versions(OwnVersions(client));
        ProductionOrders through;
        through.user = [&] {
            const ssc::User user = client.getSessionUser();
            return ProductionOrders::User{user.username, user.name, user.id};
        };
        through.update = [&](const QString&, const QString& folder, const QString& project) {
            // The order is sent to the study that was fetched. The study that the planner passes
            // is ignored, because the project lies in a temporary folder and not in that of a
            // study.
            return UpdateOrder(client, versions, {fetched->name, fetched->patientData}, folder, project);
        };
        // After the first swap the hooks of this link are installed and "through" holds the
        // earlier ones; the second swap puts those back. The hooks refer to local variables here,
        // so they must be out again before this method returns.
        std::swap(ProductionOrders::installed(), through);
        emit projectWanted(request);
        std::swap(ProductionOrders::installed(), through);
    }
    // This is reached after a failed download, too, so the link's session ends in either case.
    client.Close();
}
