/*
 * Converts between the frame in which designs were begun, that of the current plan and that of the
 * files. Set fills the shared matrices, and the other functions read them. Writing replaces the
 * file matrix for as long as it lives.
 */
#include "VexelCAD/io/StudyFrame.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

using studyframe::Matrix;

static Matrix currentPlan = studyframe::Identity, currentStudy = studyframe::Identity, shownPlan = studyframe::Identity,
              toFile = studyframe::Identity;

static Matrix Product(const Matrix& a, const Matrix& b) {
    Matrix both;
    vtkMatrix4x4::Multiply4x4(a.data(), b.data(), both.data());
    return both;
}

static Matrix Inverse(const Matrix& matrix) {
    Matrix inverse;
    vtkMatrix4x4::Invert(matrix.data(), inverse.data());
    return inverse;
}

void studyframe::Set(const Matrix& plan, const Matrix& study, const Matrix& begun) {
    currentPlan = plan;
    currentStudy = study;
    shownPlan = begun;
    // Applied from right to left: first to the current plan, then out of the study's frame. ToPlan
    // reads currentPlan, so that has to be assigned before.
    toFile = Product(Inverse(study), ToPlan(begun));
}

const Matrix& studyframe::GetPlan() {
    return shownPlan;
}

Matrix studyframe::FromPlan() {
    // Equal matrices give an exact Identity, which Move and Moved recognise; a computed product
    // could differ by rounding.
    return shownPlan == currentPlan ? Identity : Inverse(ToPlan(shownPlan));
}

Matrix studyframe::ToPlan(const Matrix& begun) {
    return begun == currentPlan ? Identity : Product(currentPlan, Inverse(begun));
}

studyframe::Writing::Writing(const Matrix& begun) : m_before(toFile) {
    toFile = Product(Inverse(currentStudy), ToPlan(begun));
}

// Puts back what was there before, so nested ones must end in reverse order.
studyframe::Writing::~Writing() {
    toFile = m_before;
}

const Matrix& studyframe::ToFile() {
    return toFile;
}

ml::vec3d studyframe::MovePlace(const ml::vec3d& place, const Matrix& by) {
    // With 5 in by[3], the place (1, 2, 3) moves to (6, 2, 3); a direction would stay as it is.
    return MoveDirection(place, by) + ml::vec3d(by[3], by[7], by[11]);
}

ml::vec3d studyframe::MoveDirection(const ml::vec3d& from, const Matrix& by) {
    ml::vec3d to;
    for (int row = 0; row < 3; ++row)
        to[row] = by[4 * row] * from.x + by[4 * row + 1] * from.y + by[4 * row + 2] * from.z;
    return to;
}

ml::vec3f studyframe::PlaceInFile(const ml::vec3f& place) {
    return ml::vec3f(MovePlace(ml::vec3d(place), toFile));
}

ml::vec3f studyframe::DirectionInFile(const ml::vec3f& direction) {
    return ml::vec3f(MoveDirection(ml::vec3d(direction), toFile));
}

void studyframe::Move(xPolyData& mesh, const Matrix& by) {
    if (by == Identity) return;
    vtkNew<vtkTransform> transform;
    transform->SetMatrix(by.data());
    mesh.TransformPoints(transform, false);
}

std::shared_ptr<xPolyData> studyframe::Moved(const std::shared_ptr<xPolyData>& mesh, const Matrix& by) {
    // The result may share the caller's mesh, so changing it can change the original.
    if (!mesh || by == Identity) return mesh;
    std::shared_ptr<xPolyData> moved = MakePolyData();
    moved->DeepCopy(mesh.get());
    Move(*moved, by);
    return moved;
}
