/*
 * Lets the user choose pictures of a panoramic curve and hands them to the callback given at
 * construction. The constructor builds two forms and then fills them from stored settings, which a
 * button can overwrite with the present choices. An export turns the fields into a list of
 * panorama cuts, then captures the curve slice, two scouts, the cuts and the cross sections in
 * that order. Pictures pass through one filter for 3D objects on their way out. The dialog stays
 * open afterwards, so another export can follow.
 */
#include "VexelView/reporteditor/TExportCPRToolbox.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <cmath>

#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/report/PlanPictures.h"
#include "VexelView/reporteditor/DialogForm.h"
#include "VexelView/reporteditor/ReportCapture.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/ScreenScale.h"

static constexpr const char* Group = "CPRExportDefaults";

// The curve is kept by reference, so it must outlive the dialog. Its length is read once, while
// the forms are built, and bounds the section fields from then on.
TExportCPRToolbox::TExportCPRToolbox(TMainForm& form, const TCPRCurve& curve,
                                     std::function<void(std::vector<TListItem>)> take)
    : QDialog(&form), m_form(form), m_curve(curve), m_take(std::move(take)) {
    QVBoxLayout* const column = dialogform::Column(*this, "cprReportDlg", tr("CPR Report"), {460, 370});
    auto* const row = new QHBoxLayout;
    row->setSpacing(16);
    column->addLayout(row);
    row->addWidget(PanoramaForm());
    row->addWidget(SectionForm());
    progress = Named(new QProgressBar, "progress");
    progress->setValue(0);
    column->addWidget(progress);
    auto* const answers = new QHBoxLayout;
    column->addLayout(answers);
    connect(dialogform::Button(answers, "setAsDefaultBtn", tr("Set As Default")), &QPushButton::clicked, this,
            &TExportCPRToolbox::saveAsDefault);
    answers->addStretch();
    connect(dialogform::Button(answers, "exportButton", tr("Export")), &QPushButton::clicked, this,
            &TExportCPRToolbox::exportToXML);
    connect(dialogform::Button(answers, "cancelButton", tr("Close")), &QPushButton::clicked, this, &QDialog::reject);
    // Has to come after both forms, since it writes into their fields.
    loadDefault();
}

QDoubleSpinBox* TExportCPRToolbox::Length(const char* name, double least, double most) {
    auto* const box = Named(new NumberBox, name);
    box->setDecimals(0);
    box->setRange(least, most);
    box->setSuffix(tr(" mm"));
    box->setMinimumWidth(adjustWidth(110));
    return box;
}

QWidget* TExportCPRToolbox::PanoramaForm() {
    auto* const group = new QGroupBox(tr("Panoramic image"));
    auto* const form = new QFormLayout(group);
    // Both buttons end up with the group as parent, so Qt makes them exclusive and checking one
    // clears the other.
    currentCPRView = Named(new QRadioButton(tr("Current CPR View")), "currentCPRView");
    cprSlices = Named(new QRadioButton(tr("CPR Slices")), "cprSlices");
    form->addRow(currentCPRView);
    form->addRow(cprSlices);
    cprStackOffset = Length("cprStackOffset", 1, 10);
    form->addRow(tr("Offset"), cprStackOffset);
    cprStackCount = Named(new QComboBox, "cprStackCount");
    cprStackCount->addItems({"3", "5", "7", "9"});
    form->addRow(tr("Slices"), cprStackCount);
    raysum = Named(new QCheckBox(tr("Raysum")), "raysum");
    raysumThickness = Length("raysumThickness", 1, 100);
    form->addRow(raysum, raysumThickness);
    mip = Named(new QCheckBox(tr("MIP")), "mip");
    mipThickness = Length("mipThickness", 1, 100);
    form->addRow(mip, mipThickness);
    export3DObjects = Named(new QCheckBox(tr("Export 3D Objects")), "export3DObjects");
    form->addRow(export3DObjects);
    // The signal fires only on a change, so the field's first state is set by hand; later changes,
    // including those from loadDefault, arrive through the connection.
    const auto follow = [](QAbstractButton* button, QWidget* field) {
        connect(button, &QAbstractButton::toggled, field, &QWidget::setEnabled);
        field->setEnabled(button->isChecked());
    };
    follow(cprSlices, cprStackOffset);
    follow(cprSlices, cprStackCount);
    follow(raysum, raysumThickness);
    follow(mip, mipThickness);
    return group;
}

QWidget* TExportCPRToolbox::SectionForm() {
    // Rounded down because the boxes have no decimals and would round their upper limit: 87.6 mm
    // gives 87, not 88, which would lie past the end of the curve.
    const double length = std::floor(m_curve.GetCurveLength().mm);
    crossSection = Named(new QGroupBox(tr("Cross Section")), "groupBox_2");
    crossSection->setCheckable(true);
    auto* const form = new QFormLayout(crossSection);
    sboxStep = Length("sboxStep", 1, 100);
    sboxStart = Length("sboxStart", 0, length);
    sboxEnd = Length("sboxEnd", 0, length);
    sboxImageSize = Length("sboxImageSize", 10, 150);
    form->addRow(tr("Step"), sboxStep);
    form->addRow(tr("Start"), sboxStart);
    form->addRow(tr("End"), sboxEnd);
    form->addRow(tr("Image Size"), sboxImageSize);
    return crossSection;
}

void TExportCPRToolbox::loadDefault() {
    sboxStart->setValue(ReadFloatSetting(Group, "Start", 0));
    // The end is not a stored setting; it starts at the full length of the present curve. A stored
    // start beyond that length is clamped by its box.
    sboxEnd->setValue(sboxEnd->maximum());
    sboxStep->setValue(ReadFloatSetting(Group, "Step", 1));
    sboxImageSize->setValue(ReadFloatSetting(Group, "ImageSize", 40));
    const bool slices = ReadIntegerSetting(Group, "CprSlices", 0) != 0;
    (slices ? cprSlices : currentCPRView)->setChecked(true);
    raysum->setChecked(ReadIntegerSetting(Group, "Raysum", 0) != 0);
    mip->setChecked(ReadIntegerSetting(Group, "Mip", 0) != 0);
    export3DObjects->setChecked(ReadIntegerSetting(Group, "Export3DObjects", 0) != 0);
    cprStackOffset->setValue(ReadFloatSetting(Group, "CprStackOffset", 5));
    raysumThickness->setValue(ReadFloatSetting(Group, "RaysumThickness", 5));
    mipThickness->setValue(ReadFloatSetting(Group, "MipThickness", 5));
    // A stored text that is not in the list gives -1, and the first entry, 3, is taken instead.
    cprStackCount->setCurrentIndex(
        std::max(0, cprStackCount->findText(ReadStringSetting(Group, "CprStackCount", "3"))));
}

void TExportCPRToolbox::saveAsDefault() {
    // The keys must match those that loadDefault reads. The end and the check mark of the cross
    // section group are not stored.
    for (const auto& [key, box] : {std::pair{"Start", sboxStart},
                                   {"Step", sboxStep},
                                   {"ImageSize", sboxImageSize},
                                   {"CprStackOffset", cprStackOffset},
                                   {"RaysumThickness", raysumThickness},
                                   {"MipThickness", mipThickness}})
        WriteFloatSetting(Group, key, box->value());
    WriteIntegerSetting(Group, "CprSlices", cprSlices->isChecked());
    WriteIntegerSetting(Group, "Raysum", raysum->isChecked());
    WriteIntegerSetting(Group, "Mip", mip->isChecked());
    WriteIntegerSetting(Group, "Export3DObjects", export3DObjects->isChecked());
    WriteStringSetting(Group, "CprStackCount", cprStackCount->currentText());
}

void TExportCPRToolbox::Take(std::vector<TListItem> images) {
    // Single pictures and sections both come through here, so the check box holds for the whole
    // export.
    if (!export3DObjects->isChecked())
        for (TListItem& image : images) image.Objects.clear();
    m_take(std::move(images));
}

void TExportCPRToolbox::exportToXML() {
    std::vector<PanoramaCut> cuts;
    const int count = cprSlices->isChecked() ? cprStackCount->currentText().toInt() : 1;
    // The counts on offer are odd, so the cuts lie evenly around the curve: 5 slices at an offset
    // of 5 give -10, -5, 0, 5, 10. The sort below makes that 0, -10, -5, 5, 10. A count of 1 gives
    // offset 0 alone.
    for (int i = -(count / 2); i <= count / 2; ++i) cuts.push_back({TFilterMode::MPR, 0, i * cprStackOffset->value()});
    // The curve's own comes first: it is the one that finds its place by itself.
    std::ranges::stable_sort(cuts, {}, [](const PanoramaCut& cut) { return std::abs(cut.Offset) > 0; });
    if (mip->isChecked()) cuts.push_back({TFilterMode::MIP, mipThickness->value(), 0});
    if (raysum->isChecked()) cuts.push_back({TFilterMode::RAY, raysumThickness->value(), 0});
    // An end before the start means no sections; equal values still give one step.
    const bool sections = crossSection->isChecked() && sboxEnd->value() >= sboxStart->value();
    // The start counts as a step too: 0 to 10 mm in steps of 3 gives int(3.33) + 1 = 4. The step
    // box begins at 1, so the division is never by zero.
    const int steps = sections ? int((sboxEnd->value() - sboxStart->value()) / sboxStep->value()) + 1 : 0;
    // The 3 stands for the curve slice and the two scouts.
    progress->setRange(0, int(cuts.size()) + 3 + steps);
    progress->setValue(0);
    QApplication::setOverrideCursor(Qt::BusyCursor);
    // The export holds up the event loop, so the bar is repainted at once instead of waiting for
    // it.
    const auto next = [this] {
        progress->setValue(progress->value() + 1);
        progress->repaint();
    };
    const auto take = [&](TListItem item) {
        std::vector<TListItem> one;
        one.push_back(std::move(item));
        // A null picture is not passed on, but its step still counts.
        if (!one[0].Picture.isNull()) Take(std::move(one));
        next();
    };
    take(capture::CurveSlice(m_form, m_curve));
    take(capture::Scout(m_form, TImageType::Coronal));
    take(capture::Scout(m_form, TImageType::Sagittal));
    for (const PanoramaCut& cut : cuts) take(capture::Panorama(m_form, m_curve, cut));
    // The sections go on in one call, which makes them one stack, while single pictures each go
    // alone.
    if (sections)
        Take(capture::Sections(m_form, m_curve, sboxStart->value(), sboxEnd->value(), sboxStep->value(),
                               sboxImageSize->value(), next));
    // Fills the bar even if fewer steps were reported than were worked out beforehand.
    progress->setValue(progress->maximum());
    QApplication::restoreOverrideCursor();
}
