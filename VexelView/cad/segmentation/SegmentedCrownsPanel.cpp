#include <QDir>
#include <QFileDialog>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/tools/segmentation/xCrownSegmentationCurveEditWidget.h"
#include "VexelView/cad/segmentation/SegmentationPanel.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

using namespace SegmentationWorkflow;

SegmentedCrownsPanel::SegmentedCrownsPanel(SegmentationReconstruction& workflow, TMainForm& form, QWidget* parent)
    : SegmentationPanel(workflow, TSelectCrownSegmentationTeethWidget::SelectCrown, parent) {
    QToolButton* const save = page::Button(m_items, "btnExportCrowns", tr("Export STL"));
    connect(
        save, &QToolButton::clicked, this, [this, &form] { Export(form); }, Qt::QueuedConnection);
    m_items->addStretch();
    for (const SegmentationDesign& design : workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Crown)
                if (xMeshLabel* const crown = workflow.Find(part)) crown->SetColor(GetToothColor(part.second), false);
    ShowJaw(Jaw());
}

void SegmentedCrownsPanel::Follow() {
    std::vector<int> crowns;
    for (const auto& [part, mesh] : Design().meshes)
        if (part.first == Crown) crowns.push_back(part.second);
    m_chart->SetTeeth({}, crowns, Tooth());
}

/// A file for each crown, by its number, and one for each jaw's gingiva.
void SegmentedCrownsPanel::Export(TMainForm& form) const {
    const QString folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath() + "/Desktop");
    QString stem =
        QFileDialog::getSaveFileName(&form, tr("Export STL File"), folder + '/' + m_workflow.GetName() + ".stl",
                                     "STL(*.stl)", nullptr, QFileDialog::DontConfirmOverwrite);
    if (stem.isEmpty()) return;
    if (stem.endsWith(".stl", Qt::CaseInsensitive)) stem.chop(4);
    WriteStringSetting({}, "Export_STL_Folder", QFileInfo(stem).absolutePath());
    std::map<QString, MeshPtr> files;
    const auto designs = m_workflow.Take();
    for (const SegmentationDesign& design : designs)
        for (const auto& [part, mesh] : design.meshes) {
            if (part.first == Crown) files[QString("%1_%2.stl").arg(stem).arg(part.second)] = mesh;
            if (part.first == Gingiva)
                files[stem + '_' + tr("Gingiva") +
                      (designs.size() > 1 ? '_' + xDocument::GetBoneType(design.jaw) : QString()) + ".stl"] = mesh;
        }
    const bool exists = std::ranges::any_of(files, [](const auto& file) { return QFileInfo::exists(file.first); });
    if (exists && !form.Ask(tr("Warning"), tr("Overwrite existing files?"))) return;
    for (const auto& [path, mesh] : files)
        if (const Status written = xFileUtils::STLWrite(path, mesh.get()); !written)
            return form.ReportError(QString::fromStdString(written.error().text));
    form.ShowInfo(tr("%1 files written to %2").arg(files.size()).arg(QFileInfo(stem).absolutePath()));
}

template <class Panel>
static void RegisterPanel(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new Panel(dynamic_cast<SegmentationReconstruction&>(workflow), form, parent);
    });
}

void RegisterSegmentationPanels() {
    RegisterSegmentationTools();
    RegisterPanel<ToothMarksPanel>("ToothMarks");
    RegisterPanel<ToothBordersPanel>("ToothBorders");
    RegisterPanel<ToothBordersPanel>("GingivaBorder");
    RegisterPanel<SegmentedCrownsPanel>("SegmentedCrowns");
}
