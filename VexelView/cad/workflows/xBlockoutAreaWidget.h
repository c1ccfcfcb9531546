/*
 * Declares the panel and the widget with which an area of a scan is painted and then exchanged as
 * a list of points.
 */
#pragma once

#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xBlockoutAreaParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(BrushTool, QObject::tr("Brush"), 0)
    PARAM_BUTTON(LassoTool, QObject::tr("Lasso"), 0)
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 3, 1, 15, 0.5f, 1)
    PARAM_BUTTON(ClearArea, QObject::tr("Clear Area(s)"), 2)
    PARAM_BUTTON(SelectAll, QObject::tr("Select All"), 3)
};

/// Marks where on a scan the blockout gets an offset of its own.
class xBlockoutAreaWidget : public xWidget {
public:
    static constexpr TTool Kind{74};

    explicit xBlockoutAreaWidget(xMeshLabel* scan);

    void SetPlaces(std::span<const ml::vec3f> places);
    std::vector<ml::vec3f> GetPlaces() const;

    QString GetLabel() const override { return QObject::tr("Define Custom Offset Area"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void SetMode(TAreaSelectionMode mode);

    // Not owned. SetPlaces and GetPlaces read it, so the scan must outlive the widget.
    const xMeshLabel* const m_scan;
    // Stands before m_params, whose callbacks use it: members are destroyed in reverse order, so
    // the callbacks go first.
    xAreaSelectionWidget m_area;
    xBlockoutAreaParams m_params;
};
