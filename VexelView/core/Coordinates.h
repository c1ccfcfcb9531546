#pragma once

/// Three coordinates in one of the planner's measures. A point of one measure becomes a point of
/// another only through the volume (see TRawData), so the measures can't be mixed by accident.
/// A named point can stand wherever a function wants an array of three doubles.
template <class Measure>
struct PlannerPoint {
    double v[3] = {0, 0, 0};

    static PlannerPoint From(const double* p) { return {{p[0], p[1], p[2]}}; }
    double* data() { return v; }
    const double* data() const { return v; }
    operator double*() & { return v; }
    operator const double*() const& { return v; }
    operator const double*() const&& = delete;  // it would outlive the point

    friend bool operator==(const PlannerPoint&, const PlannerPoint&) = default;
};

using VoxelPoint = PlannerPoint<struct VoxelMeasure>;  ///< voxel indices, continuous
using VolumePoint =
    PlannerPoint<struct VolumeMeasure>;          ///< units of the smallest voxel spacing; the space of scene and views
using MmPoint = PlannerPoint<struct MmMeasure>;  ///< patient millimetres
using DisplayPoint = PlannerPoint<struct DisplayMeasure>;  ///< device pixels of a view, with depth
using VolumeVector = PlannerPoint<struct VectorMeasure>;   ///< a direction or shift in volume units

inline VolumeVector operator*(const VolumeVector& d, double s) {
    return {{d.v[0] * s, d.v[1] * s, d.v[2] * s}};
}
inline VolumeVector operator-(const VolumeVector& d) {
    return d * -1;
}
inline VolumeVector operator+(const VolumeVector& a, const VolumeVector& b) {
    return {{a.v[0] + b.v[0], a.v[1] + b.v[1], a.v[2] + b.v[2]}};
}
inline VolumeVector operator-(const VolumeVector& a, const VolumeVector& b) {
    return a + -b;
}
inline VolumePoint operator+(const VolumePoint& p, const VolumeVector& d) {
    return {{p.v[0] + d.v[0], p.v[1] + d.v[1], p.v[2] + d.v[2]}};
}
inline VolumePoint operator-(const VolumePoint& p, const VolumeVector& d) {
    return p + -d;
}
inline VolumeVector operator-(const VolumePoint& a, const VolumePoint& b) {
    return {{a.v[0] - b.v[0], a.v[1] - b.v[1], a.v[2] - b.v[2]}};
}

/// Lengths, so that a measured distance is never shown in volume units.
struct VolumeLength {
    double units = 0;
};
struct MmLength {
    double mm = 0;
};
