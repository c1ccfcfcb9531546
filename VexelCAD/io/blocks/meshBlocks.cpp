/*
 * Turns meshes, polylines and bare points into flat blocks and back. A block is a count and the
 * points as 3 floats each, then, for a mesh or lines, a count and the cells, and on request a
 * mesh's colors. The mesh and line readers first walk through the whole block and build the new
 * cells apart from the mesh, checking the point ids; only then do they change the mesh, points
 * first and cells after them. A block without points leaves the mesh its own, and the ids are
 * checked against those.
 */
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/blocks/StreamData.h"
#include "VexelCAD/io/blocks/cursor.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xFileUtils {
namespace {

constexpr std::size_t kPoint = 3 * sizeof(float), kTriangle = 4 * sizeof(long long);

/// A triangle as files hold it: the number of its points comes first.
using Record = std::array<long long, 4>;

// Gives the colors only if there are 3 or 4 bytes for each point, else null. The size function and
// the writer both ask here, so they agree on whether colors go into the block.
vtkUnsignedCharArray* Colors(xPolyData* mesh) {
    auto* const colors = vtkArrayDownCast<vtkUnsignedCharArray>(mesh->GetPointData()->GetArray(xArrayNames::Colors));
    if (!colors || colors->GetNumberOfTuples() != mesh->GetNumberOfPoints() || !mesh->HasPoints()) return nullptr;
    return colors->GetNumberOfComponents() == 3 || colors->GetNumberOfComponents() == 4 ? colors : nullptr;
}

void SetPoints(xPolyData* mesh, Bytes coordinates) {
    // vtkPoints holds floats by default, so the bytes fit as they are.
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(static_cast<vtkIdType>(coordinates.size() / kPoint));
    CopyBytes(coordinates.data(), coordinates.size(), points->GetVoidPointer(0));
    if (points->GetNumberOfPoints() < mesh->GetNumberOfPoints()) {
        // The old cells may name points that are gone now.
        mesh->ResetPolys();
        mesh->ResetLines();
    }
    mesh->SetPoints(points);
}

/// Null when one isn't a triangle of the points there are.
vtkSmartPointer<vtkCellArray> MakeTriangles(Bytes records, long long pointCount) {
    const long count = static_cast<long>(records.size() / kTriangle);
    // The cells start uninitialized. Each is filled below even if it is bad, and the whole array
    // is dropped when one was.
    const auto cells = ml::vtk::memory::make_uninitialized_polys(count);
    const auto triangles = ml::vtk::range::triangles(cells);
    const bool sound = ml::alg::parallel_reduce(
        count, true,
        [&](long begin, long end, bool good) {
            for (long i = begin; i < end; ++i) {
                Record record;
                // Copied out since a record may lie unaligned: after a single point the records
                // begin at byte 28 of the block, no multiple of 8.
                std::memcpy(&record, records.data() + i * kTriangle, kTriangle);
                good = good && record[0] == 3;
                for (int corner = 0; corner < 3; ++corner) {
                    const long long id = triangles[i][corner] = record[corner + 1];
                    good = good && id >= 0 && id < pointCount;
                }
            }
            return good;
        },
        [](bool a, bool b) { return a && b; });
    return sound ? cells : nullptr;
}

}  // namespace

long long LoadPolyDataToStreamDataSize(xPolyData* mesh, bool withColors) {
    const auto points = mesh->Points().size(), triangles = mesh->Triangles().size();
    // 4 points and 4 triangles take 16 + 48 + 128 = 192 bytes. Colors of 3 components add 4 + 12,
    // which makes 208.
    std::size_t size = 2 * sizeof(long long) + kPoint * points + kTriangle * triangles;
    if (withColors) {
        vtkUnsignedCharArray* const colors = Colors(mesh);
        size += sizeof(int) + (colors ? static_cast<std::size_t>(colors->GetNumberOfValues()) : 0);
    }
    return static_cast<long long>(size);
}

long long LoadPolyDataToStreamData(ml::buffer<char>& block, xPolyData* mesh, bool withColors) {
    block.resize(static_cast<std::size_t>(LoadPolyDataToStreamDataSize(mesh, withColors)));
    WriteCursor out(block.data());
    const auto points = mesh->Points();
    out.Put<long long>(static_cast<long long>(points.size()));
    out.Put(points.data(), kPoint * points.size());
    const auto triangles = mesh->Triangles();
    out.Put<long long>(static_cast<long long>(triangles.size()));
    // Leaves room for all records, so that the tasks can write each at its own index in any order.
    char* const records = out.Skip(kTriangle * triangles.size());
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        const Record record{3, triangles[i][0], triangles[i][1], triangles[i][2]};
        std::memcpy(records + i * kTriangle, &record, kTriangle);
    });
    if (withColors) {
        vtkUnsignedCharArray* const colors = Colors(mesh);
        // Written as 0 when there are no colors, because a reader with the flag set takes this
        // number in any case.
        out.Put<int>(colors ? colors->GetNumberOfComponents() : 0);
        if (colors) out.Put(colors->GetPointer(0), static_cast<std::size_t>(colors->GetNumberOfValues()));
    }
    return static_cast<long long>(block.size());
}

bool LoadPolyDataFromStreamData(Bytes block, xPolyData* mesh, bool withColors, std::size_t* used) {
    ReadCursor in(block);
    // Fails when the rest of the block can't hold so many points. From then on the cursor yields
    // zeros and empty spans, so the single check after the last part is enough.
    const long long pointCount = in.Count<long long>(kPoint);
    const Bytes coordinates = in.Take(pointCount, kPoint);
    const long long triangleCount = in.Count<long long>(kTriangle);
    const Bytes records = in.Take(triangleCount, kTriangle);
    const int components = withColors ? in.Get<int>() : 0;
    const Bytes colors = components == 3 || components == 4 ? in.Take(pointCount, components) : Bytes();
    if (!in.Good()) return false;

    vtkSmartPointer<vtkCellArray> triangles;
    if (triangleCount > 0) {
        // Done before the mesh is touched, so that a bad id leaves it as it was.
        triangles = MakeTriangles(records, pointCount > 0 ? pointCount : mesh->GetNumberOfPoints());
        if (!triangles) return false;
    }
    // Has to come before SetPolys, since it removes the mesh's cells when the points get fewer.
    if (pointCount > 0) SetPoints(mesh, coordinates);
    if (!colors.empty()) {
        vtkNew<vtkUnsignedCharArray> array;
        array->SetName(xArrayNames::Colors);
        array->SetNumberOfComponents(components);
        array->SetNumberOfTuples(pointCount);
        CopyBytes(colors.data(), colors.size(), array->GetPointer(0));
        mesh->GetPointData()->AddArray(array);
    }
    if (triangles) mesh->SetPolys(triangles);
    return in.Finish(used);
}

long long LoadLinesDataToStreamData(ml::buffer<char>& block, xPolyData* mesh) {
    const auto points = mesh->Points();
    const auto lines = mesh->Lines();
    // Each line takes one number for its length and one for each id: lines of 3 and 2 points need
    // 7 numbers, 56 bytes.
    const std::size_t values = static_cast<std::size_t>(lines.size()) + lines.ids().size();
    block.resize(2 * sizeof(long long) + kPoint * points.size() + sizeof(long long) * values);
    WriteCursor out(block.data());
    out.Put<long long>(static_cast<long long>(points.size()));
    out.Put(points.data(), kPoint * points.size());
    out.Put<long long>(lines.size());
    for (int i = 0; i < lines.size(); ++i) {
        const auto ids = lines[i];
        out.Put<long long>(static_cast<long long>(ids.size()));
        // The ids go out as they are, so vtkIdType has to be 64 bits wide, as the block size
        // assumes.
        out.Put(ids.data(), ids.size_bytes());
    }
    return static_cast<long long>(block.size());
}

bool LoadLinesDataFromStreamData(Bytes block, xPolyData* mesh, std::size_t* used) {
    ReadCursor in(block);
    const long long pointCount = in.Count<long long>(kPoint);
    const Bytes coordinates = in.Take(pointCount, kPoint);
    const long long lineCount = in.Count<long long>(sizeof(long long));
    const long long known = pointCount > 0 ? pointCount : mesh->GetNumberOfPoints();
    vtkNew<vtkCellArray> lines;
    std::vector<vtkIdType> ids;
    for (long long i = 0; i < lineCount && in.Good(); ++i) {
        // The length is read first, then the ids. A length that can't be true becomes 0, Take
        // returns nothing and the loop ends through Good.
        const Bytes line = in.Take(in.Count<long long>(sizeof(long long)), sizeof(long long));
        ids.resize(line.size() / sizeof(long long));
        if (!ids.empty()) std::memcpy(ids.data(), line.data(), line.size());
        if (std::any_of(ids.begin(), ids.end(), [&](vtkIdType id) { return id < 0 || id >= known; })) return false;
        lines->InsertNextCell(static_cast<vtkIdType>(ids.size()), ids.data());
    }
    if (!in.Good()) return false;
    if (pointCount > 0) SetPoints(mesh, coordinates);
    // Lines that name no points don't replace those of the mesh.
    if (lines->GetNumberOfConnectivityIds() > 0) mesh->SetLines(lines);
    return in.Finish(used);
}

long long LoadPointsToStreamData(ml::buffer<char>& block, vtkPoints* points) {
    const long long count = points ? points->GetNumberOfPoints() : 0;
    block.resize(sizeof(long long) + kPoint * static_cast<std::size_t>(count));
    WriteCursor out(block.data());
    out.Put(count);
    // Without a direct view the points are fetched one by one as doubles and narrowed to float, so
    // the block has 12 bytes a point either way.
    if (const auto all = ml::vtk::range::points(points); !all.empty()) {
        out.Put(all.data(), all.size_bytes());
        return static_cast<long long>(block.size());
    }
    for (long long i = 0; i < count; ++i) {
        const double* const point = points->GetPoint(i);
        for (int axis = 0; axis < 3; ++axis) out.Put(static_cast<float>(point[axis]));
    }
    return static_cast<long long>(block.size());
}

bool LoadPointsFromStreamData(Bytes block, vtkPoints* points, std::size_t* used) {
    ReadCursor in(block);
    const long long count = in.Count<long long>(kPoint);
    const Bytes coordinates = in.Take(count, kPoint);
    if (in.Good() && count > 0) {
        // Points of doubles would have 24 bytes each and not match the block, so the type is set
        // before memory is taken.
        points->SetDataTypeToFloat();
        points->SetNumberOfPoints(count);
        CopyBytes(coordinates.data(), coordinates.size(), points->GetVoidPointer(0));
        points->Modified();
    }
    return in.Finish(used);
}

}  // namespace xFileUtils
