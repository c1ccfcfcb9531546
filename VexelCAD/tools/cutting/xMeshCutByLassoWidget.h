/*
 * A thin tool over the shared selection code: it starts the area in lasso mode, and its panel is
 * turned into a `Work` when the button is pressed. It has neither a brush size nor a transition to
 * set.
 */
#pragma once

#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/cutting/xMeshCutBySelectionWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xMeshCutByLassoWidgetParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(CloseHole, QObject::tr("Close Hole"), false, 0)
    PARAM_SWITCH(SaveCutPart, QObject::tr("Save Cut Part"), false, 1)
    PARAM_SWITCH(SaveOffsetPart, QObject::tr("Save As Separate Parts"), false, 2)
    PARAM_NUMBER(float, Offset, QObject::tr("Offset"), "mm", 0.1f, -1, 5, 0.05f, 3)
    PARAM_BUTTON(ClearArea, QObject::tr("Clear Area(s)"), 4)
    PARAM_BUTTON(Invert, QObject::tr("Invert Area(s)"), 5)
    PARAM_BUTTON(SelectAll, QObject::tr("Select All"), 6)
    PARAM_BUTTON(Cut, QObject::tr("Cut"), 7)
};

/// Cuts away what a lasso took in from the front, or pushes it out.
class xMeshCutByLassoWidget : public xMeshCutBySelectionWidget {
public:
    static constexpr TTool Kind{150};

    // The base constructor runs before `m_params` exists, so the panel is bound in the body.
    xMeshCutByLassoWidget(xMeshLabel* object, const xObject* parameters)
        : xMeshCutBySelectionWidget(object, TAreaSelectionMode::Lasso, parameters) {
        m_remembered.Keep(m_params.Offset, "Offset");
        SetHint(QObject::tr("Draw around the part. With Control it is taken out again."));
        Connect(m_params, parameters, [this] {
            // Transition and boundary protection keep the defaults of `Work`, 1.5 mm and off, as
            // this panel doesn't offer them.
            Work work;
            // A switch that `Connect` has hidden must not take effect, so its visibility is
            // checked along with its value.
            work.closeHole = m_params.CloseHole.Visible && m_params.CloseHole.Value;
            work.saveCutPart = m_params.SaveCutPart.Visible && m_params.SaveCutPart.Value;
            work.offset = m_params.Offset.Value;
            work.separate = m_params.SaveOffsetPart.Visible && m_params.SaveOffsetPart.Value;
            return work;
        });
    }

    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    xMeshCutByLassoWidgetParams m_params;
    Remembered m_remembered{"MeshCutByLasso"};
};
