#pragma once

#include <QVariantAnimation>

#include "VexelCAD/tools/articulator/MovingJaw.h"
#include "VexelCAD/tools/base/xWidget.h"

class xArticulatorLibrary;

/// Both jaws with what was made for them, by the numbers of objects.
struct ArticulatedJaws {
    std::shared_ptr<const xArticulatorLibrary> articulator;  ///< that they stand in; may be null
    std::vector<int> lowerParts;                             ///< of the articulator
    struct Jaw {
        int scan = -1;
        bool isGum = false;  ///< the scan has no teeth: the restorations meet those of the other jaw
        std::vector<int> restorations;
        std::vector<int> others;  ///< that belong to the jaw, too
    };
    Jaw lower, upper;
};

/// What tools have in common that move the lower jaw and show where teeth touch. The objects keep their places. The
/// panel is put together from single controls.
class JawSimulationWidget : public xWidget {
public:
    ~JawSimulationWidget() override;

    /// Takes off restorations what the other jaw passes through; or lets the user do that by hand.
    std::function<void()> Cut, Freeform;
    /// What the upper jaw covers of the lower one while that is at all these places, and the lower one of the upper;
    /// null: nothing. When it is set, both are coloured by that after a run, until the jaw moves again.
    using Covered = std::array<std::shared_ptr<xPolyData>, 2>;
    std::function<Covered(const std::vector<teeth::ToothPose>& places)> Sweep;
    /// Where the lower jaw is seen, from where it lies.
    const teeth::ToothPose& GetLowerPlace() const { return m_lowerPlace; }

    TWidgetParams GetParams() override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

protected:
    JawSimulationWidget();

    /// The jaws can be moved from here on.
    void Take(const ArticulatedJaws& jaws);
    /// The panel is whole.
    void Open();

    template <class Param>
    Param& AddParam();
    void AddSection(const QString& text) { AddParam<xLabelParam>().Param.Text = text; }
    xSliderParam& AddSlider(const QString& label, const QString& unit, float value, float least, float most);
    xCheckboxParam& AddCheckbox(const QString& label, bool on, std::function<void(bool)> changed);
    /// Rests while the jaw moves.
    void AddAction(const QString& label, std::function<void()> action);
    /// How long movements take, and the button that runs them.
    void AddRun();

    /// From where it lies.
    void MoveJaw(const teeth::ToothPose& by);
    void Play(int frames, int movements);
    /// Needs a run.
    void Use(const std::function<void()>& action);

    virtual void RunMovements() = 0;
    virtual void ShowFrame(std::size_t frame) = 0;
    virtual void Rest() = 0;
    virtual void Enable(bool on);

    ArticulatedJaws m_jaws;
    std::vector<teeth::ToothPose> m_places;  ///< of the lower jaw in the last run, from where it lies

private:
    void ShowContacts();
    void ShowCovered();

    std::unique_ptr<MovingJaw> m_lowerJaw;
    teeth::ToothPose m_lowerPlace;
    std::vector<std::shared_ptr<xVisualObject>> m_covered;
    std::vector<std::unique_ptr<QObject>> m_params;
    xSliderParam* m_seconds = nullptr;
    std::vector<xButtonParam*> m_actions;
    QVariantAnimation m_player;
};

template <class Param>
Param& JawSimulationWidget::AddParam() {
    auto param = std::make_unique<Param>();
    param->Param.Order = static_cast<int>(m_params.size());
    Param& added = *param;
    m_params.push_back(std::move(param));
    return added;
}

/// Those of the document that are still there.
std::vector<xMeshLabel*> FindObjects(const std::vector<std::vector<int>>& lists);
