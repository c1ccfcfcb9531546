#pragma once

#include <QString>
#include <functional>
#include <memory>
#include <vector>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"

/// A crown or a bridge before it is milled, and all that it has to fit. Meshes lie in the patient, and are only read;
/// those that are missing aren't looked at.
struct FinishedBody {
    using Mesh = std::shared_ptr<xPolyData>;
    struct Tooth {
        int number = 0;
        ml::vec3f up;  ///< out of the gum; the body comes off that way
        ml::vec3f middle;
        Mesh inside, prepared;  ///< of crowns
        float thickness = 0;    ///< that the walls over the inside need
        /// Of a layer over a framework: measures its thinnest place, which is no way to the inside. Null for others.
        std::function<crowns::ThinWall()> layer = {};
    };
    std::vector<Tooth> teeth;
    Mesh body, jaw, antagonist;
    crowns::Seat seat = crowns::Seat::Stump;
    int pieces = 1;  ///< that it may be in
};

/// What was measured on a body, or is wrong with it.
struct Finding {
    int tooth = 0;
    bool wrong = false;
    QString text;  ///< without the tooth
    ml::vec3f place;
};

/// Measures the thinnest walls, and names walls that are too thin, contacts that are too strong, insides that hold the
/// body back, and a surface that can't be milled. After a cancel there are some only.
std::vector<Finding> FindFaults(const FinishedBody& body, Job& job = Job::Silent());
/// The same for all bodies of one piece of work, of both jaws: also where they pass through each other.
std::vector<Finding> FindFaults(const std::vector<FinishedBody>& bodies, Job& job = Job::Silent());
