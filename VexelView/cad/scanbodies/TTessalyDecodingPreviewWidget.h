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
    /// `repeats`: another case may follow.
    TTessalyDecodingPreviewWidget(const xReconstruction& workflow, bool repeats, QWidget* parent);
    /// Tells why when the workflow has nothing to export. True: another case is to follow. Nothing: nothing was
    /// written.
    static std::optional<bool> Run(const xReconstruction& workflow, bool repeats, QWidget* parent);

private:
    void Convert();
    void Export(bool repeat);

    const xReconstruction& m_workflow;
    QComboBox* m_type;
    QDoubleSpinBox* m_offset;
    CataloguePreview* m_preview;
    QPushButton *m_export, *m_exportRepeat;
    bool m_repeat = false;
    std::vector<ConvertedJaw> m_jaws;
};
