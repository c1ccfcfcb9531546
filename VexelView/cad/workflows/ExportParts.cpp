/*
 * Writes the parts of a design into files that share the beginning of their name. All questions
 * come first: whether the design may leave, where to, and whether to overwrite. Then the parts are
 * written in order until one fails, and those already written stay on the disk.
 */
#include "VexelView/cad/workflows/ExportParts.h"

#include <QDir>
#include <QFileDialog>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/workflows/DesignSources.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

ExportPart ExportPart::Stl(const QString& name, const MeshPtr& mesh) {
    // The mesh is moved when the file is written, not when the part is made, so it follows the
    // transform that ExportParts has set by then.
    return {'_' + name + ".stl", [mesh](const QString& path) {
                return xFileUtils::STLWrite(path, studyframe::Moved(mesh, studyframe::ToFile()).get());
            }};
}

void ExportParts(const xReconstruction& workflow, const std::vector<ExportPart>& parts, TMainForm& form,
                 const QString& missing) {
    if (parts.empty()) return form.ReportError(missing.isEmpty() ? QObject::tr("Nothing to export.") : missing);
    if (!designsources::MayLeave(workflow, form)) return;
    const QString folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath() + "/Desktop");
    // The name picked here isn't the final one, so a warning about it would mislead. The real
    // names are tested below.
    QString stem =
        QFileDialog::getSaveFileName(&form, QObject::tr("Export STL File"), folder + '/' + workflow.GetName() + ".stl",
                                     "STL(*.stl)", nullptr, QFileDialog::DontConfirmOverwrite);
    if (stem.isEmpty()) return;
    // The ending goes, in capitals or not, as the parts bring their own: "Bridge.STL" and
    // "_crown.stl" give "Bridge_crown.stl".
    if (stem.endsWith(".stl", Qt::CaseInsensitive)) stem.chop(4);
    WriteStringSetting({}, "Export_STL_Folder", QFileInfo(stem).absolutePath());

    // All names are tested before the first is written, so there is one question and a refusal
    // leaves no half of the set behind.
    const bool exists =
        std::ranges::any_of(parts, [&](const auto& one) { return QFileInfo::exists(stem + one.ending); });
    if (exists && !form.Ask(QObject::tr("Warning"), QObject::tr("Overwrite existing files?"))) return;
    // Needs a name to last through the loop. A temporary would be gone before the first part is
    // written.
    const studyframe::Writing writing(PlanLink::Of(workflow).transform);
    for (const ExportPart& one : parts)
        if (const Status written = one.write(stem + one.ending); !written)
            return form.ReportError(QString::fromStdString(written.error().text));
    // Reached when all parts were written. With something missing, it is still reported as an
    // error.
    const QString done = QObject::tr("%1 files written to %2").arg(parts.size()).arg(QFileInfo(stem).absolutePath());
    missing.isEmpty() ? form.ShowInfo(done) : form.ReportError(done + '\n' + missing);
}
