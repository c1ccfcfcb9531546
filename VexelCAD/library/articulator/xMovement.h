#pragma once

#include <QString>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

/// As projects count them.
enum class TMovementType : int { None = -1, Protrusion, Retrusion, LateralLeft, LateralRight, Opening };

/// The way of one mark that a recorder of jaw movements follows: a place for each moment, in the recorder's frame.
struct xMovementTrack {
    QString id;
    TMovementType type = TMovementType::None;
    float frequency = 0;  ///< moments in a second
    std::vector<ml::vec3f> points;
};

/// One movement of the lower jaw. All its tracks have the same moments.
struct xMovement {
    QString id;
    TMovementType type = TMovementType::None;
    std::vector<xMovementTrack> tracks;

    std::size_t Moments() const { return tracks.empty() ? 0 : tracks.front().points.size(); }
    /// Takes out those at which the first mark stood still.
    void ReduceTracks();
    /// Puts one between two others where the first mark went farther than that. False when it never did.
    bool RefineTracks(float distance);
};
