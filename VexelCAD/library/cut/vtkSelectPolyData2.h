#pragma once

#include <vtkPolyDataAlgorithm.h>
#include <vtkSmartPointer.h>

class vtkPoints;

/// Selects the part of a triangle mesh that a closed loop of points on it, or near it, encloses. The loop becomes a
/// path along the edges of the mesh, which divides it. Either whole triangles come out, or the whole mesh with the
/// distance of each point to the loop, negative on the selected side, so that a clip at 0 cuts smoothly along the loop.
class vtkSelectPolyData2 : public vtkPolyDataAlgorithm {
public:
    static vtkSelectPolyData2* New();
    vtkTypeMacro(vtkSelectPolyData2, vtkPolyDataAlgorithm);
    void PrintSelf(ostream& out, vtkIndent indent) override;

    /// On: distances as active point scalars. Off: the selected triangles.
    vtkSetMacro(GenerateSelectionScalars, vtkTypeBool);
    vtkGetMacro(GenerateSelectionScalars, vtkTypeBool);
    vtkBooleanMacro(GenerateSelectionScalars, vtkTypeBool);
    /// Exchanges selected and other triangles. Distances stay.
    vtkSetMacro(InsideOut, vtkTypeBool);
    vtkGetMacro(InsideOut, vtkTypeBool);
    vtkBooleanMacro(InsideOut, vtkTypeBool);
    /// Joins the path from two shortest ways that keep to the loop, instead of step by step from point to point.
    vtkSetMacro(WeightedDijkstraApproach, bool);
    vtkGetMacro(WeightedDijkstraApproach, bool);
    vtkBooleanMacro(WeightedDijkstraApproach, bool);
    /// Takes the mesh points nearest to the loop's as the path, without ways between them.
    vtkSetMacro(PointIds, bool);
    vtkGetMacro(PointIds, bool);
    vtkBooleanMacro(PointIds, bool);
    vtkSetMacro(GenerateUnselectedOutput, vtkTypeBool);
    vtkGetMacro(GenerateUnselectedOutput, vtkTypeBool);
    vtkBooleanMacro(GenerateUnselectedOutput, vtkTypeBool);

    /// At least three points in order; the last one connects to the first.
    void SetLoop(vtkPoints* loop);
    vtkPoints* GetLoop() const { return m_loop; }

    enum { InsideSmallestRegion = 0, InsideLargestRegion = 1, InsideClosestPointRegion = 2 };
    vtkSetClampMacro(SelectionMode, int, InsideSmallestRegion, InsideClosestPointRegion);
    vtkGetMacro(SelectionMode, int);
    /// What the third mode selects.
    vtkSetVector3Macro(ClosestPoint, double);
    vtkGetVector3Macro(ClosestPoint, double);

    vtkMTimeType GetMTime() override;
    vtkPolyData* GetUnselectedOutput();
    /// The path on the mesh as one line.
    vtkPolyData* GetSelectionEdges();

protected:
    vtkSelectPolyData2();
    ~vtkSelectPolyData2() override;
    int RequestData(vtkInformation*, vtkInformationVector** inputs, vtkInformationVector* outputs) override;

private:
    vtkTypeBool GenerateSelectionScalars = 0, InsideOut = 0, GenerateUnselectedOutput = 0;
    bool WeightedDijkstraApproach = false, PointIds = false;
    int SelectionMode = InsideSmallestRegion;
    double ClosestPoint[3] = {0, 0, 0};
    vtkSmartPointer<vtkPoints> m_loop;
};
