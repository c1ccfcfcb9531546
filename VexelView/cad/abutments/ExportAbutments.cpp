#include "VexelView/cad/abutments/ExportAbutments.h"

#include <QDir>
#include <QFileDialog>

#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"
#include "foundation/settings/xIni.h"

using namespace AbutmentWorkflow;

void ExportAbutments(const AbutmentReconstruction& workflow, TMainForm& form, bool metadata) {
    const QString folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath() + "/Desktop");
    QString stem =
        QFileDialog::getSaveFileName(&form, QObject::tr("Export STL File"), folder + '/' + workflow.GetName() + ".stl",
                                     "STL(*.stl)", nullptr, QFileDialog::DontConfirmOverwrite);
    if (stem.isEmpty()) return;
    if (stem.endsWith(".stl", Qt::CaseInsensitive)) stem.chop(4);
    WriteStringSetting({}, "Export_STL_Folder", QFileInfo(stem).absolutePath());

    std::map<QString, std::function<Status(const QString& path)>> files;
    for (const AbutmentDesign& design : workflow.Take())
        for (const auto& [part, mesh] : design.meshes) {
            const bool abutment = part.first == Abutment;
            if (!abutment && !(part.first == Crown)) continue;
            const QString base = QString("%1_%2_%3").arg(stem).arg(part.second).arg(abutment ? "abutment" : "crown");
            files[base + ".stl"] = [made = mesh](const QString& path) {
                return xFileUtils::STLWrite(path, made.get());
            };
            if (metadata && abutment)
                files[base + ".xml"] = [design, tooth = part.second,
                                        name = QFileInfo(base + ".stl").fileName()](const QString& path) {
                    return WriteFile(path, MakeAbutmentInfo(design, tooth, name));
                };
        }
    const bool exists = std::ranges::any_of(files, [](const auto& file) { return QFileInfo::exists(file.first); });
    if (exists && !form.Ask(QObject::tr("Warning"), QObject::tr("Overwrite existing files?"))) return;
    for (const auto& [path, write] : files)
        if (const Status written = write(path); !written)
            return form.ReportError(QString::fromStdString(written.error().text));
    form.ShowInfo(QObject::tr("%1 files written to %2").arg(files.size()).arg(QFileInfo(stem).absolutePath()));
}
