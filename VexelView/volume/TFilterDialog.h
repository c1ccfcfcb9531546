#pragma once

#include <QDialog>
#include <QPixmap>

class QComboBox;
class QLabel;
class QSlider;
class TMainForm;

/// Smooths or sharpens the whole volume, as one step of undo. The axial slice shows beforehand what comes out.
class TFilterDialog : public QDialog {
    Q_OBJECT

public:
    explicit TFilterDialog(TMainForm& form);

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    bool Sharpens() const;
    int Kernel() const;       ///< of the median
    double Strength() const;  ///< of the sharpening
    void ApplyFilter();       ///< to the slice
    void Apply();             ///< to the volume
    void resizeImage();

    TMainForm& m_form;
    QComboBox* cmbType;
    QSlider* sld;
    QLabel* img;
    QPixmap m_preview;
};
