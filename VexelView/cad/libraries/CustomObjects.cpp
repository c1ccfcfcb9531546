/*
 * Keeps meshes in a library folder and puts them, or simple bodies, into the open project. A mesh
 * gets into the library through a menu entry of the object or from a file imported in the library
 * dialog; Load brings one back. Loaded objects and primitives meet in AddToProject, which finds a
 * free name and number, moves the object into view and adds it within one undo step. The library
 * is opened anew for each use, so only its folder and the name of the last choice last from one
 * call to the next.
 */
#include "VexelView/cad/libraries/CustomObjects.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QMenu>

#include "VexelCAD/catalogues/xCustomObjectsDatabase.h"
#include "VexelCAD/document/objects/ImportedObject.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/libraries/KeepNamed.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "VexelView/cad/libraries/TSelectPrimitiveWidget.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"

namespace {

QString Folder() {
    // The dialog and the menu entry both go through this folder, so what one saves the other
    // finds.
    return QDir(xDocument::GetInstance()->GetUserLibrariesPath()).filePath("sandbox_objects_library");
}

/// Asks for a name until it can be taken. Empty when nothing was added.
QString AddNamed(xCustomObjectsDatabase& objects, const xMeshLabel& object, QWidget* parent) {
    return KeepNamed(object.GetDisplayText(), parent,
                     [&](const QString& name) { return objects.AddObject(name, object); });
}

// Entry numbers index m_objects.GetEntries() directly, without a list of their own, so a number
// must not be kept across a change of the database.
class CustomObjectsCatalogue : public Catalogue {
public:
    Texts GetTexts() const override {
        return {.title = QObject::tr("Custom Objects Library"),
                .columns = {QObject::tr("Object")},
                .empty = QObject::tr("Library is empty.") + '\n' + QObject::tr("Please add an object first."),
                .add = QObject::tr("Import 3D Object")};
    }
    Result<std::vector<QStringList>> Read(Job& job) override {
        // The names are gathered only after a successful load; an error is passed on as it is.
        return m_objects.LoadDatabase(job).map([&] {
            std::vector<QStringList> entries;
            for (const auto& one : m_objects.GetEntries()) entries.push_back({one.name});
            return entries;
        });
    }
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        return GetObject(entry).map([](const std::shared_ptr<xMeshLabel>& object) {
            // The pointer leads to the mesh but shares the ownership of the label, so the mesh
            // stays alive as long as the body is held, although the label itself is let go here.
            return std::vector<Body>{{std::shared_ptr<xPolyData>(object, object->GetMesh()), object->GetColor()}};
        });
    }
    std::optional<QStringList> Add(QWidget* parent) override {
        const QString file = QFileDialog::getOpenFileName(parent, QObject::tr("Open Mesh"),
                                                          ReadStringSetting("ImportScans", "Path", QDir::homePath()),
                                                          xFileUtils::MeshFileFilter(QObject::tr("3D Files")));
        if (file.isEmpty()) return {};
        const auto read = RunWithProgress(QObject::tr("Import Object"),
                                          [&](Job& job) { return xFileUtils::ImportMeshFiles({file}, {}, job); });
        if (!Succeeded(read, QObject::tr("Error"), parent)) return {};
        // Reading can succeed as a whole and still bring no mesh. The reason is then among the
        // failures, of which the first is shown.
        if (!read->content.mesh) {
            xError::ShowError(QString::fromStdString(read->failures.front().text), QObject::tr("Error"), false, parent);
            return {};
        }
        const QString name = AddNamed(m_objects, *ImportedObject::Make(*read, TCADObjectType::Generic, file), parent);
        return name.isEmpty() ? std::nullopt : std::optional(QStringList(name));
    }
    bool HasOwn() const override { return true; }
    Status Rename(std::size_t entry, const QString& name) override {
        return m_objects.RenameObject(m_objects.GetEntries()[entry], name);
    }
    Status Remove(std::size_t entry) override { return m_objects.Remove(m_objects.GetEntries()[entry]); }

    Result<std::shared_ptr<xMeshLabel>> GetObject(std::size_t entry) const {
        return m_objects.GetMeshLabel(m_objects.GetEntries()[entry]);
    }
    QString GetName(std::size_t entry) const { return m_objects.GetEntries()[entry].name; }

private:
    xCustomObjectsDatabase m_objects{Folder()};
};

/// "Pin", "Pin Copy", "Pin Copy 2" and so on.
QString FreeName(const QString& name) {
    const auto& others = xDocument::GetInstance()->GetVisualObjects();
    for (int n = 0;; ++n) {
        // With "Pin" and "Pin Copy" in the project, n = 0 and n = 1 are taken and n = 2 gives "Pin
        // Copy 2". As each n gives another name, the search ends at the latest after one try more
        // than there are objects.
        const QString free = n == 0   ? name
                             : n == 1 ? name + ' ' + QObject::tr("Copy")
                                      : QString("%1 %2 %3").arg(name, QObject::tr("Copy")).arg(n);
        if (std::none_of(others.begin(), others.end(), [&](const auto& one) { return one->GetDisplayText() == free; }))
            return free;
    }
}

/// Onto the surface in the middle of the view; where there is none, as deep as the view looks.
void MoveIntoView(xMeshLabel& object) {
    const auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    // Without a 3D view the object stays where it is.
    if (!view) return;
    ml::vec3d center, place;
    object.GetCenter(center.data(), false);
    // A frame of 800 x 600 is asked at 400, 300. After a miss, the focal point of the camera
    // replaces whatever `place` holds.
    if (!view->Pick(view->FrameSize().width() / 2, view->FrameSize().height() / 2, {}, place))
        place = ml::vec3d(view->GetCamera()->GetFocalPoint());
    const ml::vec3d move = place - center;
    vtkNew<vtkTransform> placed;
    // The move has to come after the object's own matrix, so that it runs along the axes of the
    // scene. The other way round, an object turned by 90° about z would answer a move of 10 along
    // x by going 10 along y.
    placed->PostMultiply();
    placed->Concatenate(object.GetTransform()->GetMatrix());
    placed->Translate(move.data());
    object.SetMatrix(placed->GetMatrix());
}

void AddToProject(const std::shared_ptr<xMeshLabel>& object, const QString& name, const QString& step) {
    xDocument& document = *xDocument::GetInstance();
    // Has to be asked before the object is added, since afterwards the list is no longer empty.
    // The first object of a project keeps its own position.
    const bool first = document.GetVisualObjects().empty();
    object->SetDisplayText({});
    // Runs before the object joins the document, so the object isn't counted among those that hold
    // a name already.
    object->SetName(FreeName(name));
    object->SetObjectEditingFlags(15);
    object->SetId(document.GetFirstAvailableObjectId());
    if (!first) MoveIntoView(*object);
    {
        // The undo step lasts as long as this variable; the braces end it before the repaint.
        const xUndoStep open(xDocument::GetUndoManager().get(), step);
        document.AddVisualObject(object, true);
    }
    xDocument::GetDocumentState()->SceneRepaint(first);
}

}  // namespace

void CustomObjects::AddEntries(QMenu& menu, const xVisualObject& object) {
    const auto* const mesh = dynamic_cast<const xMeshLabel*>(&object);
    // Other objects get no menu entry at all, rather than a disabled one.
    if (!mesh || !mesh->GetMesh()->HasPointsPolys()) return;
    // The connection is queued, so the slot runs later from the event loop, when the object may be
    // gone. It therefore keeps only the number and looks the object up again.
    QObject::connect(
        menu.addAction(QObject::tr("Save To Library")), &QAction::triggered, qApp,
        [id = object.GetId()] {
            const auto* const found =
                dynamic_cast<const xMeshLabel*>(xDocument::GetInstance()->GetVisualObjectById(id));
            xCustomObjectsDatabase objects(Folder());
            // The library is loaded only if the object still exists, and added to only if loading
            // succeeded.
            if (found && Succeeded(objects.LoadDatabase(), QObject::tr("Error")))
                AddNamed(objects, *found, QApplication::activeWindow());
        },
        Qt::QueuedConnection);
}

void CustomObjects::Load(TMainForm& form) {
    CustomObjectsCatalogue objects;
    static const QString group = "CustomObjectsLibrary", last = "LastSelectedLibraryName";
    const auto chosen = TCatalogueWidget(objects, &form).Choose({ReadStringSetting(group, last, {})});
    if (!chosen) return;
    // Written before the object is read, so the choice is remembered even if reading it fails. The
    // index refers to `objects`, which is why that has to outlive the dialog.
    WriteStringSetting(group, last, objects.GetName(*chosen));
    const auto object = objects.GetObject(*chosen);
    if (Succeeded(object, QObject::tr("Error")))
        AddToProject(*object, objects.GetName(*chosen), QObject::tr("Load Object From Library"));
}

static int AddPrimitiveAs(TMainForm& form, TCADObjectType type, const QString& name) {
    TSelectPrimitiveWidget dialog(&form);
    if (dialog.exec() != QDialog::Accepted) return -1;
    const xPolyDataPtr mesh = dialog.GetMesh();
    if (!mesh) return -1;
    // A name given by the caller wins over the one from the dialog.
    const QString own = name.isEmpty() ? dialog.GetName() : name;
    // The -1 is only a placeholder: AddToProject sets the real number, and may extend the name, so
    // GetId makes sense only after it.
    const auto object = std::make_shared<xMeshLabel>(own, type, -1, mesh.get());
    AddToProject(object, own, QObject::tr("Add Geometric Primitive"));
    return object->GetId();
}

void CustomObjects::AddPrimitive(TMainForm& form) {
    AddPrimitiveAs(form, TCADObjectType::Generic, {});
}

int CustomObjects::AddPrimitive(TMainForm& form, TCADObjectType type, const QString& name) {
    return AddPrimitiveAs(form, type, name);
}
