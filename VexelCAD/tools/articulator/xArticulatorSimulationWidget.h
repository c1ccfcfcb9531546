#pragma once

#include <QVariantAnimation>

#include "VexelCAD/tools/articulator/Hinge.h"
#include "VexelCAD/tools/articulator/MovingJaw.h"
#include "VexelCAD/tools/base/xWidget.h"

/// What stands in an articulator, by the numbers of objects.
struct ArticulatedJaws {
    std::shared_ptr<const xArticulatorLibrary> articulator;
    std::vector<int> lowerParts;  ///< of the articulator
    struct Jaw {
        int scan = -1;
        bool isGum = false;  ///< the scan has no teeth: the restorations meet those of the other jaw
        std::vector<int> restorations;
        std::vector<int> others;  ///< that belong to the jaw, too
    };
    Jaw lower, upper;
};

/// Moves the lower jaw in the articulator, whose settings its panel has, and shows where teeth touch. The objects keep
/// their places. Whoever starts it calls Begin.
class xArticulatorSimulationWidget : public xWidget {
public:
    static constexpr TTool Kind{120};
    using Mode = articulator::TMovementMode;

    xArticulatorSimulationWidget();
    ~xArticulatorSimulationWidget() override;

    /// What the user has set, and found out by it.
    struct Run {
        std::map<Mode, float> targets;         ///< how far the simulation goes
        std::vector<teeth::ToothPose> places;  ///< of the lower jaw in it, from where it lies
    };
    void Begin(const ArticulatedJaws& jaws, const Run& before = {});
    const Run& GetRun() const { return m_run; }
    /// Where the lower jaw is seen, from where it lies.
    const teeth::ToothPose& GetLowerPlace() const { return m_place; }
    /// The articulator is set in another way.
    std::function<void(std::shared_ptr<const xArticulatorLibrary>)> Changed;
    /// Takes off restorations what the other jaw passes through; or lets the user do that by hand.
    std::function<void()> Cut, Freeform;

    QString GetLabel() const override { return QObject::tr("Simulation"); }
    TWidgetParams GetParams() override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    struct Frame {
        teeth::ToothPose lower;
        int movement;
    };
    void AddPanel();
    void AddSettings();
    void AddMovements();
    template <class Param>
    Param& AddParam();
    xSliderParam& AddSlider(const QString& label, const QString& unit, float value,
                            const xArticulatorLibrary::Range& range);
    void AddSection(const QString& text);
    void Set(TArticulatorMovement movement, const std::function<void(xArticulatorLibrary::Setting&)>& change);
    /// Sliders begin where the side shift does.
    void UpdateWays();
    void Drag(Mode mode, float amount);
    void Rest();
    void Show(const teeth::ToothPose& lower);
    void ShowContacts();
    void Investigate(bool on);
    void RunMovements();
    /// Needs a run.
    void Use(const std::function<void()>& action);
    void Play(std::vector<Frame> frames);
    void Enable(bool on);

    std::unique_ptr<Hinge> m_hinge;
    ArticulatedJaws m_jaws;
    std::unique_ptr<MovingJaw> m_lowerJaw, m_lowerParts;
    std::vector<std::unique_ptr<QObject>> m_params;
    std::map<Mode, xSliderParam*> m_ways;
    Run m_run;
    teeth::ToothPose m_place;
    xSliderParam* m_seconds = nullptr;
    xCheckboxParam* m_individual = nullptr;
    std::vector<xButtonParam*> m_actions;
    std::vector<Frame> m_frames;
    QVariantAnimation m_player;
};

void RegisterArticulatorTools();
