/*
 * Measures how far points lie from a curve's surface: it finds the nearest curve sample and
 * projects the offset from it onto that sample's normal. UpdateCurveSource copies the samples into
 * flat float arrays, already transformed, and boxes them in runs. Evaluations read these copies
 * alone, so a changed curve or transform has no effect until UpdateCurveSource runs again. Nearest
 * uses the boxes to skip runs that can't hold a closer sample.
 */
#include "VexelView/panorama/xCPRPlaneFunction.h"

#include <vtkObjectFactory.h>
#include <vtkPoints.h>
#include <vtkTransform.h>

#undef emit  // Qt's word, which TBB uses as a name
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "VexelView/panorama/TCurveSource.h"

vtkStandardNewMacro(xCPRPlaneFunction);

bool xCPRPlaneFunction::SetCurveSource(const TCurveSource* source, vtkTransform* transform) {
    m_source = source;
    m_transform = transform;
    return UpdateCurveSource();
}

// A null source leaves the arrays empty; the single evaluation then gives 0 and the gradient a
// zero vector.
bool xCPRPlaneFunction::UpdateCurveSource() {
    std::vector<float> points, normals;
    for (int i = 0; m_source && i < m_source->Count(); ++i) {
        VolumePoint p = m_source->Points()[i];
        VolumeVector n = m_source->Normals()[i];
        if (m_transform) {
            m_transform->TransformPoint(p.v, p.v);
            m_transform->TransformNormal(n.v, n.v);
        }
        for (int a = 0; a < 3; ++a) points.push_back(float(p.v[a])), normals.push_back(float(n.v[a]));
    }
    // Comparing the transformed floats catches edits of the curve and of the transform alike, and
    // Modified() is kept for real changes, so VTK doesn't re-run what depends on this function.
    if (points == m_points && normals == m_normals) return false;
    m_points = std::move(points);
    m_normals = std::move(normals);
    BoxRuns();
    Modified();
    return true;
}

// Samples follow one another along the curve, so that short runs of them fill small boxes.

static constexpr int RunLength = 16;

// Box k covers the samples from k * RunLength on, which Nearest relies on; the last one takes the
// rest, so 40 samples give boxes of 16, 16 and 8.
void xCPRPlaneFunction::BoxRuns() {
    const int count = int(m_points.size() / 3);
    m_boxes.clear();
    for (int first = 0; first < count; first += RunLength) {
        const float* const p = &m_points[std::size_t(first) * 3];
        Box box{{p[0], p[1], p[2]}, {p[0], p[1], p[2]}};
        for (int i = 1; i < std::min(RunLength, count - first); ++i) {
            for (int a = 0; a < 3; ++a) {
                box.Low[a] = std::min(box.Low[a], p[i * 3 + a]);
                box.High[a] = std::max(box.High[a], p[i * 3 + a]);
            }
        }
        m_boxes.push_back(box);
    }
}

// The guess affects speed, not the distance found: a run is skipped only when its whole box is no
// closer than the best sample so far.
int xCPRPlaneFunction::Nearest(const float x[3], int guess) const {
    const int count = int(m_points.size() / 3);
    int nearest = -1;
    float best = std::numeric_limits<float>::max();
    const auto search = [&](int run) {
        for (int i = run * RunLength; i < std::min(count, (run + 1) * RunLength); ++i) {
            const float* const p = &m_points[std::size_t(i) * 3];
            const float dx = x[0] - p[0], dy = x[1] - p[1], dz = x[2] - p[2], square = dx * dx + dy * dy + dz * dz;
            if (square < best) best = square, nearest = i;
        }
    };
    // A good first answer, such as that of the point before, rules most runs out.
    const int start = guess >= 0 ? guess / RunLength : 0;
    if (count > 0) search(start);
    for (int run = 0; run < int(m_boxes.size()); ++run) {
        if (run == start) continue;
        float square = 0;
        for (int a = 0; a < 3; ++a) {
            // Zero between the two sides, otherwise the gap to the closer one: Low 2, High 5 and x
            // 7 give max(-5, 0, 2) = 2.
            const float d = std::max({m_boxes[run].Low[a] - x[a], 0.0f, x[a] - m_boxes[run].High[a]});
            square += d * d;
        }
        if (square < best) search(run);
    }
    return nearest;
}

float xCPRPlaneFunction::Value(const float x[3], int sample) const {
    if (sample < 0) return 0;
    const float *const p = &m_points[std::size_t(sample) * 3], *const n = &m_normals[std::size_t(sample) * 3];
    return (x[0] - p[0]) * n[0] + (x[1] - p[1]) * n[1] + (x[2] - p[2]) * n[2];
}

double xCPRPlaneFunction::EvaluateFunction(double x[3]) {
    const float p[3] = {float(x[0]), float(x[1]), float(x[2])};
    return Value(p, Nearest(p, -1));
}

// `values` must have room for every point; it stays untouched when there are no samples.
void xCPRPlaneFunction::EvaluateFunction(vtkPoints* points, float* values) const {
    if (!points || m_points.empty()) return;
    tbb::parallel_for(tbb::blocked_range<vtkIdType>(0, points->GetNumberOfPoints(), 1024), [&](const auto& range) {
        // Local to each range, so threads share no state; every range begins without a guess.
        int sample = -1;
        for (vtkIdType i = range.begin(); i != range.end(); ++i) {
            double at[3];
            points->GetPoint(i, at);
            const float p[3] = {float(at[0]), float(at[1]), float(at[2])};
            sample = Nearest(p, sample);
            const float value = Value(p, sample);
            values[i] = value != 0 ? value : 3.4526698e-4f;
        }
    });
}

// Value treats the surface as a plane through the nearest sample, so its gradient is that sample's
// normal.
void xCPRPlaneFunction::EvaluateGradient(double x[3], double gradient[3]) {
    const int sample = FindNearestPoint(x);
    for (int a = 0; a < 3; ++a) gradient[a] = sample < 0 ? 0 : m_normals[std::size_t(sample) * 3 + a];
}

int xCPRPlaneFunction::FindNearestPoint(const double x[3], int guess) const {
    const float p[3] = {float(x[0]), float(x[1]), float(x[2])};
    return Nearest(p, guess);
}
