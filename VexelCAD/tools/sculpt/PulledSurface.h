#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VexelCAD/library/deform/xLocalizedMeshDeformation.h"
#include "foundation/Job.h"

/// A surface of which one part is moved and another held, while what lies between gives way. The farther the part goes,
/// the more of the surface follows. Places are in the mesh's frame.
class PulledSurface {
public:
    using Mask = std::vector<unsigned char>;  ///< one byte a point
    struct Options {
        double strength = 0.5;  ///< from 0 to 1: how far around the part the surface gives way
        double brush = 10;      ///< at least twice as far as this
        double rigid = 0;       ///< so far around the part it doesn't bend
    };

    /// Null when nothing can move, or after a cancel.
    static std::unique_ptr<PulledSurface> Prepare(xPolyData* mesh, const Mask& moving, const Mask& fixed,
                                                  const Options& options, Job& job);

    /// Takes the part from where it was at first to another place. False, and nothing changed, when that can't be done.
    bool Move(const std::function<ml::vec3d(const ml::vec3d&)>& motion);
    /// The points that the last move has changed, and where they are.
    const std::vector<int>& GetChanged() const { return m_changed; }
    const ml::vec3d& GetPlace(int point) const { return m_places[point]; }

    const ml::vec3d& GetMiddle() const { return m_middle; }  ///< of the part, at first
    int GetParts() const { return m_parts; }                 ///< pieces that don't hang together

private:
    using Weights = std::vector<double>;
    struct Weighing;
    /// The surface gives way within the first reach for small moves; the farther the part goes, the more the other
    /// weights count: when it is pulled away, or pushed against what is held.
    bool FollowReach(const std::vector<ml::vec3d>& targets);

    xLocalizedMeshDeformation m_deformation;
    Weights m_near, m_stretched, m_pushed;
    std::vector<ml::vec3d> m_rest, m_places;  ///< of the moving points, and of all
    std::vector<int> m_active, m_changed;
    ml::vec3d m_middle;
    std::optional<ml::vec3d> m_toFixed;  ///< from there to the held part
    double m_size = 1, m_blend = 0;
    bool m_pushes = false;
    int m_parts = 0;
};
