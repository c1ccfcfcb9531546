#pragma once

#include "VexelCAD/io/movements/xMovements.h"
#include "VexelCAD/tools/articulator/JawSimulationWidget.h"
#include "VexelCAD/tools/base/ToolActors.h"

/// A recording of the patient's jaw movements, where it belongs in the patient.
struct JawRecording {
    std::shared_ptr<const xMovements> movements;
    teeth::ToothPose place;       ///< from the recorder's frame
    std::vector<ml::vec3f> rest;  ///< the marks while the teeth met, in that frame; empty: it isn't known
    int marker = -1;              ///< the object that was followed; -1: there is none
    teeth::ToothPose lower = {};  ///< where the lower jaw lies now, from where it was followed
};

/// Shows the ways of the marks in such a recording, and the axis about which the jaw opens; then it moves the lower jaw
/// as the patient did. Whoever starts it calls ShowRecording or Begin.
class xArticulatorMovementWidget : public JawSimulationWidget {
public:
    static constexpr TTool Kind{119};

    /// Without a simulation.
    void ShowRecording(const JawRecording& recording);
    /// `places`: of the lower jaw in the run before.
    void Begin(const JawRecording& recording, const ArticulatedJaws& jaws, std::vector<teeth::ToothPose> places);
    const std::vector<teeth::ToothPose>& GetPlaces() const { return m_places; }

    /// A moment of one movement at which the lower jaw is to stay.
    struct Individual {
        bool on = false;
        QString movement;
        float value = 0;  ///< 0: where it lies
        bool operator==(const Individual&) const = default;
    };
    /// Before Begin.
    void OfferIndividual(const Individual& before) { m_individual = before; }
    Individual GetIndividual() const { return m_individual.value_or(Individual()); }

    QString GetLabel() const override { return QObject::tr("Simulation"); }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    struct Movement {
        QString name;
        std::vector<teeth::ToothPose> places;
        std::size_t ways;  ///< which of the actors are its tracks: from here on
        std::size_t count;
        xSliderParam* slider = nullptr;
        xCheckboxParam* runs = nullptr;
    };
    void DrawRecording();
    void LookAtHead(bool withAxis) const;
    void AddMovements();
    void Drag(const Movement& movement, float value);
    void Tick(const Movement& movement, bool on);
    void ShowWay(const Movement& movement, bool on);
    void ApplyIndividual(bool on);
    void Choose(const Movement& movement);
    void Move(const teeth::ToothPose& by);
    void RunMovements() override;
    void ShowFrame(std::size_t frame) override;
    void Rest() override { Move({}); }
    void Enable(bool on) override;

    JawRecording m_recording;
    std::vector<Movement> m_movements;
    ToolActors m_ways, m_marks, m_axis;
    vtkNew<vtkMatrix4x4> m_way;  ///< of the marks, with the jaw
    std::vector<teeth::ToothPose> m_frames;
    std::optional<Individual> m_individual;
    xCheckboxParam* m_applies = nullptr;
};
