/*
 * Keeps two 4x4 matrices for each volume, one for the plan and one for the images, and takes
 * points from the study's files to the images and back. Of creates the record as a child of the
 * volume on the first request and finds it among the children later. Move changes both matrices,
 * Mirror only that of the images.
 */
#include "VexelView/core/StudyPlace.h"

#include <vtkMatrix3x3.h>
#include <vtkMatrix4x4.h>

#include "VexelView/core/TRawData.h"
#include "VexelView/document/xVarororAzerudiDocument.h"

namespace {

/// Goes with its volume.
struct Kept : QObject {
    using QObject::QObject;
    StudyPlace place;
};

// The step is multiplied from the left, so it acts after the moves gathered so far.
void Append(StudyPlace::Matrix& sum, const double* step) {
    vtkMatrix4x4::Multiply4x4(step, StudyPlace::Matrix(sum).data(), sum.data());
}

MmPoint Moved(const StudyPlace::Matrix& by, const MmPoint& p) {
    const double from[]{p.v[0], p.v[1], p.v[2], 1};
    double to[4];
    vtkMatrix4x4::MultiplyPoint(by.data(), from, to);
    return MmPoint::From(to);
}

}  // namespace

StudyPlace& StudyPlace::Of(const TRawData& volume) {
    for (QObject* const child : volume.children())
        if (auto* const kept = dynamic_cast<Kept*>(child)) return kept->place;
    return (new Kept(const_cast<TRawData*>(&volume)))->place;
}

bool StudyPlace::IsKnown() const {
    const Matrix& m = m_images;
    // The determinant of the upper left 3x3 part is 1 after turns and shifts and -1 after a
    // mirroring. A second mirroring makes it positive again.
    return vtkMatrix3x3::Determinant(std::array{m[0], m[1], m[2], m[4], m[5], m[6], m[8], m[9], m[10]}.data()) > 0;
}

MmPoint StudyPlace::FromFiles(const MmPoint& p) const {
    return IsKnown() ? Moved(m_images, p) : p;
}

MmPoint StudyPlace::ToFiles(const MmPoint& p) const {
    Matrix back;
    vtkMatrix4x4::Invert(m_images.data(), back.data());
    return IsKnown() ? Moved(back, p) : p;
}

void StudyPlace::Move(const Matrix& step) {
    Append(m_plan, step.data());
    Append(m_images, step.data());
}

void StudyPlace::Mirror(const TRawData& volume, int axis) {
    Matrix mirror = Identity;
    mirror[5 * axis] = -1;
    // Swaps the centres of the first and last voxel. With origin 10 and five voxels of 2 mm the
    // shift is 20 + 8 = 28, so 10 becomes 18 and 18 becomes 10.
    mirror[4 * axis + 3] = 2 * volume.Origin().v[axis] + (volume.GetRawDims()[axis] - 1) * volume.GetRawSpacing()[axis];
    Append(m_images, mirror.data());
}

void StudyPlace::Save(xVarororAzerudiDocument& document) const {
    document.SetVector("PLAN_TRANSFORM", m_plan.data(), 16);
    document.SetVector("STUDY_TRANSFORM", m_images.data(), 16);
}

void StudyPlace::Load(const xVarororAzerudiDocument& document, const Matrix& sinceTeethSetup) {
    m_plan = m_images = sinceTeethSetup;
    document.GetVector("PLAN_TRANSFORM", m_plan.data(), 16);
    document.GetVector("STUDY_TRANSFORM", m_images.data(), 16);
}
