/*
 * Both methods choose moments by the path of the first track alone and then apply that choice to
 * each track, so the tracks keep the same moments.
 */
#include "VexelCAD/library/articulator/xMovement.h"

#include <limits>

using ml::vec3f;

void xMovement::ReduceTracks() {
    std::vector<std::size_t> kept;
    for (std::size_t i = 0; i < Moments(); ++i) {
        const auto& first = tracks.front().points;
        // Measured from the last kept moment, not the one before, so a slow drift counts once it
        // has added up.
        if (kept.empty() || distance(first[i], first[kept.back()]) > std::numeric_limits<float>::epsilon())
            kept.push_back(i);
    }
    for (xMovementTrack& track : tracks) {
        std::vector<vec3f> points;
        for (const std::size_t i : kept) points.push_back(track.points[i]);
        track.points = std::move(points);
    }
}

bool xMovement::RefineTracks(float far) {
    std::vector<std::size_t> wide;
    for (std::size_t i = 1; i < Moments(); ++i)
        if (distance(tracks.front().points[i - 1], tracks.front().points[i]) > far) wide.push_back(i);
    if (wide.empty()) return false;
    for (xMovementTrack& track : tracks) {
        std::vector<vec3f> points;
        auto next = wide.begin();
        for (std::size_t i = 0; i < track.points.size(); ++i) {
            if (next != wide.end() && *next == i) {
                // One call halves a gap only once: a step of 4 with a limit of 1 becomes two of 2,
                // so call again until it returns false.
                points.push_back((track.points[i - 1] + track.points[i]) * 0.5f);
                ++next;
            }
            points.push_back(track.points[i]);
        }
        track.points = std::move(points);
    }
    return true;
}
