#pragma once

#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/scanbodies/CodedMarker.h"
#include "VexelCAD/reconstructions/steps/Implants.h"

/// A coded healing abutment that was read in a scan.
struct ReadMarker {
    ml::vec3d point;  ///< where it was clicked
    ScanBodyFit fit;
    /// With their meshes. The first one was read; the others have the same head on another line of implants.
    std::vector<ScanBodies::ImplantPtr> implants;
};

/// The coded healing abutments of this installation, with what is known of the implants under them.
class TessalyMarkers {
public:
    /// Fails when there are none. `genuine`: the maker's own parts are wanted, of which few installations have any;
    /// the others serve then.
    static Result<std::shared_ptr<const TessalyMarkers>> Load(bool genuine, Job& job);

    Result<ReadMarker> Read(xPolyData& scan, const ml::vec3d& point, Job& job) const;
    const std::shared_ptr<const xImplantsDatabase>& Libraries() const { return m_libraries; }

private:
    explicit TessalyMarkers(std::shared_ptr<const xImplantsDatabase> libraries,
                            std::vector<std::vector<ScanBodies::ImplantPtr>> implants);

    std::shared_ptr<const xImplantsDatabase> m_libraries;
    std::vector<std::vector<ScanBodies::ImplantPtr>> m_implants;  ///< those under each of the abutments
    CodedMarkers m_markers;
};
