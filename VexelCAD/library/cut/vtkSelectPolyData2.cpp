/*
 * Divides a triangle mesh along a loop. RequestData has trace_loop turn the loop into a path of
 * mesh points and sides_of_path tell on which side of it each triangle lies; SelectionMode decides
 * which side counts as selected. The result leaves in one of two forms: the whole mesh with
 * distances as scalars, or the selected triangles and, on request, the rest. Both forms keep the
 * points of the input and their order, so its point data still fits.
 */
#include "VexelCAD/library/cut/vtkSelectPolyData2.h"

#include <vtkCellArray.h>
#include <vtkCellData.h>
#include <vtkFloatArray.h>
#include <vtkObjectFactory.h>
#include <vtkPointData.h>

#include "VexelCAD/library/cut/loop_selection.h"
#include "VexelCAD/library/mesh/poly_copy.h"

vtkStandardNewMacro(vtkSelectPolyData2);

vtkSelectPolyData2::vtkSelectPolyData2() {
    SetNumberOfOutputPorts(3);
}
vtkSelectPolyData2::~vtkSelectPolyData2() = default;

// The smart pointer keeps the points alive. Setting the same object again doesn't mark the filter
// as changed.
void vtkSelectPolyData2::SetLoop(vtkPoints* loop) {
    if (m_loop == loop) return;
    m_loop = loop;
    Modified();
}

// Counts a change of the loop's points as a change of the filter; otherwise the pipeline would go
// on serving the result for the old loop.
vtkMTimeType vtkSelectPolyData2::GetMTime() {
    const vtkMTimeType own = Superclass::GetMTime();
    return m_loop ? std::max(own, m_loop->GetMTime()) : own;
}

vtkPolyData* vtkSelectPolyData2::GetUnselectedOutput() {
    return vtkPolyData::SafeDownCast(GetOutputDataObject(1));
}
vtkPolyData* vtkSelectPolyData2::GetSelectionEdges() {
    return vtkPolyData::SafeDownCast(GetOutputDataObject(2));
}

void vtkSelectPolyData2::PrintSelf(ostream& out, vtkIndent indent) {
    Superclass::PrintSelf(out, indent);
    // Indexed by SelectionMode, so the order must follow the enum; the clamp in the setter keeps
    // the index from 0 to 2.
    const char* const modes[] = {"InsideSmallestRegion", "InsideLargestRegion", "InsideClosestPointRegion"};
    const auto flag = [&](const char* name, bool on) { out << indent << name << ": " << (on ? "On\n" : "Off\n"); };
    flag("Generate Unselected Output", GenerateUnselectedOutput);
    out << indent << "Inside Mode: " << modes[SelectionMode] << "\n";
    out << indent << "Closest Point: (" << ClosestPoint[0] << ", " << ClosestPoint[1] << ", " << ClosestPoint[2]
        << ")\n";
    flag("Generate Selection Scalars", GenerateSelectionScalars);
    flag("Inside Out", InsideOut);
    if (m_loop)
        out << indent << "Loop of " << m_loop->GetNumberOfPoints() << "points defined\n";
    else
        out << indent << "Loop not defined\n";
}

int vtkSelectPolyData2::RequestData(vtkInformation*, vtkInformationVector** inputs, vtkInformationVector* outputs) {
    vtkPolyData* const input = vtkPolyData::GetData(inputs[0]);
    vtkPolyData *const output = vtkPolyData::GetData(outputs, 0), *const rest = vtkPolyData::GetData(outputs, 1),
                       *const edges = vtkPolyData::GetData(outputs, 2);
    // Comes before the checks, so that an early return leaves empty outputs and not those of the
    // last run.
    for (vtkPolyData* const part : {output, rest, edges}) part->Initialize();
    if (input->GetNumberOfPoints() < 1) {
        vtkErrorMacro("Input contains no points");
        return 1;
    }
    if (!m_loop || m_loop->GetNumberOfPoints() < 3) {
        vtkErrorMacro("Please define a loop with at least three points");
        return 1;
    }
    if (input->GetNumberOfPolys() < 1) {
        vtkErrorMacro("This filter operates on surface primitives");
        return 1;
    }
    vtkNew<xPolyData> mesh;
    mesh->SetPoints(input->GetPoints());
    mesh->SetPolys(input->GetPolys());
    const auto loop = ml::vtk::range::points(m_loop);
    using ml::cut::loop_path;
    // PointIds wins when both switches are on.
    const auto path = ml::cut::trace_loop(mesh, loop,
                                          PointIds                   ? loop_path::as_given
                                          : WeightedDijkstraApproach ? loop_path::weighted
                                                                     : loop_path::step_by_step);
    vtkNew<vtkCellArray> line;
    line->InsertNextCell(static_cast<int>(path.size()));
    for (const int id : path) line->InsertCellPoint(id);
    edges->SetPoints(mesh->GetPoints());
    edges->SetLines(line);

    // Stays -1 unless the mode names a triangle through ClosestPoint.
    int seed = -1;
    if (SelectionMode == InsideClosestPointRegion) {
        const auto found = mesh->polygon_tree()->closest(ml::vec3f(ml::vec3d(ClosestPoint)));
        seed = found.id;
    }
    std::vector<unsigned char> selected = ml::cut::sides_of_path(mesh, path, seed);
    // Turns side numbers into a flag. The smallest region is side 1; the other two modes take side
    // 0, so with InsideLargestRegion the sides 0, 1, 0 become 1, 0, 1.
    for (unsigned char& side : selected) side = side == (SelectionMode == InsideSmallestRegion ? 1 : 0);

    if (GenerateSelectionScalars) {
        const auto distances = ml::cut::signed_loop_distances(mesh, loop, path, selected);
        vtkNew<vtkFloatArray> scalars;
        scalars->SetNumberOfValues(static_cast<vtkIdType>(distances.size()));
        std::copy(distances.begin(), distances.end(), scalars->Begin());
        output->CopyStructure(mesh);
        vtkPointData* const data = output->GetPointData();
        // Must precede PassData: the input's active scalars stay behind, and the distances take
        // their place.
        data->CopyScalarsOff();
        data->PassData(input->GetPointData());
        data->SetScalars(scalars);
        output->GetCellData()->PassData(input->GetCellData());
        // Leaves before InsideOut and GenerateUnselectedOutput are read, so neither has an effect
        // on this form and the second output stays empty.
        return 1;
    }
    // Keeps all points, also those that no triangle of the part uses, since dropping some would
    // put the point data out of step.
    const auto write = [&](vtkPolyData* part, bool wanted) {
        std::vector<ml::triangle_ids> triangles;
        for (std::size_t i = 0; i < selected.size(); ++i)
            if ((selected[i] != 0) == wanted) triangles.push_back(mesh->Triangles()[i]);
        part->SetPoints(mesh->GetPoints());
        part->SetPolys(ml::vtk::memory::make_polys(triangles));
        part->GetPointData()->PassData(input->GetPointData());
    };
    write(output, !InsideOut);
    if (GenerateUnselectedOutput) write(rest, InsideOut);
    return 1;
}
