/*
 * Lays a panoramic curve along an arch found in the CT. The arch's points become volume points, a
 * plane is fitted to them, and they are flattened onto it before the curve takes them. The same
 * plane then becomes the curve's owner and gives the cross its centre.
 */
#include "VexelView/pages/ProposeCurve.h"

#include <Eigen/Dense>

#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/window/TMainForm.h"

std::vector<VolumePoint> PlaceInPlan(const TRawData& volume, const ai::Line& found) {
    std::vector<VolumePoint> points;
    // The division goes axis by axis, so a coordinate of 30 at a spacing of 0.3 becomes 100.
    for (const ml::vec3d& p : found) points.push_back(VolumePoint::From((p / volume.GetDataSpacing()).data()));
    return points;
}

using views::Dot;

/// The plane z = ax + by + c through points that aren't all on one line.
static ViewPlane LeastSquarePlaneFitting(const std::vector<VolumePoint>& points) {
    Eigen::MatrixXd places(points.size(), 3);
    for (std::size_t i = 0; i < points.size(); ++i) places.row(i) = Eigen::RowVector3d(points[i].v);
    const Eigen::Vector3d centre = places.colwise().mean();
    places.rowwise() -= centre.transpose();
    const Eigen::Vector2d slope = places.leftCols<2>().colPivHouseholderQr().solve(places.col(2));
    // Written as ax + by - z + c = 0, the plane has the normal (a, b, -1); a level arch gives (0,
    // 0, -1).
    const Eigen::Vector3d normal = Eigen::Vector3d(slope.x(), slope.y(), -1).normalized();
    return {VolumePoint::From(centre.data()), VolumeVector::From(normal.data())};
}

void ProposeCurve(TMainForm& form, TCPRCurve& curve, const ai::Line& arch) {
    std::vector<VolumePoint> points = PlaceInPlan(*form.Volume(), arch);
    const ViewPlane plane = LeastSquarePlaneFitting(points);
    // The dot product is the signed distance to the plane only because the normal has length 1.
    for (VolumePoint& p : points) p = p - plane.Normal * Dot(p - plane.Origin, plane.Normal);
    const PlanStep step(curve, QObject::tr("Automatic CPR curve extraction"));
    form.Tools.SetTool(TActiveTool::None);
    curve.EndDraw();
    curve.SetPoints(std::move(points));
    curve.SetFixedCurve();
    curve.SetOwner(plane.Origin, plane.Normal);
    SelectCPR(form, &curve);
    if (TCoordinateSystem* const cross = form.Control3DCollection->GetActiveWheelControl(nullptr))
        cross->SetCenter(plane.Origin, nullptr);
}
