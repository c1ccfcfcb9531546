/*
 * Moves the document to and from its project files, passes single objects between projects and
 * draws the preview picture. Loading fills a separate content and swaps it in when all of it could
 * be read, then tells the listeners and restores the camera. Saving stores the camera, turns the
 * content into an XML description on the calling thread and leaves the writing to a worker. The
 * two are tied by m_unreadable: a failed load enters the existing file there, SaveProject refuses
 * to replace it, and a good load or a deletion takes it out.
 */
#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/drawing/RenderPicture.h"
#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xGUI.h"

namespace {

bool IsCompressed() {
    // Compression is off unless the setting is exactly 1.
    return xGUI::ReadGlobalIntegerSetting("MainSettings", "CAD_PROJECT_COMPRESSION_ON", 0) == 1;
}

}  // namespace

bool xDocument::ExistsProject(const QString& folder, const QString& name, std::optional<TMode> mode) const {
    return xLoadSaveProject(folder, name, mode.value_or(GetMode())).Exists();
}

bool xDocument::DeleteProject(const QString& folder, const QString& name) {
    const xLoadSaveProject project(folder, name, GetMode());
    // Asking for deletion gives up what might have been rescued, so saving to this place is
    // allowed again.
    m_unreadable.erase(project.GetProjectFileName());
    return project.Delete();
}

void xDocument::Announce() {
    // While the module isn't loaded there are no listeners to tell. Below, the null sender means
    // that nobody is left out as the author of the change, and -1 names no particular object.
    if (!GetDocumentState()) return;
    GetDocumentState()->NotifyObjectsChange(nullptr, TVisualObjectEvent::Changed, -1);
    GetDocumentState()->NotifyReconstructionsChange(nullptr);
    GetDocumentState()->SceneRepaint(true);
}

Status xDocument::LoadProject(const QString& folder, const QString& name, bool fromPlan) {
    xLoadProject project(folder, name, GetMode());
    const QString file = project.GetProjectFileName();
    // Tells a damaged project from a missing one. A place where nothing was isn't marked as
    // unreadable, so a first save there still works.
    const bool exists = project.Exists();
    DocumentContent next;
    // The whole content is replaced later, its mode included, so the present mode has to be
    // carried over.
    next.mode = GetMode();
    // The description is parsed only if opening succeeded; otherwise the error from Open is passed
    // on as it is. Up to the check of `read`, just `next` is filled, and the document stays
    // untouched.
    const Status read = project.Open(false).and_then([&]() -> Status {
        const auto description = ReadXml(project.GetProjectBuffer());
        if (!description)
            return Fail(Failure::Kind::BadFile, QObject::tr("The project can't be read: %1").arg(file).toStdString());
        return next.Read(*description, &project);
    });
    if (!read) {
        // Saving over it would destroy what may still be rescued.
        if (exists) m_unreadable.insert(file);
        return read;
    }
    m_unreadable.erase(file);
    m_loadWarning.clear();
    // A mismatch leaves a warning and the loading goes on. Projects with a major version below 3
    // aren't checked.
    if (project.GetMajorVersion() >= 3 && !project.IsPairMatching())
        m_loadWarning = QObject::tr("Project is corrupted! (Error 1)\nPlease contact technical support.");

    // Clearing has to come before the move, or it would empty what was just loaded. With false the
    // history goes too, so no undo step for the old objects remains.
    ClearProject(false);
    m_content = std::move(next);
    if (GetDocumentState()) GetDocumentState()->NotifyProjectReadFinished(&project);
    OnObjectsChange(nullptr, TVisualObjectEvent::Changed, -1);
    Announce();
    ShowStoredCamera();
    // Set last, so that it replaces whatever state the notifications above have left.
    SetProjectState(fromPlan ? TProjectState::Changed : TProjectState::Clean);
    return {};
}

Status xDocument::SaveProject(const QString& folder, const QString& name, bool fromPlan) {
    xSaveProject project(folder, name, GetMode(), IsCompressed());
    // Refused before the project is opened for writing, so the damaged file stays as it is.
    if (m_unreadable.count(project.GetProjectFileName()))
        return Fail(Failure::Kind::BadFile, QObject::tr("The project in this place couldn't be read, so it isn't "
                                                        "replaced. Save under another name.")
                                                .toStdString());
    // Returning here comes before eBEGIN is sent, so listeners don't see a beginning without an
    // end.
    if (Status opened = project.Open(); !opened) return opened;
    if (GetDocumentState()) GetDocumentState()->NotifyProjectSavingStateChange(TProjectSavingState::eBEGIN);
    // Has to precede Write, since the camera is part of the content that is written.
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
    // The call returns the worker's result, so the project and description it uses by reference
    // outlive the work. The state Changing, set just before, serves as a marker for what happens
    // meanwhile.
    const Status written = RunWithProgress(QObject::tr("Saving Data"),
                                           [&](Job&) {
                                               project.AddProject(description.toByteArray(1));
                                               return project.Close();
                                           },
                                           {.cancelable = false});
    if (GetDocumentState()) GetDocumentState()->NotifyProjectSavingStateChange(TProjectSavingState::eEND);
    // After a failure the document still counts as unsaved. After a success, a state other than
    // Changing means that something was edited during the writing; it is kept, so that this edit
    // isn't taken for saved. With `fromPlan` the result is Stored and not Clean, as the planning
    // project has yet to be saved.
    if (!written)
        SetProjectState(TProjectState::Changed);
    else if (GetProjectState() == TProjectState::Changing)  // nobody changed anything meanwhile
        SetProjectState(fromPlan ? TProjectState::Stored : TProjectState::Clean);
    return written;
}

Status xDocument::CopyProject(const QString& sourceFolder, const QString& targetFolder, const QString& sourceName,
                              const QString& targetName, const std::vector<TMode>& modes, bool force, bool only) {
    // The setting is read on the calling thread, and the worker gets the value.
    const bool compress = IsCompressed();
    return RunWithProgress(QObject::tr("Saving Data"),
                           [&](Job&) {
                               // The source is tied to no particular mode, because the modes to
                               // copy are given in the list.
                               const xLoadSaveProject source(sourceFolder, sourceName, TMode::CAD_UNKNOWN);
                               return only ? source.CopyModeOnly(targetFolder, targetName, modes, compress, force)
                                           : source.Copy(targetFolder, targetName, modes, compress, force);
                           },
                           {.cancelable = false});
}

void xDocument::WriteVisualObjects(const std::vector<int>& ids, QDomDocument& document, QDomElement& parent,
                                   xSaveProject* project) const {
    if (ids.empty()) return;
    QDomElement list =
        xSerializeLibrary::AppendParentNode(document, parent, "VisualObjects", static_cast<int>(ids.size()));
    // Numbers without an object are passed over silently.
    for (const int id : ids)
        if (xVisualObject* object = GetVisualObjectById(id)) object->WriteData(document, list, project);
}

Status xDocument::ReadVisualObjects(const QDomElement& element, xLoadProject* project, QHash<int, int>& numbers) {
    // Everything is read before anything is added, so an object that fails halfway leaves the
    // document without a part of the others. Elements with an unknown tag are skipped and aren't
    // an error.
    std::vector<std::shared_ptr<xVisualObject>> objects;
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        std::shared_ptr<xVisualObject> object = DocumentClasses::MakeObject(child.tagName());
        if (!object) continue;
        if (!object->ReadData(child, project, true))
            return Fail(Failure::Kind::BadFile, QObject::tr("An object can't be read.").toStdString());
        objects.push_back(std::move(object));
    }
    for (const auto& object : objects) {
        const int stored = object->GetId();
        // Each object is added before the next is checked, so new numbers count as taken too. Say
        // 5 exists, 5 and 8 are read and the next free number is 8: the first becomes 8, the
        // second then finds 8 taken and gets another, such as 9. The caller needs `numbers` to
        // correct references, and has to notify the listeners itself.
        if (GetVisualObjectById(stored)) object->SetId(GetFirstAvailableObjectId());
        numbers[stored] = object->GetId();
        AppendVisualObjects({object});
    }
    return {};
}

QImage xDocument::GetProjectThumbnail(int width, int height) const {
    if (m_thumbnail) return m_thumbnail(width, height);
    std::vector<vtkSmartPointer<vtkActor>> actors;
    for (const auto& object : m_content.objects)
        if (object->GetVisibility() && (object->GetRender() & RenderInView)) {
            actors.push_back(object->CreatePreviewActor());
            xRenderer::SetActorOpacity(actors.back(), object->GetOpacity());
        }
    if (actors.empty()) return {};
    // Without a view the picture looks along +y with z upwards. From an existing view just the
    // direction and the up vector are taken, not its position or zoom.
    TCameraParams camera{.direction = {0, 1, 0}, .viewUp = {0, 0, 1}};
    xView* view = SpaceView();
    if (view && view->GetCamera()) {
        view->GetCamera()->GetDirectionOfProjection(camera.direction);
        view->GetCamera()->GetViewUp(camera.viewUp);
    }
    return RenderPicture(actors, camera, width, height, QColor(28, 32, 38));
}

void xDocument::StoreCamera() {
    xView* view = SpaceView();
    xCameraInterface* camera = view ? view->GetCamera() : nullptr;
    // Without a view the camera stored earlier is kept, so saving doesn't lose it.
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
    xView* view = SpaceView();
    if (!view || !m_content.camera) return;
    const auto& stored = *m_content.camera;
    const ml::vec3d position(stored.position.data()), focus(stored.focalPoint.data());
    // Equal points give no direction, and normalizing the zero vector would divide by zero.
    if (position == focus) return;
    TCameraParams camera;
    const ml::vec3d direction = ml::normalized(focus - position);
    std::copy_n(position.data(), 3, camera.position);
    std::copy_n(direction.data(), 3, camera.direction);
    std::copy(stored.viewUp.begin(), stored.viewUp.end(), camera.viewUp);
    // Distance and direction are worked out from the two points, so they agree with each other. A
    // position of (0, -500, 0) and a focus at the origin give the direction (0, 1, 0) and the
    // distance 500.
    camera.distance = ml::distance(focus, position);
    camera.parallelScale = stored.parallelScale;
    view->UpdateCamera(camera, false, true);
}
