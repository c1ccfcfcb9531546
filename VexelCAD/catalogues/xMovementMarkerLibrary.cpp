#include "VexelCAD/catalogues/xMovementMarkerLibrary.h"

#include <QCoreApplication>
#include <QDir>
#include <QDomDocument>
#include <cstring>

#include "VexelCAD/io/LibraryFolders.h"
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
    xLoadProject project(folder, files.first().chopped(suffix.size()), mode);
    if (const Status opened = project.Open(false); !opened) return tl::unexpected(opened.error());
    QDomDocument document;
    document.setContent(project.GetProjectBuffer());
    const auto find = [root = document.documentElement()](const char* name) {
        return root.elementsByTagName(name).at(0).toElement();
    };
    xMovementMarkerLibrary marker;
    ReadString(find("Name"), marker.name);
    ReadArray(find("CoordinateSystem"), &marker.coordinateSystem);
    ReadArray(find("System"), &marker.system);
    for (const auto& [name, mesh] : {std::pair("Mesh", &marker.mesh), {"MeshDecoration", &marker.meshDecoration}}) {
        *mesh = std::shared_ptr<xPolyData>(MakePolyData());
        ReadMesh(find(name), mesh->get(), &project);
    }
    long long block = -1;
    ReadArray(find("Matrix"), &block);
    float matrix[16];
    if (const auto values = project.LoadArray(block); values && values->size() == sizeof matrix) {
        std::memcpy(matrix, values->data(), sizeof matrix);
        double exact[16];
        std::copy(std::begin(matrix), std::end(matrix), exact);
        const auto placed = teeth::ToothPose::FromMatrix(exact);
        if (ml::length(placed.x) > 0) marker.initialTransform = placed;
    }
    project.AwaitAsyncTasks();
    return marker;
}

Status xMovementMarkerLibrary::Save(const QString& folder) const {
    xSaveProject project(folder, "MovementMarker", mode, false);
    if (const Status opened = project.Open(); !opened) return opened;
    QDomDocument document;
    CreateProcessingInstruction(document);
    QDomElement root = document.createElement(element), own = document.createElement(element);
    document.appendChild(root);
    SetTimestamp(root);
    SetVersion(root);
    root.appendChild(own);
    WriteString(document, own, "Name", name);
    WriteArray(document, own, "CoordinateSystem", &coordinateSystem, 1);
    WriteArray(document, own, "System", &system, 1);
    WriteMesh(document, own, "Mesh", mesh.get(), &project);
    WriteMesh(document, own, "MeshDecoration", meshDecoration.get(), &project);
    float matrix[16];
    std::ranges::transform(initialTransform.Matrix(), matrix, [](double value) { return static_cast<float>(value); });
    const long long block = project.AddArray(matrix, 16);
    WriteArray(document, own, "Matrix", &block, 1).setAttribute("Count", 16);
    project.AddProject(document.toByteArray(1));
    return project.Close();
}

std::vector<xMovementMarkerLibrary> xMovementMarkerLibrary::Find(const QStringList& folders, const QString& only) {
    std::vector<xMovementMarkerLibrary> found;
    for (const QString& folder : folders)
        for (const QFileInfo& one : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
            if (!only.isEmpty() && one.fileName().compare(only, Qt::CaseInsensitive) != 0) continue;
            if (auto marker = Read(one.filePath()); marker && marker->mesh->HasPointsPolys())
                found.push_back(std::move(*marker));
        }
    if (!only.isEmpty()) return found;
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
