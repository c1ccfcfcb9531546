/*
 * Sorts what a workflow's present step shows into lower and upper jaw, each with one scan, its
 * restorations and other objects, all kept as ids. The articulator comes from the workflow itself,
 * the objects from the one that GetCurrent gives. Other functions work on this result: they check
 * that both jaws are there, choose what the opposite jaw has to spare, and find the bite from the
 * two scans.
 */
#include "VexelView/cad/articulator/JawsInStep.h"

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/document/objects/ImportedObject.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/articulator/KeepPlace.h"

static constexpr TCADObjectType SegmentedGingiva{197};

static ml::vec3d Middle(const xMeshLabel& object) {
    ml::vec3d middle;
    object.GetCenter(middle.data(), true);
    return middle;
}

static bool IsScan(const xVisualObject& object) {
    const TCADObjectType type = object.GetType();
    return type == TCADObjectType::Model || type == TCADObjectType::ModelAntagonist || type == SegmentedGingiva;
}

/// Of what the user brought besides scans. Faces and pictures stay, whatever the jaw does.
static bool LiesWithLower(const xMeshLabel& object, const ArticulatedJaws& jaws) {
    const xDocument& document = *xDocument::GetInstance();
    const xMeshLabel* const lower = document.GetMeshLabelById(jaws.lower.scan);
    const xMeshLabel* const upper = document.GetMeshLabelById(jaws.upper.scan);
    if (!lower || !upper || ImportedObject::KeepsTexture(object.GetType())) return false;
    // The nearer scan decides: an object 10 mm from the lower middle and 25 mm from the upper one
    // goes with the lower jaw. At equal distances it stays where it is.
    const ml::vec3d middle = Middle(object);
    return ml::distance(middle, Middle(*lower)) < ml::distance(middle, Middle(*upper));
}

ArticulatedJaws FindArticulatedJaws(const xReconstruction& workflow) {
    ArticulatedJaws jaws;
    jaws.articulator = workflow.GetArticulator();
    if (jaws.articulator)
        for (std::size_t i = 0; i < jaws.articulator->parts.size(); ++i)
            if (const xMeshLabel* const part = workflow.GetArticulatorPart(i);
                part && xArticulatorLibrary::IsLower(jaws.articulator->parts[i]))
                jaws.lowerParts.push_back(part->GetId());
    const xReconstruction& current = workflow.GetCurrent();
    const std::vector<xVisualObject*> made = current.GetFreeformObjects();
    for (const xVisualObject* const object : current.GetStepObjects()) {
        ArticulatedJaws::Jaw& jaw = object->GetMaxilla() ? jaws.upper : jaws.lower;
        // A jaw that is worked on is also the other one's antagonist.
        if (IsScan(*object) && (jaw.scan < 0 || object->GetType() == TCADObjectType::Model)) {
            // A model displaces an antagonist that came first, which then moves to the others.
            // With antagonist 7 before model 9, the scan ends as 9 and 7 is among the others; in
            // the reverse order the last branch gives the same result.
            if (jaw.scan >= 0) jaw.others.push_back(jaw.scan);
            jaw.scan = object->GetId();
            jaw.isGum = object->GetType() == SegmentedGingiva;
        } else if (!IsScan(*object) && std::ranges::count(made, object)) {
            jaw.restorations.push_back(object->GetId());
        } else {
            jaw.others.push_back(object->GetId());
        }
    }
    // Has to follow the loop above, since the comparison needs the scans of both jaws. Without
    // them no companion is taken along.
    for (const xVisualObject* const object : current.GetCompanions())
        if (const auto* const mesh = dynamic_cast<const xMeshLabel*>(object);
            mesh && mesh->GetVisibility() && LiesWithLower(*mesh, jaws))
            jaws.lower.others.push_back(mesh->GetId());
    return jaws;
}

bool HasBothJaws(const ArticulatedJaws& jaws) {
    // A negative id means that the jaw has no scan. Restorations in one of the jaws are enough.
    return jaws.lower.scan >= 0 && jaws.upper.scan >= 0 &&
           !(jaws.lower.restorations.empty() && jaws.upper.restorations.empty());
}

std::vector<int> FindSpared(const xReconstruction& workflow, const ArticulatedJaws::Jaw& jaw) {
    return IsJointDiagnosis(workflow) ? std::vector{jaw.scan} : jaw.restorations;
}

articulator::Bite FindBite(const ArticulatedJaws& jaws) {
    // Both labels are dereferenced unchecked, so callers make sure first that each jaw has a scan.
    const xDocument& document = *xDocument::GetInstance();
    return articulator::FindBite(*PatientMesh(*document.GetMeshLabelById(jaws.lower.scan)),
                                 *PatientMesh(*document.GetMeshLabelById(jaws.upper.scan)));
}
