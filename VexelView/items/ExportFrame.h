#pragma once

#include <array>
#include <optional>

#include "VexelView/items/ItemMesh.h"

class PlannerHost;
class TSurface;
class TPolyObjectVTK;
class TRawData;

/// Where the coordinates of exported files are told from: the images as they are shown, unless another place is chosen.
class ExportFrame {
public:
    /// The CT as it lies on the disk, however its images were turned since.
    static ExportFrame OfStudy(const TRawData& volume);
    /// The scan whose file others can fit instead of the CT, if the plan has one.
    static const TSurface* Reference(const PlannerHost& host);
    /// As the user has set it. Asks where the images were mirrored, so that no file can fit the CT on the disk; nothing
    /// when none is to be written then.
    static std::optional<ExportFrame> Chosen(PlannerHost& host);
    /// The file that the scan came from, so that what was designed on it fits it there. Nothing when the plan doesn't
    /// know where the scan lay in it.
    static std::optional<ExportFrame> OfFile(const TSurface& scan, const TRawData& volume);
    /// A frame whose middle and axes stand there in the patient. They are at right angles.
    static ExportFrame Standing(const ml::vec3d& middle, const std::array<ml::vec3d, 3>& axes);
    /// Everything turned over as this body is when it turns half about its own second axis.
    static ExportFrame TurnedOver(const TPolyObjectVTK& body, const TRawData& volume);

    ml::vec3d Direction(const ml::vec3d& inPatient) const;
    ml::vec3d Point(const ml::vec3d& inPatient) const { return Direction(inPatient) + m_shift; }
    ItemMesh Place(const ItemMesh& inPatient) const;
    /// First the other one, then this.
    ExportFrame After(const ExportFrame& first) const;

private:
    std::array<ml::vec3d, 3> m_rows{ml::vec3d(1, 0, 0), ml::vec3d(0, 1, 0), ml::vec3d(0, 0, 1)};
    ml::vec3d m_shift{0, 0, 0};
};
