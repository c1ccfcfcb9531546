#pragma once

#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/crowns/xCrownBridgeMillingSubtractionWidget.h"

/// The finished bodies, before a tool works on them from above.
class BodiesPanel : public CrownPanel {
protected:
    using CrownPanel::CrownPanel;

    /// The first of the jaw; null when there is none.
    xMeshLabel* Body() const;
    bool IsDone(const CrownDesign& design, int tooth) const override;
};

/// The direction from which they are milled.
class MillingDirectionPanel : public BodiesPanel {
public:
    MillingDirectionPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void OnToothChosen() override { ShowDirection(); }
    void ShowDirection();
    void SetDirection(const ml::vec3f& direction);
};

/// What a tool takes away from them along curves that the user draws.
class MillingPanel : public BodiesPanel {
public:
    MillingPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void OnToothChosen() override { Start(); }
    void Start();
    void Subtract(const milling::path& way, const TMillingSubtractorParams& tool);

    int m_started = -1;  ///< the jaw
};
