#pragma once

#include "VexelCAD/tools/articulator/Hinge.h"
#include "VexelCAD/tools/articulator/JawSimulationWidget.h"

/// Moves the lower jaw in the articulator, whose settings its panel has. Whoever starts it calls Begin.
class xArticulatorSimulationWidget : public JawSimulationWidget {
public:
    static constexpr TTool Kind{120};
    using Mode = articulator::TMovementMode;

    /// What the user has set, and found out by it.
    struct Run {
        std::map<Mode, float> targets;         ///< how far the simulation goes
        std::vector<teeth::ToothPose> places;  ///< of the lower jaw in it, from where it lies
    };
    void Begin(const ArticulatedJaws& jaws, const Run& before = {});
    Run GetRun() const { return {m_targets, m_places}; }
    /// The articulator is set in another way.
    std::function<void(std::shared_ptr<const xArticulatorLibrary>)> Changed;

    QString GetLabel() const override { return QObject::tr("Simulation"); }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    struct Frame {
        teeth::ToothPose lower;
        int movement;
    };
    void AddPanel();
    void AddSettings();
    void AddMovements();
    void Set(TArticulatorMovement movement, const std::function<void(xArticulatorLibrary::Setting&)>& change);
    /// Sliders begin where the side shift does.
    void UpdateWays();
    void Drag(Mode mode, float amount);
    void Show(const teeth::ToothPose& lower);
    void Investigate(bool on);
    void RunMovements() override;
    void ShowFrame(std::size_t frame) override;
    void Rest() override;
    void Enable(bool on) override;

    std::unique_ptr<Hinge> m_hinge;
    std::unique_ptr<MovingJaw> m_lowerParts;
    std::map<Mode, xSliderParam*> m_ways;
    std::map<Mode, float> m_targets;
    xCheckboxParam* m_individual = nullptr;
    std::vector<Frame> m_frames;
};

void RegisterArticulatorTools();
