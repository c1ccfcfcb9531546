#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/CrownPanel.h"

class TWorkflowPage;

class xOcclusionCutParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0.1f, -2, 2, 0.01f, 0)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, 1)
};

/// Asks how far crowns shall stay away from the other jaw and from their neighbours, leads back to the step where
/// they are shaped, and cuts all of them there. That is one step of undo.
void CutOcclusion(CrownReconstruction& workflow, TWorkflowPage& page, int modelation);
