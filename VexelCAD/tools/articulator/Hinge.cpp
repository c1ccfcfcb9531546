/*
 * Finds where the lower member of an articulator stands for a movement and its amount. Set turns
 * the settings and the inserts into guides for the two joints; Move takes the excursion from these
 * and searches for the hinge opening, testing the incisal needle against its plate and the jaws
 * against each other. The opening found is handed to the next search, so the calls build on one
 * another. Poses are in the articulator's frame until InPatient converts them.
 */
#include "VexelCAD/tools/articulator/Hinge.h"

#include <vtkMatrix4x4.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"

using articulator::TMovementMode;
using teeth::ToothPose;
using Movement = TArticulatorMovement;

namespace {

/// Of the part that is built in; null when there is none.
xPolyData* FindMesh(const xArticulatorLibrary& articulator, const QString& kind, const QString& side) {
    // A type has to be the kind, the part's own insert name and the side in one string, so the
    // same call finds a plain part or one of its inserts. An insert that isn't shown is passed
    // over and the search goes on.
    for (const xArticulatorLibrary::Part& part : articulator.parts)
        if (part.type == kind + xArticulatorLibrary::InsertOf(part) + side && part.mesh) {
            const bool isInsert = !xArticulatorLibrary::InsertOf(part).isEmpty();
            if (!isInsert || articulator.IsShown(part)) return part.mesh.get();
        }
    return nullptr;
}

bool AreColliding(xPolyData* moved, const ToothPose& place, xPolyData* standing) {
    vtkNew<vtkMatrix4x4> matrix;
    matrix->DeepCopy(place.Matrix().data());
    return xMeshLibrary::AreColliding(moved, matrix, standing);
}

/// The jaw without the bone at its joints, which scans out of a CT have. It rubs there in every position, while no
/// opening parts it.
std::shared_ptr<xPolyData> WithoutJoints(std::shared_ptr<xPolyData> jaw, const ToothPose& articulator) {
    constexpr double Joints = 45;  // mm around the hinge axis; the last molars are farther from it
    if (!jaw) return jaw;
    const ToothPose toArticulator = articulator.Inverse();
    std::vector<int> counts;
    for (const ml::vec3f& p : jaw->Points()) {
        const ml::vec3d at = toArticulator(ml::vec3d(p));
        // The hinge axis is x, so only y and z count: 30 and 40 give 50 mm and the point is kept,
        // 20 and 30 give about 36 and it goes.
        counts.push_back(std::hypot(at.y, at.z) > Joints);
    }
    // With no point near the axis the jaw is shared, not copied.
    if (std::ranges::count(counts, 0) == 0) return jaw;
    xPolyDataPtr left = MakePolyData();
    xMeshLibrary::ExtractMeshFromMask(jaw.get(), left.get(), counts.data(), 1);
    return left;
}

}  // namespace

// The joints are cut away once, by the place given here. A later Set leaves the jaws as they are.
Hinge::Hinge(const xArticulatorLibrary& articulator, std::shared_ptr<xPolyData> lowerJaw,
             std::shared_ptr<xPolyData> upperJaw)
    : m_lowerJaw(WithoutJoints(std::move(lowerJaw), articulator.place)),
      m_upperJaw(WithoutJoints(std::move(upperJaw), articulator.place)) {
    Set(articulator);
}

void Hinge::Set(const xArticulatorLibrary& articulator) {
    m_articulator = articulator;
    const auto& lengths = articulator.lengths;
    // Without this setting the width keeps its former value.
    if (const auto width = lengths.find("IntercondylarDistance"); width != lengths.end())
        m_joints.width = width->second;
    m_joints.inclinesFirst = articulator.version == TArticulatorVersion::IvoclarStratos300Individual;
    for (const bool right : {false, true}) {
        auto& guide = m_joints.guides[right];
        guide.inclination = articulator.Get(Movement::CondylarAngleLeft, right);
        guide.bennettAngle = articulator.Get(Movement::BennettAngleLeft, right);
        guide.sideShift = articulator.Get(Movement::ImmediateSideshiftLeft, right);
        const QString side = right ? "Right" : "Left";
        xPolyData* const insert = FindMesh(articulator, "CondylarInsert", side);
        // Each path is sought at half the width from the middle, the left one at negative x: a
        // width of 110 gives -55 and 55. The Bennett insert is used only together with a condylar
        // insert.
        guide.path = articulator::FindCondylarPath(insert ? insert : FindMesh(articulator, "CondylarGuide", side),
                                                   insert ? FindMesh(articulator, "BennettInsert", side) : nullptr,
                                                   {(right ? 0.5 : -0.5) * m_joints.width, 0, 0});
    }
}

// A movement to one side starts before 0 by the side shift of the opposite joint: 0.5 at the right
// guide makes a movement to the left begin at -0.5.
double Hinge::GetRest(TMovementMode mode) const {
    return mode == TMovementMode::LaterotrusionLeft    ? -m_joints.guides[1].sideShift
           : mode == TMovementMode::LaterotrusionRight ? -m_joints.guides[0].sideShift
                                                       : 0;
}

// Read from right to left: out of the patient into the articulator, moved there, and back again.
ToothPose Hinge::InPatient(const ToothPose& lower) const {
    return m_articulator.place * lower * m_articulator.place.Inverse();
}

ToothPose Hinge::Move(TMovementMode mode, double amount) {
    constexpr double Nothing = 0.001;  // mm
    const bool isAtRest = amount - GetRest(mode) < Nothing;
    const double bite = m_articulator.Get(Movement::OpeningOfBite);
    // The scans' own bite needs no search. Forgetting the opening lets the next search begin from
    // the closed jaw.
    if (isAtRest && bite == 0) return m_opening = 0, ToothPose();
    const articulator::Excursion there = articulator::Move(m_joints, mode, amount);
    // The needle alone opens the bite. Teeth only keep it from being closed farther.
    const bool isOpened = isAtRest && bite > 0;
    m_opening = articulator::CloseJaw(
        [&](double opening) {
            const ToothPose lower = there.At(opening);
            return isOpened ? IsNeedleInTable(lower) : Collides(lower);
        },
        m_opening);
    // With a negative bite the jaw may close past the bite of the scans, but at rest it is never
    // left open beyond it.
    if (isAtRest && bite < 0) m_opening = std::min(m_opening, 0.);
    return there.At(m_opening);
}

bool Hinge::IsNeedleInTable(const ToothPose& lower) const {
    for (const auto& plate : m_articulator.parts) {
        if (!plate.mesh || !plate.type.startsWith("IncisalPlateMain")) continue;
        // The plate is brought into the needle's frame, where the needle stands still. One
        // touching pair is enough.
        for (const auto& needle : m_articulator.parts)
            if (needle.mesh && needle.type.startsWith("IncisalNeedleMain") &&
                AreColliding(plate.mesh.get(),
                             m_articulator.GetPose(needle, lower).Inverse() * m_articulator.GetPose(plate, lower),
                             needle.mesh.get()))
                return true;
    }
    return false;
}

bool Hinge::Collides(const ToothPose& lower) const {
    // The jaws are compared only when the needle is clear. If one is null or teeth are ignored,
    // the needle alone decides.
    return IsNeedleInTable(lower) || (!m_ignoresTeeth && m_lowerJaw && m_upperJaw &&
                                      AreColliding(m_lowerJaw.get(), InPatient(lower), m_upperJaw.get()));
}
