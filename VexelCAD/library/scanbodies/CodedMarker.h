#pragma once

#include <string>

#include "VexelCAD/library/scanbodies/ScanBody.h"

/// What a scan tells of a coded healing abutment.
struct CodedMarkerReading {
    ScanBodyFit fit;
    /// Numbers in the set. The first one was read. The others have the same head, and another recess for the driver;
    /// the more alike come first.
    std::vector<std::size_t> markers;
};

/// A set of coded healing abutments, ready to be read in scans. Flats around the top of the head tell its size and how
/// it is turned, the recess for the driver tells its line. Lengths are millimetres.
class CodedMarkers {
public:
    /// Their meshes, which stand as scan bodies do. They stay as they are.
    explicit CodedMarkers(std::vector<std::shared_ptr<xPolyData>> meshes);

    /// The one that somebody clicked. Whatever isn't one of them for sure is refused, with the reason.
    Result<CodedMarkerReading> Read(xPolyData& scan, const ml::vec3d& click, Job& job = Job::Silent()) const;

private:
    struct Head {
        double radius, top;
        std::string rim;  ///< where it has flats
        std::vector<std::size_t> markers;
    };
    std::vector<std::size_t> SortByRecess(const Head& head, xPolyData& scan, const teeth::ToothPose& pose) const;

    std::vector<std::shared_ptr<xPolyData>> m_meshes;
    std::vector<Head> m_heads;
    std::vector<ScanBody> m_bodies;  ///< of the heads, in their order, without recess
};
