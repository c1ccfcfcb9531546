/*
 * Finds the move that brings the implants of one scan onto those of another. Poses in known pairs
 * become points on their axes, which are fitted rigidly. For a scan that may lie anywhere, scan
 * bodies are looked for first where they are expected and then at the scan's peaks. One that was
 * found suggests a move, which holds if every body has a partner under it and the paired fit
 * leaves little distance.
 */
#include "VexelCAD/library/scanbodies/MatchImplants.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/curves/registration/FitLandmarks.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"

using teeth::ToothPose;

std::optional<ImplantsMatch> MatchImplants(const std::vector<ToothPose>& from, const std::vector<ToothPose>& to) {
    constexpr double Along = 5;  // mm: where prostheses are screwed on, and above
    if (from.size() != to.size() || from.size() < 2) return {};
    std::vector<ml::vec3f> source, target;
    for (std::size_t i = 0; i < from.size(); ++i)
        for (const double height : {0., Along}) {
            // The platform's middle and a point 5 up its axis. A single implant gives just these
            // two, around whose line it could still turn, so at least two are asked for.
            source.emplace_back(from[i]({0, 0, height}));
            target.emplace_back(to[i]({0, 0, height}));
        }
    const auto move = ml::registration::fit_landmarks(source, target, std::vector<float>(source.size(), 1),
                                                      ml::registration::freedom::rigid);
    if (!move) return {};
    ImplantsMatch match{teeth::ToothPose::FromMatrix(move->data()), {}};
    // Compares the platforms alone, so a tilt that leaves them in place doesn't show in `apart`.
    for (std::size_t i = 0; i < from.size(); ++i)
        match.apart.push_back(distance(match.move(from[i].origin), to[i].origin));
    return match;
}

namespace {

/// Places that stand out of the gum, but are no teeth: those are wider. The highest first. None for a closed scan,
/// which doesn't tell its side.
std::vector<ml::vec3d> FindPeaks(xPolyData& scan) {
    constexpr float Apart = 4;
    constexpr std::size_t Most = 60;
    const auto points = scan.Points();
    ml::vec3d up;
    double area = 0;
    // The cross products add up to nothing over a closed surface, while an open one leaves a rest
    // towards the side it faces. Both sums count areas twice, which cancels in the comparison
    // below.
    for (const auto& [a, b, c] : scan.Triangles()) {
        const ml::vec3d normal(cross(points[b] - points[a], points[c] - points[a]));
        up += normal;
        area += length(normal);
    }
    if (length(up) < 0.1 * area) return {};
    const ml::vec3f way(normalized(up));
    std::vector<std::pair<float, ml::vec3f>> heights;
    // The height is negated so that sorting upwards puts the highest first.
    for (const ml::vec3f& p : points) heights.emplace_back(-dot(p, way), p);
    std::ranges::sort(heights, {}, [](const auto& one) { return one.first; });
    std::vector<ml::vec3d> peaks;
    for (const auto& [height, p] : heights) {
        const auto isNear = [&, &place = p](const ml::vec3d& other) {
            return distance(ml::vec3f(other), place) < Apart;
        };
        // Going down from the highest, a point counts if no peak lies within 4 of it, so each bump
        // is represented by its top.
        if (std::ranges::none_of(peaks, isNear)) peaks.emplace_back(p);
        // The limit applies before wide places are sorted out below, so these use it up as well.
        if (peaks.size() == Most) break;
    }
    const auto surface = scan.polygon_tree();
    const ml::frame level = ml::frame::upright({}, normalized(up));
    std::erase_if(peaks, [&](const ml::vec3d& peak) {
        constexpr int Ways = 12, Most = 4;
        constexpr double Beside = 5.5, Lower = 3, Above = 5;
        int high = 0;
        for (int i = 0; i < Ways; ++i) {
            const double angle = 2 * std::numbers::pi * i / Ways;
            const ml::vec3d at = peak + (level.x * std::cos(angle) + level.y * std::sin(angle)) * Beside;
            // The ray runs from 5 above the peak's level to 3 below it, so a hit means that the
            // surface 5.5 beside it is about as high or higher. Up to 4 of the 12 may hit, as
            // beside a neighbouring tooth; with 5 the place is too wide.
            high += bool(surface->first_hit({at + level.z * Above, level.z * -1.}, 0, Above + Lower));
        }
        return high > Most;
    });
    return peaks;
}

struct Seen {
    xPolyData* mesh;
    ToothPose pose;
};

/// By the one that was seen last, which has to be one of the bodies.
std::optional<ToothPose> Join(const std::vector<StandingScanBody>& bodies, const std::vector<Seen>& seen) {
    constexpr double Near = 3, Same = 0.5;  // mm: a degree of its turn is much at the other end of the jaw
    for (const StandingScanBody& own : bodies) {
        if (own.mesh != seen.back().mesh) continue;
        // Takes the seen body exactly onto this one, and with it the rest of the scan, as a first
        // guess.
        const ToothPose start = own.pose * seen.back().pose.Inverse();
        std::vector<ToothPose> from, to;
        for (const StandingScanBody& body : bodies)
            for (const Seen& one : seen)
                if (one.mesh == body.mesh && distance(start(one.pose.origin), body.pose.origin) < Near) {
                    // The first one near enough is taken and the search for this body ends, which
                    // keeps `from` and `to` in pairs.
                    from.push_back(one.pose);
                    to.push_back(body.pose);
                    break;
                }
        // Every body needs a partner. A turn that is off by one degree moves a place 50 away by
        // 0.87, so partners are sought within 3, and the stricter 0.5 applies after the fit over
        // all of them. With a single body MatchImplants gives nothing, and so does this.
        if (from.size() < bodies.size()) continue;
        if (const auto match = MatchImplants(from, to); match && std::ranges::max(match->apart) < Same)
            return match->move;
    }
    return {};
}

}  // namespace

std::optional<ToothPose> FindMoveOnto(const std::vector<StandingScanBody>& bodies, xPolyData& scan, Job& job) {
    std::vector<std::pair<xPolyData*, ScanBody>> kinds;
    std::vector<Seen> seen;
    for (const StandingScanBody& body : bodies) {
        // Bodies with the same mesh share one ScanBody, which is made once.
        auto kind = std::ranges::find(kinds, body.mesh, &std::pair<xPolyData*, ScanBody>::first);
        if (kind == kinds.end()) kind = kinds.emplace(kinds.end(), body.mesh, ScanBody(*body.mesh));
        if (const auto fit = kind->second.Refine(scan, body.pose)) seen.push_back({body.mesh, fit->pose});
    }
    if (!seen.empty())
        if (const auto move = Join(bodies, seen)) return move;  // it lies there already
    constexpr double Middle = 6;                                // mm: of a scan body
    // The fits at the expected poses didn't lead to a move, so they must not take part in the
    // search or hide peaks from it.
    seen.clear();
    const std::vector<ml::vec3d> peaks = FindPeaks(scan);
    for (std::size_t i = 0; i < peaks.size() && !job.IsCancelled(); ++i) {
        job.Report(static_cast<double>(i) / static_cast<double>(peaks.size()));
        // Skips peaks of a body already found: its middle is 6 up the axis, so a top at 10 is 4
        // away from it.
        const auto isKnown = [&](const Seen& one) { return distance(one.pose({0, 0, Middle}), peaks[i]) < Middle; };
        if (std::ranges::any_of(seen, isKnown)) continue;
        for (const auto& [mesh, body] : kinds) {
            const auto fit = body.Find(scan, peaks[i], job);
            if (!fit) continue;
            seen.push_back({mesh, fit->pose});
            // Trying after each find ends the search early. Starting from the newest is enough, as
            // the earlier ones had their turn.
            if (const auto move = Join(bodies, seen)) return move;
        }
    }
    // Also reached after a cancelled search, so a caller that has to tell the two apart must ask
    // the job.
    return {};
}
