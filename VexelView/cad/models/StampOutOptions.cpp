/*
 * Asks in a modal dialog whether restorations are stamped out of the models and with what offset,
 * and stores the answer in the design as one change. HasRestorations tells whether there is
 * anything to cut.
 */
#include "VexelView/cad/models/StampOutOptions.h"

#include <QDialog>
#include <QPushButton>
#include <QVBoxLayout>

#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xBackgroundOverlay.h"

// Looks through the meshes of each design and stops at the first restoration. No designs or no
// meshes give false.
bool HasRestorations(const Reconstruction<ModelBuilderDesign>& workflow) {
    for (const ModelBuilderDesign& design : workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == ModelBuilderWorkflow::Restoration) return true;
    return false;
}

void ShowStampOutOptions(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent) {
    // A copy of the first design, which fills the controls and is compared with them afterwards.
    const ModelBuilderDesign now = workflow.Take().front();
    QDialog dialog(parent);
    dialog.setObjectName("ModelBuilderCutOptionsWidget");
    dialog.setWindowTitle(QObject::tr("Stamp-out Options"));
    auto* const column = new QVBoxLayout(&dialog);
    page::Section(column, "lblLabel", dialog.windowTitle());
    auto* const chkCut = Named(new TSwitcher(TSwitcher::TextSwitch, &dialog), "chkCut");
    chkCut->setText(QObject::tr("Stamp-out"));
    chkCut->setChecked(now.stampOut);
    auto* const sldOffset = Named(new TDoubleSpinboxSlider, "sldOffset");
    sldOffset->setLabel(QObject::tr("Offset"));
    sldOffset->setUnit("mm");
    sldOffset->setDecimals(2);
    sldOffset->setRange(0, 1);
    sldOffset->setSingleStep(0.01);
    sldOffset->setValue(now.stampOutOffset);
    // The connection below reports only later toggles, so the first state is set by hand.
    sldOffset->setEnabled(now.stampOut);
    QObject::connect(chkCut, &QCheckBox::toggled, sldOffset, &TDoubleSpinboxSlider::setEnabled);
    auto* const btnContinue = Named(new QPushButton(QObject::tr("Continue")), "btnContinue");
    QObject::connect(btnContinue, &QPushButton::clicked, &dialog, &QDialog::accept);
    column->addWidget(chkCut);
    column->addWidget(sldOffset);
    column->addWidget(btnContinue, 0, Qt::AlignCenter);
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    // The result is not looked at: closing the window keeps the values just as Continue does.
    dialog.exec();  // there is no way to take the changes back
    const bool cuts = chkCut->isChecked();
    const auto offset = static_cast<float>(sldOffset->getValue());
    // Without a difference nothing is handed to the workflow, so merely looking at the options
    // leaves no change behind.
    if (cuts == now.stampOut && offset == now.stampOutOffset) return;
    // Holds both values by copy and so needs neither the dialog nor its controls.
    const Act<ModelBuilderDesign> set = [=](ModelBuilderDesign& design, Job&) -> Status {
        design.stampOut = cuts;
        design.stampOutOffset = offset;
        return {};
    };
    (void)workflow.Change(dialog.windowTitle(), {set});  // can't fail
}
