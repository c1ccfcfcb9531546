#pragma once

#include <QDialog>

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/crowns/CrownPanel.h"

class xOcclusionCutParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0.1f, -2, 2, 0.01f, 0)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, 1)
};

/// Asks how far crowns shall stay away from the other jaw and from their neighbours, and cuts all of them, as one step
/// of undo. The views stay free meanwhile, and show where the crowns touch. It goes with the panel of its step.
class xOcclusionCutWidget : public QDialog {
public:
    xOcclusionCutWidget(CrownReconstruction& workflow, QWidget& panel);
    ~xOcclusionCutWidget() override;

private:
    void accept() override;
    void ComputeContact() const;

    CrownReconstruction& m_workflow;
    xOcclusionCutParams m_params;
    QWidget* m_controls;
};
