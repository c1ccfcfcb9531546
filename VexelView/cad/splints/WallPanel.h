#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/dispatch/dispatch.h"

class JawButtons;

class xReferenceWallParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Move, QObject::tr("Move"), 0)
    PARAM_BUTTON(Edit, QObject::tr("Edit"), 1)
    PARAM_BUTTON(AutoAlignment, QObject::tr("Align"), 2)
    PARAM_SWITCH(BothPlanes, QObject::tr("One Plane For Both Jaws"), true, 3)
    PARAM_NUMBER(float, Plane, QObject::tr("Move Plane"), "mm", 0, -10, 10, 0.1f, 4)
    PARAM_NUMBER(float, BottomOffset, QObject::tr("Bottom Offset"), "mm", 2.5f, 1.5f, 5, 0.1f, 5)
};

/// The step "Reference Wall": where the walls of both jaws meet, and how wide they are. Handles turn the plane in which
/// they end or, with "Move", lead a jaw elsewhere with all that stands on it.
class WallPanel : public QWidget, private qv::enable_dispatch_t {
public:
    WallPanel(Reconstruction<SetupDesign>& workflow, QWidget* parent);
    ~WallPanel() override;

private:
    void Shape();
    void Change(const Act<TryInDesign>& shape, const QString& what = tr("Reference Wall"));
    void OfferHandles();
    void SetMode(bool moves);
    void TakePlane();
    void TakeMove(const teeth::ToothPose& way);
    void Align();
    void ShowHeights();

    Reconstruction<SetupDesign>& m_workflow;
    xReferenceWallParams m_params;
    JawButtons* m_jaws;
    QWidget* m_controls;
    QLabel* m_heights;
    int m_jaw;
};

/// The panels of try-in guides, and what becomes of one.
void RegisterTryInPanels();
