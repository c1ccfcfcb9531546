#pragma once

#include "VexelCAD/catalogues/xCrossSectionsDatabase.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/crowns/xCrownBridgeConnectorsWidget.h"

class QCheckBox;

class xCrownBridgeConnectorsParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Shape, QObject::tr("Connector Shape"), {}, {}, 0, 0)
    PARAM_IMAGE(ShapePreviewImage, 1)
    PARAM_NUMBER(float, Width, QObject::tr("Width"), "mm", 1.2f, 0.5f, 4, 0.01f, 2)
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 1.2f, 0.5f, 4, 0.01f, 3)
    PARAM_BUTTON(ApplyCrossSection, QObject::tr("Apply Cross Section"), 4)
    PARAM_BUTTON(ApplyToSelected, QObject::tr("Selected Connector"), 4)
    PARAM_BUTTON(EditConnectors, QObject::tr("Edit Contours"), 5)
    PARAM_NUMBER(float, MinimalArea, QObject::tr("Minimal Area"), "mm²", 5, 0.5f, 20, 0.1f, 6)
    PARAM_NUMBER(float, CurrentArea, QObject::tr("Current Area"), "mm²", 6, 0.5f, 20, 0.1f, 7)
    PARAM_LABEL(Help0, QObject::tr("Move all: CTRL + Hover Point + Left Mouse Button"), 8)
};

/// Between the crowns of a bridge: where the connectors are, how thick, and which there are at all.
class ConnectorsPanel : public CrownPanel {
public:
    ConnectorsPanel(CrownReconstruction& workflow, QWidget* parent);
    ~ConnectorsPanel() override;

private:
    xCrownBridgeConnectorsWidget* Tool() const;
    void OnToothChosen() override { ShowSize(); }
    bool IsDone(const CrownDesign& design, int tooth) const override;
    /// The one after the chosen tooth, or before it; 0 when there is none.
    int Selected(const CrownDesign& design) const;
    void Enable(int tooth, bool enable);
    /// Of the selected connector.
    void ShowSize();
    void ShowAreas();
    /// Where crowns pass through each other.
    void ShowCollisions(const CrownDesign& design);
    void LoadShapes();
    QImage DrawShape(int width, int height) const;
    void Apply(std::optional<int> connector);
    /// Lets the contours be drawn.
    void Edit();
    void Follow();

    xCrownBridgeConnectorsParams m_params;
    xCrossSectionsDatabase m_shapes{xCrossSectionsDatabase::ConnectorFolder()};
    std::map<int, QCheckBox*> m_switches;
};
