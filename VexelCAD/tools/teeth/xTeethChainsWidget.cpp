#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"

#include <cmath>
#include <numbers>

#include "VexelCAD/library/teeth/ToothNumbers.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

/// The direction that a rotation turns around, as long as it has degrees.
vec3d TurnOf(const ToothPose& pose) {
    const vec3d axis{pose.y.z - pose.z.y, pose.z.x - pose.x.z, pose.x.y - pose.y.x};
    const double angle = std::atan2(ml::length(axis), pose.x.x + pose.y.y + pose.z.z - 1);
    return ml::normalized(axis) * (angle * 180 / std::numbers::pi);
}

}  // namespace

xTeethChainsWidget::xTeethChainsWidget(xMeshLabel* tooth) : xTeethSetupWidget(tooth) {
    m_params.KeepOcclusion.ChangedCallback = [this](bool on, bool) {
        if (!on || !HasBothJaws()) return;
        Rearrange([this](auto& row) { m_bite->Close(row, !teeth::IsUpper(Active().number)); });
    };
    SetHint(QObject::tr("Drag the arrows, the rings or the ball. The other teeth make room."));
    SetTeeth({});
}

void xTeethChainsWidget::OnTeethSet() {
    m_params.KeepOcclusion.Visible = m_params.MoveOpposingTeeth.Visible = HasBothJaws();
}

/// The jaw of the moved tooth stays, the other one closes.
void xTeethChainsWidget::Settle() {
    if (!HasBothJaws() || !m_params.KeepOcclusion.Value) return;
    std::vector<teeth::RowTooth> row = m_row;
    m_bite->Close(row, !teeth::IsUpper(Active().number));
    PlaceAll(row);
}

void xTeethChainsWidget::Move(std::vector<teeth::RowTooth>& row, const ToothPose& moved) const {
    const teeth::RowTooth& held = Active();
    const vec3d turn = TurnOf(moved), way = moved(held.Centre()) - held.Centre();
    const bool turns = ml::length(turn) > 1e-6;
    const vec3d& most = turns ? turn : way;
    teeth::ToothMove move{.tooth = held.number,
                          .kind = !turns                ? teeth::ToothMove::Kind::Shift
                                  : m_params.Bend.Value ? teeth::ToothMove::Kind::Bend
                                                        : teeth::ToothMove::Kind::Turn,
                          .amount = {dot(most, held.pose.x), dot(most, held.pose.y), dot(most, held.pose.z)},
                          .falloff = m_params.RotationFactor.Value,
                          .mirrored = m_params.SingleSidedMirrored.Value,
                          .opposing = HasBothJaws() && m_params.MoveOpposingTeeth.Value};
    for (const teeth::RowTooth& tooth : m_row)
        if (tooth.number != held.number &&
            distance(tooth.Centre(), held.Centre()) < m_params.TranslationRotationReach.Value)
            move.following.push_back(tooth.number);
    teeth::MoveTooth(row, move);
}
