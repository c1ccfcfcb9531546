/*
 * Times the bone queries and the implant search against FCL and pagmo on one prepared site.
 * Prepared builds the patient, the run and 200 random tries once, and all the benchmarks share it.
 * ForEachTry feeds these tries to a bone query, while MeasureSearch runs a whole search per
 * iteration and reports the mean cost beside the time. Preparation happens before the timed loops,
 * so it doesn't count.
 */
#include <benchmark/benchmark.h>
#include <fcl/geometry/bvh/BVH_model.h>
#include <fcl/narrowphase/collision.h>
#include <fcl/narrowphase/distance.h>
#include <gtest/gtest.h>

#include <pagmo/algorithm.hpp>
#include <pagmo/algorithms/cmaes.hpp>
#include <pagmo/population.hpp>
#include <pagmo/problem.hpp>
#include <random>

#include "VexelCAD/library/optimise/cma_es.h"
#include "VexelView/positioning/BoneThickness.h"
#include "VexelView/positioning/CostFunction.h"
#include "VexelView/positioning/Preparation.h"
#include "VexelView/positioning/tests/patient.h"

using namespace positioning;

namespace {

/// The site of a missing molar, ready for the search.
struct Prepared {
    // Members are initialised in this order, and the run and the site both read the patient, so it
    // must stay first.
    Patient patient{{36}};
    std::unique_ptr<Run> run = std::move(*PrepareRun(patient.input, Job::Silent()));
    Site site{patient.input.missing.front()};
    std::vector<Parameters> tries;

    Prepared() {
        AnalyseSite(*run, site);
        xReg2D3D::xOptimizationParameters space = SearchSpace(*run, site);
        // The fixed seed gives both bone benchmarks the same tries, without which their times
        // couldn't be compared.
        std::mt19937 random(1);
        for (int i = 0; i < 200; ++i) {
            Parameters& p = tries.emplace_back();
            for (std::size_t k = 0; k < ParameterCount; ++k)
                p.push_back(std::uniform_real_distribution(space.getLower()[k], space.getUpper()[k])(random));
        }
    }
    static const Prepared& Get() {
        // Built on the first call and kept until the program ends, so references to it stay valid.
        static const Prepared prepared;
        return prepared;
    }
};

template <class Query>
void ForEachTry(benchmark::State& state, Query&& query) {
    const Prepared& p = Prepared::Get();
    std::size_t i = 0;
    for (auto _ : state) {
        // The index wraps around: with 200 tries, iteration 201 takes the first again.
        const Parameters& parameters = p.tries[i++ % p.tries.size()];
        // Building the pose is part of the measured time. DoNotOptimize keeps the compiler from
        // dropping a query whose result nobody reads.
        benchmark::DoNotOptimize(query(ImplantPose(p.site, parameters), parameters));
    }
}

void BoneQueries(benchmark::State& state) {
    const Site& site = Prepared::Get().site;
    ForEachTry(state, [&](const ImplantPose& pose, const Parameters& p) {
        // The cylinder is a little larger than the implant: a width of 4 and a height of 10 give a
        // radius of 2.05 and a length of 11.
        const double distance = site.bone.DistanceToCylinder(pose.Body(p[Width] / 2 + 0.05, p[Height] + 1),
                                                             xImplantPositioningCollider::Side::Inside);
        // A negative distance skips the thickness, so the mean time depends on how many of the
        // tries end here.
        return distance < 0 ? distance : MeasureThickness(site.bone, pose, p[Width], p[Height], 6).meanAsymmetry;
    });
}

/// Only whether the implant touches the bone, and if not, how far away that is: without the thickness on its sides.
void BoneQueriesFcl(benchmark::State& state) {
    const Prepared& prepared = Prepared::Get();
    // The tree is built once outside the timed loop, so that queries alone are compared.
    auto model = std::make_shared<fcl::BVHModel<fcl::OBBRSSd>>();
    model->beginModel();
    const xPolyDataPtr mesh = CropBone(BoneFor(*prepared.run, prepared.site), prepared.site);
    const auto corner = [points = mesh->Points()](long long id) {
        return fcl::Vector3d(points[id].x, points[id].y, points[id].z);
    };
    for (const auto& [a, b, c] : mesh->Triangles()) model->addTriangle(corner(a), corner(b), corner(c));
    model->endModel();
    const fcl::CollisionObjectd bone(model);
    ForEachTry(state, [&](const ImplantPose& pose, const Parameters& p) {
        // FCL centres a cylinder on its origin, so the place is half the length below the top: 5.5
        // for a height of 10.
        const Vec middle = pose.implantTopPoint - pose.implantAxis * ((p[Height] + 1) / 2);
        fcl::Transform3d place = fcl::Transform3d::Identity();
        // FCL's cylinder lies along z. Any rotation that takes z to the implant's axis will do,
        // since a turn about that axis changes nothing.
        place.linear() =
            fcl::Quaterniond::FromTwoVectors(fcl::Vector3d::UnitZ(),
                                             fcl::Vector3d(pose.implantAxis.x, pose.implantAxis.y, pose.implantAxis.z))
                .toRotationMatrix();
        place.translation() = fcl::Vector3d(middle.x, middle.y, middle.z);
        const fcl::CollisionObjectd implant(std::make_shared<fcl::Cylinderd>(p[Width] / 2 + 0.05, p[Height] + 1),
                                            place);
        fcl::CollisionResultd hit;
        // The distance is worked out just for implants that don't touch the bone; a contact
        // returns 0 without its depth.
        if (fcl::collide(&bone, &implant, fcl::CollisionRequestd(), hit) > 0) return 0.0;
        fcl::DistanceResultd result;
        return fcl::distance(&bone, &implant, fcl::DistanceRequestd(), result);
    });
}

// The cost that a search of a tooth reaches with as many evaluations; `cost` is the mean of several seeds.

constexpr int Generations = 60, Offspring = 60;

// The problem that both searches solve, with the start and the bounds in the scaled units of the
// cost function. `prepared` comes first because `cost` is initialised from it.
struct SearchCost {
    const Prepared& prepared = Prepared::Get();
    CostFunction cost{*prepared.run, prepared.site};
    Parameters start, lower, upper;

    SearchCost() {
        xReg2D3D::xOptimizationParameters space = SearchSpace(*prepared.run, prepared.site);
        for (Parameters* values : {&space.getParameters(), &space.getLower(), &space.getUpper()})
            values->resize(ParameterCount);
        space.getOptimizableFlags().resize(ParameterCount);
        // Scaling must come before the three copies below, or the searches would start and be
        // bounded in other units than the cost expects.
        cost.scales.pScaleParameterSet(space);
        start = space.getParameters();
        lower = space.getLower();
        upper = space.getUpper();
    }
};

template <class Search>
void MeasureSearch(benchmark::State& state, Search&& search) {
    const SearchCost problem;
    double sum = 0;
    unsigned seed = 0;
    for (auto _ : state) sum += search(problem, ++seed);
    // The seed has counted the iterations, so it is also the divisor: six iterations use seeds 1
    // to 6.
    state.counters["cost"] = sum / seed;
}

void Searching(benchmark::State& state) {
    MeasureSearch(state, [](const SearchCost& problem, unsigned seed) {
        ml::optimise::cma_options options;
        options.population = Offspring;
        options.generations = Generations;
        // The step is in scaled units, and the search through pagmo starts with the same one.
        options.step = 0.2;
        options.seed = seed;
        return ml::optimise::minimise([&](const Parameters& p) { return problem.cost(p); }, problem.start,
                                      problem.lower, problem.upper, options)
            .value;
    });
}

// Pagmo copies its problems and needs them default constructible, hence a pointer that starts as
// null. The SearchCost must outlive the search.
struct PagmoProblem {
    const SearchCost* problem = nullptr;
    pagmo::vector_double fitness(const pagmo::vector_double& x) const { return {problem->cost(x)}; }
    std::pair<pagmo::vector_double, pagmo::vector_double> get_bounds() const {
        return {problem->lower, problem->upper};
    }
};

void SearchingPagmo(benchmark::State& state) {
    MeasureSearch(state, [](const SearchCost& problem, unsigned seed) {
        // Creating the population already evaluates 60 points, so one generation fewer is asked
        // for below: 60 + 59 * 60 = 3600. Setting the start costs one more.
        pagmo::population population(pagmo::problem(PagmoProblem{&problem}), Offspring, seed);
        population.set_x(0, problem.start);
        // Values of -1 let pagmo choose the coefficients itself. The first `true` after the
        // tolerances keeps the tries within the bounds, as the cost is meant for that range.
        const pagmo::algorithm search(
            pagmo::cmaes(Generations - 1, -1, -1, -1, -1, 0.2, 1e-12, 1e-12, false, true, seed));
        return search.evolve(population).champion_f().front();
    });
}

}  // namespace

BENCHMARK(BoneQueries)->Name("bone_queries_of_one_try/ours")->Unit(benchmark::kMillisecond);
BENCHMARK(BoneQueriesFcl)->Name("bone_queries_of_one_try/FCL")->Unit(benchmark::kMillisecond);
// The fixed count gives both searches the same six seeds, so their mean costs can be compared as
// well as their times.
BENCHMARK(Searching)->Name("implant_search_3600_tries/ours")->Unit(benchmark::kMillisecond)->Iterations(6);
BENCHMARK(SearchingPagmo)->Name("implant_search_3600_tries/pagmo")->Unit(benchmark::kMillisecond)->Iterations(6);
