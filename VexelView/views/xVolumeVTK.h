#pragma once

#include <vtkSmartPointer.h>

#include <QObject>
#include <QString>
#include <array>
#include <optional>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/VolumeTemplate.h"

class RayCastMapper;
class TRawData;
class vtkGPUVolumeRayCastMapper;
class vtkVolume;
class xViewWidgetBase;

/// The CT volume in a 3-D view, and everything that decides how it looks.
class xVolumeVTK : public QObject {
    Q_OBJECT

public:
    xVolumeVTK(xViewWidgetBase& view, TRawData& volume);
    ~xVolumeVTK() override;

    /// Starts to show the volume. `softwareGraphics`: the computer has no graphics card worth the name.
    /// The view's context is current.
    void CreateRenderWindow(bool softwareGraphics);
    /// The volume has other voxels or another grid.
    void ResetVolume();
    vtkVolume* GetVolume() const;
    /// The same volume for a view of another window, which places it by a matrix. It looks as this one does now.
    vtkSmartPointer<vtkVolume> MakeTwin() const;
    /// Looks as the other one does, now and after every change of that one's look.
    void FollowLook(const xVolumeVTK& other);

    // Look.
    /// Points in rising order of intensity. An empty list changes nothing.
    void SetVolumeOptions(const std::vector<TVolumeOptionsPoint>& points);
    const std::vector<TVolumeOptionsPoint>& GetVolumeOptions() const { return m_look.Points; }
    /// Stretches the inner points over the window. Needs four points, or two with different intensities between.
    void SetVolumeWindowLevel(int window, int level);
    void GetVolumeWindowLevel(int& window, int& level) const;
    double GetOpacityForIntensity(int value) const;
    void SetMIP(bool on);
    bool IsMIP() const { return m_look.MIP; }
    /// `custom`: ambient, diffuse, specular and power for TShadingModeX::Custom.
    void SetShade(TShadingModeX mode, const std::array<double, 4>& custom = {0, 1, 0, 0});
    TShadingModeX GetShade() const { return m_look.Shading; }
    void SetVolumeOpacity(double opacity);
    double GetVolumeOpacity() const { return m_look.Opacity; }
    void SetVolumeVisibility(bool visible);
    bool GetVolumeVisibility() const;

    /// Slices that are shown in the volume: its opacity doesn't fade it before them.
    void SetSlices(std::vector<ViewPlane> planes);

    // Templates.
    /// One of the user's templates by name, or of the four standard ones.
    Status SetVolumeTemplate(const QString& name);
    /// Nothing changes when the file can't be read.
    Status LoadVolumeSettingsFromFile(const QString& path);
    Status SaveVolumeSettingsToFile(const QString& path);
    QString GetLastTemplateName() const { return m_templatePath; }
    void ClearLastTemplateName() { m_templatePath.clear(); }
    QString GetTemplateGroupFolder() const;

    // Cropping, in volume units.
    void SetClippingPlanes(bool on, const VolumePoint* low = nullptr, const VolumePoint* high = nullptr);
    void GetClippingPoints(VolumePoint& low, VolumePoint& high) const { low = m_low, high = m_high; }
    void InitializeCropPlanes();
    bool IsVolumeClipped() const;

    // The thin slab: only what lies between two planes across the view is seen, also when the camera turns.
    /// Half the slab's thickness in volume units; 0 keeps the last one. Without a centre the slab lies around the
    /// camera's focal point.
    void SetThinSlab(bool on, const VolumePoint* centre = nullptr, const VolumeVector* normal = nullptr,
                     double halfThickness = 0);
    bool HasThinSlab() const { return m_slab; }
    double GetThinSlabHalfThickness() const { return m_slabHalf; }
    /// The slab goes where the camera looks.
    void UpdateThislabFromCamera();

    /// Takes the user's drawing speeds, which count from the next frame on.
    void ReadSettings();
    /// Sets how the next frame is drawn: fast at the wanted rate, or well.
    void SetInteractive(bool fast);

    /// The first visible point of the volume under a pixel; with MIP the brightest.
    std::optional<VolumePoint> Pick(int x, int y) const;
    /// The same along a line of sight in volume units; the direction has length 1.
    std::optional<VolumePoint> Pick(const VolumePoint& start, const VolumeVector& direction) const;
    struct VisibleVolume {
        double CubicMm = 0;
        double Mean = 0;  ///< value of the visible voxels; without meaning when there are none
    };
    VisibleVolume CalculateVisibleVolume() const;

signals:
    void LookChanged();
    /// Whoever shows the settings reads them again.
    void AfterVolumeOptionsChangeEvent();

private:
    struct Functions;

    void ApplyLook();
    void ApplyBox();
    std::vector<TVolumeOptionsPoint> FullPoints() const;
    std::array<double, 4> Lighting() const;

    xViewWidgetBase& m_view;
    TRawData& m_data;
    VolumeTemplate m_look;
    std::array<double, 4> m_custom{0, 1, 0, 0};
    QString m_templatePath, m_loadedPath;
    VolumePoint m_low, m_high;
    bool m_cropping = false;
    bool m_slab = false;
    double m_slabHalf = 20;
    double m_lowRate, m_highRate, m_flyRate;

    vtkSmartPointer<vtkVolume> m_volume;
    vtkSmartPointer<RayCastMapper> m_caster;            // on the processor
    vtkSmartPointer<vtkGPUVolumeRayCastMapper> m_card;  // or on the graphics card
    std::unique_ptr<Functions> m_functions;
};
