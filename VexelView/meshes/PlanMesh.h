#pragma once

#include <QString>

#include "VexelCAD/library/mesh/xPolyData.h"

class PlannerHost;
class QColor;
class TImplant;
class TItem3D;
class TRawData;

/// Scans, guides and other surfaces as objects of the plan. Meshes outside of it lie in patient millimetres.
namespace planmesh {

/// Puts the mesh into the plan where it lies. Null without triangles or without a plan.
TImplant* Add(PlannerHost& host, xPolyData& mesh, const QString& name, const QColor& color);
/// The object's surface as it stands in the plan; null when it has none.
xPolyDataPtr InPatient(const TItem3D& object, const TRawData& volume);
/// All surfaces that are in the plan.
std::vector<TImplant*> All(const PlannerHost& host);

}  // namespace planmesh
