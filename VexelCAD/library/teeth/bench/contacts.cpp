#include <benchmark/benchmark.h>
#include <fcl/narrowphase/distance.h>

#include <cmath>

#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/TeethArch.h"
#include "testing/bench/Threads.h"

using ml::vec3d;

/// One step of a drag with 14 upper teeth: all contacts of the row are closed anew. The yardstick only measures the 13
/// distances once, which a search for contacts does several times.
namespace {

struct Setup {
    std::vector<teeth::RowTooth> row;
    std::vector<std::shared_ptr<fcl::BVHModel<fcl::OBBRSSd>>> bodies;

    Setup() {
        for (const int number : {17, 16, 15, 14, 13, 12, 11, 21, 22, 23, 24, 25, 26, 27}) {
            xPolyData* const mesh = (*teeth::FindLibraryTooth(number))->crown.get();
            row.push_back({number, {}, std::make_shared<teeth::ToothHull>(mesh)});
            bodies.push_back(std::make_shared<fcl::BVHModel<fcl::OBBRSSd>>());
            bodies.back()->beginModel();
            const auto corner = [&](long long id) {
                const ml::vec3f& p = mesh->Points()[id];
                return fcl::Vector3d(p.x, p.y, p.z);
            };
            for (const ml::triangle_ids& t : mesh->Triangles())
                bodies.back()->addTriangle(corner(t[0]), corner(t[1]), corner(t[2]));
            bodies.back()->endModel();
        }
        std::vector<vec3d> curve;
        for (double x = -28; x <= 28; ++x) curve.push_back({x, std::pow(std::abs(x / 28), 2.4) * 50, 0});
        teeth::LayAlongArch(row, curve, {0, 0, -1}, {});
    }
};
const Setup& TheSetup() {
    static const Setup setup;
    return setup;
}

void Ours(benchmark::State& state) {
    const Threads threads(state);
    TheSetup();
    for (auto _ : state) {
        std::vector<teeth::RowTooth> row = TheSetup().row;
        teeth::MoveTooth(row, {.tooth = 13, .amount = {-.4, .3, 0}});
        benchmark::DoNotOptimize(row);
    }
}
BENCHMARK(Ours)->Name("contacts of 14 teeth/ours")->Apply(AtOneAndEight);

void Fcl(benchmark::State& state) {
    const auto pose = [](const teeth::ToothPose& from) {
        fcl::Transform3d to = fcl::Transform3d::Identity();
        to.linear() << from.x.x, from.y.x, from.z.x, from.x.y, from.y.y, from.z.y, from.x.z, from.y.z, from.z.z;
        to.translation() << from.origin.x, from.origin.y, from.origin.z;
        return to;
    };
    const Setup& setup = TheSetup();
    for (auto _ : state)
        for (std::size_t i = 1; i < setup.row.size(); ++i) {
            fcl::DistanceResultd result;
            benchmark::DoNotOptimize(fcl::distance(setup.bodies[i - 1].get(), pose(setup.row[i - 1].pose),
                                                   setup.bodies[i].get(), pose(setup.row[i].pose), {}, result));
        }
}
BENCHMARK(Fcl)->Name("contacts of 14 teeth/FCL")->Apply(AtOneAndEight);

}  // namespace
