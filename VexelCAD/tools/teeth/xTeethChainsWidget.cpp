/*
 * Turns the drag of one tooth into a move for the whole row and draws what follows it. The mode
 * decides which handles are shown and whether Move makes a turn or a bend of a rotation. Grab
 * splits the drags: the base class is asked first, and what it leaves may take hold of the ball's
 * rim, after which m_resizes sends mouse moves to the reach instead of the teeth. OnPlaced draws
 * the tubes and the ball for the row it is given, and Settle closes the opposing jaw if that is
 * switched on.
 */
#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"

#include <cmath>
#include <numbers>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/tools/teeth/SmoothLine.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

/// The direction that a rotation turns around, as long as it has degrees.
vec3d TurnOf(const ToothPose& pose) {
    // The differences across the diagonal give the axis with length 2 sin(angle), and the
    // diagonal's sum less 1 is 2 cos(angle), so atan2 needs no scaling. A quarter turn around z
    // has x = (0, 1, 0) and y = (-1, 0, 0): the axis is (0, 0, 2), the second argument 0, and the
    // result (0, 0, 90).
    const vec3d axis{pose.y.z - pose.z.y, pose.z.x - pose.x.z, pose.x.y - pose.y.x};
    const double angle = std::atan2(ml::length(axis), pose.x.x + pose.y.y + pose.z.z - 1);
    return ml::normalized(axis) * (angle * 180 / std::numbers::pi);
}

}  // namespace

xTeethChainsWidget::xTeethChainsWidget(xMeshLabel* tooth) : xTeethSetupWidget(tooth) {
    m_parts.Add(m_shapes);
    m_shapes.Add(m_tubes, xColor(0.3f, 0.6f, 1, 0.25f));
    m_shapes.Add(m_reach, xColor(1, 1, 0, 0.12f));
    m_remembered.Keep(m_params.TranslationRotationReach, "Reach");
    m_remembered.Keep(m_params.RotationFactor, "RotationFactor");
    // Pressing the button of the current mode again leaves it, so that no mode is on.
    for (const auto& [button, mode] : {std::pair(&m_params.Move, Mode::Move), std::pair(&m_params.Rotate, Mode::Rotate),
                                       std::pair(&m_params.Bend, Mode::Bend)})
        Bind(*button, [this, mode] { SetMode(m_mode == mode ? Mode::None : mode); });
    m_params.TranslationRotationReach.ChangedCallback = [this](float reach, float) {
        // Stored under the tooth's number, so that OnTeethSet can bring it back when this tooth is
        // taken up again.
        m_reaches[GetTooth()] = reach;
        OnPlaced(m_row);
        xDocument::GetDocumentState()->SceneRefresh();
    };
    m_params.ReOrientateWidget.ChangedCallback = [this](bool, bool) { ShowHandles(); };
    m_params.KeepOcclusion.ChangedCallback = [this](bool on, bool) {
        // Only switching it on moves teeth at once; switching it off leaves them where they are.
        if (!on || !HasBothJaws()) return;
        Rearrange([this](auto& row) { m_bite->Close(row, !teeth::IsUpper(Active().number)); });
    };
    SetHint(QObject::tr("Drag a tooth or the handles. The other teeth make room."));
    SetMode(Mode::Move);
    SetTeeth({});
}

void xTeethChainsWidget::SetMode(Mode mode) {
    m_mode = mode;
    m_params.SetMoveState(mode == Mode::Move);
    m_params.SetRotateState(mode == Mode::Rotate);
    m_params.SetBendState(mode == Mode::Bend);
    const bool reaches = mode == Mode::Move || mode == Mode::Rotate;
    m_params.SetTranslationRotationReachVisible(reaches);
    m_params.SetRotationFactorVisible(reaches);
    m_params.SetReOrientateWidgetVisible(mode == Mode::Move);
    ShowHandles();
    // The ball depends on the mode through Reaches(), so it has to be drawn anew even though no
    // tooth has moved.
    OnPlaced(m_row);
}

void xTeethChainsWidget::ShowHandles() {
    // Re-orientation counts in Move mode only, where it adds the rotation handles that this mode
    // otherwise goes without.
    const bool turnsHandles = m_mode == Mode::Move && m_params.ReOrientateWidget.Value;
    m_handles.SetTranslationOptions(m_mode == Mode::Move ? 15 : 0);
    m_handles.SetRotationOptions(turnsHandles || m_mode == Mode::Rotate || m_mode == Mode::Bend ? 7 : 0);
    m_handles.SetReOrientate(turnsHandles);
}

double xTeethChainsWidget::FromBall(int x, int y, const xViewWidget* view) const {
    const vec3d middle = Active().Centre();
    // A mouse position has no depth of its own, so the middle of the ball is passed as the
    // reference for it.
    return distance(view->DisplayToWorld(x, y, &middle), middle);
}

bool xTeethChainsWidget::Grab(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (xTeethSetupWidget::Grab(x, y, keys, view)) return true;
    constexpr double near = 0.6;  // mm
    // The rim can be gripped from both sides: with a reach of 10 the mouse must be more than 9.4
    // and less than 10.6 mm from the middle. A tooth under the mouse goes first, as do the
    // handles, which the base class has tried above.
    m_resizes = Reaches() && keys == TModifierKeys::None && view->IsViewMode3D() && !FindTooth(x, y, view) &&
                std::abs(FromBall(x, y, view) - m_params.TranslationRotationReach.Value) < near;
    return m_resizes;
}

bool xTeethChainsWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    // FromBall needs an active tooth, so without one the move goes to the base class even while
    // resizing.
    if (!m_resizes || m_active < 0) return xTeethSetupWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    m_params.SetTranslationRotationReachEmit(static_cast<float>(FromBall(x, y, view)), true);
    return true;
}

bool xTeethChainsWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // When a resize ends, the base class doesn't get the release, as it never began that drag.
    return std::exchange(m_resizes, false) || xTeethSetupWidget::OnMouseLeftEndDrag(x, y, keys, view);
}

void xTeethChainsWidget::OnTeethSet() {
    // A tooth without a stored reach takes over the value that is set at the moment.
    if (const auto known = m_reaches.find(GetTooth()); known != m_reaches.end())
        m_params.SetTranslationRotationReachEmit(known->second, true);
    m_params.SetKeepOcclusionVisible(HasBothJaws());
    m_params.SetMoveOpposingTeethVisible(HasBothJaws());
}

void xTeethChainsWidget::OnPlaced(std::span<const teeth::RowTooth> row) {
    std::vector<teeth::RowTooth> jaw;  // the other one's would cover the teeth
    std::ranges::copy_if(row, std::back_inserter(jaw), [this](const teeth::RowTooth& tooth) {
        return teeth::IsUpper(tooth.number) == teeth::IsUpper(GetTooth());
    });
    std::vector<std::vector<ml::vec3f>> lines;
    // A tooth that touches no other makes a chain of one, which gets no tube.
    for (const auto& chain : teeth::ChainsOf(jaw))
        if (chain.size() > 1) lines.push_back(SmoothLine(chain));
    shapes::SetTubes(m_tubes, lines, false, 1);
    // m_active counts in the whole row, so the centre is looked up there and not in the filtered
    // jaw. An empty list clears the ball.
    shapes::SetBalls(m_reach, Reaches() ? std::vector{row[m_active].Centre()} : std::vector<vec3d>(),
                     m_params.TranslationRotationReach.Value);
    m_tubes->Modified();
    m_reach->Modified();
}

/// The jaw of the moved tooth stays, the other one closes.
void xTeethChainsWidget::Settle() {
    if (!HasBothJaws() || !m_params.KeepOcclusion.Value) return;
    std::vector<teeth::RowTooth> row = m_row;
    m_bite->Close(row, !teeth::IsUpper(Active().number));
    PlaceAll(row);
}

void xTeethChainsWidget::Move(std::vector<teeth::RowTooth>& row, const ToothPose& moved) {
    const teeth::RowTooth& held = Active();
    const vec3d turn = TurnOf(moved), way = moved(held.Centre()) - held.Centre();
    // In degrees; the limit keeps rounding noise from passing for a turn. Once there is a turn,
    // the shift of the centre is left out and only the turn is handed on.
    const bool turns = ml::length(turn) > 1e-6;
    const vec3d& most = turns ? turn : way;
    // The amount is given along the held tooth's own axes, in degrees for a turn or bend and in mm
    // for a shift. A shift of (0, 2, 0) on a tooth whose x axis is (0, 1, 0) becomes 2 along x.
    teeth::ToothMove move{.tooth = held.number,
                          .kind = !turns                 ? teeth::ToothMove::Kind::Shift
                                  : m_mode == Mode::Bend ? teeth::ToothMove::Kind::Bend
                                                         : teeth::ToothMove::Kind::Turn,
                          .amount = {dot(most, held.pose.x), dot(most, held.pose.y), dot(most, held.pose.z)},
                          .falloff = m_params.RotationFactor.Value,
                          .mirrored = m_params.SingleSidedMirrored.Value,
                          .opposing = HasBothJaws() && m_params.MoveOpposingTeeth.Value};
    // Distances are taken from m_row and not from the row being changed. With a reach of 10 a
    // tooth at 9.9 mm follows, and one at exactly 10 doesn't.
    for (const teeth::RowTooth& tooth : m_row)
        if (tooth.number != held.number &&
            distance(tooth.Centre(), held.Centre()) < m_params.TranslationRotationReach.Value)
            move.following.push_back(tooth.number);
    teeth::MoveTooth(row, move);
}
