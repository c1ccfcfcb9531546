#pragma once

#include <QDialog>

class QButtonGroup;
class QDoubleSpinBox;
class QLabel;
class QSlider;
class TMainForm;
struct SeriesRequest;

/// Asks for the slices of a new series, which lie as the chosen view does now, and writes it.
class TExportSeries : public QDialog {
    Q_OBJECT

public:
    explicit TExportSeries(TMainForm& form);

private:
    SeriesRequest Request() const;
    void ShowCount();
    void accept() override;

    TMainForm& form;
    QButtonGroup* planes;
    QDoubleSpinBox *edtThickness, *edtSpacing;
    QSlider* tbRange;
    QLabel* count;
};
