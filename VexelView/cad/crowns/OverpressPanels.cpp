#include "VexelView/cad/crowns/OverpressPanels.h"

#include <QVBoxLayout>

#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"

OverpressBlockoutPanel::OverpressBlockoutPanel(CrownReconstruction& workflow, QWidget* parent)
    : CrownPanel(workflow, parent, true) {
    const TMilledBottomParams known = Design().BottomOf(0);
    m_params.SetOffsetEmit(known.Offset, false);
    m_params.SetRetentionEmit(known.UndercutUpTo, false);
    m_params.Create.InvokeCallback = [this] {
        dispatch([this] {
            Change(tr("Blockout"), {Overpress::MakeBlockout(m_params.Offset.Value, m_params.Retention.Value)});
        });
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
    AddTools();
}
