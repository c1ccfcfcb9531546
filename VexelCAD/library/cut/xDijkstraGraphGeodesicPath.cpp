/*
 * Finds the cheapest way along mesh edges between two points by Dijkstra's method. RequestData
 * checks the input, refreshes the neighbour table and reads the optional weights. Search then
 * fills m_costs and m_before with one entry per point, and RequestData follows m_before back from
 * the end to build m_path and the output line. GetCumulativeWeights reads the costs of the latest
 * search, so it has to come after an update.
 */
#include "VexelCAD/library/cut/xDijkstraGraphGeodesicPath.h"

#include <vtkCellArray.h>
#include <vtkFloatArray.h>
#include <vtkIdList.h>
#include <vtkObjectFactory.h>
#include <vtkPointData.h>
#include <vtkPolyData.h>

#include <queue>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/views.h"

vtkStandardNewMacro(xDijkstraGraphGeodesicPath);

void xDijkstraGraphGeodesicPath::PrintSelf(ostream& out, vtkIndent indent) {
    Superclass::PrintSelf(out, indent);
    const auto line = [&](const char* name, bool on) { out << indent << name << ": " << (on ? "On\n" : "Off\n"); };
    line("StopWhenEndReached", StopWhenEndReached);
    line("UseScalarWeights", UseScalarWeights);
    line("RepelPathFromVertices", RepelPathFromVertices != nullptr);
}

// Null or an empty name selects the active scalars.
void xDijkstraGraphGeodesicPath::SetScalarsName(const char* name) {
    m_scalarsName = name ? name : "";
}

// Points that the search didn't reach have -1. If it stopped at the end point, some others hold a
// cost that might still have dropped.
void xDijkstraGraphGeodesicPath::GetCumulativeWeights(vtkFloatArray* weights) {
    if (!weights) return;
    weights->Initialize();
    weights->SetNumberOfValues(static_cast<vtkIdType>(m_costs.size()));
    std::copy(m_costs.begin(), m_costs.end(), weights->Begin());
}

int xDijkstraGraphGeodesicPath::RequestData(vtkInformation*, vtkInformationVector** inputs,
                                            vtkInformationVector* outputs) {
    vtkPolyData* const mesh = vtkPolyData::GetData(inputs[0]);
    vtkPolyData* const output = vtkPolyData::GetData(outputs);
    m_path->Reset();
    if (!mesh || !output || mesh->GetNumberOfPoints() == 0) return 0;
    const vtkIdType count = mesh->GetNumberOfPoints();
    if (StartVertex < 0 || StartVertex >= count || EndVertex < 0 || EndVertex >= count) {
        vtkErrorMacro("The mesh doesn't have the points to go between");
        return 0;
    }
    // The neighbour table depends on the mesh alone, so new end points or weights for an unchanged
    // mesh don't rebuild it.
    if (m_built < mesh->GetMTime()) {
        m_neighbours = {ml::vtk::range::triangles(mesh), ml::vtk::poly::compute_point_poly_connectivity(mesh)};
        m_built.Modified();
    }
    std::vector<float> values;
    if (UseScalarWeights) {
        vtkPointData* const data = mesh->GetPointData();
        vtkDataArray* const scalars =
            m_scalarsName.empty() ? data->GetScalars() : data->GetArray(m_scalarsName.c_str());
        if (!scalars || scalars->GetNumberOfTuples() < count) {
            vtkErrorMacro("The mesh doesn't have the values to weigh its edges with");
            return 0;
        }
        // Of arrays with several components, the first one counts.
        for (vtkIdType i = 0; i < count; ++i) values.push_back(static_cast<float>(scalars->GetComponent(i, 0)));
    }
    Search(mesh, values);

    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> lines;
    // The start has no predecessor, so equal ends need their own test and give a line of one
    // point. An end that wasn't reached gives an empty output, still with success.
    if (m_before[EndVertex] >= 0 || StartVertex == EndVertex) {
        // The ids run from the end to the start, and the output line has the same order.
        for (vtkIdType at = EndVertex; at != StartVertex; at = m_before[at]) m_path->InsertNextId(at);
        m_path->InsertNextId(StartVertex);
        lines->InsertNextCell(static_cast<int>(m_path->GetNumberOfIds()));
        for (vtkIdType i = 0; i < m_path->GetNumberOfIds(); ++i)
            lines->InsertCellPoint(points->InsertNextPoint(mesh->GetPoint(m_path->GetId(i))));
    }
    output->SetPoints(points);
    output->SetLines(lines);
    return 1;
}

void xDijkstraGraphGeodesicPath::Search(vtkPolyData* mesh, const std::vector<float>& values) {
    const auto points = ml::vtk::range::points(mesh);
    std::vector<unsigned char> blocked(points.size()), done(points.size());
    // The two ends are exempt, since a way must be able to leave and arrive. Ids outside the mesh
    // are ignored.
    if (RepelPathFromVertices)
        for (const long long id : RepelPathFromVertices())
            if (id >= 0 && id < static_cast<long long>(points.size()) && id != StartVertex && id != EndVertex)
                blocked[id] = 1;
    m_costs.assign(points.size(), -1);
    m_before.assign(points.size(), -1);
    using entry = std::pair<float, int>;
    std::priority_queue<entry, std::vector<entry>, std::greater<>> queue;
    m_costs[StartVertex] = 0;
    queue.push({0.f, static_cast<int>(StartVertex)});
    while (!queue.empty()) {
        const int at = queue.top().second;
        queue.pop();
        // A point is queued again whenever its cost drops; its cheapest entry comes first and the
        // others are skipped.
        if (std::exchange(done[at], 1)) continue;
        // Steps are never negative, so the cost of a point taken from the queue is final.
        if (at == EndVertex && StopWhenEndReached) break;
        if (m_neighbours.offsets.empty()) break;
        for (const int next : m_neighbours[at]) {
            if (done[next]) continue;
            float step = distance(points[at], points[next]);
            // The value of the point entered divides the length by its square: a length of 2 costs
            // 8 at 0.5 and 0.5 at 2. A value of 0 leaves the length as it is.
            if (!values.empty() && values[next] != 0) step /= values[next] * values[next];
            // Overrides the weight. Such a point is only very dear, so a way still leads through
            // it when there is no other.
            if (blocked[next]) step = 1e30f;
            const float cost = m_costs[at] + step;
            // -1 marks a point without a cost so far, which accepts whatever comes first.
            if (m_costs[next] >= 0 && m_costs[next] <= cost) continue;
            m_costs[next] = cost;
            m_before[next] = at;
            queue.push({cost, next});
        }
    }
}
