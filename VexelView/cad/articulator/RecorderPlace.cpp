/*
 * Finds the rigid ways that bring scans and jaw recordings into the patient's frame. A scan's way
 * comes from matching it point by point with the same mesh as the plan or the project holds it; a
 * recorder's way comes from its registered marker. FindRecording joins the movements with that
 * place, the rest position and the mandible's planned place, and gives nothing when either
 * movements or place are missing.
 */
#include "VexelView/cad/articulator/RecorderPlace.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/catalogues/xMovementMarkerLibrary.h"
#include "VexelCAD/library/curves/registration/FitLandmarks.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"

using ml::vec3d;
using ml::vec3f;
using teeth::ToothPose;

/// Both have the same points in the same order, or it fails.
static std::optional<ToothPose> FindWay(std::span<const vec3f> from, const vec3d& origin, std::span<const vec3f> to) {
    constexpr std::size_t Some = 500;
    constexpr double Same = 0.02;  // mm
    if (from.size() != to.size() || from.empty()) return std::nullopt;
    std::vector<vec3f> source, target;
    // Takes at most about 500 pairs, spread over the mesh: 120000 points give a step of 241 and
    // 498 pairs, while 400 points are all used.
    for (std::size_t i = 0; i < from.size(); i += 1 + from.size() / Some) {
        // The origin is added in double precision before the sum is rounded to float.
        source.push_back(vec3f(vec3d(from[i]) + origin));
        target.push_back(to[i]);
    }
    const auto move = ml::registration::fit_landmarks(source, target, std::vector<float>(source.size(), 1),
                                                      ml::registration::freedom::rigid);
    if (!move) return std::nullopt;
    const ToothPose way = ToothPose::FromMatrix(move->data());
    // The fit finds a best way even for unrelated meshes that happen to have equally many points.
    // One sampled pair more than 0.02 mm apart is therefore enough to reject it.
    for (std::size_t i = 0; i < source.size(); ++i)
        if (distance(way(vec3d(source[i])), vec3d(target[i])) > Same) return std::nullopt;
    return way;
}

std::optional<ToothPose> FindFilePlace(const TMainForm& form, xPolyData& scan) {
    // Surfaces of the plan come first, and the first match ends the search. Those without a file
    // origin can't be led back to their file and are passed over.
    for (const TSurface* const known : planmesh::All(form)) {
        const auto origin = known->Record.FileOrigin;
        if (!origin || !known->GetPolyObjectVTK()) continue;
        if (const auto way = FindWay(known->GetPolyObjectVTK()->Mesh().Points(), vec3d(origin->v), scan.Points()))
            return way;
    }
    for (const xVisualObject* const known : xDocument::GetInstance()->GetUnarrangedVisualObjects())
        if (const auto* const mesh = dynamic_cast<const xMeshLabel*>(known))
            if (const auto way = FindWay(mesh->GetMesh()->Points(), {}, scan.Points())) return way;
    return std::nullopt;
}

std::optional<ToothPose> FindRecorderPlace(const xReconstruction& workflow) {
    const auto marker = workflow.GetMovementMarker();
    // With a system of 0 or more the stored transform counts, which may itself be empty. A
    // negative one needs the marker's label in the scene, and that label must have been matched.
    if (!marker || marker->system >= 0) return marker ? marker->transform : std::nullopt;
    const xMeshLabel* const standing = workflow.GetMovementMarkerLabel();
    if (!standing || !standing->GetMatched()) return std::nullopt;
    return ToothPose::FromMatrix(*standing->GetTransform()->GetMatrix()->Element) * marker->initialTransform;
}

std::optional<JawRecording> FindRecording(const xReconstruction& workflow) {
    const auto movements = workflow.GetMovements();
    const auto place = FindRecorderPlace(workflow);
    if (!movements || !place) return std::nullopt;
    // The marker can be dereferenced here, since a place is found only when there is one.
    const xPosition* const rest = movements->GetRest(workflow.GetMovementMarker()->system);
    const xMeshLabel* const marker = workflow.GetMovementMarkerLabel();
    const auto* const diagnosis = dynamic_cast<const Reconstruction<SetupDesign>*>(&workflow);
    return JawRecording{movements, *place, rest ? rest->points : std::vector<vec3f>(), marker ? marker->GetId() : -1,
                        diagnosis ? diagnosis->Take().front().mandible : ToothPose()};
}
