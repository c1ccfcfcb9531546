/*
 * Times collision and distance queries between ten implants, once with the program's own mesh code
 * and once with FCL, and the redraw of a whole planning window while an implant is dragged. Both
 * libraries get the same bodies: Implants sets them up, and FclObjects carries mesh and poses over
 * to FCL. AllPairs runs the queries, while DragStep opens a window and therefore needs the
 * QApplication first. Scenes are built before the timed loops, so their cost stays out of the
 * figures.
 */
#include <benchmark/benchmark.h>
#include <fcl/geometry/bvh/BVH_model.h>
#include <fcl/narrowphase/collision.h>
#include <fcl/narrowphase/distance.h>

#include <QApplication>
#include <random>

#include "VexelView/items/Shapes.h"
#include "VexelView/items/tests/PlanWindow.h"
#include "VexelView/items/xInfoOverlayManager.h"
#include "platform/graphics.h"
#include "testing/kit/screen.h"

namespace {

void Application() {
    // QApplication keeps referring to the count and the names, so they must live as long as it
    // does. The static pointer below makes it once, however many benchmarks ask.
    static int count = 1;
    static char name[] = "bench";
    static char* names[] = {name, nullptr};
    static const QApplication* const application = [] {
        platform::PrepareGraphics();
        return new QApplication(count, names);
    }();
    (void)application;
}

// Ten implants side by side along an arch, some of which touch.

std::vector<std::unique_ptr<TPolyObjectVTK>> Implants() {
    const ItemMeshPtr mesh = shapes::Implant(4.1, 10, 2.7);
    // The fixed seed gives each benchmark the same scene, so their results can be compared.
    std::mt19937 random(5);
    std::uniform_real_distribution<double> unit(-1, 1);
    std::vector<std::unique_ptr<TPolyObjectVTK>> bodies;
    for (int i = 0; i < 10; ++i) {
        // Steps of 20 degrees on a radius of 17 put neighbours 2 * 17 * sin(10°), about 5.9, apart
        // before height and tilt are varied.
        const double angle = M_PI * i / 9;
        auto body = std::make_unique<TPolyObjectVTK>(mesh, 1);
        body->SetPose(ItemPose::From({{17 * std::cos(angle), 17 * std::sin(angle), unit(random)}},
                                     {{0.4 * unit(random), 0.4 * unit(random), 1}}, {}));
        bodies.push_back(std::move(body));
    }
    return bodies;
}

template <class Pair>
void AllPairs(benchmark::State& state, const Pair& pair) {
    int hits = 0;
    for (auto _ : state) {
        // Starts again in each round, so that "found" is the count of one round over 9 + 8 + ... +
        // 1 = 45 pairs and does not grow with the iterations.
        hits = 0;
        for (int i = 0; i < 10; ++i) {
            for (int k = i + 1; k < 10; ++k) hits += pair(i, k);
        }
    }
    state.counters["found"] = hits;
}

using FclMesh = fcl::BVHModel<fcl::OBBRSSd>;

std::shared_ptr<FclMesh> ToFcl(const ItemMesh& mesh) {
    auto model = std::make_shared<FclMesh>();
    model->beginModel();
    const auto corner = [&](long long id) {
        return fcl::Vector3d(mesh.Points()[id].x, mesh.Points()[id].y, mesh.Points()[id].z);
    };
    for (const auto& [a, b, c] : mesh.Triangles()) model->addTriangle(corner(a), corner(b), corner(c));
    model->endModel();
    return model;
}

std::vector<fcl::CollisionObjectd> FclObjects(const std::vector<std::unique_ptr<TPolyObjectVTK>>& bodies) {
    // One model serves all objects because the bodies share one mesh. It has its own copy of the
    // corners, so the bodies may go once the objects are made. The list must not be empty.
    const auto model = ToFcl(bodies[0]->Mesh());
    std::vector<fcl::CollisionObjectd> objects;
    for (const auto& body : bodies) {
        double m[16];
        body->Pose().GetMatrix(1, m);
        fcl::Transform3d place = fcl::Transform3d::Identity();
        for (int r = 0; r < 3; ++r) {
            // The matrix lies row by row, with the shift in column 3; its last row is left to the
            // identity.
            for (int c = 0; c < 4; ++c) place(r, c) = m[4 * r + c];
        }
        objects.emplace_back(model, place);
    }
    return objects;
}

void Collisions(benchmark::State& state) {
    const auto bodies = Implants();
    AllPairs(state, [&](int i, int k) { return bodies[i]->CollisionDetection(*bodies[k]); });
}
void CollisionsFcl(benchmark::State& state) {
    const auto objects = FclObjects(Implants());
    AllPairs(state, [&](int i, int k) {
        const fcl::CollisionRequestd request;
        fcl::CollisionResultd result;
        return fcl::collide(&objects[i], &objects[k], request, result) > 0;
    });
}

void Distances(benchmark::State& state) {
    const auto bodies = Implants();
    AllPairs(state, [&](int i, int k) { return bodies[i]->Distance_mm(*bodies[k]) < 1; });
}
void DistancesFcl(benchmark::State& state) {
    const auto objects = FclObjects(Implants());
    AllPairs(state, [&](int i, int k) {
        const fcl::DistanceRequestd request;
        fcl::DistanceResultd result;
        return fcl::distance(&objects[i], &objects[k], request, result) < 1;
    });
}

/// One step of a drag until every view is drawn. Without items only the views are.
void DragStep(benchmark::State& state, int implants, int panels) {
    Application();
    PlanWindow window({{400, 400, 320}, {0.3, 0.3, 0.3}, {0, 42, 2}});
    window.ShowPanorama();
    std::vector<TImplant*> placed;
    const phantom::Line& arch = PlanWindow::Truth().lowerArch;
    for (int i = 0; i < implants; ++i) {
        // The arch is cut into 11 parts and its two ends stay free: with 111 points, the implants
        // take points 10, 20 and so on up to 100.
        TImplant* const implant = window.Items.AddImplantAtPoint(window.At(arch[(i + 1) * (arch.size() - 1) / 11]));
        placed.push_back(implant);
    }
    window.Items.SetInteractive3DToolMode(panels);
    kit::Show(window.Window, {1366, 900});
    window.Fit();
    kit::Settle(5000);
    double side = 1;
    window.Space->SetInteractive(true);
    for (auto _ : state) {
        side = -side;
        // The pushes alternate between -1 and 1 and cancel out after every second step, so the
        // implant does not wander off. Index 4 needs at least five implants, or none at all.
        if (!placed.empty()) placed[4]->Move({{side, 0, 0}});
        // With nothing to move, the scene has to be marked as changed by hand.
        if (placed.empty()) window.SetIsSceneChanged();
        window.Draw();
        QApplication::processEvents();
    }
}

}  // namespace

BENCHMARK(Collisions)->Name("collide_45_pairs/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(CollisionsFcl)->Name("collide_45_pairs/FCL")->Unit(benchmark::kMillisecond);
BENCHMARK(Distances)->Name("distance_45_pairs/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(DistancesFcl)->Name("distance_45_pairs/FCL")->Unit(benchmark::kMillisecond);
// Sixty steps are an even number, so the pushes add up to zero. The measure is wall clock time,
// which also counts waiting and work done in other threads.
BENCHMARK_CAPTURE(DragStep, ten, 10, xInfoOverlayManager::Names)
    ->Name("drag_step/ours")
    ->Iterations(60)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(DragStep, bare, 10, xInfoOverlayManager::Nothing)
    ->Name("drag_step/without_panels")
    ->Iterations(60)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(DragStep, none, 0, xInfoOverlayManager::Nothing)
    ->Name("drag_step/without_items")
    ->Iterations(60)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
