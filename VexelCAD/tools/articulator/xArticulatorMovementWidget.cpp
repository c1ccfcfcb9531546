/*
 * Shows recorded movements of the lower jaw and lets the user drag, choose and run them.
 * ShowRecording draws the tracks and the axis alone; Begin also turns the movements into poses and
 * builds the panel between Take and Open. Sliders and frames of a run end in Move, which shifts
 * jaw and marks together. While m_individual is on, the checkboxes are one choice, and the name
 * and slider value of the chosen movement are written there.
 */
#include "VexelCAD/tools/articulator/xArticulatorMovementWidget.h"

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"

using ml::vec3d;
using ml::vec3f;
using teeth::ToothPose;

namespace {

constexpr double HalfAxis = 55;  // mm
constexpr float Whole = 100;     // of a movement, as the sliders count it

// The recording's own name goes before the one for the type. It is more than a label: Choose
// stores it, and ApplyIndividual finds the movement by it again.
QString NameOf(const xMovement& movement) {
    if (!movement.id.isEmpty()) return movement.id;
    switch (movement.type) {
        case TMovementType::Protrusion:
            return QObject::tr("Protrusion");
        case TMovementType::Retrusion:
            return QObject::tr("Retrusion");
        case TMovementType::LateralLeft:
            return QObject::tr("Laterotrusion Left");
        case TMovementType::LateralRight:
            return QObject::tr("Laterotrusion Right");
        case TMovementType::Opening:
            return QObject::tr("Opening");
        case TMovementType::None:
            break;
    }
    return QObject::tr("Movement");
}

/// The way of a mark as a thin tube; as a ball when it hardly moved.
vtkSmartPointer<vtkPolyData> Draw(const std::vector<vec3f>& points, const ToothPose& place) {
    constexpr float Step = 0.1f;
    constexpr double Radius = 1 / 6.;
    std::vector<vec3f> way;
    // Distances are taken from the last point kept, not from the one before, so slow movement
    // isn't lost: of points at 0, 0.06 and 0.12 mm the first and the third stay. The first is kept
    // in any case.
    for (const vec3f& p : points)
        if (const vec3f there(place(vec3d(p))); way.empty() || distance(there, way.back()) > Step) way.push_back(there);
    auto shape = vtkSmartPointer<vtkPolyData>::New();
    // A tube needs two points. The ball takes the first, so a track must have at least one.
    if (way.size() > 1)
        shapes::SetTube(shape, way, false, Radius);
    else
        shapes::SetBalls(shape, {vec3d(way.front())}, Radius);
    return shape;
}

}  // namespace

void xArticulatorMovementWidget::DrawRecording() {
    const auto& all = m_recording.movements->movements;
    // Adds one actor for each track, in the order of the recording and including movements that
    // Begin refuses. ShowWay finds them by that order, so nothing else may be put into m_ways.
    for (std::size_t i = 0; i < all.size(); ++i) {
        // Spreads the hues evenly: four movements get 0, 0.25, 0.5 and 0.75. The hue stays below
        // 1, which would be the same red as 0.
        const xColor color = xColor(static_cast<float>(i) / static_cast<float>(all.size()), 0.75f, 0.95f).HSV2RGB();
        for (const xMovementTrack& track : all[i].tracks) m_ways.Add(Draw(track.points, m_recording.place), color);
    }
    std::vector<vec3d> marks;
    for (const vec3f& mark : m_recording.rest) marks.push_back(m_recording.place(vec3d(mark)));
    constexpr double MarkRadius = 0.5;
    vtkNew<vtkPolyData> balls;
    shapes::SetBalls(balls, marks, MarkRadius);
    // The actor holds on to m_way itself, so the balls follow whenever that matrix is overwritten,
    // here and in Move.
    m_marks.Add(balls, {"r", 1})->SetUserMatrix(m_way);
    m_way->DeepCopy(m_recording.lower.Matrix().data());
}

void xArticulatorMovementWidget::ShowRecording(const JawRecording& recording) {
    m_recording = recording;
    DrawRecording();
    AddSection(QObject::tr("Rotation Axis"));
    xCheckboxParam& axis = AddCheckbox(QObject::tr("Show/Hide"), false, [this](bool on) {
        m_axis.SetVisibility(on);
        LookAtHead(on);
        xDocument::GetDocumentState()->SceneRefresh();
    });
    if (const auto& hinge = recording.movements->hinge) {
        // Goes 55 mm to either side of the hinge's point, which takes a direction of length 1.
        const vec3d way = hinge->direction * HalfAxis;
        vtkNew<vtkPolyData> rod;
        shapes::SetTube(rod, {vec3f(hinge->point - way), vec3f(hinge->point + way)}, false, 1);
        m_axis.Add(rod, xColor::Palette(TCADObjectType{142}, 0.8f));
        // Matches the checkbox, which starts switched off.
        m_axis.SetVisibility(false);
    } else {
        axis.SetParamEnable(false);
        SetHint(QObject::tr("The recording doesn't tell about which axis the jaw opens."));
    }
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    xDocument::GetDocumentState()->SceneRepaint();
}

/// The axis lies far behind the teeth.
void xArticulatorMovementWidget::LookAtHead(bool withAxis) const {
    ml::box3d seen;
    for (const auto& object : m_document->GetVisualObjects()) {
        if (!object->GetVisibility()) continue;
        double bounds[6];
        object->GetTransformedBounds(bounds);
        // Bounds come as least and greatest x, then y, then z, so 0, 2, 4 are the low corner and
        // 1, 3, 5 the high one.
        seen.add({bounds[0], bounds[2], bounds[4]});
        seen.add({bounds[1], bounds[3], bounds[5]});
    }
    if (const auto& hinge = m_recording.movements->hinge; hinge && withAxis)
        for (const double side : {-HalfAxis, HalfAxis}) seen.add(hinge->point + hinge->direction * side);
    // With nothing to be seen the box has no extent to look at, and the camera stays.
    if (seen.empty()) return;
    const double bounds[]{seen.min.x, seen.max.x, seen.min.y, seen.max.y, seen.min.z, seen.max.z};
    xDocument::GetViewLayout()->SceneReset(bounds, TViewMode::View3D);
}

void xArticulatorMovementWidget::Begin(const JawRecording& recording, const ArticulatedJaws& jaws,
                                       std::vector<ToothPose> places) {
    m_recording = recording;
    m_places = std::move(places);
    QStringList refused;
    std::size_t ways = 0;
    for (const xMovement& one : recording.movements->movements) {
        auto followed = articulator::FollowJaw(one, recording.rest, recording.place);
        if (followed) {
            // Makes the pose count from where the lower jaw lies instead of from the recording's
            // rest: a pose equal to recording.lower becomes no movement at all. Move multiplies by
            // lower again for the marks.
            for (ToothPose& place : *followed) place = place * recording.lower.Inverse();
            // Remembers where the movement's tracks begin among the actors. The count goes on for
            // refused movements as well: after two with three tracks each, one of them refused,
            // the next begins at 6.
            m_movements.push_back({NameOf(one), std::move(*followed), ways, one.tracks.size()});
        } else {
            refused << QString::fromStdString(followed.error().text);
        }
        ways += one.tracks.size();
    }
    SetHint(refused.join('\n'));
    DrawRecording();
    Take(jaws);
    // Comes after the loop because the controls keep references to the elements of m_movements,
    // which must not grow or be reordered from here on.
    AddMovements();
    Open();
    // Comes last, as applying the stored choice needs the sliders and checkboxes. m_applies is set
    // whenever m_individual was there for AddMovements.
    if (m_individual && m_individual->on) m_applies->SetParamEmit(true, true);
}

void xArticulatorMovementWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    JawSimulationWidget::OnViewWidgetEvent(view, event);
    for (const ToolActors* const actors : {&m_ways, &m_marks, &m_axis}) actors->OnViewWidgetEvent(view, event);
}

void xArticulatorMovementWidget::AddMovements() {
    if (m_document->GetMeshLabelById(m_recording.marker)) {
        AddSection(QObject::tr("Movement Marker"));
        AddCheckbox(QObject::tr("Show/Hide"), false, [this](bool on) {
            // Looked up again at each click, since the marker may have been deleted since the
            // panel was built.
            if (xMeshLabel* const marker = m_document->GetMeshLabelById(m_recording.marker))
                marker->SetVisibility(on, true);
            xDocument::GetDocumentState()->SceneRefresh();
        });
    }
    if (m_individual) {
        AddSection(QObject::tr("Apply Individual Movement"));
        m_applies = &AddCheckbox(QObject::tr("Enable/Disable"), false, [this](bool on) { ApplyIndividual(on); });
    }
    AddSection(QObject::tr("Movements"));
    for (Movement& one : m_movements) {
        one.slider = &AddSlider(one.name, {}, 0, 0, Whole);
        // One step of the slider is one place: 51 places make steps of 2, from 0 to 100. The 1
        // keeps a movement of a single place from dividing by zero.
        one.slider->Param.Step = Whole / static_cast<float>(std::max<std::size_t>(one.places.size() - 1, 1));
        one.slider->Param.ChangedCallback = [this, &one](float now, float) { Drag(one, now); };
    }
    AddSection(QObject::tr("Animation/Simulation"));
    AddCheckbox(QObject::tr("Select/Deselect All Movements"), true, [this](bool on) {
        for (const Movement& one : m_movements) one.runs->SetParamEmit(on, true);
    });
    for (Movement& one : m_movements) one.runs = &AddCheckbox(one.name, true, [this, &one](bool on) { Tick(one, on); });
    AddRun();
    AddSection(QObject::tr("Cut via Swept Surface"));
    AddAction(QObject::tr("Cut"), [this] { Use(Cut); });
}

void xArticulatorMovementWidget::Move(const ToothPose& by) {
    // The movement counts from where the jaw lies, while the marks are in the recording's rest, so
    // they are first brought to the jaw by lower.
    m_way->DeepCopy((by * m_recording.lower).Matrix().data());
    MoveJaw(by);
}

// Shows the place that belongs to a slider's value. The other sliders go back to 0 without their
// callbacks, which would otherwise put the jaw to rest.
void xArticulatorMovementWidget::Drag(const Movement& movement, float value) {
    for (const Movement& other : m_movements)
        if (&other != &movement) other.slider->SetParamEmit(0, false);
    if (m_individual && m_individual->on) m_individual->value = value;
    if (value <= 0) return Rest();
    constexpr double Rounding = 1e-3;  // sliders hold single precision
    // With 11 places, 30 gives 3.001 and so place 3. Without the small addition a value stored
    // slightly below 30 would be cut down to place 2.
    const double moment = value / Whole * static_cast<double>(movement.places.size() - 1) + Rounding;
    // Keeps the end of the slider at the last place.
    Move(movement.places[std::min(static_cast<std::size_t>(moment), movement.places.size() - 1)]);
}

void xArticulatorMovementWidget::ShowWay(const Movement& movement, bool on) {
    for (std::size_t i = 0; i < movement.count; ++i) m_ways.Get(movement.ways + i)->SetVisibility(on);
}

void xArticulatorMovementWidget::Tick(const Movement& movement, bool on) {
    // The new state isn't looked at here: a click on the box already chosen would clear it, and
    // Choose ticks it again.
    if (m_individual && m_individual->on) return Choose(movement);
    movement.slider->SetParamEnable(on);
    // Goes through the callback, so that the jaw returns to rest along with the slider.
    if (movement.slider->Param.Value > 0) movement.slider->SetParamEmit(0, true);
    ShowWay(movement, on);
    xDocument::GetDocumentState()->SceneRefresh();
}

/// The boxes are one choice then.
void xArticulatorMovementWidget::Choose(const Movement& movement) {
    for (const Movement& one : m_movements) {
        const bool isChosen = &one == &movement;
        one.slider->SetParamEnable(isChosen);
        // Must not call back: Tick would lead to Choose again, and that without end.
        one.runs->SetParamEmit(isChosen, false);
        one.slider->SetParamEmit(0, false);
        ShowWay(one, isChosen);
    }
    m_individual->movement = movement.name;
    m_individual->value = 0;
    Rest();
}

void xArticulatorMovementWidget::ApplyIndividual(bool on) {
    // Takes out the stored name and value before they are overwritten, because Choose sets the
    // value to 0 and the old one is still needed below.
    const Individual before = std::exchange(*m_individual, Individual{on, {}, 0});
    // Calls the base class on purpose: this class's own Enable would also lock the checkboxes,
    // with which the movement is chosen.
    JawSimulationWidget::Enable(!on);
    if (on && !m_movements.empty()) {
        // A stored name that no movement bears, such as the empty one at first, leads to the first
        // movement.
        const auto known = std::ranges::find(m_movements, before.movement, &Movement::name);
        const Movement& chosen = known == m_movements.end() ? m_movements.front() : *known;
        Choose(chosen);
        // With the callback, so that Drag moves the jaw to the stored value and writes that back
        // into m_individual.
        chosen.slider->SetParamEmit(before.value, true);
        return;
    }
    // Without an individual movement the panel returns to its beginning: sliders at 0, boxes
    // ticked and ways shown.
    for (const Movement& one : m_movements) {
        one.slider->SetParamEnable(true);
        one.slider->SetParamEmit(0, false);
        one.runs->SetParamEmit(true, false);
        ShowWay(one, true);
    }
    Rest();
}

// Strings the places of the ticked movements together in the order of the list and plays them as
// one run.
void xArticulatorMovementWidget::RunMovements() {
    constexpr double Apart = 0.25;  // mm
    for (const Movement& one : m_movements) one.slider->SetParamEmit(0, false);
    m_frames.clear();
    int count = 0;
    for (const Movement& one : m_movements) {
        if (!one.runs->Param.Value) continue;
        m_frames.insert(m_frames.end(), one.places.begin(), one.places.end());
        ++count;
    }
    // Leaves before m_places is replaced, so the places of the last run remain.
    if (!count) return SetHint(QObject::tr("Select a movement at least."));
    SetHint({});
    double bounds[6];
    m_document->GetMeshLabelById(m_jaws.lower.scan)->GetTransformedBounds(bounds);
    // The thinned places are kept for what is done after the run; the run itself shows m_frames in
    // full. The box is that of the lower scan, which has to be in the document here.
    m_places =
        articulator::ThinOut(m_frames, {{bounds[0], bounds[2], bounds[4]}, {bounds[1], bounds[3], bounds[5]}}, Apart);
    Play(static_cast<int>(m_frames.size()), count);
}

void xArticulatorMovementWidget::ShowFrame(std::size_t frame) {
    // A frame past the end is passed over, as it is when there are no frames.
    if (frame < m_frames.size()) Move(m_frames[frame]);
}

void xArticulatorMovementWidget::Enable(bool on) {
    JawSimulationWidget::Enable(on);
    // The boxes decide what a run consists of, so they are locked and released together with the
    // base class's controls.
    for (const Movement& one : m_movements) one.runs->SetParamEnable(on);
}
