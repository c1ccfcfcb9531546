#pragma once

#include "VexelCAD/tools/review/xSectionalViewPlane.h"
#include "VexelCAD/views/xViewWidget.h"

/// Looks straight at the sectional plane, and shows where it cuts the objects, on a grid of millimetres. The wheel
/// pushes the plane; with Control or Shift it tilts it, and with both it turns it.
class xSectionalView : public xViewWidget {
    Q_OBJECT
public:
    /// The plane outlives the view.
    xSectionalView(xSectionalViewPlane& plane, QWidget* parent);
    ~xSectionalView() override;

    bool IsViewMode3D() const override { return false; }
    vtkPlane* GetPlane() const override { return m_plane.GetPlane(); }
    /// Shows as much as fits around the plane's origin.
    void ResetCamera();
    using xViewWidget::ResetCamera;

    struct Look {
        QColor grid, background;
        double spacing;  ///< of the grid's lines, in mm; 0: no grid
    };
    const Look& GetLook() const { return m_look; }
    void SetLook(const Look& look);
    /// For other sessions.
    void KeepLook() const;

protected:
    bool event(QEvent* event) override;
    void PaintOver(QPainter& painter) override;

private:
    static Look ReadLook();
    void Follow();

    xSectionalViewPlane& m_plane;
    ml::vec3d m_origin, m_normal, m_up;  ///< of the plane, as the camera knows it
    Look m_look;
};
