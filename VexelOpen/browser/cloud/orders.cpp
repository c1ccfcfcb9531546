// What BrowserCloud orders from production centres.

#include <QDesktopServices>
#include <QDir>
#include <QTemporaryDir>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/cloud/LiabilityForm.h"
#include "VexelOpen/browser/cloud/OrderPreview.h"
#include "VexelOpen/browser/list/MeshThumbnail.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/ProjectLoader.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "cloud/calls.h"
#include "cloud/transfers/ProjectContent.h"
#include "cloud/transfers/ProjectTransfer.h"
#include "foundation/cloud/OrderIds.h"
#include "foundation/cloud/ProductionOrders.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/paths/server.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/Succeeded.h"

/// The same project gives the same order, so that a try that was cut short goes on.
static QString OrderId(const QString& study, const QString& project) {
    // The id may depend on nothing but the two arguments. PlaceOrder looks it up in the list to
    // find out whether an earlier try has already created the order.
    return OrderIds::Hash(OrderIds::OfProject(study, project)).remove('-');
}

/// The portal reads the newer form only. The project itself stays as it is.
static Status CopyAsJson(const ProjectPlace& project, const QString& folder) {
    // The copy comes first, since the loop below loads and saves inside the target folder. The
    // folder of the project is only read.
    if (Status copied = InstallProject(project.folder, folder, project.name); !copied) return copied;
    // LoadAuto takes each part in the form in which it finds it, and saving to the same path
    // replaces it. The first part that fails ends the conversion, and the caller then doesn't use
    // the folder.
    for (const char* suffix : {".pr", ".stlinfo", ".mobile"}) {
        const QString path = folder + '/' + project.name + suffix;
        auto document = xVarororAzerudiDocument::LoadAuto(path);
        if (!document) return tl::unexpected(document.error());
        if (qstrcmp(suffix, ".mobile") == 0) document->forceDataInliningMode(DataInliningMode::Inline);
        if (Status saved = document->SaveProject(path); !saved) return saved;
    }
    return {};
}

// False means that the user declined or that the copy failed; in the second case the message has
// already been shown. On success the folder holds a complete copy that can be sent in place of the
// project.
static bool Convert(const ProjectPlace& project, const QString& folder, QWidget* front) {
    const QString title = BrowserCloud::tr("Project Format");
    const QString question =
        BrowserCloud::tr("Orders need the project in the format of Quvero Web. It stays as it is here.");
    const QStringList answers{BrowserCloud::tr("Convert and create order"), BrowserCloud::tr("Cancel")};
    if (xError::AskQuestion(question, title, answers, front) != 0) return false;
    // SaveProject is given no format, only a path. The format comes from this static setting,
    // which therefore has to be set before CopyAsJson runs.
    xVarororAzerudiDocument::SetSaveAsJson(true);
    const Status copied = RunWithProgress(title, [&](Job&) { return CopyAsJson(project, folder); });
    return Succeeded(copied, BrowserCloud::tr("Failed to convert project to JSON format"), front);
}

/// Sends the project, or the design alone. Gives the page on which the user fills in the rest of the order.
static Result<QJsonObject> SendOrdered(ssc::Client& client, KnownVersions& versions, const ProjectPlace& project,
                                       const QString& design, Job& job) {
    // An empty design stands for the whole project, here as in Preview and PlaceOrder.
    const bool isProject = design.isEmpty();
    const Status sent = isProject ? UploadProject(client, versions, project, job)
                                  : UploadDesign(client, versions, project.study, design, job);
    if (!sent) return tl::unexpected(sent.error());
    // This comes after the upload, because the files in its answer are searched below for the one
    // that was just sent.
    const auto there = client.Run(ssc::calls::CreateProject(project.study.id, project.study.patient), job);
    if (!there) return tl::unexpected(there.error());
    QJsonObject page{{"kind", "ZAZADAZ_PRESCRIPTION"}, {"eel", false}};
    // For a project the whole object is replaced, so nothing of the design's page remains in it.
    if (isProject) page = {{"kind", "ZAZADAZ_EMPTY_PRESCRIPTION"}, {"project", QString::number(there->id)}};
    // For a design only the last suffix is dropped from the file name: "crown.v2.stl" is looked up
    // as the cloud name of "crown.v2". If no file matches, the page is opened without a fileId,
    // which isn't treated as an error.
    const QString name = CloudFileName(isProject ? project.name : QFileInfo(design).completeBaseName());
    for (const ssc::ProjectFile& file : there->files)
        if (file.name == name) page["fileId"] = file.id;
    return page;
}

static QJsonObject PageOf(const ssc::PrescriptionOrder& order) {
    QJsonObject page{{"kind", "ZAZADAZ_PROJECT"}, {"presviaProjectId", QString::number(order.projectId)}};
    // A centre of 0 or less means that none has been chosen, and the page is then told nothing
    // about it.
    if (order.productionCenterId > 0) page["productionCenterId"] = order.productionCenterId;
    return page;
}

/// False when the user would rather not send it.
static bool Preview(const ProductionOrders::Order& order, const QString& patient, QWidget* front) {
    const bool isProject = order.design.isEmpty();
    const QStringList files =
        isProject ? ProjectFilesToSend(QDir::cleanPath(order.folder), order.project) : MeshesOf(order.design);
    // A project has a preview image of its own; for a design the first of its meshes is drawn.
    // Without a picture the form isn't shown, and the result is the same as when the user
    // declines.
    const auto picture = RunWithProgress(BrowserCloud::tr("Load Production Metadata"), [&](Job&) -> Result<QImage> {
        return isProject ? ProjectLoader::getProjectPreviewImage(order.folder, order.project)
                         : MeshThumbnail(MeshesOf(order.design).front());
    });
    return picture && OrderPreview{order.title, patient, files, *picture}.Confirm(front);
}

// Client and versions are parameters because two sessions use this: the user's own through
// ServePlanner, and that of a link through openLink. They must belong together, or the upload
// would be compared with the versions of another account.
Status UpdateOrder(ssc::Client& client, KnownVersions& versions, const CloudStudy& order, const QString& folder,
                   const QString& project) {
    // This record has only the name and the folder, which loadStepMobile needs to read the
    // project's type from disk. It is read inside the job, so the type is that of the project as
    // last saved.
    Project saved;
    saved.name = project;
    saved.projectDir = folder;
    const auto send = [&](Job& job) {
        return UploadProject(
            client, versions,
            {order, project, QDir::cleanPath(folder), ProjectLoader::loadStepMobile(saved).latestProjectTypeShort},
            job);
    };
    return RunWithProgress(BrowserCloud::tr("Uploading project to Zazadaz..."), send);
}

QWidget* BrowserCloud::Front() const {
    // Orders can start in the planner or in the list, so their dialogs belong to the planner's
    // window while it exists and otherwise to the browser's.
    return frmmainform ? frmmainform.data() : m_window;
}

// The hooks hold a pointer to this object until the destructor clears them. While a project from a
// link is open, openLink replaces them with its own.
void BrowserCloud::ServePlanner() {
    ProductionOrders& orders = ProductionOrders::installed();
    orders.user = [this]() -> std::optional<ProductionOrders::User> {
        // Without versions nobody is logged in, and the planner gets no user.
        if (!m_versions) return {};
        const ssc::User user = m_client.getSessionUser();
        return ProductionOrders::User{user.username, user.name, user.id};
    };
    orders.update = [this](const QString& study, const QString& folder, const QString& project) -> Status {
        // This copy keeps the versions alive until the upload is over, even if the user logs out
        // meanwhile and m_versions changes.
        const auto versions = m_versions;
        if (!versions) return Fail(Failure::Kind::BadInput, tr("You are logged out.").toStdString());
        return UpdateOrder(m_client, *versions, Whose(study), folder, project);
    };
    orders.begin = [this](const ProductionOrders::Order& order) {
        // The study is the folder above that of the project: "/data/1.2.3/Projects/" gives
        // "1.2.3". The path has to be cleaned first, since with the slash at its end dir() would
        // give "Projects" itself.
        const QString study = QFileInfo(QDir::cleanPath(order.folder)).dir().dirName();
        StudyModel* const listed = m_list.database().getStudyById(study);
        if (!listed) return;
        m_list.database().localLoadForStudy(listed);  // it may have been saved just now
        if (Preview(order, ReadableName(listed->study().patient_name), Front()))
            PlaceOrder(study, order.project, order.design);
    };
}

void BrowserCloud::order(const QString& studyId, const QString& projectName) {
    PlaceOrder(studyId, projectName, {});
}

// An order's own copy goes back to its order, and any other project starts a new one. The checks
// and questions come first, then the conversion if it is needed, then creating and sending in one
// job, and at last the page in the portal.
void BrowserCloud::PlaceOrder(const QString& studyId, const QString& projectName, const QString& design) {
    const ProjectDataModel* const project = Find(studyId, projectName);
    // Find also gives null when nobody is logged in. A project that is only in the cloud has no
    // files here to send.
    if (!project || !project->project().isHere) return;
    // The order's own copy goes where it came from.
    const bool isOrdered = project->order().projectName == studyId;
    // While the order may be edited, a whole project is an ordinary upload and needs no page. A
    // single design goes on below, since upload sends projects only.
    if (isOrdered && project->order().allowsUserEditing && design.isEmpty()) return upload(studyId, projectName);
    if (isOrdered && !project->order().allowsUserEditing) {
        xError::ShowError(tr("This order is currently set to a status that does not permit attachment uploads. Please "
                             "reach out your operator, to allow the order to be updated."),
                          tr("Attachments upload failed"), false, Front());
        return;
    }
    const auto& siblings = m_list.database().getStudyById(studyId)->projects();
    // One order with any project of this patient is enough for the question. An order's own copy
    // isn't asked about, as nothing new is created for it.
    if (!isOrdered &&
        std::any_of(siblings.begin(), siblings.end(), [](const ProjectDataModel* one) { return one->order().id; })) {
        const QString question =
            tr("A project for this patient has already been shared via ZazAdaz. Do you want to "
               "create a new order? If not, please contact your Production Center.");
        if (xError::ShowError(question, tr("Warning"), true, Front(), true) != 0) return;
    }
    QString made = projectName;
    // The name decides the id of the order. "Bridge" stays "Bridge" for the first order, but
    // becomes something like "Bridge_1700000000" when it already has one, so that the new order
    // doesn't fall on the old id. A design "crown.stl" adds "/crown", which keeps it apart from
    // the project.
    if (project->order().id) made += '_' + QString::number(QDateTime::currentSecsSinceEpoch());
    if (!design.isEmpty()) made += '/' + QFileInfo(design).completeBaseName();
    ProjectPlace place = PlaceOf(*project);
    // The folder is deleted when this method returns, so it must be declared out here, where it
    // outlasts the upload.
    const QTemporaryDir converted;
    // Only a whole project in the older form is converted. From here on the place points to the
    // copy, while study and name stay the same.
    if (design.isEmpty() && !project->qv6Project()) {
        if (!Convert(place, converted.path(), Front())) return;
        place.folder = converted.path();
    }
    // An order's own copy keeps its study id, so that the files reach the order that exists.
    if (!isOrdered) place.study.id = OrderId(studyId, made);
    // The last try may have ended in the middle.
    const StudyModel* const known = m_list.database().getStudyById(place.study.id);
    // If the list already shows this id as a cloud study, creating is skipped and only the sending
    // is repeated.
    const bool isBegun = known && known->isInCloud();
    const QJsonObject ordered = PageOf(project->order());
    const ssc::calls::NewOrder order{place.study.id, studyId, projectName, place.study.patient};
    const auto send = [&, versions = m_versions](Job& job) -> Result<QJsonObject> {
        // The empty Status counts as success, so an order that was begun before goes straight on
        // to the upload.
        if (Status created = isBegun ? Status() : m_client.Run(ssc::calls::CreateOrder(order), job); !created)
            return tl::unexpected(created.error());
        return SendOrdered(m_client, *versions, place, design, job);
    };
    const auto page = RunWithProgress(tr("Uploading attachments to the Zazadaz order"), send);
    if (!Succeeded(page, tr("Order creation failed"), Front())) return;
    const QString opened = tr("Attachments uploaded successfully, the portal has been opened in your browser.");
    // An existing order opens its own page, and a new one the page that SendOrdered has put
    // together.
    OpenServerPage(isOrdered ? ordered : *page,
                   tr("Attachments uploaded successfully, but the portal could not be opened, please contact support."),
                   opened);
}

void BrowserCloud::FetchProductionCenters() {
    m_client.Start<QByteArray>(ssc::calls::ProductionCenters(), this, [this](const Result<QByteArray>& answer) {
        // A failed request is passed over silently, and only a failure to store the answer is
        // shown. The models are updated only after the centres have been stored.
        if (answer && Succeeded(ProductionCenters::Store(*answer), tr("Cloud"), m_window))
            m_list.database().updateProductionCenters();
    });
}

void BrowserCloud::openOrder(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = Find(studyId, projectName);
    if (!project || !project->order().id) return;
    OpenServerPage(PageOf(project->order()), tr("Could not open Zazadaz project."));
}

void BrowserCloud::acceptRevision(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = Find(studyId, projectName);
    if (!project || !project->isRevised()) return;
    if (xError::ShowError(tr("Are you sure you want to accept this modification to the project?"),
                          tr("Zazadaz Order Revision"), true, m_window, true) != 0)
        return;
    // The order is copied into the job, which then doesn't depend on the model while it runs.
    const Status accepted = RunWithProgress(tr("Accepting revision"), [&, order = project->order()](Job& job) {
        return m_client.Run(ssc::calls::AcceptRevision(order), job);
    });
    // A cancel ends without a message or a refresh. After any other failure the study is still
    // read again, so that the list shows what the server has.
    if (!accepted && accepted.error().kind == Failure::Kind::Cancelled) return;
    xError::ShowError(accepted ? tr("Revision accepted") : tr("Error while accepting revision"),
                      accepted ? tr("Success") : tr("Error"), false, m_window);
    RefreshStudy(studyId);
}

/// A production centre gets a project only with the doctor's signature below it.
bool BrowserCloud::AcceptLiability(const ProjectDataModel& project) {
    const ssc::User user = m_client.getSessionUser();
    // The setting changes both dates. For 3 February 2025 the change is printed as 02/03/2025 or
    // 03.02.2025, and today's date as 02/03/2025 or 03/02/2025.
    const bool isMonthFirst = ReadIntegerSetting("MainSettings", "UseUSToothMap", 0) != 0;
    const CloudStudy whose = Whose(project.studyId());
    // The values are given by position, so their order must match the fields of LiabilityForm. A
    // user without a name signs with the user name.
    const LiabilityForm form{
        (user.name.isEmpty() ? user.username : user.name).trimmed(),
        ReadableName(m_list.database().getStudyById(whose.id)->study().patient_name),
        project.name(),
        project.lastModifiedDateTime().toString(isMonthFirst ? "MM/dd/yyyy, hh:mm:ss" : "dd.MM.yyyy, hh:mm:ss"),
        QDate::currentDate().toString(isMonthFirst ? "MM/dd/yyyy" : "dd/MM/yyyy"),
        ReadStringSetting("CompanyInfo", "Manufacturer", {})};
    const QString folder = m_list.database().studyFolder(whose.id) + "/Documents/";
    // The name depends on the project alone, so each new form for it goes to the same path.
    const QString file = folder + project.name() + "_liability.pdf", title = tr("Liability form");
    QDir().mkpath(folder);
    if (!Succeeded(form.Print(file), title, m_window)) return false;
    // The only button is View, so closing the question counts as a refusal, and nobody gets to
    // accept a form without having opened it.
    if (xError::AskQuestion(tr("A liability form has been created. Please review it by clicking on the View button."),
                            title, QStringList{tr("View")}, m_window) != 0)
        return false;
    // This hands the file to the system's viewer and doesn't wait for it to close. The next
    // question therefore stands beside the open form.
    QDesktopServices::openUrl(QUrl::fromLocalFile(file));
    if (xError::AskQuestion(tr("Please accept liability form by clicking on the Accept button."),
                            tr("Confirmation needed"), QStringList{tr("Accept"), tr("Refuse")}, m_window) != 0)
        return false;
    const Status sent = RunWithProgress(tr("Upload"), [&, versions = m_versions](Job& job) {
        return UploadFile(m_client, *versions, whose, file, "document", job);
    });
    // Acceptance counts only once the form is on the server. If the upload fails, the result is
    // the same as a refusal.
    return Succeeded(sent, title, m_window);
}
