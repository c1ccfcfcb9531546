/*
 * Tries the brush tool on a ball: dents, smoothing, scraping, pulling, protection, local
 * remeshing, undo and the outline. The fixture owns the mesh, the transform and the protection,
 * and the tool works on them in place. A test that moves points without the tool computes the
 * normals again and calls Start, so that the tool begins from the new shape. ExpectTablesFollow
 * compares the tool's answers with structures built afresh, and State compares the mesh by its
 * bytes.
 */
#include <gmock/gmock.h>
#include <vtkCellArray.h>
#include <vtkCellData.h>
#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkTransform.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/library/sculpt/xFreeFormTool.h"
#include "VexelCAD/library/tests/shapes.h"

using ml::csg::remesh_operation_t;

namespace {

constexpr float Radius = 10;

struct Ball : testing::Test {
    Ball() { Start(); }
    void Start() { tool.emplace(mesh.get(), transform, protection); }
    int Top() const { return tool->closest_vertex({0, 0, Radius}); }
    vec3f At(int point) const { return mesh->Points()[point]; }
    /// As bytes, since equal floats may differ in them.
    std::string State() const {
        // Normals are left out; ExpectTablesFollow checks them separately.
        std::string bytes;
        const auto add = [&](const auto& range) {
            bytes.append(reinterpret_cast<const char*>(range.data()), range.size() * sizeof range[0]);
        };
        add(mesh->Points());
        add(mesh->Triangles());
        add(protection);
        if (auto* const colors = vtkUnsignedCharArray::SafeDownCast(mesh->GetPointData()->GetArray("Colors")))
            add(std::span(colors->GetPointer(0), colors->GetNumberOfValues()));
        return bytes;
    }
    /// The tables that follow the brush are as good as new ones.
    void ExpectTablesFollow() const {
        const ml::rtree::triangles tree(mesh->Points(), mesh->Triangles());
        for (const vec3f& p : RandomPoints(200, 1.5f * Radius)) {
            // Starts at three times the point and runs towards the ball's middle.
            const ml::rtree::ray ray{ml::vec3d(p * 3), ml::vec3d(-p)};
            EXPECT_NEAR(tool->first_hit(ray).t, tree.first_hit(ray).t, 1e-5);
            const int closest = tool->closest_vertex(p);
            ASSERT_LT(closest, mesh->GetNumberOfPoints());
            // The closest vertex may be further away than the closest place on the surface, which
            // can lie within a triangle; 1 allows for that.
            EXPECT_LT(distance(At(closest), p), std::sqrt(tree.closest(p).distance2) + 1);
        }
        // Uses the same points and triangles but computes its normals for the whole mesh at once.
        const auto fresh = MakePolyData();
        fresh->SetPoints(mesh->GetPoints());
        fresh->SetPolys(mesh->GetPolys());
        fresh->ComputeNormals(false);
        const auto normals = [](xPolyData& m) {
            return std::vector<float>(m.GetPointNormalsPointer(),
                                      m.GetPointNormalsPointer() + 3 * m.GetNumberOfPoints());
        };
        // Compared without tolerance, so updating a part must give the very floats that computing
        // everything gives.
        EXPECT_EQ(normals(*mesh), normals(*fresh));
    }
    bool Closed() const {
        // Built from the triangles as they are now, independent of the tool's own rings.
        const ml::topology::point_poly_connectivity around(mesh->Triangles(),
                                                           static_cast<int>(mesh->GetNumberOfPoints()));
        return ml::topology::is_closed(mesh->Triangles(), around) &&
               ml::topology::is_manifold(mesh->Triangles(), around);
    }
    /// The cosine across the sharpest edge.
    float SharpestFold() const {
        float sharpest = 1;
        // These are the mesh's stored normals, so the result is only as current as they are.
        const auto* const normals = reinterpret_cast<const vec3f*>(mesh->GetPolyNormalsPointer());
        const ml::topology::point_poly_connectivity around(mesh->Triangles(),
                                                           static_cast<int>(mesh->GetNumberOfPoints()));
        const auto across = ml::topology::compute_polygon_half_edges(mesh->Triangles(), around);
        for (std::size_t i = 0; i < across.size(); ++i)
            for (const int other : across[i])
                if (other >= 0) sharpest = std::min(sharpest, dot(normals[i], normals[other]));
        return sharpest;
    }
    bool Remesh(const vec3f& place, float radius, float length) {
        static constexpr std::array Steps{remesh_operation_t::split_long_edges,
                                          remesh_operation_t::collapse_short_edges, remesh_operation_t::flip_edges,
                                          remesh_operation_t::relax_area_normals};
        // local_remesh may change this number, and it must still lie within the mesh afterwards.
        int vertex = tool->closest_vertex(place);
        const bool changed = tool->local_remesh(vertex, place, radius, Steps, {1, length, 3, 0.1f, 7});
        EXPECT_LT(vertex, mesh->GetNumberOfPoints());
        return changed;
    }

    // The tool is declared last and so destroyed first, before the things that it works on.
    xPolyDataPtr mesh = MakeBall(100, Radius);
    vtkNew<vtkTransform> transform;
    std::vector<unsigned char> protection;
    std::optional<xml::xFreeFormTool> tool;
};
}  // namespace

TEST_F(Ball, GetsADentOfTheDepthAskedFor) {
    const int top = Top();
    // About 2.1 from the top and so just outside the brush of radius 2. It must not move at all.
    const vec3f beside = At(tool->closest_vertex({2.1f, 0, 9.8f}));
    // Ten dabs of 0.05 add up to the depth of 0.5.
    for (int dab = 0; dab < 10; ++dab) tool->LocalAddRemoveMaterial(top, At(top), 2, -0.05f);
    EXPECT_NEAR(At(top).z, Radius - 0.5f, 0.05f);
    EXPECT_EQ(At(tool->closest_vertex(beside)), beside);
    // 0.8 allows about 37 degrees between neighbouring normals.
    EXPECT_GT(SharpestFold(), 0.8f);
    ExpectTablesFollow();
}

TEST_F(Ball, IsSmoothedWithoutLosingVolume) {
    // As rough as a poor scan.
    const auto noise = RandomPoints(static_cast<int>(mesh->GetNumberOfPoints()), 0.06f);
    // Moves each point along its radius: at a distance of 10, noise of 0.06 gives the factor 1.006
    // and a shift of 0.06.
    for (std::size_t i = 0; i < noise.size(); ++i) mesh->Points()[i] *= 1 + noise[i].x / Radius;
    mesh->Modified();
    mesh->ComputeNormals(false);
    Start();
    const double before = mesh->ComputeVolume();
    // The mean distance of the points from the true ball.
    const auto roughness = [&] {
        double sum = 0;
        for (const vec3f& p : mesh->Points()) sum += std::abs(length(p) - Radius);
        return sum / static_cast<double>(mesh->GetNumberOfPoints());
    };
    const double rough = roughness();
    for (const vec3f& p : RandomPoints(200, 1)) {
        const int vertex = tool->closest_vertex(normalized(p) * Radius);
        tool->LocalLaplacianSmoothing(vertex, At(vertex), 3, 1, 15, false);
    }
    // Plain Laplacian smoothing would shrink the ball, so the volume is checked along with the
    // roughness; it may change by one percent.
    EXPECT_LT(roughness(), rough / 3);
    EXPECT_NEAR(mesh->ComputeVolume() / before, 1, 0.01);
    EXPECT_TRUE(Closed());
}

/// Unevenly spaced points slide along the surface when it is evened out.
TEST_F(Ball, KeepsAPictureInPlaceWhileItIsSmoothed) {
    vtkNew<vtkFloatArray> picture;
    picture->SetName("Picture");
    picture->SetNumberOfComponents(2);
    float phase = 0;
    for (vec3f& p : mesh->Points()) {
        // The changing phase shifts each point differently, and scaling to the radius puts it back
        // on the ball.
        phase += 1.7f;
        p = normalized(p + vec3f(0, std::sin(phase), std::cos(2 * phase)) * 0.1f) * Radius;
        // Each point's place in the picture is its own y and z, so any difference between the two
        // later shows how far the picture is off.
        picture->InsertNextTuple2(p.y, p.z);
    }
    mesh->GetPointData()->SetTCoords(picture);
    mesh->Modified();
    mesh->ComputeNormals(false);
    Start();
    const std::vector<vec3f> before(mesh->Points().begin(), mesh->Points().end());
    // Here y and z run along the surface, so they measure sliding and not height.
    const vec3f side(Radius, 0, 0);
    tool->LocalLaplacianSmoothing(tool->closest_vertex(side), side, 3, 1, 5, false);
    float slid = 0, off = 0;
    for (const int i : tool->GetNodesInsideRegion()) {
        const double* const place = picture->GetTuple2(i);
        slid = std::max(slid, std::hypot(At(i).y - before[i].y, At(i).z - before[i].z));
        off = std::max(off, std::hypot(At(i).y - float(place[0]), At(i).z - float(place[1])));
    }
    EXPECT_GT(slid, 0.05f);
    // If the picture's coordinates stayed as they were, `off` would equal `slid`.
    EXPECT_LT(off, 0.3f * slid);
    const auto drawn = picture->GetMTime();
    EXPECT_TRUE(Remesh(side, 2, 0.15f));
    EXPECT_GT(picture->GetMTime(), drawn) << "else new points are drawn with places of others";
}

TEST_F(Ball, IsScrapedFlat) {
    const int top = Top();
    tool->begin_stroke();
    // Five passes of 0.4 must take off 0.4 in all, not 2.
    for (int dab = 0; dab < 5; ++dab) tool->LocalScrape(top, 3, 0.4f);
    tool->EndLocalScrape();
    // One plane, however often the brush passes.
    for (const vec3f& p : {vec3f(0, 0, Radius), {1, 0, Radius}, {0, -1, Radius}})
        EXPECT_NEAR(At(tool->closest_vertex(p)).z, Radius - 0.4f, 0.05f);
}

TEST_F(Ball, IsPulledWithoutFolding) {
    const int top = Top();
    // The pull keeps hold of the region found here, and each LocalTranslate moves it on from where
    // it is.
    tool->BeginLocalTranslate(top, 2);
    tool->LocalTranslate({0, 0, 1});
    EXPECT_NEAR(At(top).z, Radius + 1, 1e-4f);
    // Sideways, further than the surface can follow.
    for (int step = 0; step < 20; ++step) tool->LocalTranslate({1, 0, -0.5f});
    // The steps ask for 20 sideways, twice the ball's radius. Up to 120 degrees between normals is
    // accepted, the same limit that local_remesh uses.
    EXPECT_GT(SharpestFold(), -0.5f);
    ExpectTablesFollow();
}

TEST_F(Ball, KeepsProtectedPointsToTheBit) {
    protection.assign(mesh->GetNumberOfPoints(), 0);
    std::vector<vec3f> held;
    // Protects the half with x above 0. The brush at x = -0.3 with a radius of 3 reaches well into
    // it.
    for (std::size_t i = 0; i < protection.size(); ++i)
        if (mesh->Points()[i].x > 0) {
            protection[i] = 1;
            held.push_back(mesh->Points()[i]);
        }
    for (int dab = 0; dab < 9; ++dab) {
        const int vertex = tool->closest_vertex({-0.3f, 0, Radius});
        tool->LocalAddRemoveMaterial(vertex, At(vertex), 3, 0.2f);
        tool->LocalLaplacianSmoothing(vertex, At(vertex), 3, 1, 10, false);
        // Coarse and fine lengths take turns, so that points are both removed and added next to
        // the protected ones.
        Remesh(At(vertex), 3, dab % 2 ? 0.15f : 0.6f);
    }
    std::vector<vec3f> now;
    // The remesh changes the number of points, and the protection must keep up.
    ASSERT_EQ(protection.size(), static_cast<std::size_t>(mesh->GetNumberOfPoints()));
    for (std::size_t i = 0; i < protection.size(); ++i)
        if (protection[i]) now.push_back(mesh->Points()[i]);
    const auto less = [](const vec3f& a, const vec3f& b) { return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z); };
    // Points may have new numbers, so the two sets are sorted and compared by coordinates.
    std::sort(held.begin(), held.end(), less);
    std::sort(now.begin(), now.end(), less);
    EXPECT_EQ(now, held);
}

TEST_F(Ball, StaysClosedWhenItsTrianglesChange) {
    const auto before = mesh->GetNumberOfPolys();
    EXPECT_TRUE(Remesh({0, 0, Radius}, 3, 0.1f));
    // The fine remesh must really add triangles; otherwise the checks on new numbers would prove
    // little.
    EXPECT_GT(mesh->GetNumberOfPolys(), before + 3000);
    EXPECT_TRUE(Closed());
    ExpectTablesFollow();
    // Wider and coarser than before, so it covers the refined area and ends with fewer triangles
    // than at the start. Numbers are given up here and holes filled.
    EXPECT_TRUE(Remesh({0, 0, Radius}, 4, 0.8f));
    EXPECT_LT(mesh->GetNumberOfPolys(), before);
    EXPECT_TRUE(Closed());
    ExpectTablesFollow();
    // 4.19 is about 4/3 of pi, so the volume may be off by 30 in 4190.
    EXPECT_NEAR(mesh->ComputeVolume(), 4.19 * Radius * Radius * Radius, 30);
}

TEST_F(Ball, ReturnsToTheSameBytes) {
    protection.assign(mesh->GetNumberOfPoints(), 0);
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetName("Colors");
    colors->SetNumberOfComponents(3);
    // Colours rise by 9 for each unit of place: z = 10 gives 190 and z = -10 gives 10, which fits
    // a byte. The place can thus be checked against the colour after remeshing.
    for (const vec3f& p : mesh->Points()) colors->InsertNextTuple3(100 + 9 * p.x, 100 + 9 * p.y, 100 + 9 * p.z);
    mesh->GetPointData()->SetScalars(colors);
    // states[i] is the mesh before stroke i and states[i + 1] the mesh after it.
    std::vector<std::string> states{State()};
    std::vector<ml::sculpt::mesh_change> changes;
    const auto places = RandomPoints(50, 1, 3);
    for (int stroke = 0; stroke < 50; ++stroke) {
        const vec3f place = normalized(places[stroke]) * Radius;
        tool->begin_stroke();
        for (int dab = 0; dab < 3; ++dab) {
            const int vertex = tool->closest_vertex(place);
            tool->LocalAddRemoveMaterial(vertex, At(vertex), 2, stroke % 2 ? 0.1f : -0.1f);
            // A third of the strokes only move points, a third refine and a third coarsen, so
            // changes with and without new triangles are mixed.
            if (stroke % 3) Remesh(place, 2, stroke % 3 == 1 ? 0.15f : 0.7f);
        }
        changes.push_back(tool->end_stroke());
        // A change must stay well below a copy of the whole mesh.
        EXPECT_LT(changes.back().memory(), states[0].size() / 3);
        states.push_back(State());
    }
    // Where a triangle has a colour, it comes along.
    for (vtkIdType i = 0; i < colors->GetNumberOfTuples(); ++i)
        ASSERT_NEAR(colors->GetComponent(i, 2), 100 + 9 * mesh->Points()[i].z, 12);
    EXPECT_TRUE(Closed());
    ml::sculpt::mesh_rows alone(mesh.get(), protection);
    // Runs from 49 down to 0, as a change fits only the state that its stroke left behind.
    for (int stroke = 50; stroke-- > 0;) {
        // Half of them while no tool is there.
        stroke >= 25 ? tool->swap(changes[stroke]) : changes[stroke].swap(alone);
        ASSERT_EQ(State(), states[stroke]) << stroke;
        // The last one that goes through the tool. After it the mesh changes behind the tool's
        // back, so its tables are checked here.
        if (stroke == 25) ExpectTablesFollow();
    }
    mesh->Modified();
    mesh->ComputeNormals(false);
    // The tool's tables date from before the swaps made without it and must be built again.
    Start();
    for (int stroke = 0; stroke < 50; ++stroke) {
        // Each change now holds the later state, so the same objects make the strokes again,
        // oldest first.
        tool->swap(changes[stroke]);
        ASSERT_EQ(State(), states[stroke + 1]) << stroke;
    }
    ExpectTablesFollow();
}

TEST_F(Ball, ShowsTheBrushAsALoop) {
    // outline reads the region that this sets up.
    tool->UpdateLocalRegion(Top(), {0, 0, Radius}, 2);
    const auto segments = tool->outline({0, 0, Radius}, 2, 0);
    ASSERT_GT(segments.size(), 20u);
    // The last segment must end where the first begins, so the loop is closed.
    EXPECT_LT(distance(segments.front(), segments.back()), 1e-4f);
    // The points lie on mesh edges, placed by interpolating distances, so they meet the radius
    // only roughly.
    for (const vec3f& p : segments) EXPECT_NEAR(distance(p, {0, 0, Radius}), 2, 0.02f);
}
