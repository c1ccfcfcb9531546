#pragma once

#include "VexelCAD/library/teeth/TeethRow.h"

/// What the mouse makes of a tooth that it holds itself, beside all handles.
class ToothDrag {
public:
    enum class Kind { Move, Rotate, Scale, Stretch, Taper };
    enum class Way { Freely, Horizontal, Vertical };

    /// How the user sees the tooth.
    struct Sight {
        ml::vec3d look, up;
    };
    /// `from` and all later places lie in the plane through the tooth's middle that faces the user.
    ToothDrag(Kind kind, Way way, const teeth::RowTooth& tooth, const Sight& sight, const ml::vec3d& from);

    Kind GetKind() const { return m_kind; }
    /// From where the tooth stood to where the hand wants it. Tapering gives the scale of the edge.
    teeth::ToothPose To(const ml::vec3d& place);

private:
    ml::vec3d Shift(const ml::vec3d& place) const;
    teeth::ToothPose Roll(const ml::vec3d& place);
    double Turn(const ml::vec3d& place, const ml::vec3d& axis) const;
    ml::vec3d OnBall(const ml::vec3d& place) const;

    const Kind m_kind;
    const Way m_way;
    const ml::vec3d m_look, m_up, m_right, m_from, m_centre;
    ml::vec3d m_neck, m_axis;  ///< of the tooth
    double m_radius;
    ml::vec3d m_last;  ///< on the ball that the hand rolls
    teeth::ToothPose m_rolled;
};
