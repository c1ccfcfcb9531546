/*
 * Asks for a mesh file, starting in the folder of the ImportScans setting or else the home folder,
 * and reads it.
 */
#include "VexelView/cad/workflows/AskForMesh.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>

#include "VexelCAD/io/meshes/MeshFiles.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"

MeshPtr AskForMesh(const QString& title) {
    const QString file = QFileDialog::getOpenFileName(QApplication::activeWindow(), title,
                                                      ReadStringSetting("ImportScans", "Path", QDir::homePath()),
                                                      xFileUtils::MeshFileFilter(QObject::tr("3D Files")));
    // An empty name means that the dialog was cancelled, which needs no message; a failed read
    // does.
    if (file.isEmpty()) return nullptr;
    auto read = xFileUtils::ReadMeshFile(file);
    if (read) return MeshPtr(std::move(read->mesh));
    xError::ShowError(QString::fromStdString(read.error().text), title);
    return nullptr;
}
