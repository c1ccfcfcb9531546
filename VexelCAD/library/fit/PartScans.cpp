/*
 * Pushes copies of two scans apart until they keep `gap` wherever they are near each other. Each
 * pass measures both sides, then moves each point that lacks distance back along its normal by
 * half of what it lacks. Scans that keep the gap from the start give an empty optional.
 */
#include "VexelCAD/library/fit/PartScans.h"

#include <vtkMatrix4x4.h>
#include <vtkNew.h>

#include <QObject>

#include "VexelCAD/library/fit/PlacedMeshes.h"

using ml::vec3f;

/// How far a point gives way that lacks so much; it begins a little before it has to.
static float Soften(float lacks, float roundness) {
    // With a roundness of 0.2, a point that lacks 0 still gives way by 0.05; at 0.2 the curve
    // meets the straight line.
    if (lacks >= roundness) return lacks;
    return lacks <= -roundness ? 0 : (lacks + roundness) * (lacks + roundness) / (4 * roundness);
}

Result<std::optional<std::array<xPolyDataPtr, 2>>> xMeshLibrary::PartScans(xPolyData* one, xPolyData* other, float gap,
                                                                           float roundness, Job& job) {
    constexpr float Reach = 3, Fine = 0.01f;
    constexpr int Most = 40;
    std::array<xPolyDataPtr, 2> scans{MakePolyData(), MakePolyData()};
    scans[0]->DeepCopy(one);
    scans[1]->DeepCopy(other);
    const vtkNew<vtkMatrix4x4> here;
    for (int pass = 0; pass < Most; ++pass) {
        job.Report(static_cast<double>(pass) / Most);
        float worst = 0;
        // The new points wait here until both sides are measured. If the first side moved at once,
        // the second would find part of the gap made already.
        std::array<std::vector<vec3f>, 2> moved;
        for (const std::size_t side : {0, 1}) {
            if (job.IsCancelled()) return Cancelled();
            const std::vector<float> away =
                xMeshContacts(scans[1 - side].get()).Measure(scans[side].get(), here, Reach);
            // Needed in each pass, since the one before has moved the points.
            scans[side]->ComputeNormals(false);
            const float* const normals = scans[side]->GetPointNormalsPointer();
            const auto points = scans[side]->Points();
            moved[side].assign(points.begin(), points.end());
            for (std::size_t i = 0; i < away.size(); ++i) {
                if (away[i] == xMeshContacts::Far) continue;
                worst = std::max(worst, gap - away[i]);
                // Softened in the first pass alone, as it also moves points that already keep the
                // gap and would push them on each time. With a gap of 0.1 and 0.04 measured, a
                // later pass moves each side by 0.03.
                const float way = pass == 0 && roundness > 0 ? Soften(gap - away[i], roundness) : gap - away[i];
                if (way > 0) moved[side][i] -= vec3f(normals + 3 * i) * (way / 2);
            }
        }
        if (worst < Fine) {
            if (pass == 0) return std::optional<std::array<xPolyDataPtr, 2>>();
            return std::optional(std::move(scans));
        }
        for (const std::size_t side : {0, 1}) {
            std::ranges::copy(moved[side], scans[side]->Points().begin());
            scans[side]->PointsModified();
        }
    }
    // The move of the last pass isn't measured any more, so 39 moves have to be enough.
    return Fail(Failure::Kind::NoResult,
                QObject::tr("The jaws lie too deep in each other. Move one of them first.").toStdString());
}
