/*
 * Builds a scan from a field of signed distances on a regular grid, negative inside the marker or
 * the gum. The constructor fills the field, smooths it, which rounds the edges, adds noise and
 * takes the surface where it is zero. The order matters: smoothing after the noise would weaken
 * it. Random numbers come from one seeded generator and are drawn outside the parallel loops, so
 * the same options give the same scan.
 */
#pragma once

#include <vtkFlyingEdges3D.h>
#include <vtkImageData.h>

#include <cmath>
#include <numbers>
#include <random>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothPose.h"

/// A healing abutment as scanners see it: in gum that rises on one side, with rounded edges and noise. Lengths are
/// millimetres.
struct ScannedMarker {
    teeth::ToothPose pose;  ///< where it stands
    xPolyDataPtr mesh = MakePolyData();

    struct Options {
        double tilt = 12, turn = 40;  ///< degrees
        double out = 1.5;             ///< how far the middle of its top stands above the gum
        double rise = 0.2, side = 1;  ///< the gum rises by 1.6 times as much, in that direction (radians)
        double noise = 0.03;
        int coarse = 1;  ///< so many tenths of a millimetre are triangles long
        unsigned seed = 1;
    };

    ScannedMarker(xPolyData& marker, const Options& options) {
        std::mt19937 chance(options.seed);
        std::normal_distribution<double> gauss;
        pose = teeth::Rotation({std::cos(options.side * 2), std::sin(options.side * 2), 0}, options.tilt, {}) *
               teeth::Rotation({0, 0, 1}, options.turn, {});
        // Puts the middle of the marker's top at (0, 0, `out`) whatever the tilt, as the turned
        // top is taken off again.
        pose.origin = ml::vec3d(0, 0, options.out) - pose.Turn({0, 0, marker.GetBounds()[5]});
        // Height of the gum: waves of up to 0.15 mm, and a smooth step that is half done 1.8 mm
        // from the middle towards `side`. With a rise of 0.2 it climbs by 0.32 mm in all.
        const auto gum = [&](double x, double y) {
            const double to = x * std::cos(options.side) + y * std::sin(options.side);
            return 0.15 * std::sin(1.1 * x + options.side) * std::cos(0.9 * y) +
                   options.rise * 1.6 / (1 + std::exp(-2.5 * (to - 1.8)));
        };
        const auto body = marker.polygon_tree();
        const teeth::ToothPose back = pose.Inverse();
        const ml::vec3d up = back.Turn({0, 0, 1});
        std::vector<float> field(static_cast<std::size_t>(Across) * Across * Up);
        ml::alg::parallel_for(
            Across,
            [&](long j) {
                // Distances are cut off here, in mm. Only the surroundings of zero shape the
                // surface, and the search for the closest place stays short.
                constexpr float Far = 0.4f;
                for (int i = 0; i < Across; ++i) {
                    const double x = -Half + i * Step, y = -Half + static_cast<double>(j) * Step;
                    std::vector<double> walls;
                    // One ray up the whole column serves all its heights. A ray through an edge
                    // meets both triangles at the same place; counted twice, they would swap
                    // inside and outside from there on.
                    for (const auto& hit : body->hits({back({x, y, Low}), up}, -20))
                        if (walls.empty() || hit.t > walls.back() + 1e-6) walls.push_back(hit.t);
                    for (int k = 0; k < Up; ++k) {
                        const double z = Low + k * Step;
                        const auto near = body->closest(ml::vec3f(back({x, y, z})), Far * Far);
                        const float away = near ? std::sqrt(near.distance2) : Far;
                        // An odd number of walls below means inside: with walls at 1 and 4, a
                        // place at 2 is inside and one at 5 is not.
                        const bool isInside =
                            std::ranges::count_if(walls, [&](double t) { return t < z - Low; }) % 2 == 1;
                        // The smaller of two signed distances joins marker and gum into one solid,
                        // so no surface is left where the marker goes through the gum. x runs
                        // fastest, then y, then z, as in `vtkImageData`.
                        field[(static_cast<std::size_t>(k) * Across + j) * Across + i] =
                            std::min(isInside ? -away : away, std::clamp(static_cast<float>(z - gum(x, y)), -Far, Far));
                    }
                }
            },
            1);
        Smooth(field);
        AddNoise(field, options.noise, [&] { return gauss(chance); });
        TakeSurface(field, options.coarse);
    }

private:
    static constexpr double Step = 0.1, Half = 5.5, Low = -2.2, High = 4;
    // 111 places across and 63 up.
    static constexpr int Across = static_cast<int>(2 * Half / Step) + 1, Up = static_cast<int>((High - Low) / Step) + 1;

    static void Smooth(std::vector<float>& values) {
        // One pass along each axis, told apart by the stride. A lone 1 becomes 0.5 with 0.25 on
        // either side, and 0.125 after all three passes. Each pass reads from a copy, or it would
        // mix in values that are already smoothed.
        for (const std::size_t stride : {std::size_t(1), std::size_t(Across), std::size_t(Across) * Across}) {
            const std::vector<float> old = values;
            for (std::size_t i = stride; i + stride < values.size(); ++i)
                values[i] = 0.25f * old[i - stride] + 0.5f * old[i] + 0.25f * old[i + stride];
        }
    }
    /// Most of it differs every 0.2 mm; the rest is alike over a millimetre or two.
    static void AddNoise(std::vector<float>& field, double noise, const std::function<double()>& random) {
        std::vector<float> rough(field.size());
        for (float& value : rough) value = static_cast<float>(random());
        Smooth(rough);
        // The mean square. Smoothing has shrunk the noise, and dividing by the root of this brings
        // it back to a spread of 1.
        double size = 0;
        for (const float value : rough) size += value * value / static_cast<double>(rough.size());
        std::vector<ml::vec3d> waves;
        for (int i = 0; i < 12; ++i) waves.push_back(ml::vec3d(random(), random(), random()) * 2.);
        ml::alg::parallel_for(
            static_cast<long>(field.size()),
            [&](long i) {
                // No surface runs through places this far from zero, so noise would be wasted
                // there.
                if (std::abs(field[i]) > 0.3f) return;
                const ml::vec3d p = ml::vec3d(i % Across, i / Across % Across, i / Across / Across) * Step;
                double alike = 0;
                // Twelve sines with a mean square of a half add up to 6, hence the root of 6 for a
                // spread of 1.
                for (std::size_t w = 0; w < waves.size(); ++w)
                    alike += std::sin(dot(waves[w], p) + 1. * w) / std::sqrt(6.);
                // The squares of 0.87 and 0.5 add up to about 1, so the whole spreads by about
                // `noise`.
                field[i] += static_cast<float>(noise * (0.87 * rough[i] / std::sqrt(size) + 0.5 * alike));
            },
            5000);
    }
    void TakeSurface(const std::vector<float>& field, int coarse) {
        // Takes each `coarse`-th value along every axis: with 2, 56 of 111 across and 32 of 63 up.
        const int across = (Across - 1) / coarse + 1, up = (Up - 1) / coarse + 1;
        vtkNew<vtkImageData> image;
        image->SetDimensions(across, across, up);
        image->SetSpacing(Step * coarse, Step * coarse, Step * coarse);
        image->SetOrigin(-Half, -Half, Low);
        image->AllocateScalars(VTK_FLOAT, 1);
        auto* value = static_cast<float*>(image->GetScalarPointer());
        for (int k = 0; k < up; ++k)
            for (int j = 0; j < across; ++j)
                for (int i = 0; i < across; ++i)
                    *value++ = field[(static_cast<std::size_t>(k) * Across + j) * Across * coarse + i * coarse];
        vtkNew<vtkFlyingEdges3D> edges;
        edges->SetInputData(image);
        edges->SetValue(0, 0);
        edges->ComputeNormalsOff();
        edges->ComputeGradientsOff();
        edges->ComputeScalarsOff();
        edges->Update();
        (void)mesh->Adopt(edges->GetOutput());
        const auto points = mesh->Points();
        double upwards = 0;
        // Sums up twice the area as seen from above, with its sign. A scan faces upwards, so a
        // negative sum means that the triangles are wound the wrong way.
        for (const auto& [a, b, c] : mesh->Triangles())
            upwards += cross(points[b] - points[a], points[c] - points[a]).z;
        if (upwards < 0) mesh->ReversePolys();
    }
};
