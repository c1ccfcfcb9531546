#pragma once

#include <vtkNew.h>

#include <QColor>
#include <QImage>
#include <vector>

#include "VexelView/core/Coordinates.h"

class TItem3D;
class TMainForm;
class TObject3D;
class vtkCamera;
class xViewWidget3D;

/// The window's 3-D view, borrowed for pictures of the plan. When this goes, it looks as before. One may borrow it from
/// another.
class PlanCamera {
public:
    explicit PlanCamera(TMainForm& form);
    ~PlanCamera();
    PlanCamera(const PlanCamera&) = delete;

    // Heights of the pictures in pixels: for the first page, the charts that fill half a page, and the small ones
    // beside an implant. Casting rays takes long where no graphics card does it.
    static constexpr int kOverview = 440, kChart = 780, kDetail = 320;

    /// `zoom`: from 0 to 100; at 50 the volume's width, or the jaws', fills the picture.
    void SetLook(const QString& volumeTemplate, const QColor& background, int zoom);

    QImage Frontal();
    QImage Side(int side);  ///< 1: the patient's right; with the implants and pins there
    /// Onto the teeth of a jaw, 1 for the upper one. The other jaw is cut away as far as these items allow.
    template <class T>
    QImage Occlusal(int jaw, const std::vector<T*>& items, int height = kOverview) {
        return Above(jaw, std::vector<const TItem3D*>(items.begin(), items.end()), height);
    }
    /// From `outwards` onto a place, twice as near.
    QImage Towards(const VolumePoint& place, const VolumeVector& outwards);
    /// Where a place is in the last picture.
    QPointF PixelOf(const VolumePoint& place) const;

private:
    QImage Above(int jaw, const std::vector<const TItem3D*>& items, int height);
    QImage Capture(int height, double closer = 1);
    double Width() const;
    void AimAtJaw();

    TMainForm& m_form;
    xViewWidget3D& m_view;
    QSize m_size;
    bool m_shown;
    vtkNew<vtkCamera> m_camera;
    int m_scouts, m_zoom = 50;
    TObject3D* m_selected;
    bool m_selecting, m_updates;
    QString m_look;
};
