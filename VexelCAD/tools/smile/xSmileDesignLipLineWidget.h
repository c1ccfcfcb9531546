#pragma once

#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xSmileDesignLipLineParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ClearLipLine, QObject::tr("Clear Lip Line"), 0)
};

/// Draws where a photograph shows the lips: in one stroke around the mouth, or by clicks. The photograph is seen alone
/// and as large as a face, whatever size it has.
class xSmileDesignLipLineWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{153};
    using Line = std::vector<ml::vec3f>;  ///< its points, in the picture's own frame

    explicit xSmileDesignLipLineWidget(xMeshLabel* picture);
    ~xSmileDesignLipLineWidget() override;

    void SetLipLine(const Line& line);
    /// Gets the line after every edit, and records it.
    std::function<void(const Line&)> Keep;
    /// Brings the whole picture into the view.
    void FacePicture() const;

    QString GetLabel() const override { return QObject::tr("Lip Line"); }
    TWidgetParams GetParams() override { return {{{}, &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    Line GetLipLine() const;
    void KeepChange();
    void EndStroke();
    void ShowStroke();

    xSmileDesignLipLineParams m_params;
    std::vector<std::unique_ptr<BorrowedLook>> m_looks;
    xMeshLabel m_stand;  ///< the picture in its other size; not in the document
    xCurveOnSurfaceWidget m_curve;
    Line m_kept;
    bool m_draws = false;
    std::vector<ml::vec3d> m_stroke;
    vtkNew<vtkPolyData> m_tube;
    ToolActors m_actors;
};
