#pragma once

#include <QWidget>

#include "VexelCAD/document/drawing/ObjectTypes.h"

class QButtonGroup;

/// From which side a picture shows the patient.
class TImageOrientationWidget : public QWidget {
    Q_OBJECT
public:
    /// `size`: of the buttons, before scaling.
    TImageOrientationWidget(int size, QWidget* parent);

    /// One of the four types of pictures; others change nothing.
    void setSelected(TCADObjectType type);
    TCADObjectType GetSelected() const;

private:
    QButtonGroup* m_buttons;
};
