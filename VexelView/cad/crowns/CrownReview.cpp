#include "VexelView/cad/crowns/CrownReview.h"

#include "VexelCAD/library/mesh/CopyMesh.h"

using namespace CrownWorkflow;

namespace {

MeshPtr Find(const CrownDesign& design, const Role& role, int tooth = 0) {
    const auto found = design.meshes.find({role, tooth});
    return found == design.meshes.end() ? nullptr : found->second;
}

FinishedBody::Tooth Describe(const CrownDesign& design, int number) {
    FinishedBody::Tooth tooth{number,
                              normalized(design.DirectionOf(number)),
                              {},
                              Find(design, Bottom, number),
                              Find(design, Prepared, number),
                              design.BottomOf(number).MinimalThickness};
    for (const Role& role : {Whole, Merged, Crown})
        if (xPolyData* const shape = design.Mesh(role, number)) {
            tooth.middle = ml::vec3f(ml::vec3d(shape->GetPointsCenter()));
            break;
        }
    return tooth;
}

}  // namespace

std::vector<FinishedBody> TakeFinishedBodies(const CrownReconstruction& workflow) {
    std::vector<FinishedBody> bodies;
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored()) {
            xPolyData* const mesh = design.Mesh(Finished, tooth);
            if (!mesh) continue;
            FinishedBody& body = bodies.emplace_back();
            for (const int one : design.TeethOf(tooth)) body.teeth.push_back(Describe(design, one));
            xPolyDataPtr copy = MakePolyData();
            xMeshLibrary::CopyMesh(mesh, copy.get(), false, false);
            body.body = std::move(copy);
            body.jaw = Find(design, Roles::Model);
            body.antagonist = Find(design, Antagonist);
            body.seat = design.seat;
        }
    return bodies;
}

std::vector<Finding> FindThinConnectors(const CrownReconstruction& workflow) {
    std::vector<Finding> found;
    for (const CrownDesign& design : workflow.Take())
        for (const auto& [tooth, joint] : design.joints)
            if (joint.enabled && joint.section < design.minimalArea)
                found.push_back({tooth, true,
                                 QObject::tr("connector to %1 of %2 mm², needs %3 mm²")
                                     .arg(ToothText(joint.next))
                                     .arg(joint.section, 0, 'f', 1)
                                     .arg(design.minimalArea, 0, 'f', 1),
                                 joint.shape.points[1]});
    return found;
}
