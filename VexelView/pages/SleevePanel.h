#pragma once

#include <QPointer>
#include <QWidget>

#include "VexelView/items/TImplant.h"

class QComboBox;
class QDoubleSpinBox;
class QLabel;
class QPushButton;
class QSlider;

/// How high the selected implant's sleeve stands, or which drill makes it so, how it is turned, and the implant's
/// notes.
class TImplantWizardSleeveWidget : public QWidget {
    Q_OBJECT

public:
    explicit TImplantWizardSleeveWidget(QWidget* parent = nullptr);

    /// Null, or without a sleeve: nothing is shown.
    void update(TImplant* implant);

private:
    void onSleeveHeightChange(double mm);
    void sleeveRotationSliderValueChange(int step);
    void onNoteClick();

    QPointer<TImplant> m_implant;
    QLabel *lblDrillLength, *sleeveHeightLabel, *drillLenLabel, *m_rotation;
    QDoubleSpinBox* edtSleeveHeight;
    QComboBox* drillLenComboBox;
    QSlider* sleeveRotationSlider;
    QPushButton* btnImplantNotes;
    QLabel* lblImplantNotes;
};
