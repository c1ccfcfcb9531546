/*
 * Declares the tool that empties a box or the whole volume; the base class handles the box, and
 * this class adds the two buttons and their work.
 */
#pragma once

#include "VexelCAD/tools/slices/xBoxRegionWidget.h"

class xDeleteRegionWidgetParams : public xBoxRegionParams {
    Q_OBJECT
    PARAM_BUTTON(DeleteInsideROI, QObject::tr("Delete Insdide Region"), 1)
    PARAM_BUTTON(DeleteAll, QObject::tr("Delete All"), 2)
};

/// Empties a box of a volume, or all of it.
class xDeleteRegionWidget : public xBoxRegionWidget {
public:
    static constexpr TTool Kind{148};

    explicit xDeleteRegionWidget(const xVolumeLabel* label);

    QString GetLabel() const override { return QObject::tr("Delete region"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void Accept() override;
    // Pays no regard to the box and leaves it in place.
    void DeleteAll();

    xDeleteRegionWidgetParams m_params;
};
