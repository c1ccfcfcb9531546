#pragma once

#include <map>

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/SliceBalls.h"

class xAnatomicalArticulatorPlacementParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Landmark, QObject::tr("Landmark (front-view patient side)"), {}, {}, 0, 0)
    PARAM_LABEL(LandmarkLabel1, QObject::tr("Hold SHIFT and then click to place a landmark."), 1)
    PARAM_BUTTON(FindLandmark, QObject::tr("Find Landmark"), 2)
    PARAM_BUTTON(DeleteLandmark, QObject::tr("Delete Landmark"), 3)
};

/// Marks places of the patient's head by which an articulator is placed: on the slices of the CT or on surfaces.
/// Whoever starts it calls Begin.
class xAnatomicalArticulatorPlacementWidget : public xWidget {
public:
    static constexpr TTool Kind{124};
    /// By the numbers of their kinds.
    using Landmarks = std::map<int, ml::vec3d>;
    struct Offered {
        int kind;
        QString name;
    };

    xAnatomicalArticulatorPlacementWidget();

    void Begin(const std::vector<Offered>& offered, Landmarks landmarks);
    /// One was added, moved or deleted.
    std::function<void(const Landmarks& landmarks, const QString& what)> Changed;

    QString GetLabel() const override { return QObject::tr("Landmarks"); }
    TWidgetParams GetParams() override { return {{"Append", &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    int Selected() const;
    /// The buttons are for the selected one, which stands out.
    void LoadSelected();
    void Find() const;
    void Delete();

    xAnatomicalArticulatorPlacementParams m_params;
    Landmarks m_landmarks;
    int m_held = 0;  ///< follows the mouse
    bool m_added = false;
    vtkNew<vtkPolyData> m_balls, m_selected;
    ToolActors m_actors{TRenderingLayer::Overlay};
    SliceBalls m_circles;
};
