/*
 * Adds the Report tab to a planning window and, when that tab is used, checks the plan before it
 * opens the report dialog.
 */
#include "VexelView/report/ImplantReport.h"

#include "VexelView/panorama/Panorama.h"
#include "VexelView/report/ImplantReportDialog.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/xError.h"

static void ShowImplantReport(TMainForm& form) {
    // ImplantReportDialog::RefreshPreviews dereferences the result of this same search, so the
    // dialog must not open without a curve.
    if (!FindCurrentCPR(*form.Item3DCollection)) {
        xError::ShowError(QObject::tr("To create implant report, please create Pano curve and select Pano layout."),
                          QObject::tr("Warning"), false, &form);
        return;
    }
    // An answer other than 0 goes on without saving, and the report can then have an empty project
    // name.
    if (form.Project && form.ProjectName().isEmpty() &&
        xError::ShowError(QObject::tr("A report names the project that it belongs to. Save the plan as a project now?"),
                          QObject::tr("Report"), true, &form, true) == 0)
        form.SaveProjectFile();
    ImplantReportDialog(form).exec();
}

void RegisterImplantReport() {
    RegisterPlannerPart("report", 90, [](TMainForm& form) {
        form.MainTabWidget->addTabButton(QObject::tr("Report"), TabWidgetTab::Reports, Icon("implantReportLogo"));
        form.MainTabWidget->executeFunctionOnTab(TabWidgetTab::Reports, [&form] { ShowImplantReport(form); });
    });
}
