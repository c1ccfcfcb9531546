#pragma once

#include "VexelCAD/tools/voxels/xSliceDrawWidget.h"

class xEditParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, HandleSize, QObject::tr("Handle Size"), "", 0.01f, 0.01f, 0.99f, 0.01f, -1)
    PARAM_NUMBER(float, DeformSize, QObject::tr("Deformation Size"), "", 0.1f, 0.01f, 0.99f, 0.01f, -1)
};

/// Pulls at the outline that a volume has in a slice. What lies around the mouse goes along, less and less to both
/// sides.
class xEditWidget : public xSliceDrawWidget {
public:
    static constexpr TTool Kind{140};

    explicit xEditWidget(const xVolumeLabel* label);
    ~xEditWidget() override;

    QString GetLabel() const override { return QObject::tr("Edit"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    bool HasDrawing() const override { return m_held; }
    void Accept() override;
    void Reject() override;
    void Redraw() override;
    /// Looks for the outlines of the target in the slice, unless they are known.
    void FindOutlines();
    /// Takes hold of the outline near a place. False when there is none.
    bool Grab(const ml::vec3d& place);
    /// The outline that is held, as it is pulled.
    PlaneShape::Line GetPulled() const;

    xEditParams m_params;
    std::vector<PlaneShape::Line> m_outlines;
    std::pair<double, unsigned long> m_known;  ///< in which slice and of which voxels they are
    std::size_t m_line = 0;
    std::vector<double> m_shares;  ///< of the way of the mouse, for each point of that outline
    ml::vec3d m_from, m_to;
    bool m_held = false, m_near = false;
};
