#pragma once

#include <vtkImageData.h>

#include <QTimer>

#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xDatasetResampleParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(OriginalSpacing, QObject::tr("Original axial spacing: "), 1)
    PARAM_NUMBER(float, NewSpacing, QObject::tr("Modified Spacing"), "mm", 0.5f, 0.1f, 5, 0.1f, 2)
    PARAM_BUTTON(Reset, QObject::tr("Reset"), 3)
};

/// Shows the CT in thicker or thinner axial slices. The views have the CT itself again when the tool ends.
class xDatasetResampleWidget : public xWidget {
public:
    static constexpr TTool Kind{116};

    /// Needs a CT.
    xDatasetResampleWidget();
    ~xDatasetResampleWidget() override;

    /// As it was taken, whatever the views show now; null without one.
    static vtkImageData* GetCt();

    QString GetLabel() const override { return QObject::tr("Resample Image"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void ResampleImage();
    void Show(vtkImageData* image);

    const vtkSmartPointer<vtkImageData> m_shown;
    vtkNew<vtkImageData> m_original;
    xDatasetResampleParams m_params;
    QTimer m_delay;
};
