#pragma once

#include "VexelCAD/document/PlacedText.h"
#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/xTextExtrusion.h"

class xVolumeAddTextParams : public QObject {
    Q_OBJECT
    PARAM_LINE_EDIT(Text, QObject::tr("Text"), -1)
    PARAM_NUMBER(float, Size, QObject::tr("Size"), "pt", 1.5f, 0.1f, 10, 0.1f, 0)
    PARAM_NUMBER(float, Depth, QObject::tr("Depth"), "mm", 0.8f, 0.1f, 10, 0.1f, 1)
    PARAM_NUMBER(float, Spacing, QObject::tr("Spacing"), "pt", 1, 0, 10, 0.1f, 2)
    PARAM_SWITCH(Engrave, QObject::tr("Engrave"), true, 3)
    PARAM_SWITCH(GenerateText, QObject::tr("Generate 3D Text"), false, 4)
    PARAM_SWITCH(AlongCurve, QObject::tr("Along Curve"), false, 5)
    PARAM_BUTTON(CreateText, QObject::tr("Create Text"), 6)
};

/// Puts a text on a selected volume or mesh: where the mouse is released, or along a curve that is drawn on it. The
/// letters become an object of their own, which is cut out or added when the design is finished. A tool that is started
/// for one mesh does that at once.
class xVolumeAddTextWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{43};

    explicit xVolumeAddTextWidget(const xMeshLabel* object = nullptr);
    ~xVolumeAddTextWidget() override;

    /// From a page that has a field for it, in place of the tool's own.
    void SetText(const QString& text);
    /// The user may also keep the letters as an object.
    void OfferObject();
    /// How the text stands now.
    PlacedText GetPlaced() const;
    /// Begins with the text and the sizes of another one.
    void SetLike(const PlacedText& text);
    /// The letters of a text on an object; empty where it has no room.
    static xPolyDataPtr MakeLetters(const PlacedText& text, const xVisualObject& object);
    /// Takes the finished text instead of the document.
    using Create = std::function<void(const QString& text, xPolyData* mesh, bool engrave, bool generate, int objectId)>;
    void SetCreateTextCallback(Create callback) { m_create = std::move(callback); }

    QString GetLabel() const override { return QObject::tr("Add Text"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;

    bool Place(int x, int y, xViewWidget* view);
    void SetTarget(const xVisualObject* object);
    void Update();
    void UpdateMode();
    /// True when the tool has done its work.
    bool CreateText();
    void Write(const std::shared_ptr<xPolyData>& letters, bool engrave);

    xVolumeAddTextParams m_params;
    Remembered m_remembered{"Text"};
    xTextExtrusion m_text;
    ToolActors m_preview;
    Create m_create;
    const int m_object;  ///< -1: no mesh in particular
    int m_target = -1;
    ml::vec3d m_anchor, m_direction, m_up;
    bool m_dragging = false;
    std::unique_ptr<xMeshLabel> m_surface;     ///< what the curve is drawn on
    xCurveOnSurfaceWidget* m_curve = nullptr;  ///< a part, while the text follows one
};
