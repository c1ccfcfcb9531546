/*
 * Turns a synthetic head into complete input for the positioning, with known truth to check the
 * results against. Patient holds two heads: one lacks the given teeth and supplies bone, arch and
 * nerves, while the other is whole and supplies the planned crowns. The constructor fills `input`,
 * which a test may then change.
 */
#pragma once

#include <vtkPoints.h>

#include "VexelCAD/library/cut/CutWithPlane.h"
#include "VexelView/positioning/AutomaticPositioning.h"
#include "VexelView/positioning/SurfaceMesh.h"
#include "testing/phantom/head.h"

inline ml::vec3f ToPoint(const phantom::Point& p) {
    return ml::vec3f(p.data());
}

inline positioning::Surface ToSurface(const phantom::Mesh& mesh) {
    positioning::Surface surface;
    for (const auto& p : mesh.points) surface.points.emplace_back(p.data());
    for (const auto& [a, b, c] : mesh.triangles) surface.triangles.push_back({a, b, c});
    return surface;
}

/// A patient without some teeth, and the crowns that are planned for them.
struct Patient {
    // Static, since the constructor calls it while the members are still being initialised.
    static phantom::HeadOptions Missing(const std::vector<int>& teeth) {
        phantom::HeadOptions options;
        options.missing = teeth;
        return options;
    }
    explicit Patient(std::vector<int> missing, int boneTriangles = 100'000)
        : head(Missing(missing)), whole(Missing({})) {
        // The first tooth decides the jaw for all, so the list must not be empty or mix jaws.
        // Tooth 36 gives 3 and thus the mandible.
        input.jaw = missing.front() / 10 <= 2 ? TActiveJaw::Maxilla : TActiveJaw::Mandible;
        const bool upper = input.jaw == TActiveJaw::Maxilla;
        input.bone = ToSurface(head.Bone(upper ? phantom::Jaw::Upper : phantom::Jaw::Lower, boneTriangles));
        const phantom::Truth& truth = head.Truth();
        for (const auto& p : upper ? truth.upperArch : truth.lowerArch) input.dentalCurve.push_back(ToPoint(p));
        if (!upper)
            for (const auto* canal : {&truth.leftCanal, &truth.rightCanal}) {
                // Canals are added for the lower jaw alone; an upper patient has no nerves.
                positioning::Nerve& nerve = input.nerves.emplace_back();
                for (const auto& p : canal->centre) nerve.line.push_back(ToPoint(p));
                nerve.diameter = static_cast<float>(2 * canal->radius);
            }
        for (const int tooth : missing) input.missing.push_back(PlannedCrown(tooth));
    }

    /// Of a tooth as it would be.
    const phantom::ToothTruth& Truth(int tooth) const {
        // The result of the search is used unchecked, so the tooth must exist in the whole head.
        // The reference is valid as long as the patient.
        return *std::ranges::find(whole.Truth().teeth, tooth, &phantom::ToothTruth::fdi);
    }
    /// What stands above the gum of the tooth that would be there.
    positioning::MissingTooth PlannedCrown(int tooth) const {
        const phantom::ToothTruth& truth = Truth(tooth);
        const xPolyDataPtr crown = positioning::ToMesh(ToSurface(whole.Tooth(tooth)));
        double origin[3], axis[3];
        std::ranges::copy(truth.cervix, origin);
        std::ranges::copy(truth.axis, axis);
        // The cut replaces the mesh in place. A failed cut is reported by the test, which goes on
        // with whatever mesh remains.
        EXPECT_TRUE(xMeshLibrary::CutWithPlane(crown.get(), origin, axis, crown.get(), false));
        return {tooth, positioning::FromPolyData(crown.get()), ToPoint(truth.axis), ToPoint(truth.distal)};
    }

    // Both heads stand before `input` and are built when the constructor's body asks for crowns.
    phantom::Head head, whole;
    positioning::Input input;
};
