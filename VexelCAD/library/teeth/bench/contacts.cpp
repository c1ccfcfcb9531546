/*
 * Times the library's contact code beside FCL distance queries on the same crowns. Two fixtures
 * are built on first use and then shared: a row of 14 teeth along an arch, and that row with a
 * turned copy as the other jaw. The first pair of benchmarks works on the whole row, the second on
 * a single tooth with its neighbours and antagonists.
 */
#include <benchmark/benchmark.h>
#include <fcl/narrowphase/distance.h>

#include <cmath>

#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/TeethArch.h"
#include "VexelCAD/library/teeth/TeethBite.h"
#include "testing/bench/Threads.h"

using ml::vec3d;

/// One step of a drag with 14 upper teeth: all contacts of the row are closed anew. The yardstick only measures the 13
/// distances once, which a search for contacts does several times.
namespace {

struct Setup {
    std::vector<teeth::RowTooth> row;
    // Index for index the teeth of `row`, with corners in the tooth's own frame, so the pose has
    // to come with each query.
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
        // A curve 56 wide and 50 deep with its front at x = 0; at x = 14 y is about 9.5. Without
        // abs, pow would give NaN for negative x, as the exponent is no whole number.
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
    // Builds the fixture before the loop, so that loading the crowns isn't timed.
    TheSetup();
    for (auto _ : state) {
        // MoveTooth changes the poses, so each round starts from a fresh copy. The copy shares the
        // hulls and only duplicates numbers, poses and pointers.
        std::vector<teeth::RowTooth> row = TheSetup().row;
        // The way is 0.5 long, from .4 and .3 in the tooth's own axes. The kind stays Shift, so
        // the teeth behind follow before the contacts are closed.
        teeth::MoveTooth(row, {.tooth = 13, .amount = {-.4, .3, 0}});
        benchmark::DoNotOptimize(row);
    }
}
BENCHMARK(Ours)->Name("contacts of 14 teeth/ours")->Apply(AtOneAndEight);

fcl::Transform3d ToFcl(const teeth::ToothPose& from) {
    fcl::Transform3d to = fcl::Transform3d::Identity();
    // The stream fills the matrix row by row, while the pose's axes are its columns. FCL takes the
    // transform to be rigid, so this only suits poses whose axes have length 1 and are square to
    // each other.
    to.linear() << from.x.x, from.y.x, from.z.x, from.x.y, from.y.y, from.z.y, from.x.z, from.y.z, from.z.z;
    to.translation() << from.origin.x, from.origin.y, from.origin.z;
    return to;
}

void Fcl(benchmark::State& state) {
    const Setup& setup = TheSetup();
    for (auto _ : state)
        for (std::size_t i = 1; i < setup.row.size(); ++i) {
            // FCL keeps the least distance found so far in the result, so each pair needs a new
            // one.
            fcl::DistanceResultd result;
            benchmark::DoNotOptimize(fcl::distance(setup.bodies[i - 1].get(), ToFcl(setup.row[i - 1].pose),
                                                   setup.bodies[i].get(), ToFcl(setup.row[i].pose),
                                                   fcl::DistanceRequestd(), result));
        }
}
BENCHMARK(Fcl)->Name("contacts of 14 teeth/FCL")->Apply(AtOneAndEight);

/// One pose of a canine between its neighbours and the other jaw: how far it is from each of them.
struct Place {
    std::vector<teeth::RowTooth> all = TheSetup().row;
    std::vector<std::shared_ptr<fcl::BVHModel<fcl::OBBRSSd>>> bodies = TheSetup().bodies;
    std::unique_ptr<teeth::TeethBite> bite;
    // Indexes into `all`: 4 is tooth 13, between 14 at 3 and 12 at 5.
    static constexpr std::size_t tooth = 4, first = 3, second = 5;
    std::vector<std::size_t> antagonists;

    Place() {
        std::vector<xPolyDataPtr> meshes;
        std::vector<teeth::PlacedMesh> placed;
        for (std::size_t i = 0; i < 14; ++i) {  // the same arch upside down
            // A copy, not a reference: the push_back below may move the elements. The loop counts
            // to 14 because `all` grows meanwhile.
            teeth::RowTooth other = all[i];
            other.number += 30;
            // Turning two axes round is a half turn about y. One alone would make a mirror image,
            // which is no rigid pose.
            other.pose.z = -other.pose.z, other.pose.x = -other.pose.x;
            other.pose.origin.z -= 9;
            all.push_back(other);
            bodies.push_back(bodies[i]);
            if (i >= first && i <= second) antagonists.push_back(all.size() - 1);
        }
        for (const teeth::RowTooth& own : all) {
            const int shape = own.number > 40 ? own.number - 30 : own.number;
            // `placed` holds bare pointers, so `meshes` has to own these until the bite has been
            // built.
            meshes.push_back(teeth::PlacedTooth((*teeth::FindLibraryTooth(shape))->crown.get(), own.pose));
            placed.push_back({own.number, meshes.back().get(), own.pose.z});
        }
        bite = std::make_unique<teeth::TeethBite>(all, placed);
    }
};
const Place& ThePlace() {
    static const Place place;
    return place;
}

void ScoreOurs(benchmark::State& state) {
    const Threads threads(state);
    const Place& p = ThePlace();
    for (auto _ : state) {
        const teeth::RowTooth& own = p.all[Place::tooth];
        // The canine is the second hull, so the result is its own way out of the neighbour, below
        // 0 where there is a gap.
        for (const std::size_t other : {Place::first, Place::second})
            benchmark::DoNotOptimize(teeth::WayToContact(*p.all[other].hull, p.all[other].pose, *own.hull, own.pose));
        benchmark::DoNotOptimize(p.bite->FreeWay(p.all, Place::tooth, own.pose.z));
    }
}
BENCHMARK(ScoreOurs)->Name("score of one pose/ours")->Apply(AtOneAndEight);

void ScoreFcl(benchmark::State& state) {
    const Place& p = ThePlace();
    // Five queries for each pose: 17, 18 and 19 from the other jaw, then the neighbours 3 and 5.
    std::vector<std::size_t> others = p.antagonists;
    others.insert(others.end(), {Place::first, Place::second});
    for (auto _ : state)
        for (const std::size_t other : others) {
            fcl::DistanceResultd result;
            benchmark::DoNotOptimize(fcl::distance(p.bodies[other].get(), ToFcl(p.all[other].pose),
                                                   p.bodies[Place::tooth].get(), ToFcl(p.all[Place::tooth].pose),
                                                   fcl::DistanceRequestd(), result));
        }
}
BENCHMARK(ScoreFcl)->Name("score of one pose/FCL")->Apply(AtOneAndEight);

}  // namespace
