#pragma once

#include "VexelCAD/library/guides/SleeveGuide.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// What all pieces of a stack have in common, whatever they are for.
namespace stacked {

struct NamedBody {
    std::string Name;  ///< for messages
    xPolyData* Body = nullptr;
};

/// Gives a closed piece more bodies, and then frees its ways, so that nothing that was added or sculpted closes one.
/// Fails with the name of the body that doesn't reach the piece, or of the way that cuts it in two.
Result<xPolyDataPtr> JoinPiece(xPolyData* piece, const std::string& name, const std::vector<NamedBody>& added,
                               const std::vector<NamedBody>& ways, Job& job = Job::Silent());

/// How much of a piece's surface stands deeper than `within` in another one, or catches on it by more than that when it
/// is lifted along `up`, in mm2. The other one needn't be closed.
double FindCaught(xPolyData* piece, xPolyData* other, const ml::vec3d& up, double within = 0.05);
/// How much of its upright walls stands nearer than that to the other one's, in mm2.
double FindTight(xPolyData* piece, xPolyData* other, const ml::vec3d& up, double gap);

/// Which part of a piece's walls is thinner than that: they bend, or aren't printed.
double FindThin(xPolyData* piece, double least);

/// Whether a piece holds a sleeve where it belongs, and leaves free what is cut out for it. Looks at three heights.
struct SleeveFit {
    bool Free = true, Held = true;
};
SleeveFit FindFit(xPolyData* piece, const GuideSleeve& sleeve, const std::vector<xPolyData*>& bores);

}  // namespace stacked
