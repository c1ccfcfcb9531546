/*
 * Loads a mesh from the bytes of a PLY file. The header gives the elements, and one Records object
 * finds their records in that same order, while vertices and faces are read in parallel into
 * arrays. MakeMesh joins the two and Finish checks the result. Only then are texture coordinates
 * that belong to the corners of faces moved to points, because this walks through the triangles
 * and relies on their order. Any step that fails ends the load with an error.
 */
#include <vtkFloatArray.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/plyRecords.h"
#include "VexelCAD/io/meshes/polygons.h"
#include "VexelCAD/io/meshes/textures.h"
#include "VexelCAD/library/mesh/poly_copy.h"

namespace xFileUtils {
namespace {

using ply::Element;
using ply::Records;
using ply::Type;
using vtkFloats = vtkSmartPointer<vtkFloatArray>;

/// Colours as fractions would all be black as bytes.
unsigned char ToByte(double value, Type type) {
    // Float and Double are the last types, so integers are left as they are. A fraction of 0.5
    // becomes 127.5 and is stored as 127, and an integer of 300 is held at 255.
    if (type >= Type::Float) value *= 255;
    return static_cast<unsigned char>(std::clamp(value, 0., 255.));
}

struct Vertices {
    vtkSmartPointer<vtkPoints> points;
    vtkFloats texture;                             ///< null without
    vtkSmartPointer<vtkUnsignedCharArray> colors;  ///< null without
};

// Fills the arrays through two tables with an entry for each property, made once, so that no names
// are compared while records are read. The element must have x, y and z. Nothing is returned when
// a record is damaged.
std::optional<Vertices> ReadVertices(const Element& element, const Records& records) {
    Vertices vertices{MakePoints(element.count), nullptr, nullptr};
    const auto points = ml::vtk::range::points(vertices.points);
    // Where each property of a record goes; null when it isn't wanted.
    std::vector<std::pair<float*, int>> numbers(element.properties.size());
    std::vector<std::pair<unsigned char*, int>> bytes(element.properties.size());
    const auto send = [&](auto& targets, std::initializer_list<std::string_view> names, auto* to) {
        // Each name starts one value after the name before it and steps by their number: v of
        // vertex 5 lands at 1 + 5 * 2 = 11. The names must be known to exist, as the -1 of Find
        // would be no valid index.
        for (const std::string_view name : names) targets[element.Find(name)] = {to++, static_cast<int>(names.size())};
    };
    // Without vertices there is no first point to take an address from.
    if (element.count > 0) send(numbers, {"x", "y", "z"}, points[0].data());
    for (const auto& [u, v] : {std::pair("u", "v"), {"s", "t"}, {"texture_u", "texture_v"}}) {
        // The first pair of names that the element has wins.
        if (vertices.texture || !element.Has({u, v})) continue;
        vertices.texture = MakeArray<vtkFloatArray>(xArrayNames::Texture2DCoordinates, 2, element.count);
        send(numbers, {u, v}, vertices.texture->GetPointer(0));
    }
    if (element.Has({"red", "green", "blue"})) {
        const bool alpha = element.Has({"alpha"});
        // The number of components must equal the number of names sent below, which is the step
        // from one vertex to the next.
        vertices.colors = MakeArray<vtkUnsignedCharArray>(xArrayNames::Colors, alpha ? 4 : 3, element.count);
        if (alpha)
            send(bytes, {"red", "green", "blue", "alpha"}, vertices.colors->GetPointer(0));
        else
            send(bytes, {"red", "green", "blue"}, vertices.colors->GetPointer(0));
    }
    // Set from many threads, and only ever to false.
    std::atomic<bool> good{true};
    ml::alg::parallel_for(static_cast<long>(element.count), [&](long i) {
        ply::Values record = records.At(i);
        record.Each(element, [&](int property, double value, long long) {
            // Record i writes only to the places of vertex i, so the threads need no lock.
            if (const auto [to, step] = numbers[property]; to) to[i * step] = static_cast<float>(value);
            if (const auto [to, step] = bytes[property]; to)
                to[i * step] = ToByte(value, element.properties[property].type);
        });
        if (!record.Good()) good = false;
    });
    if (!good) return {};
    // Alpha stands for nothing in files of scanners.
    if (vertices.colors && vertices.colors->GetNumberOfComponents() == 4) vertices.colors->FillComponent(3, 255);
    return vertices;
}

struct Faces {
    std::vector<Polygons> polygons;
    vtkFloats texture;  ///< six values a triangle; null without
};

// Reads the corners of each face and, where there are any, its texture coordinates. The element
// must have `vertex_indices`.
std::optional<Faces> ReadFaces(const Element& element, const Records& records) {
    const int ids = element.Find("vertex_indices"), texture = element.Find("texcoord");
    Faces faces;
    if (texture >= 0) {
        // Three corners with two values each. A face whose list is shorter keeps zeros in the
        // rest.
        faces.texture = MakeArray<vtkFloatArray>("", 6, element.count);
        faces.texture->Fill(0);
    }
    float* const coordinates = faces.texture ? faces.texture->GetPointer(0) : nullptr;
    auto polygons = ReadPolygons(element.count, [&](long i, Polygons& to) {
        ply::Values record = records.At(i);
        record.Each(element, [&](int property, double value, long long place) {
            // An id that doesn't fit an int, or isn't a number, becomes -1, so the face keeps its
            // number of corners and the cast stays defined.
            if (property == ids) to.corners.push_back(value >= 0 && value < 2147483648. ? static_cast<int>(value) : -1);
            // Value 3 of face 2 goes to 6 * 2 + 3 = 15. Longer lists are cut at six, or they would
            // run into the next face.
            if (property == texture && place < 6) coordinates[6 * i + place] = static_cast<float>(value);
        });
        // Every record must end its face, or its corners would be counted with the next one's.
        to.End();
        return record.Good();
    });
    if (!polygons) return {};
    faces.polygons = std::move(*polygons);
    const bool triangles = std::all_of(faces.polygons.begin(), faces.polygons.end(),
                                       [](const Polygons& piece) { return piece.ends.empty(); });
    // Rows of six match triangles only while each face is one. A face with four corners is cut in
    // two, and all later rows would belong to the wrong triangle.
    if (!triangles) faces.texture = nullptr;
    return faces;
}

/// One coordinate for each point: that of the first triangle which has one for it.
void ShareTexture(xPolyData* mesh, const float* corners) {
    const auto texture = MakeArray<vtkFloatArray>(xArrayNames::Texture2DCoordinates, 2,
                                                  static_cast<std::size_t>(mesh->GetNumberOfPoints()));
    // Points that no triangle uses keep 0, 0.
    texture->Fill(0);
    std::vector<bool> known(static_cast<std::size_t>(mesh->GetNumberOfPoints()));
    for (const ml::triangle_ids& triangle : mesh->Triangles())
        for (const long long id : triangle) {
            if (!known[id]) texture->SetTypedTuple(id, corners);
            known[id] = true;
            // Moves on for known points too, to stay in step with the triangles. With triangles 0,
            // 1, 2 and 0, 2, 3, point 3 gets values 10 and 11.
            corners += 2;
        }
    mesh->GetPointData()->SetTCoords(texture);
}

/// Gives every triangle points of its own.
xPolyDataPtr SplitByTexture(xPolyData* mesh, const float* corners) {
    // Triangle i gets the points 3i to 3i + 2, so triangle 2 has 6, 7 and 8. Points on a seam can
    // thus have a different coordinate in each triangle.
    const auto triangles = mesh->Triangles();
    const auto points = MakePoints(3 * triangles.size());
    const auto from = mesh->Points(), to = ml::vtk::range::points(points);
    const auto polys = ml::vtk::memory::make_uninitialized_polys(static_cast<long long>(triangles.size()));
    const auto fresh = ml::vtk::range::triangles(polys);
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        for (int corner = 0; corner < 3; ++corner) to[3 * i + corner] = from[triangles[i][corner]];
        fresh[i] = {3 * i, 3 * i + 1, 3 * i + 2};
    });
    const auto texture = MakeArray<vtkFloatArray>(xArrayNames::Texture2DCoordinates, 2, to.size());
    // The new points follow the order of the corners, so the values fit without any sorting.
    std::copy_n(corners, 2 * to.size(), texture->GetPointer(0));
    xPolyDataPtr split = MakePolyData();
    split->SetPoints(points);
    split->SetPolys(polys);
    split->GetPointData()->SetTCoords(texture);
    return split;
}

QString TextureName(const QStringList& comments) {
    for (const QString& comment : comments)
        if (comment.startsWith("TextureFile")) return comment.section(' ', 1);
    return {};
}

}  // namespace

// `folder` is passed on for finding the texture's picture. `weld` keeps shared points at the price
// of one texture coordinate for each.
Result<MeshFile> LoadPLYFromStreamData(Bytes file, const QString& folder, bool weld) {
    const std::string_view text(file.data(), file.size());
    const Result<ply::Header> header = ply::ReadHeader(text);
    if (!header) return tl::unexpected(header.error());
    std::optional<Vertices> vertices;
    std::optional<Faces> faces;
    Records records(*header, text);
    for (const Element& element : header->elements) {
        // Needed for elements that aren't used as well, since the next one begins where this one
        // ends.
        if (!records.Next(element)) return Damaged("it ends too early");
        const bool isVertex = element.name == "vertex" && element.Has({"x", "y", "z"});
        const bool isFace = element.name == "face" && element.Has({"vertex_indices"});
        if (isVertex) vertices = ReadVertices(element, records);
        if (isFace) faces = ReadFaces(element, records);
        if ((isVertex && !vertices) || (isFace && !faces)) return Damaged("a value isn't a number");
    }
    if (!vertices || !faces) return Damaged("it holds no triangles");

    xPolyDataPtr mesh = MakeMesh(vertices->points, faces->polygons);
    const bool hasTexture = vertices->texture || faces->texture;
    const QString name = hasTexture ? TextureName(header->comments) : QString();
    if (vertices->texture) mesh->GetPointData()->SetTCoords(vertices->texture);
    // Colours are left out when the header names a picture for the coordinates.
    if (vertices->colors && name.isEmpty()) mesh->GetPointData()->AddArray(vertices->colors);
    // Only a sound mesh can be walked through.
    Result<MeshFile> result = Finish(std::move(mesh), false);
    if (!result) return result;
    // The rows still fit only if the mesh has as many triangles as the file had faces. Without a
    // texture the -1 never matches, as a count isn't negative.
    const bool asRead =
        result->mesh->GetNumberOfPolys() * 6 == (faces->texture ? faces->texture->GetNumberOfValues() : -1);
    if (!vertices->texture && asRead) {
        if (weld)
            ShareTexture(result->mesh.get(), faces->texture->GetPointer(0));
        else
            result->mesh = SplitByTexture(result->mesh.get(), faces->texture->GetPointer(0));
    }
    if (!name.isEmpty()) result->texture = LoadTexture(name, folder);
    return result;
}

}  // namespace xFileUtils
