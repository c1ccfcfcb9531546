#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// The edge of the preparation on one tooth, where its crown ends. Everything lies in the frame of the scan.
struct xMarginLine {
    int tooth = 0;                   ///< 11 to 48
    std::vector<ml::vec3f> seeds{};  ///< what the user clicked, in their order along the line
    /// The closed line on the surface, some 0.1 mm from point to point; the last isn't the first again. Empty until it
    /// is found.
    std::vector<ml::vec3f> points{};
    /// Unit vector out of the tooth, along which the crown comes off. Zero until it is known.
    ml::vec3f direction{};
    bool ridge = true;      ///< runs along an outer edge of the surface; otherwise along a groove
    bool manual = false;    ///< a smooth curve through the seeds, whatever edges there are
    bool imported = false;  ///< somebody else drew it, such as the dentist

    bool IsDefined() const { return points.size() >= 3; }
    bool operator==(const xMarginLine&) const = default;
};

/// Where a line may not be the edge of a preparation.
struct MarginDoubt {
    std::string text;                    ///< a sentence for the user; or nothing
    std::vector<unsigned char> unclear;  ///< for each point of the line: 1 where the scan shows no clear edge at it
};

/// Finds margin lines on one scan. Made once for a scan, which takes up to a second for a large one; then each line
/// takes milliseconds. It keeps what it needs, so the scan may change or go. Any number of threads may trace at once.
class xMarginLineDetection {
public:
    /// Fails when the scan has no triangles, and when it is cancelled.
    static Result<xMarginLineDetection> Make(xPolyData* scan, Job& job = Job::Silent());
    ~xMarginLineDetection();
    xMarginLineDetection(xMarginLineDetection&&) noexcept;
    xMarginLineDetection& operator=(xMarginLineDetection&&) noexcept;

    /// The place on an edge that a click on the surface means, seen along the unit vector `sight`. With a zero `sight`
    /// it is the nearest crest up to 1.5 mm away to any side, or the click itself.
    ml::vec3f Snap(const ml::vec3f& click, const ml::vec3f& sight, bool ridge = true) const;

    /// The closed line along the crest of the surface that passes the seeds, in any order. Each may lie up to 0.75 mm
    /// beside the crest; where there is none so near, the line passes the seed itself. One seed is enough on
    /// a crest that goes round the tooth. Fails with the reason when no line closes.
    Result<std::vector<ml::vec3f>> Trace(std::span<const ml::vec3f> seeds, bool ridge = true) const;

    /// What speaks against a closed line as the edge of a preparation.
    MarginDoubt FindDoubt(const xMarginLine& line) const;

private:
    struct Implementation;
    explicit xMarginLineDetection(std::unique_ptr<Implementation> made);
    std::unique_ptr<Implementation> m;
};

/// The line through the seeds of a manual one. Needs three.
Result<std::vector<ml::vec3f>> DrawMarginLine(xPolyData* scan, std::span<const ml::vec3f> seeds);

/// Before which of the seeds a new one belongs, so that they follow each other along the line.
std::size_t FindPlaceOfSeed(const xMarginLine& line, const ml::vec3f& seed);

/// The line with one of its points moved to another place of the surface. Its neighbours up to `reach` mm along the
/// line follow, the less the farther they are.
std::vector<ml::vec3f> PullMarginLine(std::span<const ml::vec3f> line, std::size_t point, const ml::vec3f& to,
                                      float reach, xPolyData* scan);

/// The prepared tooth: what the line encloses of the scan, up to its top. Its border is the margin line.
Result<xPolyDataPtr> ExtractMarginMesh(xPolyData* scan, const xMarginLine& line, Job& job = Job::Silent());

/// The direction in which the crown comes off, from the line and the prepared surface, which may be null. Zero for a
/// line that isn't defined.
ml::vec3f FindInsertDirection(const xMarginLine& line, xPolyData* marginMesh);
