#pragma once

#include <QDialog>
#include <optional>

class TDoubleSpinboxSlider;

/// Asks whether crowns are to keep a wall around the way to their screws, and how thick.
class TScrewAccessTubeProtectionWidget : public QDialog {
    Q_OBJECT
public:
    /// `teeth`: whose walls are thinner than the proposed thickness, in mm.
    TScrewAccessTubeProtectionWidget(const QString& teeth, float proposed, QWidget* parent);

    /// Nothing when the user doesn't want it.
    std::optional<float> showDialog();

private:
    TDoubleSpinboxSlider* m_thickness;
};
