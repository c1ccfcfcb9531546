#pragma once

#include "VexelView/cad/crowns/AttachmentPlacing.h"
#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/crowns/xCrownBridgeMillingSubtractionWidget.h"

class QToolButton;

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

/// What a tool takes away from them along curves that the user draws, and the attachments that they get.
class MillingPanel : public BodiesPanel {
public:
    MillingPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void OnToothChosen() override;
    void Start(bool attaches);
    void StartMilling(const xMeshLabel& body);
    void Subtract(const milling::path& way, const TMillingSubtractorParams& tool);

    QToolButton *m_mills, *m_attaches;
    std::unique_ptr<AttachmentPlacing> m_placing;
    int m_started = -1;  ///< the jaw
};

/// Edges that stay sharp, and walls that became thin; nothing when all is well.
QStringList DescribeHarm(const CrownWorkflow::MillingReport& report);
