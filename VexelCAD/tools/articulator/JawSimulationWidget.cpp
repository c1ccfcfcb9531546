/*
 * Plays movements of the lower jaw as an animation, colours its contacts and builds the panel that
 * controls it. Take has to come before Open, because it makes the moving jaw that MoveJaw and
 * ShowContacts use unchecked. Play hands its frames to ShowFrame; at the end the controls are
 * enabled again, Rest is called and, if Sweep is set, the surfaces it makes from the stored places
 * are shown. The next MoveJaw drops these and goes back to the contacts.
 */
#include "VexelCAD/tools/articulator/JawSimulationWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/views/colors/SurfaceColors.h"

// Gives the document's own shared pointer, or null when no object has that number.
static std::shared_ptr<xVisualObject> Share(int id) {
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (object->GetId() == id) return object;
    return nullptr;
}

// Numbers without a mesh are left out, so the result can't be matched to the lists by index. The
// order stays, and a number given twice is found twice.
std::vector<xMeshLabel*> FindObjects(const std::vector<std::vector<int>>& lists) {
    std::vector<xMeshLabel*> found;
    for (const std::vector<int>& ids : lists)
        for (const int id : ids)
            if (xMeshLabel* const object = xDocument::GetInstance()->GetMeshLabelById(id)) found.push_back(object);
    return found;
}

// Its start isn't undone: undo makes the panel anew, which starts it again.
JawSimulationWidget::JawSimulationWidget() : xWidget(false) {
    QObject::connect(&m_player, &QVariantAnimation::valueChanged,
                     [this](const QVariant& frame) { ShowFrame(static_cast<std::size_t>(frame.toInt())); });
    QObject::connect(&m_player, &QVariantAnimation::finished, [this] {
        Enable(true);
        Rest();
        // This comes last, since a MoveJaw after it would drop the covered surfaces.
        if (Sweep) ShowCovered();
    });
}

JawSimulationWidget::~JawSimulationWidget() {
    // The player is a member and outlives this body. Its signals must not reach a widget that is
    // partly destroyed.
    m_player.disconnect();
    if (SurfaceColors::Get()) SurfaceColors::Get()->Hide();
}

void JawSimulationWidget::Take(const ArticulatedJaws& jaws) {
    m_jaws = jaws;
    m_lowerJaw =
        std::make_unique<MovingJaw>(FindObjects({{jaws.lower.scan}, jaws.lower.restorations, jaws.lower.others}));
}

void JawSimulationWidget::Open() {
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    ShowContacts();
    Rest();
    xDocument::GetDocumentState()->SceneRepaint();
}

TWidgetParams JawSimulationWidget::GetParams() {
    TWidgetParams panel;
    // The panel gets plain pointers; m_params has to keep the parameters alive for as long as it
    // is used.
    for (const auto& param : m_params) panel.push_back({"Append", param.get(), false, false});
    return panel;
}

void JawSimulationWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    xWidget::OnViewWidgetEvent(view, event);
    if (m_lowerJaw) m_lowerJaw->OnViewWidgetEvent(view, event);
}

xSliderParam& JawSimulationWidget::AddSlider(const QString& label, const QString& unit, float value, float least,
                                             float most) {
    xSliderParam& slider = AddParam<xSliderParam>();
    slider.Param.Label = label, slider.Param.UnitLabel = unit;
    slider.Param.Min = least, slider.Param.Max = most, slider.Param.Step = 0.01f;
    // The limits have to be set by now, because the value is clamped to them.
    slider.Param.Value = slider.Param.Clamped(value);
    return slider;
}

xCheckboxParam& JawSimulationWidget::AddCheckbox(const QString& label, bool on, std::function<void(bool)> changed) {
    xCheckboxParam& box = AddParam<xCheckboxParam>();
    box.Param.Label = label;
    box.Param.Value = on;
    box.Param.ChangedCallback = [changed = std::move(changed)](bool now, bool) { changed(now); };
    return box;
}

void JawSimulationWidget::AddAction(const QString& label, std::function<void()> action) {
    xButtonParam& added = AddParam<xButtonParam>();
    added.Param.Label = label;
    Bind(added.Param, std::move(action));
    // Remembered so that Enable can lock the button while a movement plays.
    m_actions.push_back(&added);
}

void JawSimulationWidget::AddRun() {
    // Play and Enable read this slider unchecked, so a panel needs AddRun before either is called.
    m_seconds = &AddSlider(QObject::tr("Each Movement Running Time"), "s", 1, 1, 10);
    m_seconds->Param.Step = 1;
    m_seconds->Param.DoubleRowLayout = true;
    AddAction(QObject::tr("Run Animation/Simulation"), [this] { RunMovements(); });
}

void JawSimulationWidget::MoveJaw(const teeth::ToothPose& by) {
    m_lowerPlace = by;
    m_lowerJaw->Move(by);
    // The list is emptied and tested in one step, so only the first move after ShowCovered sets
    // the contacts up anew. Otherwise the present colours just follow the jaw.
    if (!std::exchange(m_covered, {}).empty()) ShowContacts();
    if (SurfaceColors::Get()) SurfaceColors::Get()->Follow();
    xDocument::GetDocumentState()->SceneRefresh();
}

void JawSimulationWidget::ShowContacts() {
    if (!SurfaceColors::Get()) return;
    SurfaceColors::Shapes shown, met;
    // Restorations are both coloured and tested against, while scans are only tested against.
    // Lower objects come from the moving jaw, so that contacts are measured where it stands now,
    // and upper ones from the document.
    for (const bool upper : {false, true}) {
        const ArticulatedJaws::Jaw& jaw = upper ? m_jaws.upper : m_jaws.lower;
        const auto find = [&](int id) -> std::shared_ptr<xVisualObject> {
            return upper ? Share(id) : std::shared_ptr<xVisualObject>(m_lowerJaw->Find(id));
        };
        for (const int id : jaw.restorations)
            if (const auto object = find(id)) shown.push_back(object), met.push_back(object);
        if (const auto scan = find(jaw.scan)) met.push_back(scan);
    }
    // Without any restorations the lower scan itself is coloured.
    if (shown.empty() && m_lowerJaw->Find(m_jaws.lower.scan)) shown = {m_lowerJaw->Find(m_jaws.lower.scan)};
    SurfaceColors::Get()->ShowLoose(shown, SurfaceColors::By::Contacts, met, true);
}

void JawSimulationWidget::ShowCovered() {
    // Sweep is called unchecked; the handler of the finished animation tests it first.
    const Covered covered = Sweep(m_places);
    const std::shared_ptr<xVisualObject> lower(m_lowerJaw->Find(m_jaws.lower.scan)), upper = Share(m_jaws.upper.scan);
    if (!SurfaceColors::Get() || !lower || !upper) return;
    constexpr int Number = -1000;  // that no object has
    for (const bool over : {false, true}) {
        // The first surface passes for an upper jaw with number -1000, the second for a lower one
        // with -1001. A null result becomes an empty mesh, so both are there in any case.
        const auto surface = std::make_shared<xMeshLabel>(over ? QObject::tr("Mandible") : QObject::tr("Maxilla"),
                                                          TCADObjectType::Generic, Number - over,
                                                          covered[over] ? covered[over].get() : MakePolyData().get());
        surface->SetMaxilla(!over);
        m_covered.push_back(surface);
    }
    SurfaceColors::Get()->ShowLoose({lower, upper}, SurfaceColors::By::Contacts, m_covered, true);
}

void JawSimulationWidget::Play(int frames, int movements) {
    constexpr int Millisecond = 1000;
    Enable(false);
    m_player.setStartValue(0);
    m_player.setEndValue(frames - 1);
    // The slider gives the time of one movement: 2 s and 3 movements make 6000 ms. Frames are
    // picked by elapsed time, so some may be skipped when drawing is slow.
    m_player.setDuration(static_cast<int>(m_seconds->Param.Value * Millisecond) * movements);
    m_player.start();
}

void JawSimulationWidget::Enable(bool on) {
    for (xButtonParam* const action : m_actions) action->SetParamEnable(on);
    m_seconds->SetParamEnable(on);
}

void JawSimulationWidget::Use(const std::function<void()>& action) {
    // Without stored places there is nothing to cut along, so the user gets a hint and the action
    // doesn't run.
    if (m_places.empty())
        return SetHint(QObject::tr("Run the simulation first: crowns are cut along the movements that it shows."));
    if (action) action();
}
