#pragma once

#include "VexelCAD/reconstructions/waxups/SpacerBridge.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/CrownPanel.h"

class xWaxupSpacerParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 4.4f, 0.5f, 10, 0.1f, 0)
    PARAM_NUMBER(float, BottomDiameter, QObject::tr("Bottom Diameter"), "mm", 5.5f, 2, 12, 0.1f, 1)
    PARAM_NUMBER(float, TopDiameter, QObject::tr("Top Diameter"), "mm", 4.5f, 2, 12, 0.1f, 2)
    PARAM_BUTTON(Apply, QObject::tr("Apply To All"), 3)
};

/// What a provisional is glued onto gets its size.
class SpacersPanel : public CrownPanel {
public:
    SpacersPanel(CrownReconstruction& workflow, QWidget* parent);
    ~SpacersPanel() override;

private:
    void OnToothChosen() override;
    /// Lets the user click the edge of the chosen tooth's locator.
    void Line(bool on);
    bool IsDone(const CrownDesign& design, int tooth) const override {
        return design.Mesh(CrownWorkflow::Prepared, tooth);
    }

    xWaxupSpacerParams m_params;
    QToolButton* m_line = nullptr;
};
