/*
 * Turns a polyline into a table of samples 0.25 mm apart, each with its point and its directions
 * along and across the arch, and converts between world and dental coordinates by that table. The
 * unrolled volume is filled backwards: each of its voxels goes through ToWorld and reads the CT
 * there. Surfaces take the other way, vertex by vertex through ToDental, and are then cut at a
 * constant distance across. The table is complete once the constructor ends, so the parallel loops
 * can read it without locks.
 */
#include "VexelCAD/views/xDentalCurve.h"

#include <vtkImageData.h>
#include <vtkMatrix4x4.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;
using ml::vec3f;

xDentalCurve::xDentalCurve(std::vector<vec3d> points, const vec3d& up) : m_up(normalized(up)) {
    // All in one plane, at even steps.
    for (vec3d& p : points) p += m_up * dot(points.front() - p, m_up);
    std::vector<double> way{0};
    for (std::size_t i = 1; i < points.size(); ++i) way.push_back(way.back() + distance(points[i], points[i - 1]));
    // Whole steps only: 10.1 mm gives 40 steps and 41 samples, and the last 0.1 mm is dropped. Two
    // samples are the least, since a direction needs a difference.
    const auto count = std::max(static_cast<long>(way.back() / m_step), 1L) + 1;
    for (std::size_t i = 1; static_cast<long>(m_samples.size()) < count && i < points.size();) {
        const double at = static_cast<double>(m_samples.size()) * m_step;
        // The last segment is kept even if the wanted place lies past its end, so a curve shorter
        // than one step is extended straight to its second sample.
        if (way[i] < at && i + 1 < points.size()) {
            ++i;
            continue;
        }
        // Repeated points make a segment of no length, which would divide by zero.
        const double part = way[i] > way[i - 1] ? (at - way[i - 1]) / (way[i] - way[i - 1]) : 0;
        m_samples.push_back({points[i - 1] + (points[i] - points[i - 1]) * part, {}, {}});
    }
    const int last = static_cast<int>(m_samples.size()) - 1;
    constexpr int reach = 4;  // even where the given points made corners
    for (int i = 0; i <= last; ++i) {
        Sample& sample = m_samples[i];
        // The chord spans up to eight steps, 2 mm, and fewer at the ends, where sample 0 looks
        // only ahead to sample 4.
        sample.along = normalized(m_samples[std::min(i + reach, last)].point - m_samples[std::max(i - reach, 0)].point);
        // Of unit length without normalizing, since the samples lie in the plane square to m_up.
        // With up (0, 0, 1) and along (1, 0, 0) it is (0, 1, 0).
        sample.across = cross(m_up, sample.along);
    }
}

std::vector<vec3d> xDentalCurve::GetPoints() const {
    std::vector<vec3d> points;
    for (const Sample& sample : m_samples) points.push_back(sample.point);
    return points;
}

vec3d xDentalCurve::ToWorld(const vec3d& dental) const {
    const double at = dental.x / m_step;
    // For x = 1.1, at is 4.4: sample 4 is taken and the remaining 0.1 mm follows its direction.
    // Past the ends the index stays clamped while the rest grows, which prolongs the arch in a
    // straight line.
    const int i = std::clamp(static_cast<int>(std::lround(at)), 0, static_cast<int>(m_samples.size()) - 1);
    const Sample& near = m_samples[i];
    return near.point + near.along * ((at - i) * m_step) + near.across * dental.y + m_up * dental.z;
}

vec3d xDentalCurve::ToDental(const vec3d& world) const {
    const double height = dot(world - m_samples.front().point, m_up);
    const vec3d below = world - m_up * height;
    // Compared within the plane of the arch, so height has no say in which sample is nearest. It
    // looks through all samples for each call.
    const auto nearest = std::min_element(m_samples.begin(), m_samples.end(), [&](const Sample& a, const Sample& b) {
        return distance2(a.point, below) < distance2(b.point, below);
    });
    const vec3d way = below - nearest->point;
    return {static_cast<double>(nearest - m_samples.begin()) * m_step + dot(way, nearest->along),
            dot(way, nearest->across), height};
}

vtkSmartPointer<vtkImageData> xDentalCurve::Unroll(vtkImageData* ct, double depth, double height) const {
    // The finest spacing of the CT, but not below the step of the samples: 0.3 stays 0.3, while
    // 0.1 becomes 0.25.
    const double fine = std::max(*std::min_element(ct->GetSpacing(), ct->GetSpacing() + 3), m_step);
    const int columns = static_cast<int>(GetLength() / fine) + 1;
    // Odd counts put a layer and a row exactly at zero. A depth of 10 at 0.25 gives 81 layers,
    // from -10 to 10.
    const int layers = 2 * static_cast<int>(depth / fine) + 1, rows = 2 * static_cast<int>(height / fine) + 1;
    auto flat = vtkSmartPointer<vtkImageData>::New();
    flat->SetDimensions(columns, layers, rows);
    flat->SetSpacing(fine, fine, fine);
    flat->SetOrigin(0, -fine * (layers / 2), -fine * (rows / 2));
    flat->AllocateScalars(VTK_SHORT, 1);
    auto* const out = static_cast<short*>(flat->GetScalarPointer());

    const int* const size = ct->GetDimensions();
    const vec3d origin(ct->GetOrigin()), spacing(ct->GetSpacing());
    double range[2];
    ct->GetScalarRange(range);
    const auto fill = [&]<class T>(const T* voxels) {
        const auto value = [&](const vec3d& world) -> double {
            std::ptrdiff_t corner = 0, next[3]{1, size[0], std::ptrdiff_t(size[0]) * size[1]};
            double part[3];
            for (int axis = 0; axis < 3; ++axis) {
                const double at = (world[axis] - origin[axis]) / spacing[axis];
                // Outside the CT the lowest value stands in. The negated test also catches NaN,
                // which must not become an index.
                if (!(at >= 0 && at <= size[axis] - 1)) return range[0];
                // Leaves room for the upper neighbour: on an axis of 100 voxels, 99 becomes voxel
                // 98 with a part of 1.
                const int low = std::min(static_cast<int>(at), std::max(size[axis] - 2, 0));
                part[axis] = at - low;
                corner += low * next[axis];
                // With a single voxel on this axis there is no neighbour to step to, so both
                // corners read the same one.
                if (size[axis] == 1) next[axis] = 0;
            }
            double sum = 0;
            for (int k = 0; k < 8; ++k)
                sum += (k & 1 ? part[0] : 1 - part[0]) * (k & 2 ? part[1] : 1 - part[1]) *
                       (k & 4 ? part[2] : 1 - part[2]) *
                       double(voxels[corner + (k & 1 ? next[0] : 0) + (k & 2 ? next[1] : 0) + (k & 4 ? next[2] : 0)]);
            return sum;
        };
        ml::alg::parallel_for(
            static_cast<long>(rows),
            [&](long row) {
                const double up = flat->GetOrigin()[2] + fine * static_cast<double>(row);
                // Each row has its own stretch of the output, so the threads don't write to the
                // same places.
                short* to = out + row * columns * layers;
                for (int layer = 0; layer < layers; ++layer)
                    for (int column = 0; column < columns; ++column)
                        *to++ = static_cast<short>(std::lround(
                            std::clamp(value(ToWorld({fine * column, flat->GetOrigin()[1] + fine * layer, up})),
                                       -32768., 32767.)));
            },
            1);
    };
    switch (ct->GetScalarType()) { vtkTemplateMacro(fill(static_cast<const VTK_TT*>(ct->GetScalarPointer()))); }
    return flat;
}

std::vector<std::pair<vec3f, vec3f>> xDentalCurve::Cut(xPolyData& mesh, vtkMatrix4x4* place, double across) const {
    const auto points = mesh.Points();
    std::vector<vec3f> dental(points.size());
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            const double own[4]{points[i].x, points[i].y, points[i].z, 1};
            double world[4];
            vtkMatrix4x4::MultiplyPoint(place->GetData(), own, world);
            dental[i] = vec3f(ToDental(vec3d(world)));
        },
        256);
    // A triangle that spans more lies where the arch can't tell its two sides apart, or beyond its ends.
    constexpr float widest = 5;
    const auto length = static_cast<float>(GetLength()), level = static_cast<float>(across);
    std::vector<std::pair<vec3f, vec3f>> lines;
    for (const auto& triangle : mesh.Triangles()) {
        vec3f ends[2];
        int found = 0;
        for (int k = 0; k < 3 && found < 2; ++k) {
            const vec3f &a = dental[triangle[k]], &b = dental[triangle[(k + 1) % 3]];
            // A vertex right at the level counts as above it. So a crossing edge has ends that
            // differ in y, and the division below can't be by zero.
            if ((a.y < level) == (b.y < level) || std::abs(a.x - b.x) > widest || std::abs(a.y - b.y) > widest)
                continue;
            ends[found++] = a + (b - a) * ((level - a.y) / (b.y - a.y));
        }
        // A triangle gives a line only with two crossings, so one that lost an edge to the width
        // test is left out whole. Only the first end is held to the length of the arch.
        if (found == 2 && ends[0].x >= 0 && ends[0].x <= length) lines.emplace_back(ends[0], ends[1]);
    }
    return lines;
}
