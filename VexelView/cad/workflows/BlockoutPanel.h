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
    PARAM_NUMBER(float, BlockoutCustomOffset, QObject::tr("Blockout custom offset"), "mm", 0.1f, 0, 1, 0.01f, 2)
    PARAM_BUTTON(DefineBlockoutCustomOffsetArea, QObject::tr("Define Custom Offset Area"), 3)
    PARAM_BUTTON(ShowUndercutColor, QObject::tr("Show Undercut Color"), 4)
    PARAM_BUTTON(DeleteBlockoutSurface, QObject::tr("Delete Blockout Surface"), 5)
    PARAM_BUTTON(OffsetByBrush, QObject::tr("Offset By Brush"), 6)
    PARAM_ACTIVE_TOOL(ActiveTool, 7)
    PARAM_NUMBER(float, BlockoutAngle, QObject::tr("Blockout angle"), QString(QChar(0xb0)), 0, 0, 30, 0.5f, 8)
    PARAM_SWITCH(AllowUndercuts, QObject::tr("Allow Undercuts"), false, 9)
    PARAM_NUMBER(float, Retention, QObject::tr("Undercuts up to"), "mm", 0.1f, 0, 3, 0.01f, 10)
    PARAM_NUMBER(float, SmoothDiameter, QObject::tr("Smooth diameter"), "mm", 1, 0, 6, 0.01f, 11)
    PARAM_NUMBER(float, RepairMeshFilter, QObject::tr("Repair mesh filter"), "", 0, 0, 10, 1, 12)
    PARAM_SWITCH(AnticipateMilling, QObject::tr("Anticipate Milling"), true, 13)
    PARAM_SWITCH(FlatTool, QObject::tr("Flat Tool"), false, 14)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 1, 0.1f, 2, 0.01f, 15)
    PARAM_NUMBER(float, FlatPercentage, QObject::tr("Flat Percentage"), "%", 80, 1, 100, 1, 16)
    PARAM_NUMBER(float, Smooth, QObject::tr("Smooth"), "", 10, 0, 20, 1, 17)
    PARAM_NUMBER(float, MinimalThickness, QObject::tr("Minimal Thickness"), "mm", 0.4f, 0.1f, 2, 0.05f, 18)
    PARAM_BUTTON(GenerateBlockoutSurface, QObject::tr("Generate Blockout Surface"), 19)
    PARAM_COMBOBOX(BlockoutProtectionMode, QObject::tr("Blockout Protection"), {-1, 0, 1},
                   {QObject::tr("None"), QObject::tr("Blockout"), QObject::tr("Model")}, 1, 20)

public:
    TBlockoutPanelParams();

    /// A finished surface is worked on; to make it anew it is deleted first.
    void SetMade(bool made);
    void Show(const TBlockoutParams& values);
    /// All but the direction.
    void Take(TBlockoutParams& values) const;

private:
    void ShowWhatCounts();
    bool m_made = false;
};

/// The step "Blockout": the undercuts of each jaw are filled as the user sets it.
class BlockoutPanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
public:
    enum class Surface { Make, Delete, Leave };
    struct Thickness {
        float least = 0.1f, most = 2, step = 0.05f;
        const char* label = nullptr;  ///< untranslated; null: the usual one
    };
    struct Access {
        std::function<TBlockoutParams(int jaw)> get;
        /// Keeps the values, and does that to the surface.
        std::function<xReconstruction::AnyAct(int jaw, const TBlockoutParams& params, Surface surface)> set;
        std::optional<Thickness> thickness = {};  ///< what is made over the surface keeps one
        Role scan = Roles::Model, surface = Roles::BlockoutSurface;
        /// The way off that jaw, as long as the user hasn't set one.
        std::function<ml::vec3d(int jaw)> up = {};
    };
    BlockoutPanel(xReconstruction& workflow, Access access, QWidget* parent);
    ~BlockoutPanel() override;

    /// Jaws that have no surface yet get it on the way on. One that the user hasn't seen gets it as he set the other
    /// one, but is shown first when its values weren't the same to begin with: a bar doesn't give way as gum does.
    bool MayGoOn() override;

private:
    void ShowJaw(int jaw);
    /// The values of the jaw that is shown, as they are set now.
    const TBlockoutParams& TakeShown();
    /// For a jaw that wasn't shown. Nothing when it had other values.
    std::optional<TBlockoutParams> LikeShown(int jaw) const;
    bool Change(int jaw, const QString& what, const TBlockoutParams& params, Surface surface);
    /// Beneath the surface, which goes meanwhile.
    void PaintArea(bool on);
    void ShowColors(bool on);
    /// An arrow on the scan that the user turns, and what can't be reached from there, until there is a surface.
    void ShowDirection();
    void Redirect(const ml::vec3d& direction);
    void Follow();
    xMeshLabel* FindSurface() const { return m_workflow.Find({m_access.surface, 0}, m_jaw); }
    xMeshLabel* FindScan() const { return m_workflow.Find({m_access.scan, 0}, m_jaw); }

    xReconstruction& m_workflow;
    const Access m_access;
    TBlockoutPanelParams m_params;
    std::map<int, TBlockoutParams> m_seen;  ///< the values of jaws that were shown
    TBlockoutParams m_first;                ///< of the one that was shown first, as they were
    JawButtons* m_jaws;
    QWidget* m_controls;
    QWidget* m_sculpting = nullptr;  ///< for a finished surface
    int m_jaw;
};

/// `thickness`: see BlockoutPanel::Access.
template <class D>
void RegisterBlockoutPanel(const QString& name, std::optional<BlockoutPanel::Thickness> thickness = {}) {
    WorkflowPanels::Register(name, [thickness](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        const auto get = [&workflow](int jaw) {
            for (const auto& design : workflow.Take())
                if (design->jaw == jaw) return static_cast<const D&>(*design).blockout;
            return TBlockoutParams();
        };
        using Surface = BlockoutPanel::Surface;
        const auto set = [](int jaw, const TBlockoutParams& params, Surface surface) {
            return Workflow<D>::Any([=](D& design, Job& job) -> Status {
                if (design.jaw != jaw) return {};
                design.blockout = params;
                if (surface == Surface::Make) return Blockout::Make(design, job);
                if (surface == Surface::Delete) design.meshes.erase({Roles::BlockoutSurface, 0});
                return {};
            });
        };
        const auto up = [&workflow](int jaw) {
            for (const auto& design : workflow.Take())
                if (design->jaw == jaw) return ml::vec3d(static_cast<const D&>(*design).up);
            return ml::vec3d();
        };
        return new BlockoutPanel(workflow, {.get = get, .set = set, .thickness = thickness, .up = up}, parent);
    });
}
