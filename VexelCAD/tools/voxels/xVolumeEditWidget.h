#pragma once

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xVolumeEditParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Add, QObject::tr("Add"), 0)
    PARAM_BUTTON(Remove, QObject::tr("Remove"), 0)
    PARAM_BUTTON(Smooth, QObject::tr("Smooth"), 0)
    PARAM_BUTTON(Fill, QObject::tr("Fill"), 0)
    PARAM_BUTTON(Scrape, QObject::tr("Scrape"), 1)
    PARAM_BUTTON(Paint, QObject::tr("Paint"), 1)
    PARAM_BUTTON(Erase, QObject::tr("Erase"), 1)
    PARAM_BUTTON(FillHoles, QObject::tr("Fill Holes"), 1)
    PARAM_BUTTON(SmoothVolume, QObject::tr("Smooth Volume"), 2)
    PARAM_BUTTON(Morphology, QObject::tr("Morphology Operations"), 2)
    PARAM_BUTTON(Split, QObject::tr("Split To Components"), 2)
    PARAM_BUTTON(Deform, QObject::tr("Local Deformation"), 2)
    PARAM_BUTTON(Paint2D, QObject::tr("Paint 2D"), 3)
    PARAM_BUTTON(Erase2D, QObject::tr("Erase 2D"), 3)
    PARAM_BUTTON(HUBrush, QObject::tr("HU Brush"), 3)
    PARAM_BUTTON(Brush, QObject::tr("Brush"), 4)
    PARAM_BUTTON(Draw, QObject::tr("Draw"), 4)
    PARAM_BUTTON(Shape, QObject::tr("Shape"), 4)
    PARAM_BUTTON(Spline, QObject::tr("Spline"), 5)
    PARAM_BUTTON(Edit, QObject::tr("Edit"), 5)
    PARAM_BUTTON(Threshold, QObject::tr("Threshold"), 5)
    PARAM_BUTTON(DeleteRegion, QObject::tr("Delete region"), 6)
    PARAM_BUTTON(Interpolate, QObject::tr("Interpolate"), 6)
    PARAM_ACTIVE_TOOL(Inner, 7)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 8)
    PARAM_BUTTON(Cancel, QObject::tr("Cancel"), 8)
};

/// Lets the user work on a closed mesh as on a lump of wax: for that time it is a body of voxels, with the tools for
/// volumes in the layer above. When the tool ends, unless it was cancelled, the mesh takes over what has changed, in
/// one step. Everywhere else it gets its own surface back.
class xVolumeEditWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{300};

    explicit xVolumeEditWidget(xMeshLabel* object);
    ~xVolumeEditWidget() override;

    /// How fine the voxels are: 1 is the usual. Counts when the tool has just been started.
    void SetResolution(double resolution) { m_resolution = resolution; }
    /// Null until the voxels are there.
    xVolumeLabel* GetVolume() const { return m_volume >= 0 ? GetVolumeLabelById(m_volume) : nullptr; }

    QString GetLabel() const override { return QObject::tr("Volume Editor"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void OnStarted() override;
    void StartTool(const params::Button& button);
    bool HasChanged(const xVolumeLabel& volume) const;
    void TakeOver();
    /// What was split off it.
    std::vector<xVolumeLabel*> GetPieces() const;
    /// The body's surface in the object's frame.
    xPolyDataPtr GetSurface(const xVolumeLabel& volume, xPolyData& before) const;

    xVolumeEditParams m_params;
    struct Inner {
        params::Button* button;
        void (xVolumeEditParams::*show)(bool);
        TTool tool;
    };
    std::vector<Inner> m_tools;
    std::optional<BorrowedLook> m_hidden;
    int m_volume = -1;
    bool m_cancelled = false;
    double m_resolution = 1;
    vtkNew<vtkImageData> m_original;
};
