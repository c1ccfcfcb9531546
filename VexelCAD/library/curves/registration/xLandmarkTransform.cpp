/*
 * Fits one matrix to pairs of landmarks. The setters record the inputs and raise the modification
 * time; VTK calls InternalUpdate when a result is wanted and something has changed since the last
 * one. That checks the inputs, fits float copies of them and writes Matrix last. Landmark i of the
 * source, landmark i of the target and weight i belong together, so the three must be kept in the
 * same order.
 */
#include "VexelCAD/library/curves/registration/xLandmarkTransform.h"

#include <vtkObjectFactory.h>

#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/views.h"

vtkStandardNewMacro(xLandmarkTransform);

void xLandmarkTransform::PrintSelf(ostream& os, vtkIndent indent) {
    Superclass::PrintSelf(os, indent);
    os << indent << "Mode: "
       << (Mode == RigidBody    ? "RigidBody"
           : Mode == Similarity ? "Similarity"
           : Mode == Affine     ? "Affine"
                                : "Unrecognized")
       << "\n";
    os << indent << "SourceLandmarks: " << SourceLandmarks << "\n";
    if (SourceLandmarks) SourceLandmarks->PrintSelf(os, indent.GetNextIndent());
    os << indent << "TargetLandmarks: " << TargetLandmarks << "\n";
    if (TargetLandmarks) TargetLandmarks->PrintSelf(os, indent.GetNextIndent());
}

ml::registration::freedom xLandmarkTransform::GetFreedom() const {
    using ml::registration::freedom;
    return Mode == RigidBody ? freedom::rigid : Mode == Affine ? freedom::affine : freedom::similarity;
}

void xLandmarkTransform::SetSourceLandmarks(vtkPoints* source) {
    // Points added to the object already in use end here, without new weights. If the weights are
    // then too few, InternalUpdate reports it.
    if (source == SourceLandmarks) return;
    SourceLandmarks = source;
    // Weights survive a new set of the same size: 5 weights stay for another 5 landmarks, while 6
    // landmarks get six ones. Custom weights for a set of another size must therefore be given
    // after it.
    if (source && (!Weights || Weights->GetNumberOfTuples() != source->GetNumberOfPoints())) {
        Weights = vtkSmartPointer<vtkFloatArray>::New();
        Weights->SetNumberOfTuples(source->GetNumberOfPoints());
        Weights->Fill(1);
    }
    Modified();
}

vtkMTimeType xLandmarkTransform::GetMTime() {
    vtkMTimeType time = Superclass::GetMTime();
    if (SourceLandmarks) time = std::max(time, SourceLandmarks->GetMTime());
    if (TargetLandmarks) time = std::max(time, TargetLandmarks->GetMTime());
    return time;
}

// Pair i stays pair i, so the weights needn't move. The next update fits the other way round,
// which for landmarks that don't match exactly need not give the inverse matrix.
void xLandmarkTransform::Inverse() {
    std::swap(SourceLandmarks, TargetLandmarks);
    Modified();
}

// Both transforms share the landmark objects afterwards, so a later edit of the points reaches
// both.
void xLandmarkTransform::InternalDeepCopy(vtkAbstractTransform* transform) {
    auto* const source = static_cast<xLandmarkTransform*>(transform);
    SetMode(source->Mode);
    SetSourceLandmarks(source->SourceLandmarks);
    SetTargetLandmarks(source->TargetLandmarks);
    Modified();
}

void xLandmarkTransform::InternalUpdate() {
    const vtkIdType count = SourceLandmarks && TargetLandmarks ? SourceLandmarks->GetNumberOfPoints() : 0;
    if (SourceLandmarks && TargetLandmarks && TargetLandmarks->GetNumberOfPoints() != count) {
        vtkErrorMacro("Update: Source and Target Landmarks contain a different number of points");
        return;
    }
    // A missing set counts as no landmarks. This resets the matrix, whereas the error exits keep
    // the previous one.
    if (count == 0) {
        Matrix->Identity();
        return;
    }
    vtkNew<vtkPoints> source, target;  // as floats
    source->DeepCopy(SourceLandmarks);
    target->DeepCopy(TargetLandmarks);
    const auto from = ml::vtk::range::points(source), to = ml::vtk::range::points(target);
    // Spare weights do no harm: of 10 weights, 8 landmarks use the first 8.
    if (Weights->GetNumberOfTuples() < count || static_cast<vtkIdType>(std::min(from.size(), to.size())) < count) {
        vtkErrorMacro("Update: The landmarks need a weight each, and float coordinates");
        return;
    }
    const auto matrix = ml::registration::fit_landmarks(from, to, {Weights->GetPointer(0), from.size()}, GetFreedom(),
                                                        UseJacobiSVD == 1);
    if (!matrix) {
        vtkErrorMacro("Update: No transform fits the landmarks");
        return;
    }
    // vtkMatrix4x4 reads the sixteen numbers row by row, with the translation at indexes 3, 7 and
    // 11, so the fit must deliver them in that order.
    Matrix->DeepCopy(matrix->data());
}
