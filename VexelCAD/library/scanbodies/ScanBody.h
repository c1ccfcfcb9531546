#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class xPolyData;

/// Where a scan body stands in a scan.
struct ScanBodyFit {
    teeth::ToothPose pose;  ///< from the scan body's frame to the scan's
    double distance = 0;    ///< mean, between both surfaces, in mm
    double share = 0;       ///< found again, of what isn't under the gum
    double turnError = 0;   ///< how far its turn about the axis may be off, in degrees
};

/// A scan body of a library, ready to be found in scans of jaws. Its axis is z, with the top above; one that is screwed
/// into a prosthesis from below has its top there. Lengths are millimetres.
class ScanBody {
public:
    /// `searchHeight`: the share of it, from its top, that is looked for.
    explicit ScanBody(xPolyData& mesh, double searchHeight = 1);

    /// Near a place that somebody clicked on it, however the scan is turned. Repeats exactly. Refuses, with the reason,
    /// what isn't this body for sure, and where its turn can't be told.
    Result<ScanBodyFit> Find(xPolyData& scan, const ml::vec3d& click, Job& job = Job::Silent()) const;
    /// A place on the body, in its frame, and the same one in the scan.
    struct Pair {
        ml::vec3d own, scan;
    };
    /// By places that somebody marked on both, one at least.
    Result<ScanBodyFit> Find(xPolyData& scan, const std::vector<Pair>& pairs, Job& job = Job::Silent()) const;
    /// In a piece of the scan that shows nothing else.
    Result<ScanBodyFit> FindIn(xPolyData& piece, Job& job = Job::Silent()) const;
    /// From a pose that is off by half a millimetre and ten degrees at most.
    Result<ScanBodyFit> Refine(xPolyData& scan, const teeth::ToothPose& start) const;

private:
    using Pose = teeth::ToothPose;
    struct Spot {
        ml::vec3d place, normal;
    };
    struct Evidence {
        int found = 0, missing = 0;
        double distance = 0;
    };
    class Scan;

    void FindEdges(xPolyData& mesh);
    bool IsSeen(const Spot& spot) const;
    static ml::vec3d SmoothNormal(const std::vector<Spot>& spots, const ml::vec3d& place);
    std::vector<Pose> Guess(const Scan& scan, const ml::vec3d& click, Job& job) const;
    std::vector<Pose> Guess(const Scan& scan, const std::vector<Pair>& pairs) const;
    /// The best of them, once they are as near as they get.
    Result<ScanBodyFit> Choose(const Scan& scan, std::vector<Pose> guesses, Job& job) const;
    double CostOfPiece(const Scan& scan, const Pose& pose, float reach, bool isCounted = false) const;
    double Cost(const Scan& scan, const Pose& pose, std::size_t spots, float reach) const;
    Pose Approach(const Scan& scan, Pose pose) const;
    Pose Settle(const Scan& scan, Pose pose, int most = 60, double* turnError = nullptr) const;
    Evidence Compare(const Scan& scan, const Pose& pose) const;
    Result<ScanBodyFit> Judge(const Scan& scan, const Pose& pose) const;
    bool LooksAlike(const Pose& turned) const;

    /// From the library's frame to the one in which it stands, and back.
    teeth::ToothPose m_upright;
    std::shared_ptr<const ml::rtree::triangles> m_surface;
    std::vector<ml::vec3d> m_normals;                  ///< of its triangles
    std::shared_ptr<const ml::rtree::points> m_edges;  ///< places along its sharp edges
    std::vector<Spot> m_spots;  ///< on what a scanner sees, mixed, so that the first few are spread as well
    double m_low = 0, m_radius = 0;
};

struct ScanBodyCandidate {
    std::size_t body;  ///< its number in the list
    ScanBodyFit fit;
};
/// Which of several scan bodies stands at the clicked place, the best first. More than one when they look alike there.
Result<std::vector<ScanBodyCandidate>> FindScanBodies(const std::vector<ScanBody>& bodies, xPolyData& scan,
                                                      const ml::vec3d& click, Job& job = Job::Silent());
