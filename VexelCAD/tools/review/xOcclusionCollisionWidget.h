#pragma once

#include <vtkMatrix4x4.h>

#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xOcclusionCollisionParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(ExcludeAreas, QObject::tr("Exclude Areas"), -5)
    PARAM_SWITCH(UpperJaw, QObject::tr("Upper Jaw"), false, -4)
    PARAM_SWITCH(LowerJaw, QObject::tr("Lower Jaw"), false, -3)
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 10, 1, 15, 0.5f, -2)
    PARAM_LABEL(Resolve, QObject::tr("Resolve Collisions"), -1)
    PARAM_BUTTON(Automatically, QObject::tr("Automatically"), 0)
    PARAM_LABEL(Rotate, QObject::tr("Manually Rotate:"), 1)
    PARAM_NUMBER(float, RotX, QObject::tr("Rotate X"), "°", 0, -90, 90, 0.1f, 2)
    PARAM_NUMBER(float, RotY, QObject::tr("Rotate Y"), "°", 0, -90, 90, 0.1f, 3)
    PARAM_NUMBER(float, RotZ, QObject::tr("Rotate Z"), "°", 0, -90, 90, 0.1f, 4)
    PARAM_LABEL(Translate, QObject::tr("Manually Translate:"), 5)
    PARAM_NUMBER(float, TransX, QObject::tr("Translate X"), "mm", 0, -10, 10, 0.01f, 6)
    PARAM_NUMBER(float, TransY, QObject::tr("Translate Y"), "mm", 0, -10, 10, 0.01f, 7)
    PARAM_NUMBER(float, TransZ, QObject::tr("Translate Z"), "mm", 0, -10, 10, 0.01f, 8)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 9)
};

/// Moves the scan of a jaw against that of the other one, whose contacts it shows: by hand, or just so far that they
/// don't pass through each other any more; what is painted on either doesn't count for that. Until "Apply" only a
/// stand-in moves, and the jaw itself keeps its place.
class xOcclusionCollisionWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{123};

    explicit xOcclusionCollisionWidget(xMeshLabel* jaw);
    ~xOcclusionCollisionWidget() override;

    /// The scan that it bites on; null when there is none.
    static xMeshLabel* FindOtherJaw(const xVisualObject& jaw);

    QString GetLabel() const override { return QObject::tr("Occlusion Collision"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

    void OnViewWidgetEvent(xView* view, TViewEvent event) override;
    const xMeshLabel& GetShown() const { return *m_shown; }
    /// Null before the user has painted there.
    xAreaSelectionWidget* GetPainted(bool own) const { return m_painted[own ? Own : Other]; }

private:
    enum Side : std::size_t { Own, Other };
    /// Lets the user paint on one of the jaws, which the other one would cover, or on none.
    void Paint(std::optional<Side> side);
    /// Without what was painted there.
    xPolyDataPtr WhatCounts(xPolyData& jaw, Side side) const;
    /// As the panel says, from where the jaw is.
    void UpdateTransform();
    void ResolveCollisions();
    void Keep(vtkMatrix4x4* place);

    xOcclusionCollisionParams m_params;
    const int m_other;
    const std::shared_ptr<xMeshLabel> m_shown;
    const BorrowedLook m_hidden;
    std::unique_ptr<BorrowedLook> m_covering;
    std::array<xAreaSelectionWidget*, 2> m_painted{};  ///< among the parts
};
