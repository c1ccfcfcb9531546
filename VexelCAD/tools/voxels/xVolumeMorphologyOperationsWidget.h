#pragma once

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xVolumeMorphologyOperationsParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Operation, QObject::tr("Operation"), {0, 1, 2, 3},
                   {QObject::tr("Dilate"), QObject::tr("Erode"), QObject::tr("Opening"), QObject::tr("Closing")}, 0, 0)
    PARAM_SWITCH(RadiusSwitch, QObject::tr("Radius as Pixels"), true, 1)
    PARAM_NUMBER(float, Distance, QObject::tr("Radius"), "mm", 0.25f, 0.25f, 5, 0.25f, 2)
    PARAM_NUMBER(int, PixelDistance, QObject::tr("Pixels"), "", 1, 1, 5, 1, 3)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 4)
};

/// Makes the selected volumes thicker or thinner all around. One after the other, that removes thin parts, or closes
/// gaps.
class xVolumeMorphologyOperationsWidget : public xWidget {
public:
    static constexpr TTool Kind{180};

    /// Only volumes of the type, or all.
    explicit xVolumeMorphologyOperationsWidget(std::optional<TCADObjectType> type);

    /// Moves the surface outwards by `distance` mm, or inwards when it is negative. Voxels of any type.
    static Status Grow(vtkImageData& volume, double distance, Job& job);

    QString GetLabel() const override { return QObject::tr("Morphology Operations"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void ShowRadius();
    void Apply();

    xVolumeMorphologyOperationsParams m_params;
    Remembered m_remembered{"VolumeMorphology", true};
    const std::optional<TCADObjectType> m_type;
};
