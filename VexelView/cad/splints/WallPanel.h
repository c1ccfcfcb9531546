#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/dispatch/dispatch.h"

class xReferenceWallParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Plane, QObject::tr("Move Plane"), "mm", 0, -10, 10, 0.1f, 0)
    PARAM_NUMBER(float, BottomOffset, QObject::tr("Bottom Offset"), "mm", 2.5f, 1.5f, 5, 0.1f, 1)
};

/// The step "Reference Wall": where the walls of both jaws meet, and how wide they are. The plane between them has
/// handles.
class WallPanel : public QWidget, private qv::enable_dispatch_t {
public:
    WallPanel(Reconstruction<SetupDesign>& workflow, QWidget* parent);
    ~WallPanel() override;

private:
    void Shape();
    void Change(const Act<TryInDesign>& shape);
    void OfferHandles();
    void TakePlane();
    void ShowHeights();

    Reconstruction<SetupDesign>& m_workflow;
    xReferenceWallParams m_params;
    QWidget* m_controls;
    QLabel* m_heights;
};

/// The panels of try-in guides, and what becomes of one.
void RegisterTryInPanels();
