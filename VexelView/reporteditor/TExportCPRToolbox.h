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
    /// Takes pictures as they are made; several belong to one stack.
    using Take = std::function<void(std::vector<TListItem>)>;
    TExportCPRToolbox(TMainForm& form, const TCPRCurve& curve, Take take);

private:
    QDoubleSpinBox* Length(const char* name, double least, double most);
    QWidget* PanoramaForm();
    QWidget* SectionForm();
    void exportToXML();
    void loadDefault();
    void saveAsDefault();

    TMainForm& m_form;
    const TCPRCurve& m_curve;
    const Take m_take;
    QRadioButton *currentCPRView, *cprSlices;
    QCheckBox *raysum, *mip;
    QComboBox* cprStackCount;
    QDoubleSpinBox *cprStackOffset, *raysumThickness, *mipThickness, *sboxStep, *sboxStart, *sboxEnd, *sboxImageSize;
    QGroupBox* crossSection;
    QProgressBar* progress;
};
