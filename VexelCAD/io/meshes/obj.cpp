/*
 * Turns the text of an OBJ file into a finished mesh with a texture or colours. The parsed model
 * first yields its materials, which decide the path. With textures, or with material colours and
 * no point colours, a Splitter goes through the pieces in file order and copies points whose look
 * differs between triangles. Otherwise the polygons are used directly with the file's point
 * colours. Both paths then share the finishing, the removal of unused points and the scaling.
 */
#include <vtkFloatArray.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/objMaterials.h"
#include "VexelCAD/io/meshes/objModel.h"
#include "VexelCAD/library/mesh/poly_copy.h"

namespace xFileUtils {
namespace {

using obj::Look;
using obj::Materials;
using obj::Model;
using obj::Piece;

/// Gives points that look different from different triangles a copy for each look.
class Splitter {
public:
    Splitter(const Model& model, const Materials& materials, bool firstLookOnly)
        : m_model(model), m_materials(materials), m_firstLookOnly(firstLookOnly) {}

    // Pieces have to be added in file order, because the material in use at the end of one still
    // holds at the start of the next. An error leaves a half-filled triangle behind, so the
    // Splitter can't be used after it.
    Status Add(const Piece& piece) {
        const auto places = ml::vtk::range::points(m_model.points);
        auto next = piece.materials.begin();
        for (const auto& triangle : CutIntoTriangles(piece.polygons, places)) {
            // Moves on to the material that holds at this triangle's first corner, which relies on
            // triangles coming in the order of the polygons. With materials at corners 0 and 6,
            // triangles starting at 0 and 3 get the first and one starting at 6 the second. Of
            // several at the same corner the last one wins.
            for (; next != piece.materials.end() && next->first <= triangle[0]; ++next) Use(next->second);
            ml::triangle_ids& ids = m_triangles.emplace_back();
            for (std::size_t k = 0; k < 3; ++k) {
                const int point = piece.polygons.corners[triangle[k]];
                if (point < 0 || point >= static_cast<int>(places.size()))
                    return Damaged("triangles name points that don't exist");
                ids[k] = CopyOf(point, piece.coordinateIds[triangle[k]]);
            }
        }
        // Materials named after the last triangle matter to the next piece.
        for (; next != piece.materials.end(); ++next) Use(next->second);
        return {};
    }

    xPolyDataPtr Mesh() const {
        const auto places = ml::vtk::range::points(m_model.points);
        const auto points = MakePoints(m_copies.size());
        const auto to = ml::vtk::range::points(points);
        for (std::size_t i = 0; i < to.size(); ++i) to[i] = places[m_copies[i].point];
        xPolyDataPtr mesh = MakePolyData();
        mesh->SetPoints(points);
        mesh->SetPolys(ml::vtk::memory::make_polys(m_triangles));
        if (m_materials.HasTextures())
            mesh->GetPointData()->SetTCoords(Coordinates());
        else
            AddColors(mesh.get(), Colors());
        return mesh;
    }

private:
    struct Copy {
        int point, coordinate, look;
        int next;  ///< another copy of the same point; -1 at the end
    };

    void Use(const std::string& material) {
        const auto [entry, isNew] = m_places.try_emplace(material, static_cast<int>(m_looks.size()));
        if (isNew) m_looks.push_back(m_materials.Of(material));
        m_look = entry->second;
    }

    // Walks the chain of copies that starts in m_first and returns the one with the same
    // coordinate and look, or appends a new one. With m_firstLookOnly any copy will do, so a point
    // keeps the look of the first triangle that names it.
    int CopyOf(int point, int coordinate) {
        int* link = &m_first[point];
        for (; *link >= 0; link = &m_copies[*link].next) {
            const Copy& copy = m_copies[*link];
            if (m_firstLookOnly || (copy.coordinate == coordinate && copy.look == m_look)) return *link;
        }
        // The link has to be set before push_back, which can move m_copies and leave `link`
        // dangling.
        const int id = *link = static_cast<int>(m_copies.size());
        m_copies.push_back({point, coordinate, m_look, -1});
        return id;
    }

    vtkSmartPointer<vtkFloatArray> Coordinates() const {
        const auto array = MakeArray<vtkFloatArray>(xArrayNames::Texture2DCoordinates, 2, m_copies.size());
        const auto count = static_cast<int>(m_model.coordinates.size());
        for (std::size_t i = 0; i < m_copies.size(); ++i) {
            const Copy& copy = m_copies[i];
            std::array<float, 2> place{};
            // A corner without a coordinate, or with one out of range, gets 0, 0 of its texture.
            if (copy.coordinate >= 0 && copy.coordinate < count) place = m_model.coordinates[copy.coordinate];
            place[0] = m_materials.PlaceInAtlas(place[0], m_looks[copy.look].texture);
            array->SetTypedTuple(static_cast<vtkIdType>(i), place.data());
        }
        return array;
    }

    std::vector<Color> Colors() const {
        std::vector<Color> colors;
        for (const Copy& copy : m_copies) colors.push_back(m_looks[copy.look].color.value_or(Color{}));
        return colors;
    }

    const Model& m_model;
    const Materials& m_materials;
    bool m_firstLookOnly;
    // Entry 0 is the plain look of faces that come before any material is named; m_look starts
    // there.
    std::vector<Look> m_looks{Look()};
    std::map<std::string, int> m_places;
    int m_look = 0;
    std::vector<int> m_first = std::vector<int>(static_cast<std::size_t>(m_model.points->GetNumberOfPoints()), -1);
    std::vector<Copy> m_copies;
    std::vector<ml::triangle_ids> m_triangles;
};

// Scales about the centre, which keeps its place: with the centre at 2, a point at 2.5 goes to
// 502. The sums are done in double to lose less to rounding.
void ScaleToMillimetres(xPolyData* mesh) {
    const ml::vec3d center(mesh->GetCenter());
    for (ml::vec3f& p : mesh->Points()) p = ml::vec3f(center + (ml::vec3d(p) - center) * 1000.);
    // The points were written in place, which VTK doesn't notice by itself.
    mesh->PointsModified();
}

// Lists each used material once, in the order of first use, which also sets the order of the
// textures in the atlas.
Materials MaterialsOf(const Model& model, const QString& folder) {
    std::vector<std::string> libraries, used;
    for (const Piece& piece : model.pieces) {
        libraries.insert(libraries.end(), piece.libraries.begin(), piece.libraries.end());
        for (const auto& [corner, material] : piece.materials)
            if (std::find(used.begin(), used.end(), material) == used.end()) used.push_back(material);
    }
    return {libraries, used, folder};
}

}  // namespace

Result<MeshFile> LoadOBJFromStreamData(Bytes file, const QString& folder, bool weld) {
    Result<Model> model = obj::ReadModel({file.data(), file.size()});
    if (!model) return tl::unexpected(model.error());
    const Materials materials = MaterialsOf(*model, folder);
    xPolyDataPtr mesh;
    // Textures take precedence over point colours, but point colours take precedence over colours
    // from material names.
    if (materials.HasTextures() || (materials.HasColors() && model->colors.empty())) {
        Splitter splitter(*model, materials, weld);
        for (const Piece& piece : model->pieces)
            if (const Status added = splitter.Add(piece); !added) return tl::unexpected(added.error());
        mesh = splitter.Mesh();
    } else {
        std::vector<Polygons> polygons;
        // This empties the pieces' polygons, so nothing after it may read them from the model.
        for (Piece& piece : model->pieces) polygons.push_back(std::move(piece.polygons));
        mesh = MakeMesh(model->points, polygons);
        AddColors(mesh.get(), ToBytes(model->colors));
    }
    Result<MeshFile> result = Finish(std::move(mesh), weld);
    if (!result) return result;
    DropUnusedPoints(result->mesh.get());
    if (model->isInMetres) ScaleToMillimetres(result->mesh.get());
    result->texture = materials.Atlas();
    return result;
}

}  // namespace xFileUtils
