#pragma once

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xVolumeSmoothParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, SmoothStrength, QObject::tr("Strength"), "", 1, 0.1f, 5, 0.1f, -1)
    PARAM_BUTTON(Smooth, QObject::tr("Smooth"), -1)
};

/// Smooths the selected volumes as a whole.
class xVolumeSmoothWidget : public xWidget {
public:
    static constexpr TTool Kind{114};

    /// Only volumes of the type, or all.
    explicit xVolumeSmoothWidget(std::optional<TCADObjectType> type);
    ~xVolumeSmoothWidget() override;

    /// Smooths over `sigma` mm and closes the body at the volume's border. Voxels of any type.
    static Status SmoothImage(vtkImageData& volume, double sigma);

    QString GetLabel() const override { return QObject::tr("Smooth Volume"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void Smooth();

    xVolumeSmoothParams m_params;
    const std::optional<TCADObjectType> m_type;
};
