#pragma once

#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/cutting/FillRims.h"
#include "VexelCAD/tools/repair/xBorderEditWidget.h"

class xFillHolesParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(FillType, QObject::tr("Filling Type"), {0, 1, 2},
                   {QObject::tr("Flat"), QObject::tr("Curved"), QObject::tr("Round")}, 0, -1)
    PARAM_BUTTON(Fill, QObject::tr("Fill"), -1)
};

/// Closes the chosen holes of a mesh. The tool stays for the next ones; in the end all are one step of the history.
class xFillHolesWidget : public xBorderEditWidget {
public:
    static constexpr TTool Kind{87};

    explicit xFillHolesWidget(xMeshLabel* object);
    ~xFillHolesWidget() override;

    QString GetLabel() const override { return QObject::tr("Fill Holes"); }
    TWidgetParams GetParams() override;

private:
    /// All but the outer border.
    void OnDetected() override;
    void OnSelectionChanged() override { m_params.SetFillEnable(m_selection->IsAnySelected()); }
    void Fill();

    xFillHolesParams m_params;
    Remembered m_remembered{"CAD_FILL_HOLES", true};
    bool m_filled = false;
};
