#pragma once

#include <vtkSmartPointer.h>

#include <QString>
#include <QStringList>
#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "VexelView/core/TUndoObject.h"
#include "VexelView/core/VolumeSource.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkImageAlgorithm;
class vtkImageData;
class vtkTransform;
class xVarororAzerudiDocument;

/// The study's volume: signed 16-bit voxels, their grid, and the conversions between voxel indices,
/// volume units and patient millimetres that the whole planner relies on.
/// Volume units: one unit is the smallest voxel spacing, and voxel (0, 0, 0) lies at the origin.
class TRawData : public TUndoObject {
    Q_OBJECT

public:
    /// Refuses a volume whose dimensions, spacing or slice positions don't fit the voxels that are there.
    static Result<std::unique_ptr<TRawData>> Create(VolumeSource source, const VolumeSettings& settings = {});
    ~TRawData() override;

    // The grid.
    const std::array<int, 3>& GetRawDims() const { return m_dims; }
    const std::array<double, 3>& GetRawSpacing() const { return m_spacing; }  ///< mm
    MmPoint Origin() const { return m_origin; }                               ///< of voxel (0, 0, 0)
    MmPoint InitialOrigin() const { return m_initialOrigin; }
    double GetDataSpacing() const;  ///< the smallest spacing: millimetres of one volume unit
    double GetMaxSpacing() const;
    std::array<double, 3> Get3DDims() const;  ///< extent in volume units
    MmLength Get3DMinDim() const;
    /// Length of one voxel step along a unit direction.
    VolumeLength GetDirectionSpacing(const VolumeVector& direction) const;

    // Conversions.
    VolumePoint ConvertRaw_3D(const VoxelPoint& p) const;
    VoxelPoint Convert3D_Raw(const VolumePoint& p) const;
    MmPoint Convert3D_mm(const VolumePoint& p) const;
    VolumePoint Convertmm_3D(const MmPoint& p) const;
    MmLength ConvertScalar3D_mm(VolumeLength length) const;
    VolumeLength ConvertScalar_mm_3D(MmLength length) const;
    /// Coordinates in which the longest side of the image runs from 0 to 1.
    std::array<double, 3> Convert3D_CUDA(const VolumePoint& p) const;

    bool PointInsideRaw(const VoxelPoint& p) const;
    bool PointInside3D(const VolumePoint& p) const;
    VolumePoint ClipPointTo3D(const VolumePoint& p) const;      ///< into the extent less one unit
    VolumePoint Clip3DToRawDomain(const VolumePoint& p) const;  ///< into the box of voxel centres
    VoxelPoint ClipRawToRawDomain(const VoxelPoint& p) const;

    // Voxels.
    std::span<short> GetMainImageArray() { return {m_voxels.get(), VoxelCount()}; }
    std::span<const short> GetMainImageArray() const { return {m_voxels.get(), VoxelCount()}; }
    std::size_t VoxelCount() const { return std::size_t(m_dims[0]) * m_dims[1] * m_dims[2]; }
    /// Scans can be designed on without a CT: then one voxel stands for it.
    bool HasImages() const { return VoxelCount() > 1; }
    std::size_t SliceSize() const { return std::size_t(m_dims[0]) * m_dims[1]; }
    /// Indices must lie inside the grid.
    int GetPixelValue(int x, int y, int z) const { return m_voxels[At(x, y, z)]; }
    void SetPixelValue(int x, int y, int z, int value) { m_voxels[At(x, y, z)] = static_cast<short>(value); }
    /// The voxel that holds the point, or nothing outside.
    std::optional<int> GetRawIntensityValue(const VolumePoint& p) const;
    /// Wraps the voxels without a copy, in volume units. A change of the grid makes a new one: see ImageChanged.
    vtkImageData* Image() const;
    const std::array<int, 2>& ScalarRange() const { return m_scalarRange; }

    // Display window.
    int WindowWidth = 1200;
    int WindowLevel = 600;
    int InitialWindowWidth() const { return m_initialWindow[0]; }
    int InitialWindowLevel() const { return m_initialWindow[1]; }
    void CalcAutoContrastValues(int& width, int& level) const;
    int BoneHU = 1000;

    // Changes of the grid. A failure leaves the volume as it was.
    void FlipX();  ///< reverses the rows of every slice
    void FlipY();  ///< reverses every row
    void FlipZ();  ///< reverses the slices
    Status RotateAxial(int direction);
    Status RotateCoronal(int direction);
    Status RotateSagittal(int direction);
    /// Takes over a volume that was resampled by `transform`, which gains the shift of its origin.
    Status ApplyTransformedVolume(vtkImageData* image, vtkTransform* transform);
    /// Crops to lo <= index < hi.
    Status TrimVolume(const std::array<int, 3>& lo, const std::array<int, 3>& hi);

    // Filters. Each replaces the voxels in place, or leaves them untouched on failure and cancel.
    Status MedianFilter(int kernel, Job& job = Job::Silent());
    Status SharpenFilter(double amount, Job& job = Job::Silent());
    Status NoiseReduction(double sigma, Job& job = Job::Silent());

    // Sculpting: mark rays through the volume, then cut what is marked.
    Status InitMask();
    /// Marks the voxels along the line through `point`, stepping along the largest component of `direction`.
    /// Several threads may mark at once.
    void CutLine(const VoxelPoint& point, double thickness, const std::array<double, 3>& direction);
    void CutRegion(bool invert, short value);
    bool IsMarked(int x, int y, int z) const { return !m_mask.empty() && m_mask[At(x, y, z)]; }

    // The project.
    /// `versionText` and `companyText` tell which program wrote it; an empty company isn't written.
    void SaveToXML(xVarororAzerudiDocument& document, const QString& versionText = {},
                   const QString& companyText = {}) const;
    /// Writes the voxels without a header, whole or not at all.
    Status SaveDataFile(const QString& path, Job& job = Job::Silent()) const;

    bool IsModified() const { return m_modified; }
    void SetModified(bool modified) { m_modified = modified; }
    /// The voxels no longer match the study as it was loaded.
    bool IsAltered() const { return m_altered; }

    std::unique_ptr<UndoState> SaveUndoState(int kind) override;
    bool LoadUndoRedoState(const UndoState& state) override;

    /// Texts for the user that came up while the volume was arranged; they are handed out once.
    QStringList TakeNotices() { return std::exchange(m_notices, {}); }

    // Texts of the study and its project.
    QString PatientData, SeriesData, DicomData, GeneralNotes;
    QString PatientName, PatientId, PatientDob, StudyName, StudyDate, InstitutionName, RefPhysician, ProjectStudyName;
    QString DicomExtraItem;
    /// The study's device gives grey values that only compare within one image.
    bool IsPrimeDataset() const;
    /// What the user must know before reading bone densities of such a study; else empty.
    QString PrimeDatasetWarning() const;

    /// Every re-orientation of the data set since the teeth setup, row by row.
    std::array<double, 16> TeethSetupDeltaTransform{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    std::optional<MmPoint> TeethSetupImageOrigin;

signals:
    /// Image() is another object now.
    void ImageChanged();
    /// Voxel values changed within the same grid.
    void VoxelsChanged();
    /// The volume was cropped: what lies in it has to move by `-offset`.
    void Trimmed(VolumeVector offset);

private:
    TRawData() = default;
    std::size_t At(int x, int y, int z) const { return x + (y + std::size_t(z) * m_dims[1]) * m_dims[0]; }
    void Adopt(std::shared_ptr<short[]> voxels, const std::array<int, 3>& dims);
    void UpdateImage();
    void ChooseWindow(const VolumeSettings& settings);
    Status Rotate(int axisA, int axisB, bool forward);
    /// Runs a filter on the image and hands its values to `store`, unless it failed.
    Status Filter(vtkImageAlgorithm& filter, Job& job, const std::function<void(const short*)>& store);

    std::shared_ptr<short[]> m_voxels;
    std::array<int, 3> m_dims{};
    std::array<double, 3> m_spacing{1, 1, 1};
    MmPoint m_origin, m_initialOrigin;
    vtkSmartPointer<vtkImageData> m_image;
    std::array<int, 2> m_scalarRange{-32000, 32000};
    std::array<int, 2> m_initialWindow{};
    std::vector<unsigned char> m_mask;
    QStringList m_notices;
    bool m_modified = false;
    bool m_altered = false;
};
