/*
 * Moves, turns, scales or tapers the held tooth, together with selected and mirrored ones. A press
 * goes to the handles first; if they don't take it, Grab makes a ToothDrag that turns the mouse
 * into a change of pose. OnBegin keeps what is about to change, Move works out the new poses or
 * shapes, and Settle resolves contacts and adapts crowns afterwards. All three ask Targets which
 * teeth take part, so they agree on them. m_natural holds crowns as they were before they were
 * adapted to the other jaw, so adapting starts from the same shape each time.
 */
#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/curves/shape/Profiles.h"
#include "VexelCAD/library/teeth/AdaptToBite.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/teeth/xAddReferencePlaneWidget.h"
#include "VexelCAD/tools/teeth/xLaplacianLandmarkWidget.h"
#include "VexelCAD/tools/teeth/xSetTeethMarkersWidget.h"
#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"
#include "VexelCAD/tools/teeth/xTeethLibraryGingivalAttachmentsWidget.h"
#include "VexelCAD/tools/teeth/xTeethLibraryPlacementWidget.h"
#include "VexelCAD/tools/teeth/xTeethOcclusionCutWidget.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

/// The same change in a mirror that stands across the row.
ToothPose Reflected(ToothPose change) {
    // Mirrors the y axis on both sides of the change: entries that have y once change their sign,
    // and y.y, which has it twice, stays. A shift by (1, 2, 3) becomes (1, -2, 3).
    change.x.y = -change.x.y, change.z.y = -change.z.y, change.origin.y = -change.origin.y;
    change.y.x = -change.y.x, change.y.z = -change.y.z;
    return change;
}

}  // namespace

xFreeTransformObjectsByTypeWidget::xFreeTransformObjectsByTypeWidget(xMeshLabel* tooth) : xTeethSetupWidget(tooth) {
    for (const auto& [button, mode] :
         {std::pair(&m_modes.MoveTeeth, Mode::Move), std::pair(&m_modes.RotateTeeth, Mode::Rotate),
          std::pair(&m_modes.ScaleTeeth, Mode::Scale), std::pair(&m_modes.StretchTeeth, Mode::Stretch),
          std::pair(&m_modes.TaperTeeth, Mode::Taper)})
        Bind(*button, [this, mode] { SetMode(mode, m_direction); });
    for (const auto& [button, direction] : {std::pair(&m_directions.Freely, Direction::Freely),
                                            std::pair(&m_directions.Horizontal, Direction::Horizontal),
                                            std::pair(&m_directions.Vertical, Direction::Vertical)})
        Bind(*button, [this, direction] { SetMode(m_mode, direction); });
    Bind(m_selection.MoveSelectedTeethTogether, [this] { SetManual(true); });
    Bind(m_selection.MoveAllTeethTogether, [this] {
        SetManual(false);
        if (ToothChosen && GetTooth()) ToothChosen(GetTooth(), false);
    });
    // One way of resolving at a time.
    const auto resolve = [this](bool on, bool) {
        // A switch can be used if no way of resolving is on or if it is the one that is on, so it
        // can still be turned off.
        const auto free = [&](const params::Switch& own) { return !Resolves() || own.Value; };
        m_options.SetResolveWithoutChainEnable(free(m_options.ResolveWithoutChain));
        m_options.SetResolveWithOcclusionEnable(free(m_options.ResolveWithOcclusion));
        m_options.SetResolveWithoutOcclusionEnable(free(m_options.ResolveWithoutOcclusion));
        // The two ways that close contacts act on the row at once. ResolveWithoutChain waits for
        // the next drag, as it frees only teeth that were moved.
        if (on && !m_options.ResolveWithoutChain.Value) Rearrange([this](auto& row) { Resolve(row); });
    };
    for (params::Switch* const element :
         {&m_options.ResolveWithoutChain, &m_options.ResolveWithOcclusion, &m_options.ResolveWithoutOcclusion})
        element->ChangedCallback = resolve;
    // Put off until the callback has returned, since AdaptAll changes the same options.
    const auto adapt = [this](auto, auto) { dispatch([this] { AdaptAll(); }); };
    m_options.Morphing.ChangedCallback = adapt;
    m_options.Method.ChangedCallback = adapt;
    m_options.MagneticDistance.ChangedCallback = adapt;
    SetHint(QObject::tr("Drag the handles or the tooth itself."));
    // The starting state comes last, once the buttons and options have their callbacks.
    SetManual(false);
    SetMode(Mode::Move, Direction::Freely);
    SetTeeth({});
}

void xFreeTransformObjectsByTypeWidget::DisableScaling() {
    // Hiding the buttons isn't enough: Grab reads this to ignore the keys that would scale.
    m_scales = false;
    m_modes.SetScaleTeethVisible(false);
    m_modes.SetStretchTeethVisible(false);
    m_modes.SetTaperTeethVisible(false);
    m_selection.SetHelp2Text(QObject::tr("Drag: CTRL rotates"));
}

void xFreeTransformObjectsByTypeWidget::SetMode(Mode mode, Direction direction) {
    m_mode = mode;
    m_direction = direction;
    m_modes.SetMoveTeethState(mode == Mode::Move);
    m_modes.SetRotateTeethState(mode == Mode::Rotate);
    m_modes.SetScaleTeethState(mode == Mode::Scale);
    m_modes.SetStretchTeethState(mode == Mode::Stretch);
    m_modes.SetTaperTeethState(mode == Mode::Taper);
    // A direction means something only for moving and rotating; in the other modes its buttons are
    // off and none looks pressed.
    const bool places = mode == Mode::Move || mode == Mode::Rotate;
    m_directions.SetFreelyState(places && direction == Direction::Freely);
    m_directions.SetHorizontalState(places && direction == Direction::Horizontal);
    m_directions.SetVerticalState(places && direction == Direction::Vertical);
    m_directions.SetFreelyEnable(places);
    m_directions.SetHorizontalEnable(places);
    m_directions.SetVerticalEnable(places);

    // Along or around z, or the two others; bit 8 is the ring that faces the viewer.
    const int axes = direction == Direction::Vertical ? 4 : direction == Direction::Horizontal ? 3 : 7;
    m_handles.SetTranslationOptions(mode == Mode::Move ? axes : 0);
    m_handles.SetRotationOptions(mode == Mode::Rotate ? (axes == 7 ? 15 : axes) : 0);
    // Even scaling adds bit 8 to the three axes, stretching does without it, and tapering keeps z
    // alone. Handles of the other modes get 0, which hides them.
    m_handles.SetScaleOptions(mode == Mode::Scale ? 15 : mode == Mode::Stretch ? 7 : mode == Mode::Taper ? 4 : 0);
    xDocument::GetDocumentState()->SceneRefresh();
}

// Which teeth go along.

void xFreeTransformObjectsByTypeWidget::SetManual(bool manual) {
    m_manual = manual;
    // Dropping the entries also drops the borrowed colours they hold.
    if (!manual) m_selected.clear();
    m_selection.SetMoveSelectedTeethTogetherState(manual);
    m_selection.SetMoveAllTeethTogetherState(!manual);
    m_selection.SetHelp1Visible(manual);
}

void xFreeTransformObjectsByTypeWidget::SetSelected(const std::vector<int>& teeth) {
    // Cleared before new looks are taken, so a tooth that stays selected isn't borrowed twice at
    // once.
    m_selected.clear();
    for (const int number : teeth) {
        // The held tooth goes along anyway and needs no entry. Teeth of the other jaw are left
        // out, and so are numbers without an object.
        if (number == GetTooth() || teeth::IsUpper(number) != teeth::IsUpper(GetTooth())) continue;
        if (xMeshLabel* const label = FindObject(number))
            m_selected[number] = std::make_unique<BorrowedLook>(
                label, [](xVisualObject& object) { object.SetColor(xColor(0.25f, 0.7f, 1), false); });
    }
    if (!m_selected.empty() && !m_manual) SetManual(true);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xFreeTransformObjectsByTypeWidget::Flip(int tooth) {
    std::vector<int> chosen{tooth};
    for (const auto& [number, look] : m_selected) chosen.push_back(number);
    // A tooth that was already selected is now in the list twice, and erase removes both. With 12
    // and 11 selected, flipping 12 makes 12, 12, 11 and leaves 11.
    if (m_selected.count(tooth)) std::erase(chosen, tooth);
    SetSelected(chosen);
}

bool xFreeTransformObjectsByTypeWidget::Toggle(int tooth) {
    if (!m_manual) return false;
    // Worded before Flip, which changes the answer.
    const QString step = m_selected.count(tooth) ? QObject::tr("Deselect Tooth") : QObject::tr("Select Tooth");
    Flip(tooth);
    // Flipping twice restores the selection, so the step needs to remember only the tooth.
    xDocument::GetUndoManager()->PushPop(this, std::make_unique<xLambdaExecuteUndo>([this, tooth] {
                                             Flip(tooth);
                                             if (ToothChosen)
                                                 dispatch([chosen = ToothChosen, tooth] { chosen(tooth, true); });
                                         }),
                                         step, TUndoEvent::Refresh);
    return true;
}

// Indices into m_row of the teeth that move, each with the tooth whose change it takes over. Held
// and selected teeth are their own source.
std::vector<xFreeTransformObjectsByTypeWidget::Target> xFreeTransformObjectsByTypeWidget::Targets() const {
    std::vector<Target> targets;
    for (std::size_t i = 0; i < m_row.size(); ++i)
        if (static_cast<int>(i) == m_active || m_selected.count(m_row[i].number)) targets.push_back({i, i, false});
    if (!m_options.MirrorPlacement.Value) return targets;
    // Loops over a copy, as the list grows meanwhile. A partner that is already in it keeps its
    // own movement: with 13 held and 23 selected, 23 isn't mirrored.
    for (const Target& source : std::vector(targets))
        for (std::size_t i = 0; i < m_row.size(); ++i)
            if (m_row[i].number == teeth::MirroredNumber(m_row[source.tooth].number) &&
                std::ranges::none_of(targets, [i](const Target& known) { return known.tooth == i; }))
                targets.push_back({i, source.tooth, true});
    return targets;
}

std::vector<int> xFreeTransformObjectsByTypeWidget::Moved() const {
    std::vector<int> numbers;
    for (const Target& target : Targets()) numbers.push_back(m_row[target.tooth].number);
    return numbers;
}

void xFreeTransformObjectsByTypeWidget::OnTeethSet() {
    // Mirroring is offered only if the partner of the held tooth is in the row.
    const bool paired = m_active >= 0 && std::ranges::any_of(m_row, [this](const teeth::RowTooth& tooth) {
                            return tooth.number == teeth::MirroredNumber(Active().number);
                        });
    m_options.SetMirrorPlacementVisible(paired);
    ShowAdapting();
    const bool others = m_row.size() > 1;
    m_options.SetCollisionOptionsVisible(others);
    m_options.SetResolveWithoutChainVisible(others);
    m_options.SetResolveWithoutOcclusionVisible(others);
    m_options.SetResolveWithOcclusionVisible(HasBothJaws());
}

// Drags.

bool xFreeTransformObjectsByTypeWidget::Grab(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (xTeethSetupWidget::Grab(x, y, keys, view)) return true;
    // Zero means that no tooth was pressed: nothing is held, ALT is down, the view isn't 3D or the
    // place is empty.
    m_pressed = m_active < 0 || keys == TModifierKeys::Alt || !view->IsViewMode3D() ? 0 : FindTooth(x, y, view);
    // Only the held tooth and selected ones can be dragged by themselves; other presses are left
    // to the caller.
    if (!m_pressed || (m_pressed != GetTooth() && !m_selected.count(m_pressed))) return false;
    const bool shift = keys == TModifierKeys::Shift;
    // CTRL rotates in each mode. SHIFT swaps scaling and stretching if one of them is set; in the
    // modes for moving and tapering, SHIFT scales and SHIFT with CTRL stretches. Without scaling
    // the set mode stays.
    const Mode kind = keys == TModifierKeys::Control || m_mode == Mode::Rotate ? Mode::Rotate
                      : !m_scales                                              ? m_mode
                      : m_mode == Mode::Scale || m_mode == Mode::Stretch
                          ? (m_mode == Mode::Scale) == shift ? Mode::Stretch : Mode::Scale
                      : shift                               ? Mode::Scale
                      : keys == TModifierKeys::ShiftControl ? Mode::Stretch
                                                            : m_mode;
    const vec3d centre = Active().Centre();
    // Brought to the depth of the tooth's middle, as ToothDrag expects. Later moves use m_from for
    // their depth and so stay in the same plane.
    m_from = view->DisplayToWorld(x, y, &centre);
    m_drag.emplace(
        kind, m_direction, Active(),
        ToothDrag::Sight{vec3d(view->GetCamera()->GetDirectionOfProjection()), vec3d(view->GetCamera()->GetViewUp())},
        m_from);
    return true;
}

bool xFreeTransformObjectsByTypeWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys,
                                                    xViewWidget* view) {
    if (!m_drag) return xTeethSetupWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    const vec3d place = view->DisplayToWorld(x, y, &m_from);
    if (!IsDragging()) {
        // Until the hand has really moved, no drag is started, so a plain click leaves no undo
        // step.
        if (distance(place, m_from) < 1e-3) return true;
        StartDrag(GetMode() == Mode::Taper ? QObject::tr("Taper") : QObject::tr("Transform"));
    }
    DragTo(m_drag->To(place));
    return true;
}

bool xFreeTransformObjectsByTypeWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_drag) return xTeethSetupWidget::OnMouseLeftEndDrag(x, y, keys, view);
    m_drag.reset();
    // A press without a movement counts as a click, which goes on to a selected tooth other than
    // the held one.
    if (IsDragging())
        EndDrag();
    else if (m_pressed != GetTooth())
        Press(m_pressed);
    return true;
}

void xFreeTransformObjectsByTypeWidget::Move(std::vector<teeth::RowTooth>& row, const ToothPose& moved) {
    const vec3d up = ml::normalized(Active().pose.z), held = Active().Centre();
    // Tapering changes points and leaves the poses in `row` alone. The factor is how much longer
    // the change makes a unit vector along the tooth: 1.2 if its edge is to be 1.2 times as wide.
    if (GetMode() == Mode::Taper) return Taper(ml::length(moved.Turn(up)));
    // Only the way of the held tooth's middle is taken from the change, so that the others don't
    // swing around that middle when it turns.
    vec3d way = moved(held) - held;
    if (GetMode() == Mode::Move && m_direction == Direction::Vertical) way = {0, 0, way.z};
    if (GetMode() == Mode::Move && m_direction == Direction::Horizontal) way.z = 0;
    for (const Target& target : Targets()) {
        // Each about its own middle.
        const teeth::RowTooth& source = m_row[target.source];
        const vec3d centre = source.Centre();
        // The shift is chosen so that the middle lands at centre + way whatever the turn or scale.
        // Sources come from m_row and results go to `row`, so a tooth already written doesn't
        // affect the next one.
        const ToothPose placed = ToothPose{moved.x, moved.y, moved.z, centre + way - moved.Turn(centre)} * source.pose;
        // For a partner, the change is first expressed in the source's own axes, then reflected
        // and applied in the partner's own axes.
        row[target.tooth].pose =
            target.mirrored ? m_row[target.tooth].pose * Reflected(source.pose.Inverse() * placed) : placed;
    }
}

void xFreeTransformObjectsByTypeWidget::OnBegin() {
    m_shapes.clear();
    // Settle will adapt these crowns after the drag, so their points are kept for undo now.
    // Tapering is left out, as it keeps them further down and would do so twice.
    if (m_options.Morphing.Value && GetMode() != Mode::Taper)
        for (const int tooth : Moved())
            if (xMeshLabel* const label = FindObject(tooth))
                xDocument::GetUndoManager()->Add(label, std::make_unique<xMeshLabelReshapeUndo>(label));
    xView* const view = SpaceView();
    if (GetMode() != Mode::Taper || m_active < 0 || !view) return;
    // To the side, as the user sees the tooth.
    const vec3d right =
        cross(vec3d(view->GetCamera()->GetDirectionOfProjection()), vec3d(view->GetCamera()->GetViewUp()));
    const ToothPose& held = Active().pose;
    for (const Target& target : Targets()) {
        const teeth::RowTooth& tooth = m_row[target.tooth];
        xMeshLabel* const label = FindObject(tooth.number);
        if (!label) continue;
        xDocument::GetUndoManager()->Add(label, std::make_unique<xMeshLabelReshapeUndo>(label));
        const double side = target.mirrored ? -1 : 1;
        // The user's direction is split into the held tooth's x and y and put together again from
        // this tooth's axes, so each tooth widens in the same way relative to itself. For a
        // mirrored one y is reversed. The part along z is dropped, as it isn't across the tooth.
        const vec3d across = tooth.pose.x * dot(right, held.x) + tooth.pose.y * (side * dot(right, held.y));
        // Mesh points are stored before the label's transform, so the middle and the axes have to
        // be brought into that space.
        const auto own = [label](vec3d v, bool place) {
            place ? label->GetInverseTransform()->TransformPoint(v.data(), v.data())
                  : label->GetInverseTransform()->TransformVector(v.data(), v.data());
            return v;
        };
        const auto points = label->GetMesh()->Points();
        m_shapes.push_back({label,
                            {points.begin(), points.end()},
                            own(tooth.Centre(), true),
                            own(tooth.pose.z, false),
                            own(across, false)});
    }
}

void xFreeTransformObjectsByTypeWidget::Taper(double factor) {
    for (const Shape& shape : m_shapes) {
        xPolyData& mesh = *shape.label->GetMesh();
        // Each call starts from the points kept at the beginning, so factors don't multiply: 1.1
        // followed by 1.2 gives 1.2 and not 1.32.
        std::ranges::copy(shape.points, mesh.Points().begin());
        xMeshLibrary::ApplyDirectionalTaperedScale(mesh.GetPoints(), shape.middle.data(), shape.axis.data(),
                                                   shape.across.data(), factor);
        shape.label->PointsModified();
    }
}

bool xFreeTransformObjectsByTypeWidget::Resolves() const {
    return m_options.ResolveWithoutChain.Value || m_options.ResolveWithOcclusion.Value ||
           m_options.ResolveWithoutOcclusion.Value;
}

void xFreeTransformObjectsByTypeWidget::Resolve(std::vector<teeth::RowTooth>& row) const {
    // The row is closed up as a whole here. Further down only the moved teeth give way and the
    // others stay.
    if (!m_options.ResolveWithoutChain.Value) {
        teeth::CloseContacts(row);
        if (HasBothJaws() && m_options.ResolveWithOcclusion.Value) m_bite->CloseRow(row, false);
        return;
    }
    const std::vector<int> moved = Moved();
    teeth::FreeTeeth(row, moved);
    if (!HasBothJaws()) return;
    for (std::size_t i = 0; i < row.size(); ++i) {
        if (!std::ranges::count(moved, row[i].number)) continue;
        const ml::vec3d up = ml::normalized(row[i].pose.z);
        // Only a negative free way counts. At -0.3 the tooth goes back by 0.3 mm against its own
        // axis; at 0.8 it stays, as it isn't to be pulled into contact.
        row[i].pose = row[i].pose.Moved(up * std::min(0.0, m_bite->FreeWay(row, i, up)));
    }
}

void xFreeTransformObjectsByTypeWidget::Settle() {
    const std::vector<int> moved = Moved();
    // Shapes were kept only if this drag tapered; taking them out also ends their use. The old
    // natural points have to go before Adapt runs, or it would bring the untapered crown back.
    if (!std::exchange(m_shapes, {}).empty()) {
        for (const int tooth : moved) m_natural.erase(tooth);  // it was given another shape
        OnReshaped();
    }
    // Poses are settled before crowns are adapted, since a crown's fit depends on where it stands.
    if (Resolves()) {
        std::vector<teeth::RowTooth> row = m_row;
        Resolve(row);
        PlaceAll(row);
    }
    if (m_options.Morphing.Value) Adapt(moved);
}

// Crowns that fit to the other jaw.

void xFreeTransformObjectsByTypeWidget::SetScans(std::shared_ptr<xPolyData> lower, std::shared_ptr<xPolyData> upper) {
    // Index 0 is the lower jaw and 1 the upper, so the result of IsUpper can serve as the index.
    m_scans[0] = std::move(lower);
    m_scans[1] = std::move(upper);
    ShowAdapting();
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
}

void xFreeTransformObjectsByTypeWidget::ShowAdapting() {
    // Something to bite on is needed: teeth of both jaws, or a scan of the jaw opposite to the
    // held tooth.
    const bool can = m_active >= 0 && (HasBothJaws() || m_scans[!teeth::IsUpper(GetTooth())]);
    const bool draws = can && m_options.Morphing.Value;
    m_options.SetMorphingVisible(can);
    m_options.SetMethodVisible(draws);
    m_options.SetMagneticDistanceVisible(draws && m_options.Method.Selected == 1);
    // Reads whether mirroring is shown, so OnTeethSet settles that before it calls this.
    m_options.SetMovingOptionsVisible(can || m_options.MirrorPlacement.Visible);
}

std::vector<std::shared_ptr<xPolyData>> xFreeTransformObjectsByTypeWidget::AntagonistsOf(int tooth) const {
    std::vector<std::shared_ptr<xPolyData>> bodies;
    // From here on this means the opposite jaw: true if the tooth is a lower one.
    const bool upper = !teeth::IsUpper(tooth);
    if (m_scans[upper]) bodies.push_back(m_scans[upper]);
    for (const teeth::RowTooth& other : m_row)
        if (xMeshLabel* const label = teeth::IsUpper(other.number) == upper ? FindObject(other.number) : nullptr) {
            // Neighbouring crowns are copied with their transforms applied, so that they share one
            // space with the scan. The scan is handed on as it is.
            label->GetTransformedMesh(bodies.emplace_back(MakePolyData()).get());
        }
    return bodies;
}

void xFreeTransformObjectsByTypeWidget::Adapt(const std::vector<int>& teeth) {
    bool changed = false;
    for (const int tooth : teeth) {
        xMeshLabel* const label = FindObject(tooth);
        const auto own = std::ranges::find(m_row, tooth, &teeth::RowTooth::number);
        if (!label || own == m_row.end()) continue;
        const auto points = label->GetMesh()->Points();
        std::vector<ml::vec3f>& natural = m_natural[tooth];
        // A tooth seen for the first time has no natural points yet, and another count means that
        // its mesh was replaced. In both cases the present shape becomes the natural one.
        if (natural.size() != points.size()) natural.assign(points.begin(), points.end());
        const std::vector<ml::vec3f> before(points.begin(), points.end());
        // Back to the natural shape first, so that repeated adapting doesn't add up. With the
        // option off, or if nothing is adapted, this is the result.
        std::ranges::copy(natural, points.begin());
        if (m_options.Morphing.Value) {
            const xPolyDataPtr crown = MakePolyData();
            label->GetTransformedMesh(crown.get());
            const auto bodies = AntagonistsOf(tooth);
            std::vector<xPolyData*> others;
            for (const auto& body : bodies) others.push_back(body.get());
            const bool draws = m_options.Method.Selected == 1;
            if (teeth::AdaptToBite(*crown, own->pose.z, others,
                                   draws ? std::optional(m_options.MagneticDistance.Value) : std::nullopt)) {
                const auto adapted = crown->Points();
                // The crown was adapted at its place in the jaw, so its points go back through the
                // inverse transform into the label's own space.
                for (std::size_t i = 0; i < points.size(); ++i)
                    label->GetInverseTransform()->TransformPoint(adapted[i].data(), points[i].data());
            }
        }
        // An unchanged crown isn't announced as modified.
        if (std::ranges::equal(before, points)) continue;
        label->PointsModified();
        changed = true;
    }
    if (changed) OnReshaped();
}

void xFreeTransformObjectsByTypeWidget::AdaptAll() {
    ShowAdapting();
    // Lives until the end of the function, so all crowns changed here make one step.
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Adapt Crown"), TUndoEvent::Refresh);
    std::vector<int> all;
    for (const teeth::RowTooth& tooth : m_row) {
        // Only the jaw of the held tooth is adapted. Doing both would fit each crown to others
        // that are changing too.
        if (teeth::IsUpper(tooth.number) != teeth::IsUpper(GetTooth())) continue;
        if (xMeshLabel* const label = FindObject(tooth.number)) {
            // The points are kept before Adapt overwrites them.
            xDocument::GetUndoManager()->Add(label, std::make_unique<xMeshLabelReshapeUndo>(label));
            all.push_back(tooth.number);
        }
    }
    Adapt(all);
    xDocument::GetDocumentState()->SceneRefresh();
}

// Has to run before the input mode is asked for one of these tools by its Kind.
void RegisterTeethTools() {
    RegisterMeshTool<xTeethChainsWidget>();
    RegisterMeshTool<xFreeTransformObjectsByTypeWidget>();
    RegisterMeshTool<xLaplacianLandmarkWidget>();
    RegisterMeshTool<xReorientateTeethChainWidget>();
    RegisterMeshTool<xSetTeethMarkersWidget>();
    RegisterMeshTool<xTeethLibraryPlacementWidget>();
    RegisterMeshTool<xTeethLibraryGingivalAttachmentsWidget>();
    RegisterMeshTool<xTeethOcclusionCutWidget>();
    RegisterMeshTool<xTeethInterdentalCutWidget>();
    RegisterMeshTool<xAddReferencePlaneWidget>();
    RegisterMeshTool<xAddReferenceLineWidget>();
}
