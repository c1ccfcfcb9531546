/*
 * Turns a stack of slices with positions and directions into a volume along the patient's axes.
 * Run repairs the directions, orders the slices or spreads them into a larger buffer, mirrors rows
 * that run upwards and resamples what is still tilted. The steps hand on their results in m_volume
 * and m_cosines, so their order matters. Problems become notices, and the volume is returned as
 * far as it got. Reversing and mirroring work in place, and the buffer is shared with the source
 * until a new one replaces it.
 */
#include "VexelView/core/VolumeArranger.h"

#include <vtkImageChangeInformation.h>
#include <vtkImageData.h>
#include <vtkImageReslice.h>
#include <vtkNew.h>
#include <vtkPointData.h>
#include <vtkShortArray.h>

#include <algorithm>
#include <cmath>
#include <new>
#include <utility>
#include <vector>

#include "VexelView/core/VectorMath.h"

namespace {

constexpr double SameStep = 0.1;

struct Steps {
    double Modal = 0;  // the one that most neighbouring slices share
    double Mean = 0;
    // Every gap lies within SameStep of the modal one; also true without gaps.
    bool Even = true;
};

// Counts for each gap how many others are close to it. Positions 0, 1, 2, 4, 5 have gaps 1, 1, 2,
// 1: Modal 1, Mean 1.25, not Even.
Steps Calculate_DataDimensions(std::span<const double> positions) {
    std::vector<double> gaps;
    double sum = 0;
    for (std::size_t i = 1; i < positions.size(); ++i) {
        gaps.push_back(std::abs(positions[i] - positions[i - 1]));
        sum += gaps.back();
    }
    std::vector<double> sorted = gaps;
    std::sort(sorted.begin(), sorted.end());
    std::ptrdiff_t most = 0;
    Steps steps;
    for (const double gap : gaps) {
        // Slices at the same position make no step; if there are no others, Modal stays 0.
        if (gap <= 1e-6) continue;
        const auto from =
            std::partition_point(sorted.begin(), sorted.end(), [&](double g) { return gap - g >= SameStep; });
        const auto to = std::partition_point(from, sorted.end(), [&](double g) { return g - gap < SameStep; });
        if (to - from > most) most = to - from, steps.Modal = gap;
    }
    steps.Even = most == std::ptrdiff_t(gaps.size());
    if (!gaps.empty()) steps.Mean = sum / double(gaps.size());
    return steps;
}

/// Hundredths, cut towards zero; a rounding error of the file must not turn the volume.
int Hundredths(double cosine) {
    // 0.999995 becomes 100 and passes for an axis, 0.9999 becomes 99 and doesn't.
    return static_cast<int>(100 * cosine + (cosine > 0 ? 1e-3 : -1e-3));
}

bool IsAxis(const double* row, int axis, int sign) {
    for (int i = 0; i < 3; ++i) {
        if (Hundredths(row[i]) != (i == axis ? 100 * sign : 0)) return false;
    }
    return true;
}

class Arranger {
public:
    // Positions and settings are held by reference and must outlive this object.
    Arranger(const VolumeSource& source, const VolumeSettings& settings)
        : m_positions(source.Positions), m_settings(settings), m_cosines(source.Cosines) {
        m_volume.Voxels = source.Voxels;
        m_volume.Dims = source.Dims;
        m_volume.Spacing = source.Spacing;
    }

    ArrangedVolume Run() {
        CheckCosines();
        RearrangeData();
        // Turning the rows round can leave the volume aligned, which spares the resampling.
        UnmirrorRows();
        if (!IsAligned()) Calculate_TransformData();
        return std::move(m_volume);
    }

private:
    std::span<const double> Row(const std::vector<double>& positions, int axis) const {
        // The table holds all x, then all y, then all z.
        const std::size_t slices = m_volume.Dims[2];
        return {positions.data() + axis * slices, slices};
    }
    std::size_t SliceSize() const { return std::size_t(m_volume.Dims[0]) * m_volume.Dims[1]; }

    /// Studies with missing or senseless directions are taken as they lie.
    void CheckCosines() {
        double* x = m_cosines.data();
        double *y = x + 3, *z = x + 6;
        // 0.1 allows about 6 degrees off a right angle.
        if (!planner::Normalize(x) || !planner::Normalize(y) || std::abs(planner::ScalarProd(x, y)) > 0.1) {
            m_cosines = {1, 0, 0, 0, 1, 0, 0, 0, 1};
        }
        double normal[3];
        planner::VectorProd(x, y, normal);
        // A third direction more than 60 degrees off the normal's line is replaced. Its sign is
        // settled later, by PointNormalAlongSlices.
        if (!planner::Normalize(z) || std::abs(planner::ScalarProd(z, normal)) < 0.5) planner::setVector(normal, z);
    }

    void RearrangeData() {
        const int slices = m_volume.Dims[2];
        double steps[3];
        for (int a = 0; a < 3; ++a) steps[a] = Calculate_DataDimensions(Row(m_positions, a)).Modal;
        // The coordinate with the largest usual step; of equal ones the lower axis wins.
        m_axis = steps[2] > std::max(steps[0], steps[1]) ? 2 : steps[1] > steps[0] ? 1 : 0;

        std::vector<double> sorted = m_positions;
        const int order = planner::CheckSorted(sorted.data(), slices, m_axis);
        // Sorts the table only; the voxels are moved further down.
        if (order != 1) planner::BubleSort(sorted.data(), slices, m_axis);
        m_volume.Origin = {{sorted[0], sorted[slices], sorted[2 * slices]}};
        if (m_settings.IgnoreXYPatientCoords && !m_settings.OpenedFromProject)
            m_volume.Origin.v[0] = m_volume.Origin.v[1] = 0;
        if (slices < 2) return;

        const auto row = Row(sorted, m_axis);
        const Steps step = Calculate_DataDimensions(row);
        if (step.Modal < 1e-6 || step.Modal > 10000) {
            m_volume.Notices << "Strange voxel dimensions!";
            return;
        }
        // CheckSorted also gives 2 for equal positions, but those have a Modal of 0 and returned
        // above.
        if (order == 2) {
            ReverseSlices();
            m_volume.Altered = true;
        }
        // Converts steps along m_axis to distances between slices: a way of (0, 30, 40) with the
        // normal along it is 50 long, so 1.25 per unit of z.
        const double perStep = PointNormalAlongSlices(sorted) / (row.back() - row.front());
        // The mean evens out rounded positions, but a missing slice would stretch it.
        m_step = step.Even ? step.Mean : step.Modal;
        m_volume.Spacing[2] = m_step * perStep;
        // The rounded number of steps plus one: positions 0, 1, 2, 4, 5 give 5 / 1 + 1.5, cut to 6
        // places for five slices.
        const double places = std::floor((row.back() - row.front()) / step.Modal + 1.5);
        // In an even stack, a modal gap slightly under the mean can add up to surplus places,
        // which are no missing slices.
        const bool missing = places > slices && !step.Even;
        if (missing || order == 0) PlaceSlices(sorted, order, places);
    }

    /// Some studies give the normal of their slices, others the way in which the slices follow each other.
    /// Returns the distance from the first to the last slice, which in a tilted stack is more than any coordinate
    /// tells.
    double PointNormalAlongSlices(const std::vector<double>& sorted) {
        const std::size_t slices = m_volume.Dims[2];
        double way[3];
        for (int a = 0; a < 3; ++a) way[a] = sorted[(a + 1) * slices - 1] - sorted[a * slices];
        // `along` is a true distance because CheckCosines gave the third direction length 1.
        const double along = planner::ScalarProd(&m_cosines[6], way), length = planner::Norm(way);
        if (along < 0) planner::multiplyVector(&m_cosines[6], -1);
        // More than 60 degrees off the way, the normal is no measure of the distance, and the
        // length of the way is used.
        return std::abs(along) > length / 2 ? std::abs(along) : length;
    }

    void ReverseSlices() {
        short* voxels = m_volume.Voxels.get();
        const std::size_t size = SliceSize();
        // With an odd number of slices the middle one stays.
        for (std::size_t low = 0, high = m_volume.Dims[2] - 1; low < high; ++low, --high) {
            std::swap_ranges(voxels + low * size, voxels + (low + 1) * size, voxels + high * size);
        }
    }

    void PlaceSlices(const std::vector<double>& sorted, int order, double places) {
        const int slices = m_volume.Dims[2];
        const std::size_t size = SliceSize();
        m_volume.Altered = true;
        m_volume.Notices
            << "Rearranging data due to missing slices/strange position data - the image may appear distorted.";
        // One far-off position would ask for any amount of memory.
        std::shared_ptr<short[]> target;
        // Five slices may take up to 104 places. A failed allocation gives null and ends like a
        // refused one: the slices stay as they lie.
        if (places <= 8.0 * slices + 64) target.reset(new (std::nothrow) short[std::size_t(places) * size]);
        if (!target) {
            m_volume.Notices << "Not enough memory for rearranging data! Orientation and slice distances may be "
                                "incorrect.\nUse the flips of the page \"Images\" to fix the orientation!"
                             << QString("%1 bytes could not be allocated!").arg(2.0 * size * places, 0, 'f', 0);
            return;
        }
        const auto row = Row(sorted, m_axis);
        double widest = 0, narrowest = HUGE_VAL;
        for (int i = 1; i < slices; ++i) {
            widest = std::max(widest, row[i] - row[i - 1]);
            narrowest = std::min(narrowest, row[i] - row[i - 1]);
        }
        if (widest - narrowest > SameStep) {
            m_volume.Notices << "Different slice spacing - the image may appear distorted.";
        }
        const short* voxels = m_volume.Voxels.get();
        // Places that get no slice show the lowest value of the volume.
        std::fill_n(target.get(), std::size_t(places) * size, *std::min_element(voxels, voxels + size * slices));
        // The voxels still lie in the given order, so their positions come from the unsorted
        // table.
        const auto given = Row(m_positions, m_axis);
        for (int i = 0; i < slices; ++i) {
            // Falling slices were reversed already.
            const double position = given[order == 2 ? slices - 1 - i : i];
            // The nearest place: with step 1, position 4 goes to place 4 and place 3 stays empty.
            // Of two slices for one place, the later one remains.
            const double place = std::floor((position - row.front()) / m_step + 0.5);
            std::copy_n(voxels + i * size, size, target.get() + std::size_t(std::clamp(place, 0.0, places - 1)) * size);
        }
        m_volume.Voxels = std::move(target);
        // Changed last, because the code above counts the slices as given.
        m_volume.Dims[2] = static_cast<int>(places);
    }

    /// A study whose rows run upwards: mirrors every slice.
    void UnmirrorRows() {
        if (!IsAxis(&m_cosines[3], 1, -1)) return;
        const std::size_t nx = m_volume.Dims[0], ny = m_volume.Dims[1];
        for (int z = 0; z < m_volume.Dims[2]; ++z) {
            short* slice = m_volume.Voxels.get() + z * SliceSize();
            for (std::size_t low = 0, high = ny - 1; low < high; ++low, --high) {
                std::swap_ranges(slice + low * nx, slice + (low + 1) * nx, slice + high * nx);
            }
        }
        // The last row is now the first: 512 rows of 0.5 that began at y = 100 begin at -155.5.
        m_volume.Origin.v[1] -= (m_volume.Dims[1] - 1) * m_volume.Spacing[1];
        m_cosines[4] = -m_cosines[4];
    }

    bool IsAligned() const {
        return IsAxis(&m_cosines[0], 0, 1) && IsAxis(&m_cosines[3], 1, 1) && IsAxis(&m_cosines[6], 2, 1);
    }

    void Calculate_TransformData() {
        // The image borrows the voxels, so m_volume must hold them until Update is done.
        const auto source = WrapVoxels(m_volume.Voxels.get(), m_volume.Dims, m_volume.Spacing);
        vtkNew<vtkImageChangeInformation> centred;
        centred->SetInputData(source);
        // The turn goes about the image's zero point, so the centre is put there.
        centred->CenterImageOn();
        vtkNew<vtkImageReslice> reslice;
        reslice->SetInputConnection(centred->GetOutputPort());
        // The patient's axes as the acquisition sees them: the columns of its cosines.
        const auto& c = m_cosines;
        reslice->SetResliceAxesDirectionCosines(c[0], c[3], c[6], c[1], c[4], c[7], c[2], c[5], c[8]);
        reslice->SetInterpolationModeToLinear();
        // The turned volume sticks out of its old box, so the output grows; the corners this adds
        // get the lowest value.
        reslice->AutoCropOutputOn();
        double range[2];
        source->GetScalarRange(range);
        reslice->SetBackgroundLevel(range[0]);
        reslice->Update();
        const vtkSmartPointer<vtkImageData> output = reslice->GetOutput();
        if (!output || output->GetNumberOfPoints() < 1 || !output->GetScalarPointer()) {
            m_volume.Notices << "Not enough memory for transformation data";
            return;
        }
        // WrapVoxels divides the spacing by this unit, so output lengths are multiplied by it.
        const double unit = std::min({m_volume.Spacing[0], m_volume.Spacing[1], m_volume.Spacing[2]});
        double corner[3];  // from the centre of the volume to the new first voxel
        output->GetOrigin(corner);
        // From the old first voxel, half the extent along each direction leads to the centre, and
        // `corner` from there to the new first voxel. This needs the old Dims and Spacing, so it
        // comes before they are replaced.
        for (int a = 0; a < 3; ++a) {
            m_volume.Origin.v[a] += corner[a] * unit;
            for (int r = 0; r < 3; ++r) {
                m_volume.Origin.v[a] += c[3 * r + a] * (m_volume.Dims[r] - 1) * m_volume.Spacing[r] / 2;
            }
        }
        for (int a = 0; a < 3; ++a) {
            m_volume.Dims[a] = output->GetDimensions()[a];
            m_volume.Spacing[a] = output->GetSpacing()[a] * unit;
        }
        m_volume.Altered = true;
        // The deleter frees nothing but holds `output`, which keeps the image alive as long as its
        // voxels are in use. The cast relies on the reslice keeping the input's scalar type.
        m_volume.Voxels = {static_cast<short*>(output->GetScalarPointer()), [output](short*) {}};
    }

    const std::vector<double>& m_positions;
    const VolumeSettings& m_settings;
    // Directions of the volume's x, y and z axes, three numbers each.
    std::array<double, 9> m_cosines;
    ArrangedVolume m_volume;
    int m_axis = 2;     // along which the slices follow each other most
    double m_step = 1;  // of neighbouring slices, along that axis
};

}  // namespace

ArrangedVolume ArrangeVolume(const VolumeSource& source, const VolumeSettings& settings) {
    return Arranger(source, settings).Run();
}

vtkSmartPointer<vtkImageData> WrapVoxels(short* voxels, const std::array<int, 3>& dims,
                                         const std::array<double, 3>& spacing) {
    const double unit = std::min({spacing[0], spacing[1], spacing[2]});
    vtkNew<vtkShortArray> values;
    // The final 1 tells VTK not to free the array: the caller owns it and must keep it while the
    // image is used.
    values->SetArray(voxels, vtkIdType(dims[0]) * dims[1] * dims[2], 1);
    auto image = vtkSmartPointer<vtkImageData>::New();
    image->SetDimensions(dims.data());
    // Relative to the smallest: 0.5, 0.5 and 2 become 1, 1 and 4.
    image->SetSpacing(spacing[0] / unit, spacing[1] / unit, spacing[2] / unit);
    image->GetPointData()->SetScalars(values);
    return image;
}
