/*
 * Declares the parameters for blocking out a framework and the two panels of the pressed layer, of
 * which the first makes the surface and the second shapes what lies on it. The blockout panel owns
 * its parameters, fills them from the design when it is built and reads them when the user presses
 * the button.
 */
#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/ShapePanels.h"

class TOverpressBlockoutParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0.03f, 0, 0.5f, 0.01f, 0)
    PARAM_NUMBER(float, Retention, QObject::tr("Undercuts Up To"), "mm", 0, 0, 0.5f, 0.01f, 1)
    PARAM_SWITCH(AnticipateMilling, QObject::tr("Anticipate Milling"), true, 2)
    PARAM_SWITCH(FlatTool, QObject::tr("Flat Tool"), false, 3)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 1, 0.1f, 2, 0.01f, 4)
    PARAM_NUMBER(float, FlatPercentage, QObject::tr("Flat Percentage"), "%", 80, 1, 100, 1, 5)
    PARAM_BUTTON(Create, QObject::tr("Create Blockout"), 6)

public:
    explicit TOverpressBlockoutParams(const TMilledBottomParams& values);
    // Returns all values, also those whose controls are hidden at the moment.
    TMilledBottomParams Get() const;

private:
    // Has to run after each change of either switch, as these two decide which values of the tool
    // are shown.
    void ShowWhatCounts();
};

/// The framework gets a surface on which a pressed layer can be put.
class OverpressBlockoutPanel : public CrownPanel {
public:
    OverpressBlockoutPanel(CrownReconstruction& workflow, QWidget* parent);

private:
    bool IsDone(const CrownDesign& design, int tooth) const override;
    TOverpressBlockoutParams m_params;
};

/// The outer shape of the layer.
class OverpressShapePanel : public ShapePanel {
public:
    OverpressShapePanel(CrownReconstruction& workflow, QWidget* parent);
};
