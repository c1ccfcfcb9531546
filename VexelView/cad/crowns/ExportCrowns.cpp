#include "VexelView/cad/crowns/ExportCrowns.h"

#include <QDir>
#include <QFileDialog>

#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"
#include "foundation/settings/xIni.h"

void ExportCrowns(const CrownReconstruction& workflow, TMainForm& form, bool metadata) {
    const QString folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath() + "/Desktop");
    QString stem =
        QFileDialog::getSaveFileName(&form, QObject::tr("Export STL File"), folder + '/' + workflow.GetName() + ".stl",
                                     "STL(*.stl)", nullptr, QFileDialog::DontConfirmOverwrite);
    if (stem.isEmpty()) return;
    if (stem.endsWith(".stl", Qt::CaseInsensitive)) stem.chop(4);
    WriteStringSetting({}, "Export_STL_Folder", QFileInfo(stem).absolutePath());

    QStringList missing;
    std::map<QString, std::function<Status(const QString& path)>> files;
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored()) {
            const auto mesh = design.meshes.find({CrownWorkflow::Finished, tooth});
            if (design.BodyOf(tooth) != tooth) continue;
            if (mesh == design.meshes.end()) {
                missing << ToothText(tooth);
                continue;
            }
            const QString base = QString("%1_%2").arg(stem, TeethName(design.TeethOf(tooth)));
            files[base + ".stl"] = [made = mesh->second](const QString& path) {
                return xFileUtils::STLWrite(path, made.get());
            };
            if (metadata)
                files[base + ".xml"] = [design, tooth,
                                        name = QFileInfo(base + ".stl").fileName()](const QString& path) {
                    return WriteFile(path, MakeConstructionInfo(design, tooth, name));
                };
        }
    const bool exists = std::ranges::any_of(files, [](const auto& file) { return QFileInfo::exists(file.first); });
    if (exists && !form.Ask(QObject::tr("Warning"), QObject::tr("Overwrite existing files?"))) return;
    for (const auto& [path, write] : files)
        if (const Status written = write(path); !written)
            return form.ReportError(QString::fromStdString(written.error().text));
    const QString done = QObject::tr("%1 files written to %2").arg(files.size()).arg(QFileInfo(stem).absolutePath());
    if (missing.isEmpty()) return form.ShowInfo(done);
    // Their objects were deleted.
    form.ReportError(done + '\n' + QObject::tr("Without a finished crown: %1").arg(missing.join(", ")));
}
