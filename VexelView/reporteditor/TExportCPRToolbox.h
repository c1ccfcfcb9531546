#pragma once

#include <QDialog>
#include <functional>
#include <vector>

#include "VexelView/reporteditor/pages/TImageList.h"

class QCheckBox;
class QComboBox;
class QDoubleSpinBox;
class QGroupBox;
class QProgressBar;
class QRadioButton;
class TCPRCurve;
class TMainForm;

/// Asks which pictures of the panoramic curve come into the report.
class TExportCPRToolbox : public QDialog {
    Q_OBJECT

public:
    /// `take` gets the pictures as they are made; several belong to one stack.
    TExportCPRToolbox(TMainForm& form, const TCPRCurve& curve, std::function<void(std::vector<TListItem>)> take);

private:
    QDoubleSpinBox* Length(const char* name, double least, double most);
    QWidget* PanoramaForm();
    QWidget* SectionForm();
    void Take(std::vector<TListItem> images);
    void exportToXML();
    void loadDefault();
    void saveAsDefault();

    TMainForm& m_form;
    const TCPRCurve& m_curve;
    const std::function<void(std::vector<TListItem>)> m_take;
    QRadioButton *currentCPRView, *cprSlices;
    QCheckBox *raysum, *mip, *export3DObjects;
    QComboBox* cprStackCount;
    QDoubleSpinBox *cprStackOffset, *raysumThickness, *mipThickness, *sboxStep, *sboxStart, *sboxEnd, *sboxImageSize;
    QGroupBox* crossSection;
    QProgressBar* progress;
};
