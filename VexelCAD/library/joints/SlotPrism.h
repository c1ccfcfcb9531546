#pragma once

#include <optional>
#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"
#include "foundation/Result.h"

/// A slot that is sawn out of a bone: a body between a flat bottom and a flat top, with a flat side over each edge of
/// the bottom. Its corners turn left as they are seen from above. It never crosses itself.
class SlotPrism {
public:
    /// Upright over an outline, which was drawn across the way up. Fails when that crosses itself or encloses nothing.
    static Result<SlotPrism> Over(std::span<const ml::vec3d> outline, const ml::vec3d& up, double height);
    /// From outlines of which each corner has its own in the other one. Fails as well.
    static Result<SlotPrism> Between(std::vector<ml::vec3d> bottom, std::vector<ml::vec3d> top);
    /// What MakeBody made, wherever that was moved since. None for other meshes.
    static std::optional<SlotPrism> Of(xPolyData& body);

    const std::vector<ml::vec3d>& GetBottom() const { return m_bottom; }
    const std::vector<ml::vec3d>& GetTop() const { return m_top; }
    const ml::vec3d& GetUp() const { return m_up; }
    double GetHeight() const { return dot(m_top[0] - m_bottom[0], m_up); }
    /// Across a side.
    ml::vec3d GetOut(std::size_t side) const;

    /// Closed, with the corners of the bottom before those of the top.
    xPolyDataPtr MakeBody() const;
    /// The same slot where a place lies that saw it in the frame's coordinates, or the other way round.
    SlotPrism PutInto(const ml::frame& place) const;
    SlotPrism SeenFrom(const ml::frame& place) const;
    /// Up or down, until its top is as high as the highest place of the bodies in its way. Without any of them there,
    /// as they are anywhere.
    void SettleOn(std::span<xPolyData* const> bodies);
    /// Nothing of the body lies over it, so that a saw gets in.
    bool IsOpenAbove(xPolyData* body) const;
    /// Whether a closed body reaches into it by more than a trace.
    bool Holds(xPolyData* body) const;
    /// Whether any of the places is in it or nearer than that.
    bool ComesNear(std::span<const ml::vec3f> places, double distance) const;

    /// What changes its shape keeps it a prism, and tells whether it did anything: not when an edge would vanish or the
    /// outline cross itself. Sides go by their first corner.
    /// The sides keep their slopes, and the bottom its place, or the top.
    bool SetHeight(double height, bool fromTop = false);
    bool PushSide(std::size_t side, const ml::vec3d& way);
    bool PushUpright(std::size_t corner, const ml::vec3d& way);
    bool PushTopEdge(std::size_t side, const ml::vec3d& way);  ///< its side turns about the edge below

private:
    SlotPrism(std::vector<ml::vec3d> bottom, std::vector<ml::vec3d> top, const ml::vec3d& up)
        : m_bottom(std::move(bottom)), m_top(std::move(top)), m_up(up) {}
    std::size_t After(std::size_t corner) const { return (corner + 1) % m_bottom.size(); }
    std::size_t Before(std::size_t corner) const { return (corner + m_bottom.size() - 1) % m_bottom.size(); }
    /// Of what the bodies have over the outline, or anywhere: how high that is over the bottom.
    std::optional<double> FindHighest(std::span<xPolyData* const> bodies, bool anywhere) const;
    /// Horizontal, across the bottom's edge.
    ml::vec3d Beside(std::size_t side) const;
    /// How far the top's edge lies beside the bottom's.
    double Slope(std::size_t side) const { return dot(m_top[side] - m_bottom[side], Beside(side)); }
    void PutTop(std::size_t corner, double height, double slopeBefore, double slope);
    bool Take(SlotPrism next);

    std::vector<ml::vec3d> m_bottom, m_top;
    ml::vec3d m_up;
};
