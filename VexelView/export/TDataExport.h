#pragma once

#include "VexelView/export/PlanMeshes.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QToolButton;
class TMainForm;
class TSwitcher;

/// The page that hands the plan on: reports, and files for printers, milling machines and other programs.
class TDataExport : public TBaseWizard {
    Q_OBJECT

public:
    explicit TDataExport(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override { onUpdate(); }
    void onUpdate() override;

private:
    void ExportMeshes(MeshSet set, bool forMilling = false);
    void ExportImplantsToTXT();
    void SendDrillReport();
    /// For a system that guides the drill. The user tells which surface is the bone.
    void ExportMiniNavident();
    /// Of the scan that a drilling machine works by. Nothing when the user changed his mind or there is none.
    std::optional<ExportFrame> AskForScanFrame();
    /// Where to write, starting in the folder of the last export; empty when the user changed his mind.
    QString AskForFile(const QString& caption, const QString& filter, const QString& suffix);

    TMainForm& m_form;
    TSwitcher* chkUseDicomReferenceSytem;
    QToolButton *btnExportToSTL, *btnExportGuide, *btnExportGuideForMilling, *btnExportForCADCAM,
        *btnExportManufacturingTools, *btnExportCoordinates, *btnExportSeries;
    QToolButton *btnImplantReport, *btnDrillReport, *customReportBtn;
};

/// Adds the page to planning windows.
void RegisterDataExport();
