/*
 * Simulates the movements of the lower jaw in an articulator and lets the user change its
 * settings. Begin builds the hinge from the biting surfaces of both jaws, then the panel, whose
 * controls read the hinge. Sliders set a target for each movement; RunMovements turns the targets
 * into frames, which ShowFrame shows one by one, and keeps the jaw's places in the patient for
 * GetRun. While single movements are investigated, the sliders move the jaw directly and leave the
 * targets alone. Changed settings pass through Set, which brings hinge, sliders and listeners into
 * line.
 */
#include "VexelCAD/tools/articulator/xArticulatorSimulationWidget.h"

#include <cmath>

#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/tools/articulator/xAnatomicalArticulatorPlacementWidget.h"
#include "VexelCAD/tools/articulator/xArticulatorExclusionAreasWidget.h"
#include "VexelCAD/tools/articulator/xArticulatorMovementWidget.h"
#include "VexelCAD/tools/articulator/xArticulatorPlacementWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using teeth::ToothPose;

namespace {

/// What stops the other jaw, where it lies in the patient.
std::shared_ptr<xPolyData> Bite(const ArticulatedJaws::Jaw& jaw, const std::vector<float>& excluded) {
    // Restorations are added only where the scan is of the gum. The excluded areas are taken from
    // the scan alone, never from restorations.
    std::vector<int> objects{jaw.scan};
    if (jaw.isGum) objects.insert(objects.end(), jaw.restorations.begin(), jaw.restorations.end());
    std::vector<std::shared_ptr<xPolyData>> meshes;
    std::vector<vtkPolyData*> all;
    for (const xMeshLabel* const object : FindObjects({objects})) {
        xPolyDataPtr mesh = MakePolyData();
        object->GetTransformedMesh(mesh.get());
        meshes.push_back(object->GetId() == jaw.scan
                             ? xArticulatorExclusionAreasWidget::WhatCounts(std::move(mesh), excluded)
                             : std::move(mesh));
        // Only a bare pointer for concat; `meshes` owns the mesh and has to outlive that call.
        all.push_back(meshes.back().get());
    }
    // Without any object there is no surface, and a single one is handed on without being copied
    // together.
    if (all.size() < 2) return all.empty() ? nullptr : meshes.front();
    xPolyDataPtr together = MakePolyData();
    ml::vtk::poly::concat(all, together.get(), false);
    return together;
}

}  // namespace

void xArticulatorSimulationWidget::Begin(const ArticulatedJaws& jaws, const Run& before) {
    Take(jaws);
    // Set before the panel is built, since AddMovements keeps targets that are already there and
    // adds only the others.
    m_targets = before.targets;
    m_places = before.places;
    m_hinge = std::make_unique<Hinge>(*jaws.articulator, Bite(jaws.lower, jaws.articulator->excluded[0]),
                                      Bite(jaws.upper, jaws.articulator->excluded[1]));
    m_lowerParts = std::make_unique<MovingJaw>(FindObjects({jaws.lowerParts}));
    AddPanel();
    Open();
}

void xArticulatorSimulationWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    JawSimulationWidget::OnViewWidgetEvent(view, event);
    // There are no parts before Begin.
    if (m_lowerParts) m_lowerParts->OnViewWidgetEvent(view, event);
}

// The panel.

void xArticulatorSimulationWidget::AddPanel() {
    AddSettings();
    AddSection(QObject::tr("Collisions"));
    AddCheckbox(QObject::tr("Exclude Models Collisions"), false, [this](bool on) { m_hinge->IgnoreTeeth(on); });
    AddMovements();
}

void xArticulatorSimulationWidget::AddSettings() {
    const char* section = "";
    for (const xArticulatorLibrary::Setting& setting : m_hinge->Get().settings) {
        // A heading appears whenever the section differs from that of the setting before, so
        // settings of one section have to be neighbours: A, A, B gives two headings, A, B, A
        // three.
        if (QString(section) != setting.section) AddSection(QObject::tr(setting.section));
        section = setting.section;
        const QString label = QObject::tr(setting.label);
        const TArticulatorMovement movement = setting.movement;
        if (setting.inserts.isEmpty()) {
            AddSlider(label, setting.unit, setting.value, setting.least, setting.most).Param.ChangedCallback =
                [this, movement](float now, float) { Set(movement, [now](auto& changed) { changed.value = now; }); };
            continue;
        }
        xComboboxParam& list = AddParam<xComboboxParam>();
        list.Param.Label = label;
        for (int i = 0; i < setting.inserts.size(); ++i) {
            list.Param.Items.push_back(i);
            list.Param.ItemLabels.push_back(setting.inserts[i]);
        }
        // An insert that isn't in the list gives -1, and the first one is shown as selected.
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
        xSliderParam& slider = AddSlider(label, "mm", 0, range->second.least, range->second.most);
        m_ways[mode] = &slider;
        // A target from the run before stays; otherwise the slider's first value is taken.
        m_targets.try_emplace(mode, slider.Param.Value);
        slider.Param.ChangedCallback = [this, mode = mode](float now, float) { Drag(mode, now); };
    }
    UpdateWays();
    m_individual =
        &AddCheckbox(QObject::tr("Investigate Individual Movements"), false, [this](bool on) { Investigate(on); });
    AddRun();
    AddSection(QObject::tr("Cut/Freeform via Swept Surface"));
    AddAction(QObject::tr("Cut"), [this] { Use(Cut); });
    AddAction(QObject::tr("Freeform"), [this] { Use(Freeform); });
}

// Fits the ranges to the current settings and pulls the targets into them. With a rest of 0.5 a
// target of 0.2 becomes 0.5; with retrusion set to 1 a target of 2 becomes 1, and it stays 1 if
// the setting is raised again.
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
        // Needs the limits set just above, as Clamped goes by them.
        m_targets[mode] = slider->Param.Clamped(std::max(m_targets[mode], rest));
        slider->SetParamEmit(m_targets[mode], false);
        slider->NotifyParamAllChanged();
    }
}

void xArticulatorSimulationWidget::Set(TArticulatorMovement movement,
                                       const std::function<void(xArticulatorLibrary::Setting&)>& change) {
    xArticulatorLibrary articulator = m_hinge->Get();
    for (xArticulatorLibrary::Setting& setting : articulator.settings)
        if (setting.movement == movement) change(setting);
    // The hinge comes first: UpdateWays reads the limits from it, and Rest the pose.
    m_hinge->Set(articulator);
    UpdateWays();
    if (Changed) Changed(std::make_shared<xArticulatorLibrary>(articulator));
    Rest();
}

// Movements.

void xArticulatorSimulationWidget::Show(const ToothPose& lower) {
    // The parts get the movement without the opening: where `lower` equals GetOpened(), nothing is
    // left of it for them, while the jaw below gets the whole pose.
    m_lowerParts->Move(m_hinge->InPatient(lower * m_hinge->Get().GetOpened().Inverse()));
    MoveJaw(m_hinge->InPatient(lower));
}

void xArticulatorSimulationWidget::Rest() {
    Show(m_hinge->Move(Mode::Protrusion, 0));
}

void xArticulatorSimulationWidget::Drag(Mode mode, float amount) {
    // Outside of an investigation the slider only sets how far the next run goes; the jaw stays
    // where it is.
    if (!m_individual->Param.Value) return void(m_targets[mode] = amount);
    // One movement at a time: the other sliders return to rest. The target isn't touched, so after
    // a drag to 2 a target of 5 is back once the investigation ends.
    for (const auto& [other, slider] : m_ways)
        if (other != mode) slider->SetParamEmit(static_cast<float>(m_hinge->GetRest(other)), false);
    Show(m_hinge->Move(mode, amount));
}

void xArticulatorSimulationWidget::Investigate(bool on) {
    // The base's Enable on purpose: the one of this class would also disable the checkbox that
    // ends the investigation.
    JawSimulationWidget::Enable(!on);
    for (const auto& [mode, slider] : m_ways)
        slider->SetParamEmit(on ? static_cast<float>(m_hinge->GetRest(mode)) : m_targets[mode], false);
    Rest();
}

void xArticulatorSimulationWidget::RunMovements() {
    constexpr double Step = 0.25;  // mm; the scallops between places are lower than a hundredth then
    std::vector<Frame> frames;
    std::vector<std::pair<Mode, double>> movements;
    // A movement that is disabled or wouldn't leave its rest gives no frames.
    for (const auto& [mode, target] : m_targets)
        if (m_ways.at(mode)->Param.Enable && target > m_hinge->GetRest(mode)) movements.emplace_back(mode, target);
    if (movements.empty()) return SetHint(QObject::tr("Set how far the jaw moves, in one direction at least."));
    SetHint({});
    const Status done = RunWithProgress(QObject::tr("Run Animation/Simulation"), [&](Job& job) -> Status {
        int number = 0;
        for (const auto& [mode, target] : movements) {
            const double rest = m_hinge->GetRest(mode);
            // From 0 to 5 mm this gives 20 steps; 1 mm would give 4 and gets 8, each of 0.125 mm.
            // Both ends are included, so there is one frame more than steps.
            const int steps = std::max(8, static_cast<int>(std::ceil((target - rest) / Step)));
            for (int i = 0; i <= steps; ++i) {
                if (job.IsCancelled()) return Cancelled();
                frames.push_back({m_hinge->Move(mode, rest + (target - rest) * i / steps), number});
                // Halfway through the second of two movements this is (1 + 0.5) / 2 = 0.75.
                job.Report((number + static_cast<double>(i) / steps) / static_cast<double>(movements.size()));
            }
            ++number;
        }
        return {};
    });
    // The frames are local up to here, so a cancelled run leaves the previous one as it was.
    if (!Succeeded(done, GetLabel())) return;
    m_places.clear();
    for (const Frame& frame : frames) m_places.push_back(m_hinge->InPatient(frame.lower));
    m_frames = std::move(frames);
    // Movements are numbered from 0 without gaps, so the last frame's number plus one is their
    // count. There is a last frame, as `movements` wasn't empty.
    Play(static_cast<int>(m_frames.size()), m_frames.back().movement + 1);
}

void xArticulatorSimulationWidget::ShowFrame(std::size_t frame) {
    // Places taken over from a run before bring no frames with them, so the list may be empty.
    if (frame < m_frames.size()) Show(m_frames[frame].lower);
}

void xArticulatorSimulationWidget::Enable(bool on) {
    JawSimulationWidget::Enable(on);
    m_individual->SetParamEnable(on);
}

template <class Tool>
static void Register() {
    // The tool is made bare and ignores the object it is offered; its Begin has to follow. Tools
    // are registered by Kind, so each needs a number of its own.
    xInputMode::RegisterTool(Tool::Kind, [](std::unique_ptr<xObject>&) { return std::make_unique<Tool>(); });
}

void RegisterArticulatorTools() {
    Register<xArticulatorSimulationWidget>();
    Register<xArticulatorPlacementWidget>();
    Register<xArticulatorMovementWidget>();
    Register<xAnatomicalArticulatorPlacementWidget>();
    Register<xArticulatorExclusionAreasWidget>();
}
