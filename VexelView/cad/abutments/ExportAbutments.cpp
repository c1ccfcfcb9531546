#include "VexelView/cad/abutments/ExportAbutments.h"

#include <QDir>
#include <QFileDialog>

#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

using namespace AbutmentWorkflow;

void ExportAbutments(const AbutmentReconstruction& workflow, TMainForm& form) {
    const QString folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath() + "/Desktop");
    QString stem =
        QFileDialog::getSaveFileName(&form, QObject::tr("Export STL File"), folder + '/' + workflow.GetName() + ".stl",
                                     "STL(*.stl)", nullptr, QFileDialog::DontConfirmOverwrite);
    if (stem.isEmpty()) return;
    if (stem.endsWith(".stl", Qt::CaseInsensitive)) stem.chop(4);
    WriteStringSetting({}, "Export_STL_Folder", QFileInfo(stem).absolutePath());

    std::map<QString, MeshPtr> files;
    for (const AbutmentDesign& design : workflow.Take())
        for (const auto& [part, mesh] : design.meshes) {
            const QString base = QString("%1_%2").arg(stem).arg(part.second);
            if (part.first == Abutment) files[base + "_abutment.stl"] = mesh;
            if (part.first == Crown) files[base + "_crown.stl"] = mesh;
        }
    const bool exists = std::ranges::any_of(files, [](const auto& file) { return QFileInfo::exists(file.first); });
    if (exists && !form.Ask(QObject::tr("Warning"), QObject::tr("Overwrite existing files?"))) return;
    for (const auto& [path, mesh] : files)
        if (const Status written = xFileUtils::STLWrite(path, mesh.get()); !written)
            return form.ReportError(QString::fromStdString(written.error().text));
    form.ShowInfo(QObject::tr("%1 files written to %2").arg(files.size()).arg(QFileInfo(stem).absolutePath()));
}
