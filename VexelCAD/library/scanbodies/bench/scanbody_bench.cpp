#include <vtkIterativeClosestPointTransform.h>
#include <vtkLandmarkTransform.h>
#include <vtkMatrix4x4.h>

#include "VexelCAD/library/scanbodies/tests/ScannedImplants.h"
#include "testing/bench/Threads.h"

using ml::vec3d;

/// One scan body from a start that is off by 0.4 mm and 6 degrees, as the hand leaves it.
namespace {

struct Setup {
    ScannedImplants scan{0.015};
    std::shared_ptr<xPolyData> mesh = GenericScanBody();
    ScanBody body{*mesh};
    teeth::ToothPose start;

    Setup() {
        const double c = std::cos(0.1), s = std::sin(0.1);
        start = scan.truth.at(36) * teeth::ToothPose{{c, s, 0}, {-s, c, 0}, {0, 0, 1}, {0.3, -0.2, 0.15}};
    }
    /// The larger of both, in millimetres at the rim of the head.
    double Error(const teeth::ToothPose& pose) const {
        double most = 0;
        for (const vec3d& p : {vec3d(2, 0, 0), vec3d(-2, 0, 0), vec3d(0, 2, 10), vec3d(2, 0, 10)})
            most = std::max(most, distance(pose(p), scan.truth.at(36)(p)));
        return most;
    }
};
const Setup& TheSetup() {
    static const Setup setup;
    return setup;
}

void Ours(benchmark::State& state) {
    const Threads threads(state);
    const Setup& setup = TheSetup();
    teeth::ToothPose pose;
    for (auto _ : state) pose = setup.body.Refine(*setup.scan.mesh, setup.start)->pose;
    state.counters["error"] = setup.Error(pose);
}
BENCHMARK(Ours)->Name("a scan body from near by/ours")->Apply(AtOneAndEight);

void Vtk(benchmark::State& state) {
    const Threads threads(state);
    const Setup& setup = TheSetup();
    // Only what a scan shows: above the gum, and not in the screw's channel. It works on points.
    const xPolyDataPtr seen = MakePolyData();
    vtkNew<vtkPoints> points;
    for (const ml::triangle_ids& t : setup.mesh->Triangles()) {
        const auto all = setup.mesh->Points();
        const vec3d middle(all[t[0]] + all[t[1]] + all[t[2]]), place = middle / 3.;
        if (place.z > 5 && std::hypot(place.x, place.y) > 1.05) points->InsertNextPoint(setup.start(place).data());
    }
    seen->SetPoints(points);
    const vtkNew<vtkIterativeClosestPointTransform> icp;
    for (auto _ : state) {
        icp->SetSource(seen.get());
        icp->SetTarget(setup.scan.mesh.get());
        icp->GetLandmarkTransform()->SetModeToRigidBody();
        icp->SetMaximumNumberOfIterations(200);
        icp->SetMaximumNumberOfLandmarks(2000);
        icp->Modified();
        icp->Update();
    }
    state.counters["error"] = setup.Error(teeth::ToothPose::FromMatrix(*icp->GetMatrix()->Element) * setup.start);
}
BENCHMARK(Vtk)->Name("a scan body from near by/VTK")->Apply(AtOneAndEight);

}  // namespace
