#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "foundation/dispatch/dispatch.h"

class JawButtons;

class TBlockoutPanelParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(SetInsertDirectionFromView, QObject::tr("Set Insert Direction From View"), 0)
    PARAM_NUMBER(float, BlockoutOffset, QObject::tr("Blockout offset"), "mm", 0.1f, 0, 1, 0.01f, 1)
    PARAM_NUMBER(float, BlockoutAngle, QObject::tr("Blockout angle"), QString(QChar(0xb0)), 0, 0, 30, 0.5f, 2)
    PARAM_SWITCH(AllowUndercuts, QObject::tr("Allow Undercuts"), false, 3)
    PARAM_NUMBER(float, Retention, QObject::tr("Undercuts up to"), "mm", 0.1f, 0, 3, 0.01f, 4)
    PARAM_NUMBER(float, SmoothDiameter, QObject::tr("Smooth diameter"), "mm", 1, 0, 6, 0.01f, 5)
    PARAM_NUMBER(float, RepairMeshFilter, QObject::tr("Repair mesh filter"), "", 0, 0, 10, 1, 6)
    PARAM_SWITCH(AnticipateMilling, QObject::tr("Anticipate Milling"), true, 7)
    PARAM_SWITCH(FlatTool, QObject::tr("Flat Tool"), false, 8)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 1, 0.1f, 2, 0.01f, 9)
    PARAM_NUMBER(float, FlatPercentage, QObject::tr("Flat Percentage"), "%", 80, 1, 100, 1, 10)
    PARAM_NUMBER(float, Smooth, QObject::tr("Smooth"), "", 10, 0, 20, 1, 11)
    PARAM_BUTTON(GenerateBlockoutSurface, QObject::tr("Generate Blockout Surface"), 12)
    PARAM_BUTTON(DeleteBlockoutSurface, QObject::tr("Delete Blockout Surface"), 13)

public:
    TBlockoutPanelParams();

    void Show(const TBlockoutParams& values);
    /// All but the direction.
    void Take(TBlockoutParams& values) const;

private:
    void ShowWhatCounts();
};

/// The step "Blockout": the undercuts of each jaw are filled as the user sets it.
class BlockoutPanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
public:
    struct Access {
        std::function<TBlockoutParams(int jaw)> get;
        /// Keeps the values, and makes the surface or removes it.
        std::function<xReconstruction::AnyAct(int jaw, const TBlockoutParams& params, bool make)> set;
    };
    BlockoutPanel(xReconstruction& workflow, Access access, QWidget* parent);
    ~BlockoutPanel() override;

    /// Jaws that have no surface yet get it on the way on, each with its own values. A jaw whose values the user hasn't
    /// seen is shown first.
    bool MayGoOn() override;

private:
    void ShowJaw(int jaw);
    /// The values of the jaw that is shown, as they are set now.
    const TBlockoutParams& TakeShown();
    bool Change(int jaw, const QString& what, const TBlockoutParams& params, bool make);

    xReconstruction& m_workflow;
    const Access m_access;
    TBlockoutPanelParams m_params;
    std::map<int, TBlockoutParams> m_seen;  ///< the values of jaws that were shown
    JawButtons* m_jaws;
    QWidget* m_controls;
    int m_jaw;
};

template <class D>
void RegisterBlockoutPanel(const QString& name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        const auto get = [&own = dynamic_cast<Reconstruction<D>&>(workflow)](int jaw) {
            return own.TakeJaw(jaw).blockout;
        };
        const auto set = [](int jaw, const TBlockoutParams& params, bool make) {
            return Workflow<D>::Any([=](D& design, Job& job) -> Status {
                if (design.jaw != jaw) return {};
                design.blockout = params;
                if (make) return Blockout::Make(design, job);
                design.meshes.erase({Roles::BlockoutSurface, 0});
                return {};
            });
        };
        return new BlockoutPanel(workflow, {get, set}, parent);
    });
}
