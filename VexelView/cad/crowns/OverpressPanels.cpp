/*
 * Translates the stored values of a milled bottom into editable parameters and back, and makes the
 * blockout from them; a second panel shapes the layer as a whole. The constructor of the
 * parameters and Get have to stay each other's inverse, or values would drift whenever the panel
 * is opened and used.
 */
#include "VexelView/cad/crowns/OverpressPanels.h"

#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelView/pages/PageForm.h"

TOverpressBlockoutParams::TOverpressBlockoutParams(const TMilledBottomParams& values) {
    Offset.Value = values.Offset;
    Retention.Value = values.UndercutUpTo;
    AnticipateMilling.Value = values.ApplyTool;
    FlatTool.Value = values.FlatTool;
    Diameter.Value = values.ToolDiameter;
    // The design stores roundness as a fraction, the control shows flatness in percent: 0.2
    // becomes (1 - 0.2) * 100 = 80, and Get makes 1 - 80 / 100 = 0.2 of it again.
    FlatPercentage.Value = (1 - values.ToolRoundness) * 100;
    for (params::Switch* const one : {&AnticipateMilling, &FlatTool})
        one->ChangedCallback = [this](bool, bool) { ShowWhatCounts(); };
    // Called once by hand, since the callbacks were attached only after the values had been set.
    ShowWhatCounts();
}

void TOverpressBlockoutParams::ShowWhatCounts() {
    SetFlatToolVisible(AnticipateMilling.Value);
    SetDiameterVisible(AnticipateMilling.Value);
    SetFlatPercentageVisible(AnticipateMilling.Value && FlatTool.Value);
}

TMilledBottomParams TOverpressBlockoutParams::Get() const {
    TMilledBottomParams values;
    values.Offset = Offset.Value;
    values.UndercutUpTo = Retention.Value;
    values.ApplyTool = AnticipateMilling.Value;
    values.FlatTool = FlatTool.Value;
    values.ToolDiameter = Diameter.Value;
    values.ToolRoundness = 1 - FlatPercentage.Value / 100;
    return values;
}

OverpressBlockoutPanel::OverpressBlockoutPanel(CrownReconstruction& workflow, QWidget* parent)
    : CrownPanel(workflow, parent, true), m_params(Design().BottomOf(0)) {
    // Dispatched, so the change doesn't run inside the button's callback. The parameters are read
    // when the dispatched call runs.
    m_params.Create.InvokeCallback = [this] {
        dispatch([this] { Change(tr("Blockout"), {Overpress::MakeBlockout(m_params.Get())}); });
    };
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
}

bool OverpressBlockoutPanel::IsDone(const CrownDesign& design, int tooth) const {
    return design.Mesh(Overpress::BlockoutSurface, design.BodyOf(tooth));
}

OverpressShapePanel::OverpressShapePanel(CrownReconstruction& workflow, QWidget* parent)
    : ShapePanel(workflow, CrownWorkflow::Whole, parent) {
    // Added before contacts and tools, so that the remarks stand above them.
    for (const CrownDesign& design : workflow.Take())
        if (!design.remarks.isEmpty()) page::Text(m_items, "lblRemarks", design.remarks)->setWordWrap(true);
    AddContacts();
    AddTools();
}
