#pragma once

#include <vtkNew.h>

#include <QColor>
#include <QImage>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "VexelView/scene/ViewTypes.h"

class TItem3D;
class TMainForm;
class TObject3D;
class vtkCamera;
class xViewWidget3D;

/// The window's 3-D view, borrowed for pictures of the plan. When this goes, it looks as before.
class PlanCamera {
public:
    explicit PlanCamera(TMainForm& form);
    ~PlanCamera();
    PlanCamera(const PlanCamera&) = delete;

    /// `zoom`: from 0 to 100; at 50 the volume's width, or the jaws', fills the picture.
    void SetLook(const QString& volumeTemplate, const QColor& background, int zoom);

    QImage Frontal();
    QImage Side(int side);  ///< 1: the patient's right
    /// Onto the teeth of a jaw, 1 for the upper one. The other jaw is cut away as far as these items allow.
    template <class T>
    QImage Occlusal(int jaw, const std::vector<T*>& items) {
        return Above(jaw, std::vector<const TItem3D*>(items.begin(), items.end()));
    }
    /// From `outwards` onto a place, twice as near.
    QImage Towards(const VolumePoint& place, const VolumeVector& outwards);
    /// Where a place is in the last picture.
    QPointF PixelOf(const VolumePoint& place) const;

private:
    QImage Above(int jaw, const std::vector<const TItem3D*>& items);
    QImage Capture(double closer = 1);
    double Width() const;
    void AimAtJaw();

    TMainForm& m_form;
    xViewWidget3D& m_view;
    TDesktopView m_desktop;
    vtkNew<vtkCamera> m_camera;
    int m_scouts, m_zoom = 50;
    TObject3D* m_selected;
    bool m_selecting;
    QString m_look;
    QRect m_cut;
    double m_pixels = 1;  ///< of the picture for one of the view
};
