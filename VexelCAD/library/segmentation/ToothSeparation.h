#pragma once

#include <memory>
#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// A place on a scan that shows to which tooth the surface belongs.
struct ToothMark {
    int tooth = 0;     ///< 11 to 48; 0: the gingiva
    ml::vec3f place;   ///< near the surface
    float radius = 0;  ///< of the stroke that painted it; 0: a click on the middle of the crown

    bool IsClick() const { return radius == 0; }
    bool operator==(const ToothMark&) const = default;
};

/// For each point of a scan the number of its tooth, or 0.
using ToothLabels = std::vector<unsigned char>;

struct ToothGround;

/// Separates the teeth of a scan from each other and from the gingiva, by a click on each. Made once for a scan, which
/// takes up to a second for a large one; then each answer takes about a tenth. It keeps what it needs, so the scan may
/// change or go. Any number of threads may ask at once.
class ToothSeparation {
public:
    /// Fails when the scan has no triangles, and when it is cancelled.
    static Result<ToothSeparation> Make(xPolyData* scan, Job& job = Job::Silent());
    ~ToothSeparation();
    ToothSeparation(ToothSeparation&&) noexcept;
    ToothSeparation& operator=(ToothSeparation&&) noexcept;

    /// The order of the marks plays no part, except that where two contradict each other the later one holds. A scan
    /// without marks has no teeth.
    Result<ToothLabels> Separate(std::span<const ToothMark> marks, Job& job = Job::Silent()) const;

private:
    explicit ToothSeparation(std::unique_ptr<const ToothGround> ground);
    std::unique_ptr<const ToothGround> m_ground;
};
