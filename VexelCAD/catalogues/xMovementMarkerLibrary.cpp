/*
 * Reads movement markers from library folders or from a project's XML, writes them back to either,
 * and lists those to choose from. The Read for a folder opens its project and passes the XML on to
 * the Read for an element; Save goes the opposite way through Write. Meshes and the initial matrix
 * need a project at hand, while the name, the numbers and the registered transform are in the XML
 * itself and do without one.
 */
#include "VexelCAD/catalogues/xMovementMarkerLibrary.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>
#include <QCoreApplication>
#include <QDir>
#include <QDomDocument>
#include <cstring>

#include "VexelCAD/io/LibraryFolders.h"
#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/mesh/xPolyData.h"

using namespace xSerializeLibrary;

static constexpr TMode mode = TMode::CAD_MOVEMENT_MARKER_LIBRARY;
static const char element[] = "MovementMarkerLibrary";

Result<xMovementMarkerLibrary> xMovementMarkerLibrary::Read(const QString& folder) {
    const QString suffix = xLoadSaveProject::GetModeProjectExtension(mode);
    const QStringList files = QDir(folder).entryList({"*" + suffix}, QDir::Files, QDir::Name);
    if (files.isEmpty()) return Fail(Failure::Kind::NotFound, "There is no marker in " + folder.toStdString());
    // Files are sorted by name and the first is taken, so further projects in the folder have no
    // effect. The project wants the name without its extension.
    xLoadProject project(folder, files.first().chopped(suffix.size()), mode);
    if (const Status opened = project.Open(false); !opened) return tl::unexpected(opened.error());
    const auto document = ReadXml(project.GetProjectBuffer());
    if (!document) return Fail(Failure::Kind::BadFile, project.GetProjectFileName().toStdString() + " is damaged.");
    // It lies in an element of the same name.
    const QDomElement root = document->documentElement(), own = root.firstChildElement(element);
    // Save makes a root of this name and Write adds a second one inside it, which holds the
    // values. When there is no inner one, the root itself is read.
    return *Read(own.isNull() ? root : own, &project);
}

std::shared_ptr<const xMovementMarkerLibrary> xMovementMarkerLibrary::Read(const QDomElement& from,
                                                                           xLoadProject* project) {
    const auto marker = std::make_shared<xMovementMarkerLibrary>();
    const auto find = [&](const char* name) { return from.firstChildElement(name); };
    ReadString(find("Name"), marker->name);
    ReadArray(find("CoordinateSystem"), &marker->coordinateSystem);
    ReadArray(find("System"), &marker->system);
    // Both meshes get an object even without a project or stored data, so a marker that was read
    // can be asked for its mesh without a null check; Find does so.
    for (const auto& [name, mesh] : {std::pair("Mesh", &marker->mesh), {"MeshDecoration", &marker->meshDecoration}}) {
        *mesh = std::shared_ptr<xPolyData>(MakePolyData());
        if (project) ReadMesh(find(name), mesh->get(), project);
    }
    long long block = -1;
    ReadArray(find("Matrix"), &block);
    float matrix[16];
    // The block has to be exactly 16 floats, 64 bytes, as Write stores it. Otherwise the initial
    // transform keeps its default.
    if (const auto values = project ? project->LoadArray(block) : std::nullopt;
        values && values->size() == sizeof matrix) {
        std::memcpy(matrix, values->data(), sizeof matrix);
        double exact[16];
        std::copy(std::begin(matrix), std::end(matrix), exact);
        const auto placed = teeth::ToothPose::FromMatrix(exact);
        // A matrix whose x axis has no length, such as one of zeros, gives no direction and is
        // passed over.
        if (ml::length(placed.x) > 0) marker->initialTransform = placed;
    }
    vtkNew<vtkTransform> registered;
    if (const QDomElement stored = find("Transform"); !stored.isNull() && ReadTransform(stored, registered))
        marker->transform = teeth::ToothPose::FromMatrix(*registered->GetMatrix()->Element);
    // Work that the project still has running is waited for before anyone gets the marker and its
    // meshes.
    if (project) project->AwaitAsyncTasks();
    return marker;
}

void xMovementMarkerLibrary::Write(QDomDocument& document, QDomElement& parent, const char* own,
                                   xSaveProject* project) const {
    QDomElement to = parent.appendChild(document.createElement(own)).toElement();
    WriteString(document, to, "Name", name);
    WriteArray(document, to, "CoordinateSystem", &coordinateSystem, 1);
    WriteArray(document, to, "System", &system, 1);
    if (project) {
        // Stands in for a mesh that is null, so that both mesh elements are written in any case.
        const xPolyDataPtr none = MakePolyData();
        WriteMesh(document, to, "Mesh", mesh ? mesh.get() : none.get(), project);
        WriteMesh(document, to, "MeshDecoration", meshDecoration ? meshDecoration.get() : none.get(), project);
        float matrix[16];
        // The pose is in doubles, but the block holds floats, and its size is what the reader
        // checks.
        std::ranges::transform(initialTransform.Matrix(), matrix,
                               [](double value) { return static_cast<float>(value); });
        const long long block = project->AddArray(matrix, 16);
        WriteArray(document, to, "Matrix", &block, 1).setAttribute("Count", 16);
    }
    // Without a registration there is no element, and reading then leaves the optional empty.
    if (!transform) return;
    vtkNew<vtkTransform> registered;
    registered->SetMatrix(transform->Matrix().data());
    WriteTransform(document, to, "Transform", registered);
}

Status xMovementMarkerLibrary::Save(const QString& folder) const {
    xSaveProject project(folder, "MovementMarker", mode, false);
    if (const Status opened = project.Open(); !opened) return opened;
    QDomDocument document;
    CreateProcessingInstruction(document);
    QDomElement root = document.createElement(element);
    document.appendChild(root);
    SetTimestamp(root);
    SetVersion(root);
    // This has to come before the document is turned into bytes: Write adds the matrix to the
    // project and puts the block number that it gets into the XML.
    Write(document, root, element, &project);
    project.AddProject(document.toByteArray(1));
    return project.Close();
}

std::vector<xMovementMarkerLibrary> xMovementMarkerLibrary::Find(const QStringList& folders, const QString& only) {
    std::vector<xMovementMarkerLibrary> found;
    for (const QString& folder : folders)
        for (const QFileInfo& one : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
            // The name of the folder is compared here, not the name stored in the marker.
            if (!only.isEmpty() && one.fileName().compare(only, Qt::CaseInsensitive) != 0) continue;
            // Folders that can't be read, or whose marker has no mesh, are left out without an
            // error, so one bad folder doesn't hide the others.
            if (auto marker = Read(one.filePath()); marker && marker->mesh->HasPointsPolys())
                found.push_back(std::move(*marker));
        }
    // A search for one marker ends here, and an empty list means that it wasn't found.
    if (!only.isEmpty()) return found;
    // These have no folder, and their mesh pointers stay null, unlike those of markers that were
    // read. The recorder's number tells them apart.
    for (const auto& [system, name] : {std::pair(0, "ModJaw"), {1, "Panda"}, {2, "Medit"}}) {
        xMovementMarkerLibrary marker;
        marker.name = QCoreApplication::translate("QObject", name);
        marker.system = system;
        found.push_back(std::move(marker));
    }
    return found;
}

QStringList xMovementMarkerLibrary::Folders() {
    return LibraryFolders("movement_markers");
}
