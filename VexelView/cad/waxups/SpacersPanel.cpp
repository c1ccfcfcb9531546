#include "VexelView/cad/waxups/SpacersPanel.h"

#include <QVBoxLayout>

SpacersPanel::SpacersPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    const auto designs = static_cast<const xReconstruction&>(workflow).Take();
    const auto& known = static_cast<const SpacerBridgeDesign&>(*designs.front());
    m_params.SetHeightEmit(known.spacerHeight, false);
    m_params.SetBottomDiameterEmit(2 * known.spacerRadius, false);
    m_params.SetTopDiameterEmit(2 * known.spacerTop, false);
    m_params.Apply.InvokeCallback = [this] {
        dispatch([this] {
            Change(tr("Spacer Construction"),
                   {SpacerBridge::SetSpacers(m_params.BottomDiameter.Value / 2, m_params.TopDiameter.Value / 2,
                                             m_params.Height.Value)});
        });
    };
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
}
