/*
 * Chains lines greedily: starting from one line, it repeatedly appends the remaining line with an
 * end nearest to the end of the chain, reversed if needed. It works on copies of the ids and
 * replaces the mesh's lines at the end; points stay where they are.
 */
#include "VexelCAD/library/curves/meshes/OrderCurves.h"

#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

void OrderCurves(xPolyData* mesh) {
    const auto lines = mesh->Lines();
    const auto points = mesh->Points();
    if (points.empty() || lines.size() < 2) return;
    std::vector<std::vector<long long>> left, row;
    for (int i = 0; i < lines.size(); ++i)
        if (!lines[i].empty()) left.emplace_back(lines[i].begin(), lines[i].end());
    const auto take = [&](auto line) {
        row.push_back(std::move(*line));
        left.erase(line);
    };
    const auto first = std::find_if(left.begin(), left.end(), [](const auto& line) { return line[0] == 0; });
    if (!left.empty()) take(first == left.end() ? left.begin() : first);
    while (!left.empty()) {
        const long long end = row.back().back();
        // Where places say nothing, neighbouring numbers do.
        const auto gap = [&](long long id) {
            // Pairs compare by distance first, then by id. If the chain ends at point 4 and points
            // 5 and 9 lie in the same place, 5 wins with a difference of 1 against 5.
            return std::pair(distance2(points[id], points[end]), std::abs(id - end));
        };
        const auto nearest = std::min_element(left.begin(), left.end(), [&](const auto& a, const auto& b) {
            return std::min(gap(a.front()), gap(a.back())) < std::min(gap(b.front()), gap(b.back()));
        });
        // The comparison is strict, so a closed line, whose two ends are equal, keeps its
        // direction.
        if (gap(nearest->back()) < gap(nearest->front())) std::reverse(nearest->begin(), nearest->end());
        take(nearest);
    }
    vtkNew<vtkCellArray> cells;
    for (const auto& line : row) cells->InsertNextCell(static_cast<vtkIdType>(line.size()), line.data());
    mesh->SetLines(cells);
}

}  // namespace xMeshLibrary
