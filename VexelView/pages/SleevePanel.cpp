/*
 * Edits the sleeve settings and the notes of one implant. The owner hands the implant to update(),
 * which fills the editors from it and hides the whole panel when there is no sleeve. The handlers
 * go the other way: they copy the sleeve's data, change one value and write it back inside a named
 * plan step. The implant is held weakly, so the handlers do nothing once it is gone.
 */
#include "VexelView/pages/SleevePanel.h"

#include <QComboBox>
#include <QGridLayout>
#include <QInputDialog>
#include <QLabel>
#include <QPushButton>
#include <QSignalBlocker>
#include <QSlider>
#include <cmath>

#include "VexelView/scene/PlanStep.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"

TImplantWizardSleeveWidget::TImplantWizardSleeveWidget(QWidget* parent)
    : QWidget(parent),
      lblDrillLength(Named(new QLabel, "lblDrillLength")),
      sleeveHeightLabel(Named(new QLabel(tr("Sleeve Distance / H(sl)")), "sleeveHeightLabel")),
      drillLenLabel(Named(new QLabel(tr("Drill length")), "drillLenLabel")),
      m_rotation(new QLabel(tr("Sleeve rotation step"))),
      edtSleeveHeight(Named(new NumberBox, "edtSleeveHeight")),
      drillLenComboBox(Named(new QComboBox, "drillLenComboBox")),
      sleeveRotationSlider(Named(new QSlider(Qt::Horizontal), "sleeveRotationSlider")),
      btnImplantNotes(Named(new QPushButton(tr("Edit")), "btnImplantNotes")),
      lblImplantNotes(Named(new QLabel, "lblImplantNotes")) {
    auto* const grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->addWidget(lblDrillLength, 0, 0, 1, 2);
    int row = 1;
    for (const auto& [label, editor] : {std::pair<QLabel*, QWidget*>(sleeveHeightLabel, edtSleeveHeight),
                                        {drillLenLabel, drillLenComboBox},
                                        {m_rotation, sleeveRotationSlider}}) {
        grid->addWidget(label, row, 0);
        grid->addWidget(editor, row++, 1);
    }
    grid->addWidget(new QLabel(tr("Notes")), row, 0);
    grid->addWidget(btnImplantNotes, row++, 1, Qt::AlignRight);
    grid->addWidget(lblImplantNotes, row, 0, 1, 2);
    lblImplantNotes->setWordWrap(true);
    // Plain text keeps a note containing < or & from being read as markup.
    lblImplantNotes->setTextFormat(Qt::PlainText);
    connect(btnImplantNotes, &QPushButton::clicked, this, &TImplantWizardSleeveWidget::onNoteClick);
    grid->setColumnStretch(1, 1);
    edtSleeveHeight->setSingleStep(0.5);
    edtSleeveHeight->setSuffix(" mm");
    // Without tracking, typing 12.5 reports one change when the entry is finished, not one plan
    // step per keystroke.
    edtSleeveHeight->setKeyboardTracking(false);
    connect(edtSleeveHeight, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this,
            &TImplantWizardSleeveWidget::onSleeveHeightChange);
    // The signal activated comes only from the user's choice, so update() can refill the list
    // without changing the drill.
    connect(drillLenComboBox, QOverload<int>::of(&QComboBox::activated), this, [this] {
        if (!m_implant) return;
        const PlanStep step(*m_implant, tr("Drill length"));
        m_implant->SetDrillLength(drillLenComboBox->currentData().toDouble());
    });
    connect(sleeveRotationSlider, &QSlider::valueChanged, this,
            &TImplantWizardSleeveWidget::sleeveRotationSliderValueChange);
    update(nullptr);
}

void TImplantWizardSleeveWidget::update(TImplant* implant) {
    m_implant = implant;
    const bool shown = implant && implant->HasSleeve();
    setVisible(shown);
    if (!shown) return;
    const TSleeveInfo& sleeve = implant->SleeveInfo();
    // Filling these two editors would otherwise run their handlers, which open plan steps and
    // write to the implant.
    const QSignalBlocker quiet[] = {QSignalBlocker(edtSleeveHeight), QSignalBlocker(sleeveRotationSlider)};
    // A distance of 9, a sleeve of 5 and an implant of 10 give 24.00mm.
    const double length = double(sleeve.distanceFromImplant) + double(sleeve.lSleeve) + implant->Length();
    lblDrillLength->setText(tr("Overall length") + ": " + QString::number(length, 'f', 2) + "mm");

    const std::vector<double> drills = implant->DrillLengths();
    // A locked distance shows neither editor. Otherwise the distance is typed freely when there
    // are no drill lengths, and follows from the chosen drill when there are some.
    const bool free = !sleeve.lockDistance && drills.empty(), drilled = !sleeve.lockDistance && !drills.empty();
    sleeveHeightLabel->setVisible(free);
    edtSleeveHeight->setVisible(free);
    drillLenLabel->setVisible(drilled);
    drillLenComboBox->setVisible(drilled);
    edtSleeveHeight->setValue(double(sleeve.distanceFromImplant));
    drillLenComboBox->clear();
    drillLenComboBox->addItem(" - ", 0);
    for (const double mm : drills) {
        drillLenComboBox->addItem(QString::number(mm), mm);
        // Lengths are compared with a tolerance because they are floating point. Without a match
        // the first entry, " - ", stays current.
        if (std::abs(mm - implant->GetDrillLengthMM()) < 0.001)
            drillLenComboBox->setCurrentIndex(drillLenComboBox->count() - 1);
    }
    const int sides = implant->GetImplantInfo().connectionSides;
    m_rotation->setVisible(sides > 0);
    sleeveRotationSlider->setVisible(sides > 0);
    // Six sides give the steps 0 to 5; the lower bound of 0 keeps the range valid when there are
    // no sides.
    sleeveRotationSlider->setRange(0, std::max(0, sides - 1));
    sleeveRotationSlider->setValue(sleeve.connectionIndex);
    lblImplantNotes->setText(implant->GetNote());
    lblImplantNotes->setVisible(!implant->GetNote().isEmpty());
    for (QWidget* const editor :
         std::initializer_list<QWidget*>{edtSleeveHeight, drillLenComboBox, sleeveRotationSlider, btnImplantNotes})
        editor->setEnabled(implant->IsEnabled());
}

void TImplantWizardSleeveWidget::onSleeveHeightChange(double mm) {
    if (!m_implant) return;
    // Works on a copy. A negative original distance means that none is recorded yet, so only the
    // first change stores it and later ones keep it.
    TSleeveInfo sleeve = m_implant->SleeveInfo();
    // From now on the plan tells that it isn't where the catalogue puts it.
    if (sleeve.originalDistanceFromImplant < 0) sleeve.originalDistanceFromImplant = sleeve.distanceFromImplant;
    sleeve.distanceFromImplant = float(mm);
    const PlanStep step(*m_implant, tr("Sleeve Distance"));
    m_implant->SetSleeveParameters(sleeve);
}

void TImplantWizardSleeveWidget::sleeveRotationSliderValueChange(int turn) {
    if (!m_implant) return;
    TSleeveInfo sleeve = m_implant->SleeveInfo();
    sleeve.connectionIndex = turn;
    // Read before the sleeve is written and set again afterwards, so that turning the sleeve keeps
    // the chosen drill. Zero means there is none to restore.
    const double drill = m_implant->GetDrillLengthMM();
    const PlanStep step(*m_implant, tr("Sleeve rotation step"));
    m_implant->SetSleeveParameters(sleeve);
    if (drill > 0) m_implant->SetDrillLength(drill);
}

void TImplantWizardSleeveWidget::onNoteClick() {
    if (!m_implant) return;
    // The input dialog runs its own event loop, in which the implant can be deleted; the weak
    // pointer then turns null.
    const QPointer<TImplant> implant = m_implant;
    bool accepted = false;
    const QString note = QInputDialog::getMultiLineText(this, tr("Notes"), {}, implant->GetNote(), &accepted);
    if (!accepted || !implant || note == implant->GetNote()) return;
    const PlanStep step(*implant, tr("Notes"));
    implant->SetNote(note);
}
