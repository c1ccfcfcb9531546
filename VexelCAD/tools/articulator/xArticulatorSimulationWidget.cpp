#include "VexelCAD/tools/articulator/xArticulatorSimulationWidget.h"

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/tools/articulator/xAnatomicalArticulatorPlacementWidget.h"
#include "VexelCAD/tools/articulator/xArticulatorExclusionAreasWidget.h"
#include "VexelCAD/tools/articulator/xArticulatorPlacementWidget.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using teeth::ToothPose;

namespace {

std::shared_ptr<xVisualObject> Share(int id) {
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (object->GetId() == id) return object;
    return nullptr;
}

std::vector<xMeshLabel*> FindAll(const std::vector<std::vector<int>>& lists) {
    std::vector<xMeshLabel*> found;
    for (const std::vector<int>& ids : lists)
        for (const int id : ids)
            if (xMeshLabel* const object = xDocument::GetInstance()->GetMeshLabelById(id)) found.push_back(object);
    return found;
}

/// What stops the other jaw, where it lies in the patient.
std::shared_ptr<xPolyData> Bite(const ArticulatedJaws::Jaw& jaw, const std::vector<float>& excluded) {
    std::vector<int> objects{jaw.scan};
    if (jaw.isGum) objects.insert(objects.end(), jaw.restorations.begin(), jaw.restorations.end());
    std::vector<std::shared_ptr<xPolyData>> meshes;
    std::vector<vtkPolyData*> all;
    for (const xMeshLabel* const object : FindAll({objects})) {
        xPolyDataPtr mesh = MakePolyData();
        object->GetTransformedMesh(mesh.get());
        meshes.push_back(object->GetId() == jaw.scan
                             ? xArticulatorExclusionAreasWidget::WhatCounts(std::move(mesh), excluded)
                             : std::move(mesh));
        all.push_back(meshes.back().get());
    }
    if (all.size() < 2) return all.empty() ? nullptr : meshes.front();
    xPolyDataPtr together = MakePolyData();
    ml::vtk::poly::concat(all, together.get(), false);
    return together;
}

}  // namespace

// Its start isn't undone: undo makes the panel anew, which starts it again.
xArticulatorSimulationWidget::xArticulatorSimulationWidget() : xWidget(false) {
    QObject::connect(&m_player, &QVariantAnimation::valueChanged, [this](const QVariant& frame) {
        const auto number = static_cast<std::size_t>(frame.toInt());
        if (number < m_frames.size()) Show(m_frames[number].lower);
    });
    QObject::connect(&m_player, &QVariantAnimation::finished, [this] {
        Enable(true);
        Rest();
    });
}

xArticulatorSimulationWidget::~xArticulatorSimulationWidget() {
    m_player.disconnect();
    if (SurfaceColors::Get()) SurfaceColors::Get()->Hide();
}

void xArticulatorSimulationWidget::Begin(const ArticulatedJaws& jaws, const Run& before) {
    m_jaws = jaws;
    m_run = before;
    m_hinge = std::make_unique<Hinge>(*jaws.articulator, Bite(jaws.lower, jaws.articulator->excluded[0]),
                                      Bite(jaws.upper, jaws.articulator->excluded[1]));
    m_lowerJaw = std::make_unique<MovingJaw>(FindAll({{jaws.lower.scan}, jaws.lower.restorations, jaws.lower.others}));
    m_lowerParts = std::make_unique<MovingJaw>(FindAll({jaws.lowerParts}));
    AddPanel();
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    ShowContacts();
    Rest();
    xDocument::GetDocumentState()->SceneRepaint();
}

TWidgetParams xArticulatorSimulationWidget::GetParams() {
    TWidgetParams panel;
    for (const auto& param : m_params) panel.push_back({"Append", param.get(), false, false});
    return panel;
}

void xArticulatorSimulationWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    xWidget::OnViewWidgetEvent(view, event);
    for (const auto* const moving : {m_lowerJaw.get(), m_lowerParts.get()})
        if (moving) moving->OnViewWidgetEvent(view, event);
}

// The panel.

template <class Param>
Param& xArticulatorSimulationWidget::AddParam() {
    auto param = std::make_unique<Param>();
    param->Param.Order = static_cast<int>(m_params.size());
    Param& added = *param;
    m_params.push_back(std::move(param));
    return added;
}

void xArticulatorSimulationWidget::AddSection(const QString& text) {
    AddParam<xLabelParam>().Param.Text = text;
}

xSliderParam& xArticulatorSimulationWidget::AddSlider(const QString& label, const QString& unit, float value,
                                                      const xArticulatorLibrary::Range& range) {
    xSliderParam& slider = AddParam<xSliderParam>();
    slider.Param.Label = label, slider.Param.UnitLabel = unit;
    slider.Param.Min = range.least, slider.Param.Max = range.most, slider.Param.Step = 0.01f;
    slider.Param.Value = slider.Param.Clamped(value);
    return slider;
}

void xArticulatorSimulationWidget::AddPanel() {
    AddSettings();
    AddSection(QObject::tr("Collisions"));
    xCheckboxParam& exclude = AddParam<xCheckboxParam>();
    exclude.Param.Label = QObject::tr("Exclude Models Collisions");
    exclude.Param.ChangedCallback = [this](bool on, bool) { m_hinge->IgnoreTeeth(on); };
    AddMovements();
}

void xArticulatorSimulationWidget::AddSettings() {
    const char* section = "";
    for (const xArticulatorLibrary::Setting& setting : m_hinge->Get().settings) {
        if (QString(section) != setting.section) AddSection(QObject::tr(setting.section));
        section = setting.section;
        const QString label = QObject::tr(setting.label);
        const TArticulatorMovement movement = setting.movement;
        if (setting.inserts.isEmpty()) {
            AddSlider(label, setting.unit, setting.value, {setting.value, setting.least, setting.most})
                .Param.ChangedCallback = [this, movement](float now, float) {
                Set(movement, [now](auto& changed) { changed.value = now; });
            };
            continue;
        }
        xComboboxParam& list = AddParam<xComboboxParam>();
        list.Param.Label = label;
        for (int i = 0; i < setting.inserts.size(); ++i) {
            list.Param.Items.push_back(i);
            list.Param.ItemLabels.push_back(setting.inserts[i]);
        }
        list.Param.Selected = std::max(setting.inserts.indexOf(setting.insert), 0);
        list.Param.ChangedCallback = [this, movement](int now, int) {
            Set(movement, [now](auto& changed) { changed.insert = changed.inserts.value(now); });
        };
    }
}

void xArticulatorSimulationWidget::AddMovements() {
    AddSection(QObject::tr("Animation/Simulation"));
    const std::tuple<Mode, const char*, QString> ways[]{
        {Mode::Protrusion, "ProtrusionParam", QObject::tr("Protrusion")},
        {Mode::Retrusion, "RetrusionParam", QObject::tr("Retrusion")},
        {Mode::LaterotrusionLeft, "LaterotrusionLeftParam", QObject::tr("Laterotrusion Left")},
        {Mode::LaterotrusionRight, "LaterotrusionRightParam", QObject::tr("Laterotrusion Right")}};
    for (const auto& [mode, name, label] : ways) {
        const auto range = m_hinge->Get().ways.find(name);
        if (range == m_hinge->Get().ways.end()) continue;  // this one doesn't say how far it goes
        xSliderParam& slider = AddSlider(label, "mm", 0, range->second);
        m_ways[mode] = &slider;
        m_run.targets.try_emplace(mode, slider.Param.Value);
        slider.Param.ChangedCallback = [this, mode = mode](float now, float) { Drag(mode, now); };
    }
    UpdateWays();
    m_individual = &AddParam<xCheckboxParam>();
    m_individual->Param.Label = QObject::tr("Investigate Individual Movements");
    m_individual->Param.ChangedCallback = [this](bool on, bool) { Investigate(on); };
    m_seconds = &AddSlider(QObject::tr("Each Movement Running Time"), "s", 1, {1, 1, 10});
    m_seconds->Param.Step = 1;
    m_seconds->Param.DoubleRowLayout = true;
    const auto button = [this](const QString& label, std::function<void()> action) {
        xButtonParam& added = AddParam<xButtonParam>();
        added.Param.Label = label;
        Bind(added.Param, std::move(action));
        m_actions.push_back(&added);
    };
    button(QObject::tr("Run Animation/Simulation"), [this] { RunMovements(); });
    AddSection(QObject::tr("Cut/Freeform via Swept Surface"));
    button(QObject::tr("Cut"), [this] { Use(Cut); });
    button(QObject::tr("Freeform"), [this] { Use(Freeform); });
}

void xArticulatorSimulationWidget::UpdateWays() {
    for (const auto& [mode, slider] : m_ways) {
        const auto rest = static_cast<float>(m_hinge->GetRest(mode));
        if (mode == Mode::Retrusion) {
            // No farther than the articulator is set.
            const auto most = static_cast<float>(m_hinge->Get().Get(TArticulatorMovement::Retrusion));
            slider->SetParamEnable(most > 0);
            slider->Param.Max = most;
        } else {
            slider->Param.Min = rest;
        }
        m_run.targets[mode] = slider->Param.Clamped(std::max(m_run.targets[mode], rest));
        slider->SetParamEmit(m_run.targets[mode], false);
        slider->NotifyParamAllChanged();
    }
}

void xArticulatorSimulationWidget::Set(TArticulatorMovement movement,
                                       const std::function<void(xArticulatorLibrary::Setting&)>& change) {
    xArticulatorLibrary articulator = m_hinge->Get();
    for (xArticulatorLibrary::Setting& setting : articulator.settings)
        if (setting.movement == movement) change(setting);
    m_hinge->Set(articulator);
    UpdateWays();
    if (Changed) Changed(std::make_shared<xArticulatorLibrary>(articulator));
    Rest();
}

// Movements.

void xArticulatorSimulationWidget::Show(const ToothPose& lower) {
    m_place = m_hinge->InPatient(lower);
    m_lowerJaw->Move(m_place);
    m_lowerParts->Move(m_hinge->InPatient(lower * m_hinge->Get().GetOpened().Inverse()));
    if (SurfaceColors::Get()) SurfaceColors::Get()->Follow();
    xDocument::GetDocumentState()->SceneRefresh();
}

void xArticulatorSimulationWidget::Rest() {
    Show(m_hinge->Move(Mode::Protrusion, 0));
}

void xArticulatorSimulationWidget::Drag(Mode mode, float amount) {
    if (!m_individual->Param.Value) return void(m_run.targets[mode] = amount);
    for (const auto& [other, slider] : m_ways)
        if (other != mode) slider->SetParamEmit(static_cast<float>(m_hinge->GetRest(other)), false);
    Show(m_hinge->Move(mode, amount));
}

void xArticulatorSimulationWidget::Investigate(bool on) {
    for (xButtonParam* const action : m_actions) action->SetParamEnable(!on);
    m_seconds->SetParamEnable(!on);
    for (const auto& [mode, slider] : m_ways)
        slider->SetParamEmit(on ? static_cast<float>(m_hinge->GetRest(mode)) : m_run.targets[mode], false);
    Rest();
}

void xArticulatorSimulationWidget::ShowContacts() {
    if (!SurfaceColors::Get()) return;
    SurfaceColors::Shapes shown, met;
    for (const bool upper : {false, true}) {
        const ArticulatedJaws::Jaw& jaw = upper ? m_jaws.upper : m_jaws.lower;
        const auto find = [&](int id) -> std::shared_ptr<xVisualObject> {
            return upper ? Share(id) : std::shared_ptr<xVisualObject>(m_lowerJaw->Find(id));
        };
        for (const int id : jaw.restorations)
            if (const auto object = find(id)) shown.push_back(object), met.push_back(object);
        if (const auto scan = find(jaw.scan)) met.push_back(scan);
    }
    if (shown.empty() && m_lowerJaw->Find(m_jaws.lower.scan)) shown = {m_lowerJaw->Find(m_jaws.lower.scan)};
    SurfaceColors::Get()->ShowLoose(shown, SurfaceColors::By::Contacts, met, true);
}

void xArticulatorSimulationWidget::RunMovements() {
    constexpr double Step = 0.25;  // mm; the scallops between places are lower than a hundredth then
    std::vector<Frame> frames;
    std::vector<std::pair<Mode, double>> movements;
    for (const auto& [mode, target] : m_run.targets)
        if (m_ways.at(mode)->Param.Enable && target > m_hinge->GetRest(mode)) movements.emplace_back(mode, target);
    if (movements.empty()) return SetHint(QObject::tr("Set how far the jaw moves, in one direction at least."));
    SetHint({});
    const Status done = RunWithProgress(QObject::tr("Run Animation/Simulation"), [&](Job& job) -> Status {
        int number = 0;
        for (const auto& [mode, target] : movements) {
            const double rest = m_hinge->GetRest(mode);
            const int steps = std::max(8, static_cast<int>(std::ceil((target - rest) / Step)));
            for (int i = 0; i <= steps; ++i) {
                if (job.IsCancelled()) return Cancelled();
                frames.push_back({m_hinge->Move(mode, rest + (target - rest) * i / steps), number});
                job.Report((number + static_cast<double>(i) / steps) / static_cast<double>(movements.size()));
            }
            ++number;
        }
        return {};
    });
    if (!Succeeded(done, GetLabel())) return;
    m_run.places.clear();
    for (const Frame& frame : frames) m_run.places.push_back(m_hinge->InPatient(frame.lower));
    Play(std::move(frames));
}

void xArticulatorSimulationWidget::Play(std::vector<Frame> frames) {
    constexpr int Millisecond = 1000;
    m_frames = std::move(frames);
    Enable(false);
    m_player.setStartValue(0);
    m_player.setEndValue(static_cast<int>(m_frames.size()) - 1);
    m_player.setDuration(static_cast<int>(m_seconds->Param.Value * Millisecond) * (m_frames.back().movement + 1));
    m_player.start();
}

void xArticulatorSimulationWidget::Enable(bool on) {
    for (xButtonParam* const action : m_actions) action->SetParamEnable(on);
    m_individual->SetParamEnable(on);
    m_seconds->SetParamEnable(on);
}

void xArticulatorSimulationWidget::Use(const std::function<void()>& action) {
    if (m_run.places.empty())
        return SetHint(QObject::tr("Run the simulation first: crowns are cut along the movements that it shows."));
    if (action) action();
}

template <class Tool>
static void Register() {
    xInputMode::RegisterTool(Tool::Kind, [](std::unique_ptr<xObject>&) { return std::make_unique<Tool>(); });
}

void RegisterArticulatorTools() {
    Register<xArticulatorSimulationWidget>();
    Register<xArticulatorPlacementWidget>();
    Register<xAnatomicalArticulatorPlacementWidget>();
    Register<xArticulatorExclusionAreasWidget>();
}
