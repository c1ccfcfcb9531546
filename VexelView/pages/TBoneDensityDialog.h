#pragma once

#include <QDialog>

class BoneDensity;
class QDoubleSpinBox;
class TMainForm;

/// How far around implants bone counts, and tables of its density.
class TBoneDensityDialog : public QDialog {
    Q_OBJECT

public:
    TBoneDensityDialog(TMainForm& form, const BoneDensity& density);

private:
    void exportBoneDensity();
    void applyToAll();

    TMainForm& m_form;
    const BoneDensity& m_density;
    QDoubleSpinBox* sbThick;
};
