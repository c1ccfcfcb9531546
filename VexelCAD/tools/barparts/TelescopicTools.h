#pragma once

#include "VexelCAD/library/bars/TelescopicBar.h"
#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"

class xTelescopicBarMarginLineParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ClearMarginLine, QObject::tr("Clear Margin Line"), 0)
    PARAM_BUTTON(AddMarginLine, QObject::tr("Add Margin Line"), 1)
    PARAM_BUTTON(EditMarginLine, QObject::tr("Edit Next Margin Line"), 2)
};

/// Draws the closed lines on the gum on which telescopic bars stand. One of them takes the mouse.
class xTelescopicBarMarginLineWidget : public xWidget {
public:
    static constexpr TTool Kind{99};

    explicit xTelescopicBarMarginLineWidget(xMeshLabel* gum);

    using Lines = std::vector<std::vector<ml::vec3f>>;
    void SetLines(const Lines& lines);
    /// The user has closed, changed or cleared one.
    std::function<void(const Lines& lines)> Drawn;

    QString GetLabel() const override { return QObject::tr("Margin Line"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void Keep();
    void Add(const std::vector<ml::vec3f>& line);
    void Edit(std::size_t curve);
    void Clear();

    xTelescopicBarMarginLineParams m_params;
    xMeshLabel* const m_gum;
    std::vector<xCurveOnSurfaceWidget*> m_curves;  ///< one at least
    std::size_t m_edited = 0;
};

class xTelescopicBarInsertDirectionParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 3, 2, 10, 0.1f, 0)
    PARAM_BUTTON(FromView, QObject::tr("From View"), 1)
    PARAM_SWITCH(FollowInsertDir, QObject::tr("Follow Insert Direction"), true, 2)
    PARAM_BUTTON(TopFromView, QObject::tr("Top Plane From View"), 3)
};

/// The way in which the denture comes off, as an arrow, and how high the bar is along it. Its top lies across that way,
/// or as the user has looked onto it.
class xTelescopicBarInsertDirectionWidget : public xVolumeUndercutWidget {
public:
    static constexpr TTool Kind{100};

    explicit xTelescopicBarInsertDirectionWidget(xMeshLabel* bar) : xVolumeUndercutWidget(bar) {}

    xTelescopicBarInsertDirectionParams& Params() { return m_params; }
    QString GetLabel() const override { return QObject::tr("Insert Direction"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    xTelescopicBarInsertDirectionParams m_params;
};

class xTelescopicBarParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 0.8f, 0, 2, 0.1f, 0)
    PARAM_NUMBER(float, Angle, QObject::tr("Angle"), QString(QChar(0xb0)), 3, 0, 10, 0.5f, 1)
    PARAM_NUMBER(float, TubeThickness, QObject::tr("Tube Thickness"), "mm", 0.2f, 0, 0.5f, 0.01f, 2)
    PARAM_NUMBER(float, Roundness, QObject::tr("Roundness"), "mm", 0.1f, 0, 0.2f, 0.01f, 3)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 4)

public:
    void Show(const TTelescopicBarParams& shape);
    TTelescopicBarParams Get(TTelescopicBarParams shape) const;
};

/// The shape of its wall.
class xTelescopicBarWidget : public xWidget {
public:
    static constexpr TTool Kind{101};

    explicit xTelescopicBarWidget(xMeshLabel*) : xWidget(false) {}

    xTelescopicBarParams& Params() { return m_params; }
    QString GetLabel() const override { return QObject::tr("Telescopic Bar"); }
    TWidgetParams GetParams() override { return {{{}, &m_params, false, false}}; }

private:
    xTelescopicBarParams m_params;
};
