/*
 * Asks how a volume should be cut into a new series of slices, and writes that series into a
 * folder of its own. Request turns the widgets into a SeriesRequest, which both the live count and
 * the writing in accept use, so the number shown belongs to the series that would be written. The
 * orientation comes from the matching view of the window at the moment of asking.
 */
#include "VexelView/export/TExportSeries.h"

#include <QButtonGroup>
#include <QDateTime>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QSlider>

#include "VexelView/core/TRawData.h"
#include "VexelView/export/DicomSeries.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/Succeeded.h"

TExportSeries::TExportSeries(TMainForm& owner) : QDialog(&owner), form(owner), planes(new QButtonGroup(this)) {
    setObjectName("TExportSeriesWidget");
    setWindowTitle(tr("Export Series"));
    auto* const rows = new QFormLayout(this);
    auto* const views = new QHBoxLayout;
    const auto view = [&](const char* name, const QString& text, TImageType type) {
        auto* const button = Named(new QRadioButton(text), name);
        // The id of each button is its image type, which lets Request cast the checked id straight
        // back.
        planes->addButton(button, int(type));
        views->addWidget(button);
    };
    view("rbAxial", tr("Axial"), TImageType::Axial);
    view("rbCoronal", tr("Coronal"), TImageType::Coronal);
    view("rbSagittal", tr("Sagittal"), TImageType::Sagittal);
    // One button must be checked from the start: Request casts the id and reads the text of the
    // checked button without testing for none.
    planes->button(int(TImageType::Axial))->setChecked(true);
    rows->addRow(tr("Slices like"), views);
    const double voxel = form.Volume()->GetDataSpacing();
    const auto length = [&](const char* name, const QString& text) {
        auto* const box = Named(new NumberBox, name);
        // Neither length can go below the voxel size, which also keeps the spacing above zero.
        box->setRange(voxel, 999);
        box->setValue(voxel);
        box->setSingleStep(0.5);
        box->setSuffix(tr(" mm"));
        rows->addRow(text, box);
        return box;
    };
    edtThickness = length("edtThickness", tr("Thickness"));
    edtSpacing = length("edtSpacing", tr("Spacing"));
    tbRange = Named(new QSlider(Qt::Horizontal), "tbRange");
    tbRange->setRange(1, 100);
    tbRange->setValue(100);
    rows->addRow(tr("Range"), tbRange);
    count = Named(new QLabel, "lblCount");
    rows->addRow(QString(), count);
    rows->addRow(AnswerButtons(*this, tr("Create")));

    connect(planes, QOverload<int>::of(&QButtonGroup::idClicked), this, &TExportSeries::ShowCount);
    for (QDoubleSpinBox* const box : {edtThickness, edtSpacing})
        connect(box, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, &TExportSeries::ShowCount);
    connect(tbRange, &QSlider::valueChanged, this, &TExportSeries::ShowCount);
    // The widgets got their values before the signals were connected, so the first count has to be
    // asked for here.
    ShowCount();
}

// Takes the plane from the open view of the chosen type. Without such a view, or while it shows
// another type, the standard plane is used, through the view's origin if there is a view.
SeriesRequest TExportSeries::Request() const {
    SeriesRequest request;
    const auto type = TImageType(planes->checkedId());
    const IxPresenterWindow* const window = form.FindPresenterWindow(type, true);
    const IxPlannerView* const view = window ? window->GetMainWidgetVTK() : nullptr;
    // While an upright window stands across a curve, the patient's own axes hold.
    if (view && view->GetImageType() == type)
        request.Plane = {view->GetWidgetOrigin(), view->GetWidgetNormal(), view->GetWidgetViewUp(),
                         view->GetWidgetTangent()};
    else
        request.Plane = ViewPlane::Standard(type, view ? view->GetWidgetOrigin() : VolumePoint{});
    request.Thickness = edtThickness->value();
    request.Spacing = edtSpacing->value();
    // The slider counts in percent: 50 becomes 0.5.
    request.Range = tbRange->value() / 100.0;
    request.Description = planes->checkedButton()->text() + ' ' + edtSpacing->text();
    request.StudyUid = form.StudyUid;
    return request;
}

void TExportSeries::ShowCount() {
    count->setText(tr("%1 slices").arg(SliceCount(*form.Volume(), Request())));
}

// Cancelling the folder or failing to write leaves the dialog open with its settings. The folder
// is remembered only after success.
void TExportSeries::accept() {
    const QString start = ReadStringSetting({}, "Export_Series_Folder", QDir::homePath() + "/Desktop");
    const QString folder = QFileDialog::getExistingDirectory(this, windowTitle(), start);
    if (folder.isEmpty()) return;
    // Read once before the job starts, so that the job works on a fixed copy and not on the
    // widgets.
    const SeriesRequest request = Request();
    // The time keeps repeated exports of one view apart. It is written with hyphens because
    // Windows allows no colons in file names.
    const QString place =
        folder + '/' + planes->checkedButton()->text() + QDateTime::currentDateTime().toString(" yyyy-MM-dd hh-mm-ss");
    const Status written =
        RunWithProgress(windowTitle(), [&](Job& job) { return WriteSeries(*form.Volume(), request, place, job); });
    if (!Succeeded(written, windowTitle(), this)) return;
    WriteStringSetting({}, "Export_Series_Folder", folder);
    QDialog::accept();
}
