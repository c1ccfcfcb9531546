#pragma once

#include <QDialog>

#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/scanbodies/ConvertDecoding.h"

class CataloguePreview;
class QComboBox;
class QDoubleSpinBox;
class QPushButton;

/// Shows what other programs get of decoded healing abutments, and writes it.
class TTessalyDecodingPreviewWidget : public QDialog {
    Q_OBJECT
public:
    TTessalyDecodingPreviewWidget(const xReconstruction& workflow, QWidget* parent);

private:
    void Convert();
    void Export();

    const xReconstruction& m_workflow;
    QComboBox* m_type;
    QDoubleSpinBox* m_offset;
    CataloguePreview* m_preview;
    QPushButton* m_export;
    std::vector<ConvertedJaw> m_jaws;
};
