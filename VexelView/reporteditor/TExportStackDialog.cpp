/*
 * Exports a stack of parallel slices of one view and previews it in the other views while the user
 * sets thickness and range. Each change of a field recomputes the slice count, stores it in the
 * shared stack description and redraws the form. The export reads the same fields, passes the
 * slices to the callback in one call and closes the dialog. The indicators in the other views must
 * go before those views do.
 */
#include "VexelView/reporteditor/TExportStackDialog.h"

#include <QApplication>
#include <QFormLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QSlider>

#include "VexelView/core/TRawData.h"
#include "VexelView/reporteditor/DialogForm.h"
#include "VexelView/reporteditor/ReportCapture.h"
#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/TSwitcher.h"

// The form and the view are kept by reference and must outlive their use here. The fields get
// their first values before the signals are connected, so ShowCount first runs at the end, when
// the stack is filled in.
TExportStackDialog::TExportStackDialog(TMainForm& form, const xViewWidgetBase& view,
                                       std::function<void(std::vector<TListItem>)> take)
    : QDialog(&form), m_form(form), m_view(view), m_take(std::move(take)) {
    QVBoxLayout* const column = dialogform::Column(*this, "exportMPRDialog", tr("Cross Section Options"), {420, 250});
    auto* const fields = new QFormLayout;
    fields->setVerticalSpacing(10);
    column->addLayout(fields, 1);
    thicknessDoubleSpinBox = Named(new NumberBox, "thicknessDoubleSpinBox");
    thicknessDoubleSpinBox->setDecimals(1);
    thicknessDoubleSpinBox->setRange(1, 100);
    thicknessDoubleSpinBox->setValue(2);
    thicknessDoubleSpinBox->setSuffix(tr(" mm"));
    fields->addRow(tr("Thickness"), thicknessDoubleSpinBox);
    rangeSlider = Named(new QSlider(Qt::Horizontal), "rangeSlider");
    rangeSlider->setRange(1, 100);
    rangeSlider->setValue(50);
    fields->addRow(tr("Range"), rangeSlider);
    fullRangeCB = Named(new TSwitcher(TSwitcher::PlainSwitch, nullptr), "fullRangeCB");
    fields->addRow(tr("Full Range"), fullRangeCB);
    m_count = Named(new QLabel, "sliceCount");
    m_count->setProperty("hintText", true);
    fields->addRow(QString(), m_count);
    progressBar = Named(new QProgressBar, "progressBar");
    progressBar->setValue(0);
    column->addWidget(progressBar);
    auto* const answers = new QHBoxLayout;
    column->addLayout(answers);
    answers->addStretch();
    connect(dialogform::Button(answers, "createButton", tr("Create")), &QPushButton::clicked, this,
            &TExportStackDialog::exportStackToXML);
    connect(dialogform::Button(answers, "cancelButton", tr("Close")), &QPushButton::clicked, this, &QDialog::close);
    answers->addStretch();
    connect(thicknessDoubleSpinBox, qOverload<double>(&QDoubleSpinBox::valueChanged), this,
            &TExportStackDialog::ShowCount);
    connect(rangeSlider, &QSlider::valueChanged, this, &TExportStackDialog::ShowCount);
    // The slider keeps its value while disabled, so switching full range off brings the earlier
    // choice back.
    connect(fullRangeCB, &QCheckBox::toggled, this, [this](bool full) {
        rangeSlider->setEnabled(!full);
        ShowCount();
    });
    m_stack.Owner = &view;
    // Converts 1 mm to volume units, so a volume must be loaded before the dialog is made.
    m_stack.UnitsPerMm = form.Volume()->ConvertScalar_mm_3D({1}).units;
    // Windows without a main widget, the exported view itself, 3D-like views and CPR views get no
    // indicator.
    for (const TPresenterWindow* const window : form.LayoutManager->Windows())
        if (xViewWidgetBase* const other = window->MainWidget();
            other && other != &view && !Is3DLike(other->GetImageType()) && other->GetImageType() != TImageType::CPR)
            m_indicators.push_back(std::make_unique<StackIndicator>(m_stack, *other));
    connect(&form, &TMainForm::closed, this, [this] { m_indicators.clear(); });  // before the views go
    ShowCount();
}

// Once the form has closed, the list is already empty and the form is not drawn again. Otherwise
// the redraw wipes the indicators from the views.
TExportStackDialog::~TExportStackDialog() {
    if (m_indicators.empty()) return;
    m_indicators.clear();
    m_form.Draw();
}

// The share of the full range as a fraction: slider 50 gives 0.5. The slider begins at 1, so the
// result is never 0.
double TExportStackDialog::Range() const {
    return fullRangeCB->isChecked() ? 1 : rangeSlider->value() / 100.;
}

// Updates the stack before drawing, so the redraw comes after the new step and count are in place.
void TExportStackDialog::ShowCount() {
    m_stack.Step = thicknessDoubleSpinBox->value();
    m_stack.Count = capture::SliceCount(m_form, m_view, m_stack.Step, Range());
    m_count->setText(tr("%1 slices").arg(m_stack.Count));
    m_form.Draw();
}

void TExportStackDialog::exportStackToXML() {
    const double step = thicknessDoubleSpinBox->value();
    // Uses the same count as the label, so the bar's maximum agrees with the number of slices
    // shown.
    progressBar->setRange(0, capture::SliceCount(m_form, m_view, step, Range()));
    progressBar->setValue(0);
    QApplication::setOverrideCursor(Qt::BusyCursor);
    // The callback runs once, after all slices are made; until then the bar is repainted directly
    // because the event loop is held up.
    m_take(capture::Slices(m_form, m_view, step, Range(), [this] {
        progressBar->setValue(progressBar->value() + 1);
        progressBar->repaint();
    }));
    QApplication::restoreOverrideCursor();
    close();
}
