/*
 * Samples a spline at a chosen spacing and records which sample belongs to which control or
 * reference point. The uniform way spreads samples over the whole parameter range and then
 * searches for those near the reference points. The other goes piece by piece between control
 * points, so it knows the indices without a search. Both add to the caller's map and parameters
 * without clearing them, while the sampled places are collected first and written in one go.
 */
#include "VexelCAD/library/curves/points/write.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/curves/splines/xParametricSpline.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;

vec3f At(xParametricSpline* spline, double u) {
    double p[3] = {};
    spline->Evaluate(&u, p, nullptr);
    return vec3f(p);
}

float Length(const std::vector<vec3f>& curve) {
    double length = 0;
    for (std::size_t i = 1; i < curve.size(); ++i) length += distance(curve[i], curve[i - 1]);
    return static_cast<float>(length);
}

void SampleUniformly(xParametricSpline* spline, vtkPoints* out, std::vector<int>& map, std::vector<float>& parameters,
                     float spacing, std::span<const vec3f> reference) {
    constexpr int Measured = 300, Ahead = 8;
    const bool closed = spline->GetClosed() != 0;
    std::vector<vec3f> samples;
    for (int i = 0; i < Measured; ++i) samples.push_back(At(spline, i / static_cast<float>(Measured)));
    // The length is estimated from 300 samples and the count is rounded down: a length of 10.2 at
    // spacing 1 gives 10 samples.
    const int count = static_cast<int>(Length(samples) / spacing);
    samples.clear();
    // An open curve has to reach parameter 1, a closed one must stop before it, where it would
    // repeat its start. Ten samples are 1/9 apart when open and 1/10 when closed. The lower limit
    // avoids dividing by zero for a single sample.
    const float last = static_cast<float>(std::max(1, closed ? count : count - 1));
    for (int i = 0; i < count; ++i) {
        parameters.push_back(static_cast<float>(i) / last);
        samples.push_back(At(spline, parameters.back()));
    }
    ml::write_points(samples, out);

    // Each sample that comes near the next reference point looks for the nearest one from there on.
    const std::size_t wanted = reference.size();
    map.push_back(0);
    std::size_t next = 1;
    for (int i = 0; i < count && wanted > 1; ++i) {
        float nearest = distance(samples[i], reference[next]);
        if (!(nearest < spacing)) continue;
        int best = i;
        // Goes on while the distance doesn't grow, at most seven samples ahead, so that a later
        // pass of the curve near the same point isn't taken.
        while (best + 1 < std::min(count, i + Ahead) && distance(samples[best + 1], reference[next]) <= nearest)
            nearest = distance(samples[++best], reference[next]);
        map.push_back(best);
        // Wraps to the first reference point, which the end of a closed curve may meet again.
        next = (next + 1) % wanted;
    }
    // A closed map ends with 0, the way back to the start. With four reference points, four
    // entries mean that the start wasn't met again, so a fifth is added; otherwise the last entry
    // is replaced. These tests count everything in the map, so they rely on it being empty on
    // entry.
    if (closed) {
        if (map.size() == wanted)
            map.push_back(0);
        else
            map.back() = 0;
    } else {
        if (map.size() > wanted && wanted > 0) map.resize(wanted);
        map.back() = std::max(0, count - 1);
    }
}

void SamplePieces(xParametricSpline* spline, vtkPoints* out, std::vector<int>& map, std::vector<float>& parameters,
                  float spacing) {
    constexpr int Measured = 10;
    // Parameterised by point, control point k lies at k / pieces, which the parameters below
    // depend on.
    spline->SetParameterizeByLength(0);
    spline->Modified();
    const bool closed = spline->GetClosed() != 0;
    const int points = static_cast<int>(spline->GetPoints()->GetNumberOfPoints()),
              pieces = closed ? points : points - 1;
    std::vector<vec3f> samples;
    const auto add = [&](double u) {
        samples.push_back(At(spline, u));
        parameters.push_back(static_cast<float>(u));
    };
    map.push_back(0);
    for (int piece = 0; piece < pieces; ++piece) {
        const auto parameter = [&](double part) { return (piece + part) / pieces; };
        std::vector<vec3f> measured;
        for (int i = 0; i <= Measured; ++i)
            measured.push_back(At(spline, parameter(i / static_cast<double>(Measured))));
        // A piece of length 5.3 at spacing 1 gets 4 samples, at 0, 1/4, 1/2 and 3/4 of its
        // parameter range. A piece shorter than two spacings gets none, so neighbouring map
        // entries can be equal.
        const int whole = static_cast<int>(Length(measured) / spacing), count = whole >= 2 ? whole - 1 : 0;
        for (int i = 0; i < count; ++i) add(parameter(i / static_cast<double>(count)));
        if (piece + 1 < pieces) map.push_back(static_cast<int>(samples.size()));
    }
    // Pieces leave out their own end, since the next one starts there; an open spline's last point
    // has to be added.
    if (!closed) add(1);
    map.push_back(closed ? 0 : static_cast<int>(samples.size()));
    ml::write_points(samples, out);
}

}  // namespace

void EvaluateAtDistMapArgs(xParametricSpline* spline, vtkPoints* out, std::vector<int>& map,
                           std::vector<float>& parameters, float spacing, bool uniform, vtkPoints* reference) {
    if (!spline || !spline->GetPoints() || spline->GetPoints()->GetNumberOfPoints() < 1 || !out || !(spacing > 0))
        return;
    if (uniform)
        SampleUniformly(spline, out, map, parameters, spacing,
                        ml::vtk::range::points(reference ? reference : spline->GetPoints()));
    else
        SamplePieces(spline, out, map, parameters, spacing);
}

}  // namespace xMeshLibrary
