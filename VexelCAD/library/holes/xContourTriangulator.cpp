/*
 * Triangulates contours by working in a plane: TriangulateContours reads the lines, chooses a
 * normal, flattens the points to 2D, joins the lines to closed contours and fills those. Triangles
 * come back as positions in the flat list and are mapped to point ids, so the result uses the
 * original 3D points. RequestData runs this for the pipeline, and write_groups can hand out the
 * same contours as line meshes. TriangulatePolygon is a shorter way for a single loop and shares
 * only the normal and the flattening.
 */
#include "VexelCAD/library/holes/xContourTriangulator.h"

#include <vtkCellArray.h>
#include <vtkCellData.h>
#include <vtkIdList.h>
#include <vtkInformation.h>
#include <vtkInformationVector.h>
#include <vtkObjectFactory.h>
#include <vtkPointData.h>

#include "VexelCAD/library/holes/contours.h"
#include "VexelCAD/library/holes/fill_rings.h"

vtkStandardNewMacro(xContourTriangulator);

using namespace ml::holes;
using ml::vec3d;

namespace {

// Sums the cross products of a fan from the first point. The direction follows the winding and the
// length is twice the area: a unit square gives (0, 0, 2). A repeated closing point adds nothing,
// and points on one line give zero.
vec3d normal_of(const contour& c, vtkPoints* points) {
    vec3d sum;
    const vec3d first(points->GetPoint(c[0]));
    for (std::size_t i = 2; i < c.size(); ++i)
        sum += cross(vec3d(points->GetPoint(c[i - 1])) - first, vec3d(points->GetPoint(c[i])) - first);
    return sum;
}

std::vector<contour> read_lines(vtkPolyData* mesh, vtkIdType first, vtkIdType count) {
    std::vector<contour> lines;
    vtkNew<vtkIdList> ids;
    for (vtkIdType i = first; i < first + count && i < mesh->GetNumberOfLines(); ++i) {
        mesh->GetLines()->GetCellAtId(i, ids);
        lines.emplace_back(ids->begin(), ids->end());
    }
    return lines;
}

// Contours at even depth are outlines and start a group; those at odd depth are holes and join
// their direct parent. With three nested squares at depths 0, 1 and 2, the first two form one
// group and the innermost its own.
void write_groups(const std::vector<contour>& contours, std::span<const ml::plane::point> flat, vtkPoints* points,
                  std::vector<xPolyDataPtr>& groups) {
    const auto nested = nest_contours(contours, flat);
    for (int i = 0; i < static_cast<int>(contours.size()); ++i) {
        if (nested[i].depth % 2 != 0) continue;
        xPolyDataPtr group = MakePolyData();
        vtkNew<vtkPoints> own;
        vtkNew<vtkCellArray> lines;
        // Each group gets points of its own, numbered afresh from zero.
        const auto add = [&](const contour& c) {
            lines->InsertNextCell(static_cast<int>(c.size()));
            for (const int p : c) lines->InsertCellPoint(own->InsertNextPoint(points->GetPoint(p)));
        };
        add(contours[i]);
        for (int k = 0; k < static_cast<int>(contours.size()); ++k)
            if (nested[k].parent == i && nested[k].depth % 2 != 0) add(contours[k]);
        group->SetPoints(own);
        group->SetLines(lines);
        groups.push_back(std::move(group));
    }
}

}  // namespace

void xContourTriangulator::PrintSelf(ostream& os, vtkIndent indent) {
    Superclass::PrintSelf(os, indent);
    os << indent << "TriangulationError: " << TriangulationError << "\n";
    os << indent << "TriangulationErrorDisplay: " << (TriangulationErrorDisplay ? "On\n" : "Off\n");
}

int xContourTriangulator::RequestData(vtkInformation*, vtkInformationVector** input, vtkInformationVector* output) {
    vtkPolyData* const in = vtkPolyData::GetData(input[0]);
    vtkPolyData* const out = vtkPolyData::GetData(output);
    TriangulationError = 0;
    if (!in || !out || in->GetNumberOfLines() == 0) return 1;
    // Line cells are numbered after the vertex cells, so the first line has the number of vertices
    // as its id. The pipeline gets 1 even on failure; only TriangulationError tells.
    if (TriangulateContours(in, out, in->GetNumberOfVerts(), in->GetNumberOfLines(), nullptr, {}, false)) return 1;
    TriangulationError = 1;
    if (TriangulationErrorDisplay) vtkErrorMacro(<< "Triangulation failed, output might have holes.");
    return 1;
}

int xContourTriangulator::TriangulateContours(vtkPolyData* contours, vtkPolyData* output, vtkIdType firstLine,
                                              vtkIdType lineCount, const double* normal,
                                              const std::function<std::vector<xPolyDataPtr>&()>& contourGroups,
                                              bool planar) {
    if (!contours || lineCount <= 0 || contours->GetNumberOfPoints() == 0) return 0;
    vtkPoints* const points = contours->GetPoints();
    const std::vector<contour> lines = read_lines(contours, firstLine - contours->GetNumberOfVerts(), lineCount);

    // Stays in use when no line spans an area.
    vec3d up(0, 0, 1);
    if (!planar && normal) up = vec3d(normal);
    if (!planar && !normal) {
        // Whole loops tell the plane; without any the lines do, as if they were closed.
        for (const bool loops : {true, false}) {
            // The line with the largest area decides. A loop needs more than three ids, as a
            // triangle with its closing point has four.
            vec3d largest;
            for (const contour& line : lines)
                if (!loops || (line.size() > 3 && line.front() == line.back()))
                    if (const vec3d n = normal_of(line, points); length2(n) > length2(largest)) largest = n;
            if (length2(largest) > 0) {
                up = largest;
                break;
            }
        }
    }
    flat_frame frame(up, vec3d(points->GetPoint(0)));
    // Fixed axes keep x and y as they are, whatever axes the frame chose.
    if (planar) {
        frame.x = {1, 0, 0};
        frame.y = {0, 1, 0};
    }
    // Every point is flattened, used or not, so contour ids index this list directly.
    std::vector<ml::plane::point> flat(points->GetNumberOfPoints());
    for (std::size_t i = 0; i < flat.size(); ++i)
        flat[i] = frame.flatten(vec3d(points->GetPoint(static_cast<vtkIdType>(i))));

    const std::vector<contour> closed = assemble_contours(lines, flat);
    int found = 1;
    if (output) {
        std::vector<ml::plane::point> used;
        std::vector<ml::plane::segment> sides;
        std::vector<int> ids;
        for (const contour& c : closed) {
            // `used` and `ids` grow together. Contours of 4 and 3 points take the positions 0 to 3
            // and 4 to 6, so a triangle corner at 5 is the second point of the second contour.
            const int first = static_cast<int>(ids.size());
            for (const int p : c) {
                ids.push_back(p);
                used.push_back(flat[p]);
            }
            add_ring(sides, first, static_cast<int>(ids.size()));
        }
        // With a given normal the winding decides what is filled, otherwise the nesting does.
        auto triangles = fill_rings(used, sides, normal ? ml::plane::keep::wound : ml::plane::keep::inside);
        for (auto& t : triangles)
            for (int& p : t) p = ids[p];
        found = triangles.empty() ? 0 : 1;
        if (found) {
            // A deep copy keeps the output from sharing points with the contours. Old point and
            // cell data would not fit the new triangles, so they are cleared.
            vtkNew<vtkPoints> own;
            own->DeepCopy(points);
            output->GetPointData()->Initialize();
            output->GetCellData()->Initialize();
            output->SetPoints(own);
            output->SetPolys(make_polys(triangles));
        }
    }
    if (contourGroups) write_groups(closed, flat, points, contourGroups());
    return found;
}

// Polygons with fewer than three ids or without area count as done: 1, and nothing is appended.
int xContourTriangulator::TriangulatePolygon(vtkIdList* polygon, vtkPoints* points, vtkCellArray* triangles) {
    if (!polygon || !points || !triangles || polygon->GetNumberOfIds() < 3) return 1;
    const contour ids(polygon->begin(), polygon->end());
    const vec3d up = normal_of(ids, points);
    if (length2(up) == 0) return 1;
    const flat_frame frame(up, vec3d(points->GetPoint(ids[0])));
    std::vector<ml::plane::point> flat;
    for (const int p : ids) flat.push_back(frame.flatten(vec3d(points->GetPoint(p))));
    ml::plane::triangulation t;
    const ml::plane::outcome result = t.run_polygon(flat);
    if (result == ml::plane::outcome::flat) return 1;
    // Triangles are appended only after success, so a failure leaves the caller's array as it was.
    if (result != ml::plane::outcome::ok) return 0;
    for (const auto& [a, b, c] : t.triangles()) {
        const vtkIdType corners[3] = {ids[a], ids[b], ids[c]};
        triangles->InsertNextCell(3, corners);
    }
    return 1;
}
