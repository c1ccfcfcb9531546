/*
 * Sets up a jaw with sleeves, pins and their bores for tests. All places are found while the jaw
 * still stands upright in its own coordinates; Add brings each sleeve to `place` as it is stored,
 * and the jaw itself is moved last. Tests can therefore run the same case anywhere in space.
 * MakeShell and Beside work on the moved bodies.
 */
#pragma once

#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/stackedguides/GuideSupports.h"
#include "VexelCAD/library/volume/tests/arch.h"

/// A lower jaw without teeth, anywhere in space, with implants along its ridge and pins in its front.
struct PlannedJaw {
    explicit PlannedJaw(const ml::frame& there = {{}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) : place(there) {
        phantom::HeadOptions options;
        options.edentulous = true;
        options.implants = {46, 43, 33, 36};
        const phantom::Head head(options);
        jaw = MakeArch(head, {.triangles = 25'000, .closed = true});
        const auto tree = jaw->polygon_tree();
        double crest = 1000;
        for (const phantom::ImplantTruth& truth : head.Truth().implants) {
            const ml::vec3d top(truth.platform.data()), up(truth.axis.data());
            // Ends up as the height of the lowest implant platform, from which the pins and the
            // level are measured.
            crest = std::min(crest, top.z);
            // Starts 9 above the platform and looks down at it, 9 wide and 5 high, with a bore of
            // radius 2.6.
            Add(sleeves, std::to_string(truth.fdi), {top + up * 9., -up, {1, 0, 0}, 9, 5}, 2.6);
        }
        for (const double side : {-0.35, 0., 0.35}) {
            const ml::vec3d way = normalized(ml::vec3d(side, 1, 0)), toward(side * 25, -8, crest - 4);
            // The ray starts 100 in front of the jaw. It needs the unmoved mesh, and it has to
            // hit, as the pin is set 7 before that place.
            const auto hit = tree->first_hit({toward - way * 100., way});
            Add(pins, "Pin", {hit.point - way * 7., way, {0, 0, 1}, 5, 4}, 1.1);
        }
        level = {Out({0, 0, crest - 1}), place.x, place.y, place.z};
        // Has to stay last: the rays above and the crest are in the coordinates from before the
        // move.
        Move(jaw.get());
    }

    /// All over the ridge, down to that height, which the jaw has to reach, too.
    Result<xPolyDataPtr> MakeShell(double low, xPolyData* surface = nullptr) const {
        constexpr double Coarse = 0.8;
        // The shell is what lies between the jaw grown by 0.1 and by 3, so its wall is about 2.9
        // thick and clears the jaw by 0.1. `low` is a height over `level`, not over the origin.
        const auto inner = stacked::Grow(surface ? surface : jaw.get(), 0.1f),
                   outer = stacked::Grow(surface ? surface : jaw.get(), 3, Job::Silent(), Coarse);
        if (!inner || !outer) return Fail(Failure::Kind::NoResult, "the jaw doesn't grow");
        auto over = stacked::KeepBetween(outer->get(), level, low, 100, "Shell");
        if (!over) return over;
        return SolidChain(std::move(*over), 1, Job::Silent()).Subtract("Shell", inner->get()).Take();
    }

    /// A place on the outer side of the jaw, next to a sleeve.
    ml::vec3d Beside(std::size_t sleeve) const {
        ml::vec3d middle;
        for (const stacked::Support& one : sleeves)
            middle += one.Held.Sleeve.Origin / static_cast<double>(sleeves.size());
        const ml::vec3d& origin = sleeves[sleeve].Held.Sleeve.Origin;
        // Goes as far again from the middle of all sleeves: with the middle at 0, a sleeve at x =
        // 20 gives 40.
        return origin + (origin - middle);
    }

    ml::frame place, level;  ///< the latter a little below the ridge
    xPolyDataPtr jaw;
    std::vector<stacked::Support> pins, sleeves;
    // Owns the meshes to which the supports hold bare pointers, so these are good only as long as
    // the bores are kept.
    std::vector<std::shared_ptr<xPolyData>> bores;

private:
    ml::vec3d Out(const ml::vec3d& p) const { return ml::vec3d(place.Out(p)); }
    // Directions are only turned; Out would add the origin of the frame to them.
    ml::vec3d Turn(const ml::vec3d& v) const { return place.x * v.x + place.y * v.y + place.z * v.z; }
    void Move(xPolyData* mesh) const {
        for (vec3f& p : mesh->Points()) p = place.Out(ml::vec3d(p));
        mesh->PointsModified();
    }
    void Add(std::vector<stacked::Support>& to, const std::string& name, const GuideSleeve& sleeve, double radius) {
        stacked::Support& support = to.emplace_back();
        support.Held.Name = name;
        support.Held.Sleeve = {Out(sleeve.Origin), Turn(sleeve.Direction), Turn(sleeve.Across), sleeve.Diameter,
                               sleeve.Height};
        support.Shape.Diameter = static_cast<float>(sleeve.Diameter);
        // Longer than the sleeve at both ends, from 20 before its origin to 30 behind it.
        bores.emplace_back(
            bars::Revolve({{0, -20}, {radius, -20}, {radius, 30}, {0, 30}},
                          ml::frame::upright(support.Held.Sleeve.Origin, support.Held.Sleeve.Direction)));
        support.Held.Bores = {bores.back().get()};
    }
};
