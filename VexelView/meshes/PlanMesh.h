#pragma once

#include <QString>
#include <functional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelView/items/ItemMesh.h"
#include "VexelView/items/ItemPose.h"
#include "VexelView/scene/ObjectTypes.h"

class PlannerHost;
class QColor;
class TSurface;
class TItem3D;
class TPolyObjectVTK;
class TRawData;

/// Scans, guides and other surfaces as objects of the plan. Meshes outside of it lie in patient millimetres.
namespace planmesh {

/// Puts the mesh into the plan where it lies. `dress` adds what belongs to the same step of undo. Null without
/// triangles or without a plan.
using Dress = std::function<void(TSurface&)>;
TSurface* Add(PlannerHost& host, xPolyData& mesh, const QString& name, const QColor& color, const Dress& dress = {});

/// A surface that turns about its own middle, and where that lies in the patient.
struct Centred {
    ItemMeshPtr Mesh;
    MmPoint Middle;
};
Centred Centre(xPolyData& mesh);
/// Puts such a surface into the plan, as a step that can be undone.
TSurface* Add(PlannerHost& host, const Centred& surface, const ItemPose& pose, const QString& name, const QColor& color,
              const Dress& dress = {});

/// The side that an open surface shows, such as that of the teeth of a scan: of length 1 for a flat one, near 0 for
/// closed ones.
ml::vec3d Facing(const ItemMesh& mesh);

/// What kind of object the plan makes of a surface of that name, and its first colour.
TObjectType TypeOf(const QString& name);
QColor ColorOf(const QString& name);

/// The object's surface as it stands in the plan; null when it has none.
xPolyDataPtr InPatient(const TItem3D& object, const TRawData& volume);
xPolyDataPtr InPatient(const TPolyObjectVTK& body, const TRawData& volume);
/// The same where the CAD module shows the plan, see studyframe.
xPolyDataPtr InCad(const TItem3D& object, const TRawData& volume);
xPolyDataPtr InCad(const TPolyObjectVTK& body, const TRawData& volume);
ml::vec3d InCad(const VolumePoint& place, const TRawData& volume);
ml::vec3d InCad(const VolumeVector& direction);
/// The other way: a surface for an object that keeps its place.
ItemMeshPtr InItem(xPolyData& mesh, const TPolyObjectVTK& body, const TRawData& volume);
/// All surfaces that are in the plan.
std::vector<TSurface*> All(const PlannerHost& host);

}  // namespace planmesh
