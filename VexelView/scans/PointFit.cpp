/*
 * Computes the rigid move from a scan to the CT out of pairs of marked points. Points that can't
 * determine a move are refused before the fit, and those that stay too far apart are refused after
 * it, with the worst one named.
 */
#include <QCoreApplication>

#include "VexelCAD/library/curves/registration/FitLandmarks.h"
#include "VexelCAD/library/curves/registration/move.h"
#include "VexelView/scans/ScanFit.h"

using ml::vec3d;
using ml::vec3f;

namespace scanfit {

static std::string Text(const char* text) {
    return QCoreApplication::translate("ScanFit", text).toStdString();
}

/// How far the points reach to the side of the line through the two that are farthest apart.
static double Breadth(const std::vector<vec3f>& points) {
    // Finds the longest line between two points, then the greatest distance from it. For (0, 0,
    // 0), (10, 0, 0) and (5, 4, 0) the line is 10 long and the breadth is 4.
    vec3d from, along;
    for (const vec3f& a : points) {
        for (const vec3f& b : points) {
            const vec3d way = vec3d(b) - vec3d(a);
            if (length(way) > length(along)) from = vec3d(a), along = way;
        }
    }
    // All points are in one place, so there is no direction to normalise. 0 counts as too narrow.
    if (length(along) == 0) return 0;
    double breadth = 0;
    for (const vec3f& p : points) breadth = std::max(breadth, length(cross(vec3d(p) - from, normalized(along))));
    return breadth;
}

Result<Fit> FitPoints(const std::vector<Pair>& pairs) {
    constexpr double narrow = 3, apart = 1;  // mm
    if (pairs.size() < 3)
        return Fail(Failure::Kind::BadInput, Text("Mark at least three points on both sides, in the same order."));
    std::vector<vec3f> scan, ct;
    for (const Pair& pair : pairs) {
        scan.emplace_back(pair.Scan);
        ct.emplace_back(pair.Ct);
    }
    // Both sides must be broad enough: 4 mm on the scan doesn't help if the CT's points reach just
    // 2 mm.
    if (std::min(Breadth(scan), Breadth(ct)) < narrow)
        return Fail(
            Failure::Kind::BadInput,
            Text("The points lie on a line, about which the scan could turn. Mark one more to the side of it."));
    const std::vector<float> weights(pairs.size(), 1);
    const auto move = ml::registration::fit_landmarks(scan, ct, weights, ml::registration::freedom::rigid);
    if (!move) return Fail(Failure::Kind::NoResult, Text("The points don't fit together."));
    double sum = 0, worst = 0;
    std::size_t worstPair = 0;
    for (std::size_t i = 0; i < pairs.size(); ++i) {
        // Measured in the CT's space, after the move.
        const double distance = length(vec3d(ml::registration::MovePoint(*move, scan[i])) - pairs[i].Ct);
        sum += distance;
        if (distance > worst) worst = distance, worstPair = i;
    }
    const double mean = sum / double(pairs.size());
    // Distances of 0.5, 0.5 and 2.6 mm have a mean of 1.2, so the fit is refused and point 3 is
    // named. The index counts from 0, the message from 1.
    if (mean > apart) {
        return Fail(Failure::Kind::NoResult,
                    QCoreApplication::translate("ScanFit",
                                                "The points don't fit together: they stay %1 mm apart on average, and "
                                                "point %2 %3 mm. Check that both sides have the same order.")
                        .arg(mean, 0, 'f', 1)
                        .arg(worstPair + 1)
                        .arg(worst, 0, 'f', 1)
                        .toStdString());
    }
    return Fit{*move, mean};
}

}  // namespace scanfit
