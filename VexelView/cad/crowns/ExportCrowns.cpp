#include "VexelView/cad/crowns/ExportCrowns.h"

#include <QDir>
#include <QFileDialog>

#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

void ExportCrowns(const CrownReconstruction& workflow, TMainForm& form) {
    const QString folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath() + "/Desktop");
    QString stem =
        QFileDialog::getSaveFileName(&form, QObject::tr("Export STL File"), folder + '/' + workflow.GetName() + ".stl",
                                     "STL(*.stl)", nullptr, QFileDialog::DontConfirmOverwrite);
    if (stem.isEmpty()) return;
    if (stem.endsWith(".stl", Qt::CaseInsensitive)) stem.chop(4);
    WriteStringSetting({}, "Export_STL_Folder", QFileInfo(stem).absolutePath());

    std::map<QString, MeshPtr> files;
    bool exists = false;
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Crowned())
            if (const auto mesh = design.meshes.find({CrownWorkflow::Finished, tooth}); mesh != design.meshes.end()) {
                const QString file = QString("%1_%2.stl").arg(stem).arg(tooth);
                files[file] = mesh->second;
                exists |= QFileInfo::exists(file);
            }
    if (exists && !form.Ask(QObject::tr("Warning"), QObject::tr("Overwrite existing files?"))) return;
    for (const auto& [file, mesh] : files)
        if (const Status written = xFileUtils::STLWrite(file, mesh.get()); !written)
            return form.ReportError(QString::fromStdString(written.error().text));
    form.ShowInfo(QObject::tr("%1 files written to %2").arg(files.size()).arg(QFileInfo(stem).absolutePath()));
}
