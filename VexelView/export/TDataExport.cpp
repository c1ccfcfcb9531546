#include "VexelView/export/TDataExport.h"

#include <QApplication>
#include <QBoxLayout>
#include <QFileDialog>
#include <QToolButton>

#include "VexelView/core/TRawData.h"
#include "VexelView/export/ImplantCoordinates.h"
#include "VexelView/export/TExportSeries.h"
#include "VexelView/items/GuidePlan.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/Icons.h"

TDataExport::TDataExport(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("DataExport");
    QVBoxLayout* const column = page::Column(this, tr("Reports / Export Data"));
    const auto button = [&](const char* name, const QString& text, auto act) {
        QToolButton* const made = page::Button(column, name, text);
        connect(made, &QToolButton::clicked, this, act);
        return made;
    };
    page::Text(column, "label_2", tr("Report"));
    btnImplantReport = button("btnImplantReport", tr("Implant report"), [this] {
        if (QAbstractButton* const report = m_form.MainTabWidget->getTabButton(TabWidgetTab::Reports)) report->click();
    });
    customReportBtn = button("customReportBtn", tr("Custom reports"),
                             [this] { m_form.LayoutManager->SetLayoutType(_WIZARD_CUSTOM_REPORTS); });
    page::Text(column, "lblExport", tr("Export"));
    btnExportToSTL = button("btnExportToSTL", tr("Export Anatomy"), [this] { ExportMeshes(MeshSet::Anatomy); });
    btnExportForCADCAM =
        button("btnExportForCADCAM", tr("Export for CAD/CAM"), [this] { ExportMeshes(MeshSet::Separate); });
    btnExportManufacturingTools =
        button("btnExportManufacturingTools", tr("Export All"), [this] { ExportMeshes(MeshSet::Grouped); });
    btnExportCoordinates = button("btnExportCoordinates", tr("Export to TXT File"), [this] { ExportImplantsToTXT(); });
    btnExportSeries = button("btnExportSeries", tr("Export Series"), [this] { TExportSeries(m_form).exec(); });
    column->addStretch();
}

void TDataExport::onUpdate() {
    const TObject3DCollection& items = *m_form.Item3DCollection;
    btnExportToSTL->setEnabled(!PlanFiles(items, *m_form.Volume(), MeshSet::Anatomy).empty());
    const bool any = !PlanFiles(items, *m_form.Volume(), MeshSet::Grouped).empty();
    btnExportForCADCAM->setEnabled(any);
    btnExportManufacturingTools->setEnabled(any);
    btnExportSeries->setEnabled(m_form.Volume()->HasImages());
    btnImplantReport->setEnabled(m_form.Volume()->HasImages());
    customReportBtn->setEnabled(m_form.Volume()->HasImages());
    customReportBtn->setVisible(m_form.Pages->Get(_WIZARD_CUSTOM_REPORTS).make != nullptr);
    btnExportCoordinates->setEnabled(items.GetObject3D(_IMPLANT_OBJECT));
}

QString TDataExport::AskForFile(const QString& caption, const QString& filter, const QString& suffix) {
    const QString folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath() + "/Desktop");
    const QString name = m_form.DicomPatientName.isEmpty() ? tr("Plan") : ReadableName(m_form.DicomPatientName);
    const QString path = QFileDialog::getSaveFileName(&m_form, caption, folder + '/' + name + suffix, filter, nullptr,
                                                      QFileDialog::DontConfirmOverwrite);
    if (!path.isEmpty()) WriteStringSetting({}, "Export_STL_Folder", QFileInfo(path).absolutePath());
    return path;
}

void TDataExport::ExportMeshes(MeshSet set) {
    if (!guideplan::MayLeave(m_form)) return;
    QString stem = AskForFile(tr("Export STL File"), "STL(*.stl)", ".stl");
    if (stem.isEmpty()) return;
    if (stem.endsWith(".stl", Qt::CaseInsensitive)) stem.chop(4);
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const auto files = PlanFiles(*m_form.Item3DCollection, *m_form.Volume(), set);
    const Result<int> written = WriteFiles(stem, files, [this] {
        QApplication::restoreOverrideCursor();
        const bool replace = m_form.Ask(tr("Warning"), tr("Overwrite existing files?"));
        QApplication::setOverrideCursor(Qt::WaitCursor);
        return replace;
    });
    QApplication::restoreOverrideCursor();
    if (!written) return m_form.ReportError(QString::fromStdString(written.error().text));
    m_form.ShowInfo(tr("%1 files written to %2").arg(*written).arg(QFileInfo(stem).absolutePath()));
}

void TDataExport::ExportImplantsToTXT() {
    QString path = AskForFile(tr("Export to TXT File"), "TXT(*.txt)", ".txt");
    if (path.isEmpty()) return;
    if (QFileInfo(path).suffix().isEmpty()) path += ".txt";
    if (QFileInfo::exists(path) && !m_form.Ask(tr("Warning"), tr("Overwrite existing files?"))) return;
    const TLayoutManager& layout = *m_form.LayoutManager;
    const int jaw = FindPlannedJaw(*m_form.Item3DCollection);
    const Status written = ExportImplantCoordsToTXT(
        *m_form.Item3DCollection, *m_form.Volume(),
        {layout.userMatrix, layout.registrationMatrix, layout.registrationTranslation}, jaw, path);
    if (!written) return m_form.ReportError(QString::fromStdString(written.error().text));
    if (jaw == 0)
        m_form.ShowInfo(
            tr("The file names no jaw: neither the panoramic curve nor the teeth of the implants tell it."));
}

void RegisterDataExport() {
    RegisterPlannerPart("export", 80, [](TMainForm& form) {
        form.MainTabWidget->addPage({.layout = _WIZARD_REPORTS_EXPORT,
                                     .tab = TabWidgetTab::DataExport,
                                     .title = TDataExport::tr("Export"),
                                     .icon = "ik_exportConstructionInfo",
                                     .make = [&form] { return new TDataExport(form); },
                                     .step = true,
                                     .needsImages = false,
                                     .view = _3D_CROSS_CPR});
    });
}
