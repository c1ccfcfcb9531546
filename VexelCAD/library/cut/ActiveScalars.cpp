/*
 * Cuts a mesh along a level of values given per point. One entry point reads them from the active
 * scalars and hands the two sides out as separate meshes. The other takes an array from the
 * caller, smooths a copy of it, cuts at 0, then joins both sides again, so that the cut stays
 * behind as edges. Its arrays travel through the cut as point data, found again by name, and are
 * written back only after the cut has succeeded.
 */
#include "VexelCAD/library/cut/ActiveScalars.h"

#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::csg::classification;

// Takes the first component of each point, hence the stride. For whole-number types the threshold
// loses its fraction toward zero: 2.7 becomes 2 and -1.5 becomes -1.
template <class T>
void Read(const T* from, ml::buffer<double>& values, int components, double& threshold) {
    ml::alg::parallel_for(static_cast<long>(values.size()),
                          [&](long i) { values[i] = static_cast<double>(from[i * components]); });
    if constexpr (std::is_integral_v<T>) threshold = std::trunc(threshold);
}

/// Each value becomes the mean of its neighbours', the farther ones counting more. The points move along, so that the
/// weights even out from step to step.
void Smooth(xPolyData* mesh, std::vector<float>& values, long long steps) {
    constexpr float TooShort = 0x1p-23f;
    const auto neighbours = mesh->point_point_connectivity();
    const auto points = mesh->Points();
    std::vector<ml::vec3f> at(points.begin(), points.end()), nextAt(at);
    std::vector<float> next(values);
    for (long long step = 0; step < steps; ++step) {
        // Reads only the old values and places and writes only the new ones, so the result doesn't
        // depend on the order of the points. The places are copies; the mesh itself keeps its
        // shape.
        ml::alg::parallel_for(static_cast<long>(values.size()), [&](long i) {
            ml::vec3f shift;
            float weights = 0, sum = 0;
            for (const int j : (*neighbours)[static_cast<int>(i)]) {
                const ml::vec3f d = at[j] - at[i];
                const float length = ml::length(d);
                if (length < TooShort) continue;
                weights += length;
                shift += d * length;
                sum += values[j] * length;
            }
            const bool alone = weights < TooShort;
            // Neighbours at distances 1 and 3 with values 0 and 4 give (0 * 1 + 4 * 3) / 4 = 3. A
            // point without neighbours, or with all of them on the same spot, keeps its value,
            // which also avoids a division by zero.
            next[i] = alone ? values[i] : sum / weights;
            // Moves half of the way to the weighted mean place of the neighbours.
            nextAt[i] = alone ? at[i] : at[i] + shift * (0.5f / weights);
        });
        values.swap(next);
        at.swap(nextAt);
    }
}

}  // namespace

Status ExtractMeshFromActiveScalars(xPolyData* mesh, xPolyData* output, xPolyData* complement, float threshold,
                                    bool withData, bool invert) {
    if (Status usable = ml::cut::check(mesh); !usable) return usable;
    vtkDataArray* const scalars = mesh->GetPointData()->GetScalars();
    if (!scalars || scalars->GetNumberOfTuples() < mesh->GetNumberOfPoints())
        return Fail(Failure::Kind::BadInput, "The mesh has no values to cut by.");
    ml::buffer<double> values(mesh->GetNumberOfPoints());
    double level = threshold;
    const int components = scalars->GetNumberOfComponents();
    switch (scalars->GetDataType()) {
        vtkTemplateMacro(Read(static_cast<const VTK_TT*>(scalars->GetVoidPointer(0)), values, components, level));
        default:
            return Fail(Failure::Kind::BadInput, "The mesh can't be cut by values of this type.");
    }
    return ml::cut::cut(mesh, std::span<const double>(values), level,
                        invert ? classification::below : classification::above, output, complement, withData);
}

Status SplitMeshByAreaScalars(xPolyData* mesh, vtkFloatArray* area, const std::vector<vtkFloatArray*>& others,
                              unsigned char label, long long smoothingSteps, bool labelled) {
    if (Status usable = ml::cut::check(mesh); !usable) return usable;
    if (!area || area->GetNumberOfTuples() < mesh->GetNumberOfPoints())
        return Fail(Failure::Kind::BadInput, "The area doesn't fit the mesh.");
    std::vector<float> values(mesh->GetNumberOfPoints());
    for (std::size_t i = 0; i < values.size(); ++i) {
        const float value = area->GetTypedComponent(static_cast<vtkIdType>(i), 0);
        // Labels are only names, so their numbers can't be averaged. 1 and -1 lie evenly around
        // the cut level 0 and can be smoothed.
        values[i] = !labelled ? value : value == label ? 1.f : -1.f;
    }
    Smooth(mesh, values, smoothingSteps);

    std::vector<vtkFloatArray*> carried(others);
    carried.push_back(area);
    vtkNew<xPolyData> source;
    // The arrays are added to this copy, so the caller's mesh stays unchanged if the cut fails.
    source->ShallowCopy(mesh);
    for (vtkFloatArray* array : carried)
        if (array && array->GetName()) source->GetPointData()->AddArray(array);
    ml::vtk::poly::scalar_cutter cutter;
    if (Status built = cutter.build(source, std::span<const float>(values), 0); !built) return built;

    // The area comes first: where the parts are united again, the points keep what they have there.
    const auto inside = cutter.take(classification::above, true).mesh,
               outside = cutter.take(classification::below, true).mesh;
    const auto each = [&](auto&& change) {
        for (vtkFloatArray* array : carried)
            if (array && array->GetName()) change(array, array->GetName());
    };
    // Smoothing can move the border away from the labelled points. Inside, every point gets the
    // label; outside, a point that still has it gets 0, while other values stay.
    if (labelled)
        each([&](vtkFloatArray*, const char* name) {
            if (vtkDataArray* part = inside->GetPointData()->GetArray(name)) part->Fill(label);
            if (auto* part = vtkFloatArray::SafeDownCast(outside->GetPointData()->GetArray(name)))
                std::replace(part->Begin(), part->End(), static_cast<float>(label), 0.f);
        });
    vtkNew<xPolyData> united;
    ml::cut::deliver(ml::cut::join({inside, outside}), united, true);
    each([&](vtkFloatArray* array, const char* name) {
        auto* const filled = vtkFloatArray::SafeDownCast(united->GetPointData()->GetArray(name));
        // Copying also gives the caller's array the new number of points.
        if (filled && filled != array) array->DeepCopy(filled);
    });
    // The results belong in the caller's arrays, so the mesh ends up without point arrays of these
    // names, even if it had them before.
    each([&](vtkFloatArray*, const char* name) { united->GetPointData()->RemoveArray(name); });
    mesh->ShallowCopy(united);
    return {};
}

}  // namespace xMeshLibrary
