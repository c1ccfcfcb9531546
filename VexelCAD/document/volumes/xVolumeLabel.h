#pragma once

#include <vtkImageData.h>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/volumes/VolumeBrush.h"
#include "VexelCAD/document/volumes/VolumeFill.h"
#include "VexelCAD/document/volumes/xImpressionShape.h"
#include "VexelCAD/library/guides/SleeveGuide.h"

/// How slice views show a volume beside its outline.
enum class TVolume2DFillType : int { Outline = 0, OutlineVoxels = 1, OutlineArea = 2, Voxels = 3, Area = 4 };

/// A body of voxels in the document: bone, a splint, the body of a guide. Values are above 0 inside, in mm near the
/// surface; what shows in space is the surface at 0. Change the voxels in place, then call Reconstruct. After
/// LocalFilter the surface may come later: whoever takes a copy of the mesh, saves it or clones the object gets that of
/// the voxels as they are.
class xVolumeLabel : public xVisualObject {
public:
    /// For project readers.
    xVolumeLabel();
    xVolumeLabel(const QString& name, TCADObjectType type, int id, int render = RenderInView | RenderInSlices);
    /// Copies voxels and mask. Windows that were stamped into it are in the copy's voxels, but not in its list.
    xVolumeLabel(const xVolumeLabel* source, int id);
    std::unique_ptr<xVisualObject> Clone(bool sharedMesh) override;

    vtkImageData* GetVolume() const { return m_volume; }
    double GetMinSpacing() const;
    double GetMaxSpacing() const;
    /// How fast values rise into the body. Thresholded ones hold what the scanner measured.
    double GetValuesPerMm() const { return m_byThreshold ? 500 : 1; }
    /// Shapes to come back to. RestoreVolume does nothing without one; `pop` takes it off the stack.
    void StoreVolume();
    void RestoreVolume(bool pop);

    /// Makes the surface of the voxels and shows it everywhere.
    void Reconstruct();
    /// The same in two steps: the first for the background, on a copy of the voxels.
    static void MakeSurface(vtkImageData* volume, bool flipped, xPolyData* mesh);
    void TakeSurface(xPolyData* mesh);
    /// Only that of a box of voxels, into a mesh of the caller's.
    void ReconstructExtent(xPolyData* patch, const VoxelExtent& extent) const;
    /// Shows such a part of another one, without voxels of its own.
    void ShowExtent(const xVolumeLabel& source, const VoxelExtent& extent);
    /// Leaves the surface between the voxels of these boxes out of the mesh until the next Reconstruct, for a tool that
    /// shows it itself.
    void HideExtents(const std::vector<VoxelExtent>& extents);
    /// Called after each Reconstruct.
    void SetReconstructCallback(std::function<void()> callback) { m_reconstructed = std::move(callback); }
    /// The surface with edges of one length, `factor` times the smallest spacing. `transformed`: in the world.
    Status GetIsotropicMesh(xPolyData* out, bool transformed, float factor) const;

    /// Keeps the body within the shape it had, less `offset`, while it is edited (see VolumeMask.h).
    void InitializeVolumeMask(double offset);
    void SetVolumeMask(vtkImageData* mask) { m_mask = mask; }
    void ClearVolumeMask() { m_mask = nullptr; }
    void ApplyVolumeMask();
    /// Only to a box of voxels.
    void ApplyVolumeMask(const VoxelExtent& extent);
    /// Null without one.
    vtkImageData* GetVolumeMask() const { return m_mask; }
    bool GetEnableVolumeMask() const { return m_enableMask; }
    void SetEnableVolumeMask(bool enable) { m_enableMask = enable; }
    /// Called before the mask is applied, to bring it up to date.
    void SetVolumeMaskCallback(std::function<void()> callback) { m_masking = std::move(callback); }
    /// The surface on which the mask has that value, seen from the body. False, and nothing changes, while the mask is
    /// disabled.
    bool GetVolumeMaskMesh(xPolyData* out, double value) const;

    /// One touch of a brush; `centre` and `direction` lie in the world. Call Reconstruct after the last one. Returns
    /// what may have changed: nothing beside the volume.
    VoxelExtent LocalFilter(BrushTouch touch);
    /// The same without changing anything.
    VoxelExtent GetExtent(BrushTouch touch) const;

    /// Where a ray through the world enters the body.
    std::optional<ml::vec3d> FirstHit(const ml::vec3d& start, const ml::vec3d& direction) const;
    /// The value at a point in the world; empty beside the volume.
    std::optional<double> GetValue(const ml::vec3d& point) const;
    /// The direction in the world in which the values fall: out of the body. Zero beside the volume and where nothing
    /// changes.
    ml::vec3d VoxelGradient(const ml::vec3d& point) const;

    /// Stamps a cylinder out of the body, or with `elliptic` a slot half as wide as it is long. `place` puts it into
    /// the world with its axis along z. Call Reconstruct afterwards. False, and nothing changes, when its middle lies
    /// beside the volume.
    bool CreateImpression(vtkTransform* place, double radius, double height, bool elliptic);
    std::vector<std::shared_ptr<xImpressionShape>>& GetImpressionShapes() { return m_impressions; }
    /// Cuts them out of a mesh in the world, exactly. After a failure the mesh is as it was.
    Status CutImpressionShapes(xPolyData* mesh) const;

    /// Lets sleeves, which lie in the world, shape the body: adds columns that carry them, up to the surface or to the
    /// lines of `border`, then clears the way to them. False, and nothing changes, without voxels of floats. Call
    /// Reconstruct afterwards.
    bool CreateSleeveGuide(std::vector<GuideSleeve> sleeves, const SleeveCarver::Shape& shape, xPolyData* border);

    TVolume2DFillType Get2DFillType() const { return m_fillType; }
    void Set2DFillType(TVolume2DFillType type);
    /// Colours by value, in rising order; without any the fill has the object's colour.
    void Set2DFillLUT(VolumeColors colors);

    /// Colours the surface by a value for each of its points. It ends with the next surface, or without values.
    void ShowValues(const std::vector<float>& values, vtkScalarsToColors* colors);
    bool AreValuesShown() const { return m_valueColors != nullptr; }

    /// What the voxels mean. Flipped ones are below 0 inside.
    bool GetFlipIntensities() const { return m_flipped; }
    void SetFlipIntensities(bool flipped) { m_flipped = flipped; }
    bool GetObtainedByThreshold() const { return m_byThreshold; }
    void SetObtainedByThreshold(bool obtained) { m_byThreshold = obtained; }
    bool GetObtainedWithAI() const { return m_withAI; }
    void SetObtainedWithAI(bool obtained) { m_withAI = obtained; }
    bool ConversionMapExist() const { return m_conversionMap; }
    void SetConversionMapExist(bool exists) { m_conversionMap = exists; }
    double GetCapValue() const { return m_capValue; }
    void SetCapValue(double value) { m_capValue = value; }

    void SetVisibility(bool visible, bool refresh) override;
    void SetGlossy(bool glossy, bool refresh) override;
    void SetPickable(bool pickable, bool refresh) override;
    void SetColor(const xColor& color, bool refresh) override;
    void SetOpacity(double opacity, bool refresh) override;
    void SetDiffuse(double diffuse, bool refresh) override;
    void SetLocked(bool locked, bool refresh) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;
    void UndoRender() override;
    void SetMatrix(vtkMatrix4x4* matrix) override;
    void GetTransformedBounds(const Out3& bounds) const override;

    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) override;
    bool ReadOnElement(QDomElement& child, xLoadProject* project) override;
    void OnReadFinished(xLoadProject* project) override;

private:
    template <class Archive>
    void Values(Archive& a);
    /// Others never get a surface that lags behind.
    void CompleteCopies();
    void UpdateLook();
    void UpdateFills();
    void UpdateSlices();
    void ShowInSlices(xView* view, TViewEvent event) override;
    void ToVolume(BrushTouch& touch) const;

    vtkNew<vtkImageData> m_volume;
    vtkSmartPointer<vtkImageData> m_mask;
    std::vector<vtkSmartPointer<vtkImageData>> m_stored;
    std::vector<std::shared_ptr<xImpressionShape>> m_impressions;
    std::function<void()> m_reconstructed, m_masking;
    std::map<xView*, std::unique_ptr<VolumeFill>> m_fills;
    VolumeColors m_fillColors;
    vtkSmartPointer<vtkScalarsToColors> m_valueColors;
    TVolume2DFillType m_fillType = TVolume2DFillType::Outline;
    double m_capValue = -1, m_thicknessRange = 0;
    bool m_lags = false;  ///< the mesh behind the voxels
    bool m_flipped = false, m_enableMask = true, m_byThreshold = false, m_withAI = false, m_conversionMap = false;
};

/// The volumes of the document, in its order: all, or those of a type.
std::vector<xVolumeLabel*> GetVolumeLabels(std::optional<TCADObjectType> type = {});
/// Null when no volume has that number.
xVolumeLabel* GetVolumeLabelById(int id);
/// Lets projects bring volumes into the document. Call it once, at start.
void RegisterVolumeLabels();
