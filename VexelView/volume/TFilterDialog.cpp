/*
 * Lets the user choose a filter and its power, tries them on the axial slice, and runs them over
 * the whole volume on request. Each change of the controls goes through ApplyFilter(), which
 * computes a preview from an untouched slice, so that settings don't add up. Apply() leaves the
 * preview aside and hands the same kernel or strength to the volume, between the start and the end
 * of an undo step. Both read the controls through Sharpens(), Kernel() and Strength().
 */
#include "VexelView/volume/TFilterDialog.h"

#include <vtkImageData.h>
#include <vtkImageMedian3D.h>
#include <vtkPointData.h>
#include <vtkShortArray.h>

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QSlider>

#include "VexelView/core/TRawData.h"
#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TPButton.h"

TFilterDialog::TFilterDialog(TMainForm& form)
    : QDialog(&form),
      m_form(form),
      cmbType(Named(new QComboBox, "cmbType")),
      sld(Named(new QSlider, "sld")),
      img(Named(new QLabel, "img")) {
    setObjectName("TFilterDialogClass");
    setWindowTitle(tr("Filter Image"));
    auto* const column = new QVBoxLayout(this);
    auto* const choice = new QHBoxLayout;
    column->addLayout(choice);
    // The order matters: Sharpens() goes by the index, 0 for the median and 1 for sharpening.
    cmbType->addItems({tr("Median Filter (Noise Reduction)"), tr("Sharpen Filter")});
    choice->addWidget(cmbType, 1);
    choice->addWidget(Named(new QLabel(tr("Filter Power:")), "label"));
    sld->setOrientation(Qt::Horizontal);
    sld->setRange(0, 100);
    choice->addWidget(sld, 1);
    img->setAlignment(Qt::AlignCenter);
    img->setMinimumSize(10, 10);
    column->addWidget(img, 1);
    auto* const answers = new QHBoxLayout;
    column->addLayout(answers);
    answers->addStretch();
    const auto button = [&](const char* name, const QString& text, const char* icon, auto act) {
        auto* const made = Named(new TPButton, name);
        made->setText(text);
        made->setIcon(ThemedIcon(icon));
        made->setProperty("okCancelButton", true);
        made->setIconSize(adjustSz({22, 22}), false);
        connect(made, &QPushButton::clicked, this, act);
        answers->addWidget(made);
    };
    button("btnApply", tr("Apply"), "TB_18", [this] { Apply(); });
    button("btnClose", tr("Close"), "IKD_32_01", [this] { reject(); });
    answers->addStretch();
    // Connected after the list and the range are filled, so that filling them computes no preview.
    // The one call at the end of the constructor makes the first picture.
    connect(cmbType, QOverload<int>::of(&QComboBox::currentIndexChanged), this, [this] { ApplyFilter(); });
    connect(sld, &QSlider::valueChanged, this, [this] { ApplyFilter(); });
    setFixedSize(adjustSz({650, 600}));
    setFileStylesheet("settings_stylesheet.txt", this);
    ApplyFilter();
}

bool TFilterDialog::Sharpens() const {
    return cmbType->currentIndex() == 1;
}
int TFilterDialog::Kernel() const {
    // Gives an odd size, so that the kernel has a middle, in steps from 1 to 7. A slider at 16
    // gives 98 / 100 = 0 and so 1, which changes nothing; 17 gives 101 / 100 = 1 and so 3; 50
    // gives 5; 84 and more give 7.
    return 2 * ((3 * sld->value() + 50) / 100) + 1;
}
double TFilterDialog::Strength() const {
    // From 0, which changes nothing, to 2 at the slider's end.
    return sld->value() / 50.0;
}

void TFilterDialog::ApplyFilter() {
    const TPresenterWindow* const window = m_form.LayoutManager->FindPresenterWindow(TImageType::Axial, true);
    xViewWidgetBase* const view = window ? window->MainWidget() : nullptr;
    const xViewWidgetBase::SliceData* const slice = view ? view->UpdateSliceData() : nullptr;
    if (!slice || slice->Values.empty()) return;
    xViewWidgetBase::SliceData filtered = *slice;
    vtkNew<vtkShortArray> values;
    // The last argument keeps VTK from freeing the memory, which belongs to `filtered`. Nothing is
    // copied, so `filtered` has to outlive the array.
    values->SetArray(filtered.Values.data(), vtkIdType(filtered.Values.size()), 1);
    vtkNew<vtkImageData> image;
    image->SetDimensions(slice->Width, slice->Height, 1);
    image->GetPointData()->SetScalars(values);
    vtkNew<vtkImageMedian3D> median;
    median->SetInputData(image);
    // Sharpening needs a smoothed slice to compare with, and takes the smallest median that
    // smooths. The depth of 1 keeps the preview within its slice.
    const int kernel = Sharpens() ? 3 : Kernel();
    median->SetKernelSize(kernel, kernel, 1);
    median->Update();
    const auto* const smooth = static_cast<const short*>(median->GetOutput()->GetScalarPointer());
    for (std::size_t i = 0; i < filtered.Values.size(); ++i) {
        const short old = slice->Values[i];
        // What lies outside the volume has a value of its own.
        if (old == -32768) continue;
        // Sharpening enlarges the distance from the smoothed value: 1000 over a median of 900
        // becomes 1050 at strength 0.5. The lower limit is -32767, so that no result turns into
        // the mark for outside; the upper one keeps 50000, say, from overflowing a short.
        filtered.Values[i] =
            Sharpens() ? short(std::clamp(old + Strength() * (old - smooth[i]), -32767.0, 32767.0)) : smooth[i];
    }
    m_preview = QPixmap::fromImage(view->GetMPRImage(filtered));
    resizeImage();
}

void TFilterDialog::resizeImage() {
    // Scales from the kept preview and not from the label's picture, which would get worse each
    // time. A resize may come before there is a preview.
    if (!m_preview.isNull())
        img->setPixmap(m_preview.scaled(img->size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
}

void TFilterDialog::resizeEvent(QResizeEvent* event) {
    QDialog::resizeEvent(event);
    // Gives the label its new size at once; otherwise the picture would be scaled to the old one.
    layout()->activate();
    resizeImage();
}

void TFilterDialog::Apply() {
    TRawData& volume = *m_form.Volume();
    const int step = m_form.StartUndoOperation(&volume, tr("Image Filtering"));
    // The settings are read before the job starts, so the job itself doesn't touch the widgets.
    const double strength = Strength();
    const int kernel = Kernel();
    const bool sharpens = Sharpens();
    const Status filtered = RunWithProgress(windowTitle(), [&](Job& job) {
        return sharpens ? volume.SharpenFilter(strength, job) : volume.MedianFilter(kernel, job);
    });
    // The step is closed in either case, and before Undo(), which is to take back this very step.
    // After a failure the dialog stays open.
    m_form.EndUndoOperation(step);
    if (!filtered) {
        m_form.Undo();
        return (void)Succeeded(filtered, windowTitle(), this);
    }
    volume.SetModified(true);
    m_form.AfterDatasetModified(nullptr);
    accept();
}
