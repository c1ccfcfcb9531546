#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xGUI.h"

bool xDocument::ExistsProject(const QString& folder, const QString& name, std::optional<TMode> mode) const {
    return xLoadSaveProject(folder, name, mode.value_or(GetMode())).Exists();
}

bool xDocument::DeleteProject(const QString& folder, const QString& name) {
    const xLoadSaveProject project(folder, name, GetMode());
    m_unreadable.erase(project.GetProjectFileName());
    return project.Delete();
}

void xDocument::Announce() {
    if (!GetDocumentState()) return;
    GetDocumentState()->NotifyObjectsChange(nullptr, TVisualObjectEvent::Changed, -1);
    GetDocumentState()->NotifyReconstructionsChange(nullptr);
    GetDocumentState()->SceneRepaint(true);
}

Status xDocument::LoadProject(const QString& folder, const QString& name, bool fromPlan) {
    xLoadProject project(folder, name, GetMode());
    const QString file = project.GetProjectFileName();
    const bool exists = project.Exists();
    DocumentContent next;
    next.mode = GetMode();
    const Status read = project.Open(false).and_then([&]() -> Status {
        QDomDocument description;
        if (!description.setContent(project.GetProjectBuffer()))
            return Fail(Failure::Kind::BadFile, QObject::tr("The project can't be read: %1").arg(file).toStdString());
        return next.Read(description, &project);
    });
    if (!read) {
        // Saving over it would destroy what may still be rescued.
        if (exists) m_unreadable.insert(file);
        return read;
    }
    m_unreadable.erase(file);
    m_loadWarning.clear();
    if (project.GetMajorVersion() >= 3 && !project.IsPairMatching())
        m_loadWarning = QObject::tr("Project is corrupted! (Error 1)\nPlease contact technical support.");

    ClearProject(false);
    m_content = std::move(next);
    if (GetDocumentState()) GetDocumentState()->NotifyProjectReadFinished(&project);
    OnObjectsChange(nullptr, TVisualObjectEvent::Changed, -1);
    Announce();
    ShowStoredCamera();
    SetProjectState(fromPlan ? TProjectState::Changed : TProjectState::Clean);
    return {};
}

Status xDocument::SaveProject(const QString& folder, const QString& name, bool fromPlan) {
    const bool compress = xGUI::ReadGlobalIntegerSetting("MainSettings", "CAD_PROJECT_COMPRESSION_ON", 0) == 1;
    xSaveProject project(folder, name, GetMode(), compress);
    if (m_unreadable.count(project.GetProjectFileName()))
        return Fail(Failure::Kind::BadFile, QObject::tr("The project in this place couldn't be read, so it isn't "
                                                        "replaced. Save under another name.")
                                                .toStdString());
    if (Status opened = project.Open(); !opened) return opened;
    if (GetDocumentState()) GetDocumentState()->NotifyProjectSavingStateChange(TProjectSavingState::eBEGIN);
    StoreCamera();
    QDomDocument description;
    xSerializeLibrary::CreateProcessingInstruction(description);
    QDomElement root = description.createElement("Quvero");
    description.appendChild(root);
    xSerializeLibrary::SetTimestamp(root);
    xSerializeLibrary::SetVersion(root);
    root.setAttribute("VersionString", xGUI::GetVersionInfoString());
    m_content.Write(description, root, &project);
    // Everything is copied by now; the rest takes its time on a worker.
    SetProjectState(TProjectState::Changing);
    const Status written = RunWithProgress(QObject::tr("Saving Data"),
                                           [&](Job&) {
                                               project.AddProject(description.toByteArray(1));
                                               return project.Close();
                                           },
                                           {.cancelable = false});
    if (GetDocumentState()) GetDocumentState()->NotifyProjectSavingStateChange(TProjectSavingState::eEND);
    if (!written)
        SetProjectState(TProjectState::Changed);
    else if (GetProjectState() == TProjectState::Changing)  // nobody changed anything meanwhile
        SetProjectState(fromPlan ? TProjectState::Stored : TProjectState::Clean);
    return written;
}

void xDocument::StoreCamera() {
    xView* view = GetViewLayout() ? GetViewLayout()->GetView(TViewMode::View3D) : nullptr;
    xCameraInterface* camera = view ? view->GetCamera() : nullptr;
    if (!camera) return;
    auto& stored = m_content.camera.emplace();
    camera->GetFocalPoint(stored.focalPoint.data());
    camera->GetPosition(stored.position.data());
    camera->GetViewUp(stored.viewUp.data());
    stored.viewAngle = camera->GetViewAngle();
    stored.distance = camera->GetDistance();
    stored.parallelScale = camera->GetParallelScale();
}

void xDocument::ShowStoredCamera() const {
    xView* view = GetViewLayout() ? GetViewLayout()->GetView(TViewMode::View3D) : nullptr;
    if (!view || !m_content.camera) return;
    const auto& stored = *m_content.camera;
    const ml::vec3d position(stored.position.data()), focus(stored.focalPoint.data());
    if (position == focus) return;
    TCameraParams camera;
    const ml::vec3d direction = ml::normalized(focus - position);
    std::copy_n(position.data(), 3, camera.position);
    std::copy_n(direction.data(), 3, camera.direction);
    std::copy(stored.viewUp.begin(), stored.viewUp.end(), camera.viewUp);
    camera.distance = ml::distance(focus, position);
    camera.parallelScale = stored.parallelScale;
    view->UpdateCamera(camera, false, true);
}
