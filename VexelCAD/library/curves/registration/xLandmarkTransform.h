#pragma once

#include <vtkFloatArray.h>
#include <vtkLinearTransform.h>
#include <vtkPoints.h>
#include <vtkSmartPointer.h>

#include "VexelCAD/library/curves/registration/FitLandmarks.h"

/// Carries source landmarks onto as many target landmarks, as well as they allow. It follows changes of both sets; a
/// change of the weights needs Modified(). When there is no such transform it reports an error and stays as it was.
class xLandmarkTransform : public vtkLinearTransform {
public:
    enum TMode { RigidBody = 6, Similarity = 7, Affine = 12 };

    static xLandmarkTransform* New();
    vtkTypeMacro(xLandmarkTransform, vtkLinearTransform);
    void PrintSelf(ostream& os, vtkIndent indent) override;

    /// A set of another size makes all weights 1.
    void SetSourceLandmarks(vtkPoints* source);
    vtkGetSmartPointerMacro(SourceLandmarks, vtkPoints);
    vtkSetSmartPointerMacro(TargetLandmarks, vtkPoints);
    vtkGetSmartPointerMacro(TargetLandmarks, vtkPoints);
    /// One for each landmark.
    vtkSetSmartPointerMacro(Weights, vtkFloatArray);
    /// A TMode; any other value acts as Similarity.
    vtkSetMacro(Mode, int);
    vtkGetMacro(Mode, int);
    ml::registration::freedom GetFreedom() const;
    vtkSetMacro(UseJacobiSVD, int);
    vtkGetMacro(UseJacobiSVD, int);

    vtkMTimeType GetMTime() override;
    void Inverse() override;
    vtkAbstractTransform* MakeTransform() override { return New(); }

protected:
    xLandmarkTransform() = default;
    ~xLandmarkTransform() override = default;
    void InternalUpdate() override;
    void InternalDeepCopy(vtkAbstractTransform* source) override;

private:
    vtkSmartPointer<vtkPoints> SourceLandmarks, TargetLandmarks;
    vtkSmartPointer<vtkFloatArray> Weights;
    int Mode = Similarity, UseJacobiSVD = 0;
};
