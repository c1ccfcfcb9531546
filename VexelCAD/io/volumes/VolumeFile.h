#pragma once

#include <QString>
#include <array>
#include <memory>
#include <span>
#include <vector>

#include "foundation/Result.h"
#include "foundation/files/FileBytes.h"

namespace xFileUtils {

/// What the head of a volume file says.
struct VolumeHead {
    enum class Type { Int8, UInt8, Int16, UInt16, Int32, UInt32, Float, Double };

    std::array<long long, 3> size{};
    std::array<double, 3> spacing{1, 1, 1}, origin{};
    /// Where the three axes lead, as unit vectors in the patient: to the left, to the back and up.
    std::array<std::array<double, 3>, 3> axes{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    Type type = Type::Int16;
    bool isBigEndian = false, isCompressed = false;
    double slope = 1, intercept = 0;  ///< from stored values to true ones
    long long start = 0;              ///< of the voxels in their file; -1: they are its end
    QString voxelFile;                ///< beside it; empty: they follow the head

    long long Bytes() const;  ///< of all voxels
};

/// A volume as research programs keep it: MetaImage (.mhd, .mha), NIfTI (.nii, .nii.gz), NRRD (.nrrd, .nhdr), GIPL
/// (.gipl) or the toolkit's own (.vti, .vtk).
class VolumeFile {
public:
    static bool IsOne(const QString& path);
    /// For dialogs that open them.
    static QString Filter(const QString& title);
    static Result<VolumeFile> Read(const QString& path);

    const VolumeHead& Head() const { return m_head; }
    /// The values of a slice across the third axis, row by row.
    void GetSlice(int slice, std::span<float> values) const;

private:
    VolumeHead m_head;
    FileBytes m_file;
    std::vector<char> m_inflated;
    std::shared_ptr<const char> m_image;  ///< of the toolkit
    std::span<const char> m_voxels;
};

}  // namespace xFileUtils
