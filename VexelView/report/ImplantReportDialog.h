#pragma once

#include <QDialog>
#include <memory>
#include <optional>

#include "VexelView/report/ImplantReportForm.h"
#include "VexelView/report/ReportDocument.h"
#include "VexelView/report/ShownPlan.h"

class PlanCamera;
class QPagedPaintDevice;
class T3DImplantPreviewWidget;
class TImplant;
class TImplantReportAdvanced;
class TMainForm;
class TObject3D;
class TTeethView;

/// "Implant Report Settings": shows what the report will look like, asks what the plan doesn't tell, and makes it.
class ImplantReportDialog : public QDialog {
    Q_OBJECT

public:
    explicit ImplantReportDialog(TMainForm& form);
    ~ImplantReportDialog() override;

    void implantReportLoadDefaults();
    void implantReportSaveDefaultsPressed();
    /// Without a name the user is asked for one.
    void changeLogoPressed(QString fileName = {});
    /// What the form tells, under the names that the report reads.
    xVarororAzerudiDocument Settings() const;

private:
    void FillTexts();
    void FillLook();
    void FillTeethMap();
    void ShowLogo();
    void RefreshPreviews();
    void ShowImplant(TObject3D* object);
    void saveImplantReportCommentChanged();
    void saveImplantReportGeneralNotes();
    void implantReportSettingsDlgOK();
    void Print();
    ReportLook Look() const;
    void SaveLook() const;
    /// Builds the report and hands it to `use`. Nothing happens when the user cancels; failures are shown.
    void Make(const std::function<Status(const TImplantReportAdvanced&)>& use);

    TMainForm& m_form;
    Ui_implantReportAdvanced m_ui;
    std::unique_ptr<TTeethView> m_teeth;
    TImplant* reportSelectedImplant = nullptr;
    T3DImplantPreviewWidget* reportPreviewWidget = nullptr;
    ShownPlan m_plan;
    std::unique_ptr<PlanCamera> m_camera;  ///< while the dialog shows previews
    bool m_canceled = false;
};
