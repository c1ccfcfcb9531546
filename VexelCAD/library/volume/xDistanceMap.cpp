/*
 * Fills a volume with distances to a triangle mesh and leaves the cap value where no triangle is
 * near enough. RequestData chooses the caller's image or the filter's own output, floods it with
 * the cap and calls Append, which prepares mesh and mask, has Measure write the distances and then
 * applies normals and weights. All stages share m_status: once GoOn or Append has set a failure,
 * the work winds down and RequestData floods the volume again.
 */
#include "VexelCAD/library/volume/xDistanceMap.h"

#include <vtkInformation.h>
#include <vtkInformationVector.h>
#include <vtkObjectFactory.h>
#include <vtkStreamingDemandDrivenPipeline.h>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/volume/ArrayKernels.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/VolumeSignLUT.h"
#include "VexelCAD/library/volume/VolumeValues.h"
#include "VexelCAD/library/volume/inside_rows.h"
#include "VexelCAD/library/volume/lids.h"
#include "VexelCAD/library/volume/near_surface.h"
#include "VexelCAD/library/volume/xUtil.h"
#include "foundation/Job.h"

vtkStandardNewMacro(xDistanceMap);

// Static, so a change holds for all filters at once and must not happen while one of them is
// running.
bool xDistanceMap::sSignedByEvaluatingNormals = false;
bool xDistanceMap::sDilateErodeMask = false;

namespace {

/// Whether a voxel gets a distance.
using Selected = bool (*)(const void* mask, long voxel);

// Settles the mask's scalar type once and returns a plain function for it, so that the test for
// each voxel needs no further dispatch. Null if the mask has no scalars.
Selected SelectedIn(vtkImageData* mask) {
    Selected test = nullptr;
    xUtil::ExecuteOnCastScalarPointerWithArgs(
        [&]<class T>(T* data) {
            if (data) test = [](const void* m, long i) { return static_cast<const T*>(m)[i] >= 129; };
        },
        mask);
    return test;
}

bool HasWeights(xPolyData* mesh) {
    // An array of this name but of another type, such as double, fails the cast and counts as no
    // weights.
    return vtkFloatArray::FastDownCast(mesh->GetPointData()->GetAbstractArray("Weights")) != nullptr;
}

}  // namespace

void xDistanceMap::SetAllocatedOutput(vtkImageData* image, double maximumDistance) {
    m_allocated = image;
    // Takes the place of the base's InternalMaxDistance when Append calls Measure.
    m_allocatedMaximum = maximumDistance;
}
void xDistanceMap::SetUseSignedDistance(int use) {
    // exchange returns the old value, so setting the same value again doesn't make the pipeline
    // run anew.
    if (std::exchange(m_useSignedDistance, use) != use) Modified();
}
void xDistanceMap::SetUseProgress(int use) {
    if (std::exchange(m_useProgress, use) != use) Modified();
}

int xDistanceMap::RequestData(vtkInformation*, vtkInformationVector** input, vtkInformationVector* output) {
    vtkDataSet* data = vtkDataSet::GetData(input[0]);
    if (!data) return 0;
    if (!m_allocated) {
        vtkInformation* info = output->GetInformationObject(0);
        const int* whole = info->Get(vtkStreamingDemandDrivenPipeline::WHOLE_EXTENT());
        // Asks for the whole volume, whatever part was requested downstream, since the distances
        // are computed for all of it.
        info->Set(vtkStreamingDemandDrivenPipeline::UPDATE_EXTENT(), whole, 6);
        AllocateOutputData(GetOutput(), info, info->Get(vtkStreamingDemandDrivenPipeline::UPDATE_EXTENT()));
    }
    vtkImageData* target = m_allocated ? m_allocated : GetOutput();
    m_status = {};
    DataAppended = 1;
    UpdateProgress(0);
    xVolumeLibrary::MemSetImageData(target, CapValue);
    Append(data);
    if (!m_status) {
        // Wipes distances that were already written, so that a stopped run can't pass for a
        // finished one.
        xVolumeLibrary::MemSetImageData(target, CapValue);
        return 1;  // the pipeline would report a failure as an error of the program
    }
    if (m_allocated)
        UpdateProgress(1);
    else
        EndAppend();
    // EndAppend of the base finishes the filter's own output, so it is left out for a caller's
    // image.
    return 1;
}

bool xDistanceMap::GoOn(double fraction) {
    if (GetAbortExecute() || (m_job && m_job->IsCancelled())) m_status = Cancelled();
    // A failure sticks: nothing here clears it, so later calls return false too, until the next
    // RequestData resets the status.
    if (!m_status) return false;
    if (m_job) m_job->Report(fraction);
    // Stages start again from 0, so only a rise is passed on and the filter's progress never runs
    // backwards.
    if (m_useProgress && fraction > GetProgress()) UpdateProgress(fraction);
    return true;
}

void xDistanceMap::Append(vtkDataSet* input) {
    vtkImageData* target = m_allocated ? m_allocated : GetOutput();
    xPolyData* mesh = xPolyData::SafeDownCast(input);
    // Declared at this level because mesh may point into it until the end of the function.
    xPolyDataPtr adopted;
    if (auto* other = vtkPolyData::SafeDownCast(input); other && !mesh) {
        adopted = MakePolyData();
        m_status = adopted->Adopt(other);
        if (!m_status) return;
        mesh = adopted.get();
    }
    // An empty mesh or volume is no failure: the status stays good and all voxels keep the cap.
    if (!mesh || !mesh->HasPointsPolys() || target->GetNumberOfPoints() <= 0) return;
    // The base sets origin and spacing of its output here, so this must come before Measure reads
    // the grid.
    if (!BoundsComputed) ComputeModelBounds(input);

    vtkNew<vtkImageData> border;
    if (sDilateErodeMask) {
        std::vector<unsigned char> inside(target->GetNumberOfPoints());
        xVolumeLibrary::VolumeSignLUTBorders(target, mesh, inside.data());
        xVolumeLibrary::DilateErodeLUT(target, border, inside.data());
        m_mask = border;
    }
    // Only what looks at the surface again needs to know which triangle was nearest.
    const bool byNormals = m_useSignedDistance && sSignedByEvaluatingNormals;
    ml::buffer<int> closest;
    if (byNormals || m_weightFunction || HasWeights(mesh)) {
        closest.resize(target->GetNumberOfPoints());
        ml::alg::parallel_fill(closest, -1);
    }
    const bool measured = Measure(mesh, target, m_allocatedMaximum.value_or(InternalMaxDistance),
                                  closest.empty() ? nullptr : closest.data());
    // m_mask points at the local image, so it has to be cleared before any return that follows.
    if (sDilateErodeMask) m_mask = nullptr;
    if (!measured) return;

    const vtkIdType* steps = target->GetIncrements();
    const int increments[3]{static_cast<int>(steps[0]), static_cast<int>(steps[1]), static_cast<int>(steps[2])};
    // Signs come first, so that the weights work on signed distances.
    if (byNormals) EvaluateNormals(mesh, target, closest.data(), increments);
    EvaluateWeights(mesh, target, closest.data(), increments, m_weightFunction, m_startFunction);
    GoOn(1);
}

bool xDistanceMap::Measure(xPolyData* mesh, vtkImageData* target, double reach, int* closest) {
    const bool enclosed = m_useSignedDistance && !sSignedByEvaluatingNormals;
    const Selected selected = m_mask ? SelectedIn(m_mask) : nullptr;
    // A mask without scalars or with another number of voxels selects nothing. That counts as
    // measured, with the volume still at the cap.
    if (m_mask && (!selected || m_mask->GetNumberOfPoints() != target->GetNumberOfPoints())) return true;
    const void* mask = m_mask ? xUtil::detail::Scalars(m_mask) : nullptr;
    const bool integer = OutputScalarType != VTK_FLOAT && OutputScalarType != VTK_DOUBLE;
    // With a cap of 255 and a reach of 10, scaling gives 25.5, so a distance of 4 is stored as
    // 102. Unscaled integers are merely limited to the cap, and floating-point output takes the
    // distance as it is.
    const double cap = integer ? CapValue : 0, scale = integer && ScaleToMaximumDistance ? cap / reach : 0;

    const ml::voxel::grid grid(target);
    const int triangles = static_cast<int>(mesh->Triangles().size());
    std::vector<ml::triangle_ids> closed;
    if (enclosed) closed = ml::voxel::lids(mesh->Points(), mesh->Triangles());
    // The mesh's own triangles go in front, so their ids stay valid and a lid is known by an id
    // from `triangles` up.
    if (!closed.empty()) closed.insert(closed.begin(), mesh->Triangles().begin(), mesh->Triangles().end());
    const std::span<const ml::triangle_ids> all = closed.empty() ? mesh->Triangles() : std::span(closed);
    if (!GoOn(0)) return false;
    const auto tree =
        closed.empty() ? mesh->polygon_tree() : std::make_shared<const ml::rtree::triangles>(mesh->Points(), closed);
    if (!GoOn(0)) return false;

    bool finished = true;
    xUtil::ExecuteOnCastScalarPointerWithArgs(
        [&]<class T>(T* voxels) {
            if (!voxels) return;
            finished = ml::voxel::near_surface(
                *tree, mesh->Points(), all, grid, static_cast<float>(reach),
                [&](int x, int y, int z, float distance, int triangle) {
                    const long i = grid.index(x, y, z);
                    if (selected && !selected(mask, i)) return;
                    // A lid may supply the distance but is never recorded, because the caller
                    // looks these ids up in the mesh.
                    if (closest && triangle < triangles) closest[i] = triangle;
                    const double value = scale != 0 ? distance * scale : cap != 0 && cap < distance ? cap : distance;
                    voxels[i] = xArrayLibrary::Saturate<T>(value);
                },
                [&](double fraction) { return GoOn(fraction); });
            if (!finished || !enclosed) return;
            const ml::voxel::inside_rows inside(grid, mesh->Points(), all);
            ml::alg::parallel_for(
                inside.size(),
                [&](long row) {
                    // Negates whole stretches from begin up to but not including end, so inside
                    // voxels beyond the reach turn from cap to minus cap. A row is handled by one
                    // thread, and distances must be complete by then.
                    inside.visit(row, [&](int begin, int end) {
                        for (T* v = voxels + row * grid.size[0] + begin; begin < end; ++begin, ++v)
                            *v = xArrayLibrary::Saturate<T>(-static_cast<double>(*v));
                    });
                },
                64);
        },
        target);
    // Asks once more, to notice a cancel that came while the signs were being set.
    return finished && GoOn(1);
}
