/*
 * Lets the user choose the thickness for bone density and export the tables. The thickness travels
 * through the stored settings and is not passed to anything directly. Apply stores the value,
 * closes the dialog and redraws, while an export stores it only for as long as the tables are
 * written.
 */
#include "VexelView/pages/TBoneDensityDialog.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

#include "VexelView/pages/BoneDensity.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/xError.h"

static const char kGroup[] = "BoneDensity", kThickness[] = "thickness", kPath[] = "XLS_PATH";

TBoneDensityDialog::TBoneDensityDialog(TMainForm& form, const BoneDensity& density)
    : QDialog(&form), m_form(form), m_density(density), sbThick(Named(new NumberBox, "sbThick")) {
    setObjectName("BoneDensityDialog");
    setWindowTitle(tr("Bone Density Settings"));
    auto* const column = new QVBoxLayout(this);
    column->setSpacing(15);
    auto *const row = new QHBoxLayout, *const buttons = new QHBoxLayout;
    column->addLayout(row);
    column->addLayout(buttons);
    auto* const label = Named(new QLabel(tr("Thickness (mm)")), "lblCaption_3");
    label->setBuddy(sbThick);
    row->addWidget(label);
    row->addWidget(sbThick, 1);
    sbThick->setRange(0.1, 10);
    sbThick->setSingleStep(0.5);
    // The stored thickness is fitted into 0.1 to 10; with nothing stored it starts at 2.
    sbThick->setValue(ReadFloatSetting(kGroup, kThickness, 2));
    auto *const apply = Named(new QPushButton(tr("Apply")), "btnApply"), *const write =
                                                                             Named(new QPushButton(tr("Export to XLS")),
                                                                                   "btnExportXLS");
    apply->setDefault(true);
    buttons->addStretch();
    buttons->addWidget(apply);
    buttons->addWidget(write);
    connect(apply, &QPushButton::clicked, this, &TBoneDensityDialog::applyToAll);
    connect(write, &QPushButton::clicked, this, &TBoneDensityDialog::exportBoneDensity);
}

void TBoneDensityDialog::applyToAll() {
    WriteFloatSetting(kGroup, kThickness, sbThick->value());
    accept();
    m_form.Draw();
}

void TBoneDensityDialog::exportBoneDensity() {
    const QString file = m_form.ChooseSaveFile(tr("Export Bone Density Data"), ReadStringSetting(kGroup, kPath, {}),
                                               tr("Excel comma delimited file (*.csv)"));
    // An empty name means the user cancelled, and the remembered path stays as it was.
    if (file.isEmpty()) return;
    WriteStringSetting(kGroup, kPath, file);
    // The tables follow the dialog; the display changes only with Apply.
    const double shown = ReadFloatSetting(kGroup, kThickness, 2);
    // Export takes only a file name, so the thickness has to be in the settings meanwhile. With 2
    // applied and 3 in the box, the setting goes from 2 to 3 and back to 2.
    WriteFloatSetting(kGroup, kThickness, sbThick->value());
    const Status written = m_density.Export(file);
    // Restored before the result is looked at, so a failed export leaves the applied thickness
    // too.
    WriteFloatSetting(kGroup, kThickness, shown);
    if (!written) xError::ShowError(QString::fromStdString(written.error().text), {}, false, this);
}
