#pragma once

#include <optional>

#include "VexelView/scans/ScanFit.h"

/// What the fits of surfaces are made of.
namespace scanfit {

/// The part of a scan that is compared with the CT.
struct Surface {
    std::vector<ml::vec3d> Points, Normals;
};
/// What lies near a marked point; without any, everything.
Surface Around(const ItemMesh& mesh, const std::vector<ml::vec3d>& marked, double radius);

/// 1 when the surface's normals lead out of what the CT shows there, -1 when its triangles are inside out.
double OutwardSide(const Surface& surface, const TRawData& volume, const Matrix& place);

/// Steps from pairs to pairs, which are sought ever nearer. Nothing where the CT shows too little of the surface.
std::optional<Fit> Approach(const Surface& surface, const TRawData& volume, Matrix place, double side, double reach);

/// About an axis through the origin.
Matrix Turn(const ml::vec3d& axis, double degrees);
Matrix Then(const Matrix& step, const Matrix& before);

}  // namespace scanfit
