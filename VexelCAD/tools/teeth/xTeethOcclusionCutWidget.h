#pragma once

#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xTeethOcclusionCutParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0.1f, -2, 2, 0.01f, 1)
    PARAM_NUMBER(float, Roundness, QObject::tr("Cut Roundness"), "mm", 0.1f, 0, 0.5f, 0.01f, 2)
    PARAM_BUTTON(Cut, QObject::tr("Cut"), 3)
};

/// How teeth of both jaws are parted that cut into each other. The panel that starts it does that.
class xTeethOcclusionCutWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{125};

    explicit xTeethOcclusionCutWidget(xMeshLabel* object) : xMeshEditWidget(object) {
        Bind(m_params.Cut, [this] {
            // It ends the tool, and itself with it.
            if (const auto cut = OnCut) cut(m_params.Offset.Value, m_params.Roundness.Value);
        });
        SetHint(QObject::tr("Teeth are cut where they reach into those of the other jaw."));
    }

    std::function<void(float offset, float roundness)> OnCut;

    QString GetLabel() const override { return QObject::tr("Teeth Occlusion Cut"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    xTeethOcclusionCutParams m_params;
};

/// The same for neighbours.
class xTeethInterdentalCutWidget : public xTeethOcclusionCutWidget {
public:
    static constexpr TTool Kind{57};

    explicit xTeethInterdentalCutWidget(xMeshLabel* object) : xTeethOcclusionCutWidget(object) {
        SetHint(QObject::tr("Neighbours are cut where they reach into each other."));
    }

    QString GetLabel() const override { return QObject::tr("Cut Interdental Intersections"); }
};
