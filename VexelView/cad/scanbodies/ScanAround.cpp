/*
 * Cuts the surroundings of an implant out of a scan, after moving a copy of it into the implant's
 * frame by the inverse pose.
 */
#include "VexelView/cad/scanbodies/ScanAround.h"

#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/xPolyData.h"

std::shared_ptr<xPolyData> ScanAround(xPolyData& scan, const teeth::ToothPose& pose) {
    // Pairs of minimum and maximum for x, y and z, reaching further up than down.
    constexpr double Bounds[] = {-8, 8, -8, 8, -3, 14};
    std::shared_ptr<xPolyData> piece(MakePolyData());
    const xPolyDataPtr own = MakePolyData(), rest = MakePolyData();
    own->DeepCopy(&scan);
    xMeshLibrary::TransformPoints(own->GetPoints(), pose.Inverse().Matrix().data(), false);
    own->PointsModified();
    xMeshLibrary::ExtractMeshInsideBounds(own.get(), Bounds, piece.get(), rest.get());
    return piece;
}
