#pragma once

#include "VexelView/cad/abutments/AbutmentPanels.h"

class xCrownPlanesParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ToothSubtractionOffset, QObject::tr("Tooth Subtraction Offset"), "mm", 0.3f, 0, 0.5f, 0.05f, 0)
};

/// Planes cut healing abutments off, and the gum stays away from them.
class CrownPlanesPanel : public AbutmentsPanel {
public:
    CrownPlanesPanel(AbutmentReconstruction& workflow, QWidget* parent);

private:
    xCrownPlanesParams m_room;
};
