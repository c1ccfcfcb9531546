#pragma once

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/smile/LipCut.h"
#include "VexelCAD/tools/smile/SmileGuides.h"
#include "VexelCAD/views/xMementoViewLayout.h"
#include "VexelCAD/views/xToolInput.h"

class vtkPlane;

/// The patient's face in a view of its own, beside that of space. What is designed is seen between his lips. A preview
/// compares it with how he smiles now: that covers one side, up to a line which the user drags.
class SmileView : public xToolInput {
public:
    SmileView(const xMeshLabel& picture, const smile::LipCut& cut);
    ~SmileView() override;

    SmileGuides& GetGuides() { return m_guides; }
    void SetPreview(bool shown);
    bool IsPreviewShown() const { return m_preview; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    static xViewWidget* FindView();
    bool IsAtLine(int x, const xViewWidget& view) const;
    void MoveLine(const ml::vec3d& way);

    xMementoViewLayout m_layout;
    xMeshLabel m_face, m_behind, m_before;  ///< not in the document
    SmileGuides m_guides;
    ml::vec3d m_right, m_up, m_place;  ///< the line passes through the place
    vtkNew<vtkPlane> m_plane;
    vtkNew<vtkPolyData> m_tube;
    ToolActors m_line{TRenderingLayer::SmileDesignOverlay};
    ml::vec3d m_at;
    bool m_preview = false, m_drags = false, m_hovered = false;
};
