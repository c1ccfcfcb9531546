/*
 * Converts between a mesh's lines and curves that own their points. Closing is a repeated id in a
 * line but a flag in a curve, so reading drops the last id and writing adds it again.
 */
#include "VexelCAD/library/curves/meshes/line_cells.h"

#include "VexelCAD/library/curves/points/write.h"

namespace ml::vtk::line_cells {

curve read(std::span<const vec3f> points, std::span<const long long> line) {
    curve c;
    c.closed = !line.empty() && line.front() == line.back();
    // The flag counts as 1 in the subtraction: ids 4, 5, 6, 4 give three points and a closed
    // curve. The ids must be valid indices into points.
    for (const long long id : line.first(line.size() - c.closed)) c.points.push_back(points[id]);
    return c;
}

std::vector<curve> read(xPolyData* mesh) {
    std::vector<curve> curves;
    if (!mesh || !mesh->HasPoints()) return curves;
    const auto lines = mesh->Lines();
    for (int i = 0; i < lines.size(); ++i) curves.push_back(read(mesh->Points(), lines[i]));
    return curves;
}

void write(std::span<const curve> curves, xPolyData* mesh) {
    std::vector<vec3f> all;
    vtkNew<vtkCellArray> lines;
    for (const curve& c : curves) {
        if (c.points.empty()) continue;
        const vtkIdType first = static_cast<vtkIdType>(all.size()), count = static_cast<vtkIdType>(c.points.size());
        // The size must match the ids inserted next. A closed curve of three points after an open
        // one of two becomes 2, 3, 4, 2, announced as four.
        lines->InsertNextCell(static_cast<int>(count) + c.closed);
        for (vtkIdType i = 0; i < count; ++i) lines->InsertCellPoint(first + i);
        if (c.closed) lines->InsertCellPoint(first);
        all.insert(all.end(), c.points.begin(), c.points.end());
    }
    vtkNew<vtkPoints> points;
    write_points(all, points);
    mesh->InitializeMesh();
    mesh->SetPoints(points);
    mesh->SetLines(lines);
}

}  // namespace ml::vtk::line_cells
