#pragma once

#include <vtkGraphGeodesicPath.h>
#include <vtkNew.h>
#include <vtkTimeStamp.h>

#include <functional>
#include <string>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

class vtkFloatArray;
class vtkIdList;

/// The shortest way along the edges of a triangle mesh between two of its points, as one line from the end back to the
/// start. The output is empty when no way leads there. Runs on one mesh share the table of its edges.
class xDijkstraGraphGeodesicPath : public vtkGraphGeodesicPath {
public:
    static xDijkstraGraphGeodesicPath* New();
    vtkTypeMacro(xDijkstraGraphGeodesicPath, vtkGraphGeodesicPath);
    void PrintSelf(ostream& out, vtkIndent indent) override;

    /// Ends the search at the end point; otherwise it goes on to measure the way to every point.
    vtkSetMacro(StopWhenEndReached, vtkTypeBool);
    vtkGetMacro(StopWhenEndReached, vtkTypeBool);
    vtkBooleanMacro(StopWhenEndReached, vtkTypeBool);
    /// Divides the length of an edge by the squared value of the point that it leads to, unless that is 0.
    vtkSetMacro(UseScalarWeights, vtkTypeBool);
    vtkGetMacro(UseScalarWeights, vtkTypeBool);
    vtkBooleanMacro(UseScalarWeights, vtkTypeBool);
    /// The point data to take the values from; null: the active scalars.
    void SetScalarsName(const char* name);

    /// Names points that the way enters only when there is no other. Asked at each run.
    std::function<std::vector<long long>()> RepelPathFromVertices;

    /// The points of the last way, the end first; none when there was no way.
    vtkIdList* GetIdList() { return m_path; }
    /// The cost of the way to each point; -1 where the search didn't get to.
    void GetCumulativeWeights(vtkFloatArray* weights);

protected:
    xDijkstraGraphGeodesicPath() = default;
    ~xDijkstraGraphGeodesicPath() override = default;
    int RequestData(vtkInformation*, vtkInformationVector** inputs, vtkInformationVector* outputs) override;

private:
    void Search(vtkPolyData* mesh, const std::vector<float>& values);

    vtkTypeBool StopWhenEndReached = 0, UseScalarWeights = 0;
    std::string m_scalarsName;
    vtkNew<vtkIdList> m_path;
    vtkTimeStamp m_built;
    ml::topology::point_point_connectivity m_neighbours;
    std::vector<float> m_costs;
    std::vector<int> m_before;
};
