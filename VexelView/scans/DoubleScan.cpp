/*
 * Finds where a prosthesis belongs in a patient's CT by means of its bright markers. Read cuts a
 * surface out of the prosthesis's own CT, centres it and gives its markers relative to the same
 * middle. FitMarkers then looks for these markers among the bright spots of the patient's CT, so
 * its move applies to the centred surface. What can't be solved comes back as a translated message
 * for the user.
 */
#include "VexelView/scans/DoubleScan.h"

#include <vtkImageData.h>

#include <QCoreApplication>
#include <algorithm>

#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelView/core/TRawData.h"

using ml::vec3d;
using namespace ml::matching;

namespace doublescan {

static Failure Refused(const char* text) {
    return {Failure::Kind::NoResult, QCoreApplication::translate("DoubleScan", text).toStdString()};
}

// The last value is where voxel (0, 0, 0) lies in millimetres, so the spots come out in the
// volume's millimetres and not in voxels.
static std::vector<Spot> Spots(const TRawData& volume, int threshold) {
    return FindSpots(
        {volume.GetMainImageArray(), volume.GetRawDims(), volume.GetRawSpacing(), vec3d(volume.Convert3D_mm({}).v)},
        threshold);
}

/// Half way between air and what isn't air: where both are told apart best.
static std::optional<double> SurfaceValue(const TRawData& volume, int low, int high) {
    // Otsu's method on a histogram with one bin for each value from low to high. Brighter values
    // are left out, as markers would pull the split towards them.
    std::vector<double> counts(std::size_t(high - low) + 1);
    double total = 0, sum = 0;
    for (const short value : volume.GetMainImageArray()) {
        if (value < low || value > high) continue;
        ++counts[std::size_t(value - low)];
        ++total;
        sum += value - low;
    }
    double below = 0, belowSum = 0, best = 0;
    std::optional<double> middle;
    for (std::size_t i = 0; i + 1 < counts.size(); ++i) {
        below += counts[i];
        belowSum += counts[i] * double(i);
        // With all values on one side the other has no mean, and the division below would be by
        // zero.
        if (below == 0 || below == total) continue;
        const double dark = belowSum / below, light = (sum - belowSum) / (total - below);
        const double apart = below * (total - below) * (light - dark) * (light - dark);
        // The result is the middle of both means, not the split itself. With half the values at
        // -1000 and half at 0 it is -500. If all values are equal no split is found and the result
        // stays empty.
        if (apart > best) best = apart, middle = low + (dark + light) / 2;
    }
    return middle;
}

Result<Prosthesis> Read(const TRawData& volume, Job& job) {
    const auto values = volume.GetMainImageArray();
    const auto [least, most] = std::minmax_element(values.begin(), values.end());
    // Half the greatest value, say 1500 of 3000, both ends the histogram and is the threshold for
    // the markers.
    const int bright = *most / 2;
    // A limit that isn't above the least value would give the histogram no valid size.
    const auto value = bright > *least ? SurfaceValue(volume, *least, bright) : std::nullopt;
    const xPolyDataPtr mesh = MakePolyData();
    if (!value) return tl::unexpected(Refused("The images show no prosthesis."));
    const Status made = xVolumeLibrary::MeshVolumeReconstruct(mesh.get(), volume.Image(), float(*value), true, nullptr,
                                                              false, xVolumeLibrary::Inside::Above, job);
    if (!made) return tl::unexpected(made.error());
    // The mesh comes in voxel coordinates and has to be in millimetres before it is centred.
    for (ml::vec3f& p : mesh->Points()) p = ml::vec3f(vec3d(volume.Convert3D_mm(VolumePoint::From(vec3d(p).data())).v));
    Prosthesis prosthesis{planmesh::Centre(*mesh), Spots(volume, bright)};
    // Centring has moved the surface's middle to the origin, so the markers must shift by the same
    // amount.
    for (Spot& marker : prosthesis.Markers) marker.Place -= vec3d(prosthesis.Surface.Middle.v);
    return prosthesis;
}

Result<scanfit::Fit> FitMarkers(const std::vector<Spot>& markers, const TRawData& volume) {
    if (markers.size() < 3)
        return tl::unexpected(Refused("The images of the prosthesis show fewer than three markers. Mark points."));
    std::vector<vec3d> places;
    double peak = 0;
    for (const Spot& marker : markers) {
        places.push_back(marker.Place);
        peak += marker.Peak / double(markers.size());
    }
    // Markers that touch teeth stand out from them only where it is brighter than enamel.
    std::optional<MarkerMatch> best;
    MarkerFault fault = MarkerFault::TooFew;
    // With a mean peak of 3000 the thresholds are 1800, 1500 and 2250. The match with the most
    // pairs wins, and on a tie the earlier one.
    for (const int threshold : {1800, int(peak / 2), int(peak * 0.75)}) {
        std::vector<vec3d> spots;
        for (const Spot& spot : Spots(volume, threshold)) {
            if (spots.size() < 150) spots.push_back(spot.Place);  // the brightest; streaks of metal leave hundreds
        }
        MarkerFault why{};
        const auto match = MatchMarkers(places, spots, why);
        if (match && (!best || match->Pairs > best->Pairs)) best = match;
        // Too few markers at one threshold mustn't hide a more telling fault from another.
        if (!match && why != MarkerFault::TooFew) fault = why;
    }
    if (best) return scanfit::Fit{best->Move, best->Distance, 1, best->Pairs};
    switch (fault) {
        case MarkerFault::Apart:
            return tl::unexpected(
                Refused("The markers stay more than 1 mm apart: the prosthesis is another one, or it "
                        "has changed its shape."));
        case MarkerFault::Mirrored:
            return tl::unexpected(Refused("The markers only fit as a mirror image. One of the CTs is mirrored."));
        case MarkerFault::Ambiguous:
            return tl::unexpected(Refused("The markers fit in several places. Mark points."));
        default:
            return tl::unexpected(Refused("Too few of the markers were found in the patient's CT. Mark points."));
    }
}

}  // namespace doublescan
