/*
 * Fits directions and lines to a jaw curve, and puts tables of positions in order. The geometry
 * rests on the plane and vector functions of the same namespace. CheckSorted and BubleSort share a
 * layout of three rows, in which row `axis` begins at `axis * count`.
 */
#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "VexelView/core/VectorMath.h"

namespace planner {

void ProjectMaxillaMandibla(const double* origin, const double* axis, const double* normal, const double* planePoint,
                            double* out) {
    double tip[3], foot[3];
    // Goes 100 along the axis towards lower z: (0, 0, 1) gives (0, 0, -100).
    multiplyVector(axis, axis[2] > 0 ? -100 : 100, tip);
    addVector(tip, origin);
    ProjectionPoint(tip, tip, normal, planePoint);
    ProjectionPoint(origin, foot, normal, planePoint);
    subtractVector(tip, foot, out);
    // An axis square to the plane leaves almost nothing, which stays unscaled.
    if (Norm(out) > 1e-5) Normalize(out);
}

int GetBLOrientation(const double*, double* tangent, const double*, double* normal) {
    if (std::hypot(tangent[0], tangent[2]) < 1e-5) return 0;  // it runs straight towards the face
    const bool backwards = tangent[0] < 0;
    multiplyVector(backwards ? tangent : normal, -1);
    return backwards ? -1 : 1;
}

int ShootTheCurve(const double* direction, const double* point, const double (*points)[3], int count, double* out) {
    if (count < 1) return -1;
    if (count < 3) {
        setVector(points[0], out);
        return 0;
    }
    // The curve runs round the jaw, so what counts is where it changes sides of the upright plane that holds the line.
    const double sideways[3] = {direction[1], -direction[0], 0};
    int best = -1;
    double nearest = HUGE_VAL;
    const auto consider = [&](int index, const double* hit) {
        const double distance = Distance(hit, point);
        if (distance >= nearest) return;
        nearest = distance;
        best = index;
        setVector(hit, out);
    };
    // A vertical line fixes no upright plane, so the nearest sample itself is taken.
    const bool upright = Norm(sideways) < 1e-5;
    for (int i = 0; i < count; ++i) {
        if (upright) {
            consider(i, points[i]);
            continue;
        }
        if (i + 1 == count) break;
        const double here = Plane_Point_Distance(points[i], sideways, point);
        const double next = Plane_Point_Distance(points[i + 1], sideways, point);
        // Both ends on one side, or a segment within the plane: no single crossing.
        if (here * next > 0 || here == next) continue;
        double hit[3];
        // Values of 2 and -6 put the crossing at 2 / 8, a quarter of the way. The length of
        // `sideways` cancels out.
        for (int k = 0; k < 3; ++k) hit[k] = points[i][k] + here / (here - next) * (points[i + 1][k] - points[i][k]);
        consider(i, hit);
    }
    return best;
}

int CheckSorted(const double* values, int count, int axis) {
    const double* row = values + std::ptrdiff_t(axis) * count;
    bool rising = true, falling = true, equal = true;
    for (int i = 1; i < count; ++i) {
        rising &= row[i] > row[i - 1];
        falling &= row[i] < row[i - 1];
        equal &= row[i] == row[i - 1];
    }
    // A single value counts as rising.
    return rising ? 1 : falling || equal ? 2 : 0;
}

void BubleSort(double* values, int count, int axis) {
    std::vector<int> order(count);
    std::iota(order.begin(), order.end(), 0);
    const double* row = values + std::ptrdiff_t(axis) * count;
    // Columns with equal values keep their order. A row of 5, 2, 9 gives the order 1, 0, 2, which
    // then moves all three rows alike.
    std::stable_sort(order.begin(), order.end(), [row](int a, int b) { return row[a] < row[b]; });
    const std::vector<double> old(values, values + std::ptrdiff_t(3) * count);
    for (int r = 0; r < 3; ++r) {
        for (int i = 0; i < count; ++i) values[r * count + i] = old[std::ptrdiff_t(r) * count + order[i]];
    }
}

}  // namespace planner
