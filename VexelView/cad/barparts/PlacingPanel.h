#pragma once

#include "VexelCAD/reconstructions/bars/BarParts.h"
#include "VexelCAD/tools/barparts/BarPartTools.h"
#include "VexelView/cad/barparts/ManagedList.h"
#include "VexelView/cad/crowns/MillingPanels.h"

/// The bar of the jaw: with its abutments, or before that by itself. Null when there is none.
xMeshLabel* FindBar(const xReconstruction& workflow, int jaw);

/// What becomes part of the bar, or is cut out of it, when it is merged with the abutments.
class BarAttachmentsPanel : public BodiesPanel {
public:
    BarAttachmentsPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    void OnToothChosen() override;

    std::unique_ptr<AttachmentPlacing> m_placing;
    int m_started = -1;  ///< the jaw
};

/// Locators or screws are chosen from their library, clicked onto the bar, moved and removed.
class PlacingPanel : public BodiesPanel {
public:
    PlacingPanel(CrownReconstruction& workflow, QWidget* parent, BarPart::Kind kind);
    ~PlacingPanel() override;

private:
    void OnToothChosen() override;
    void Start();
    void Follow();
    std::vector<ManagedItem> List();
    void Add();
    void Remove(bool onlyLast);
    void TurnToView();
    void Apply(const QString& what, const Act<BarDesign>& act);
    /// An object for each body of each part, the locator or the screw first.
    std::vector<PlacingTool::Parts> Standing(const BarDesign& design) const;

    const BarPart::Kind m_kind;
    int m_started = -1;  ///< the jaw
};
