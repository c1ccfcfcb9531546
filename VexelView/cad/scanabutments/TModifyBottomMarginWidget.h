#pragma once

#include <QDialog>

#include "VexelCAD/tools/base/Preview.h"
#include "VexelView/cad/scanabutments/SupportMarginsPanel.h"

class CataloguePreview;

/// Changes how crowns end on the bases of their implants, in any step after that of the margins.
class TModifyBottomMarginWidget : public QDialog {
    Q_OBJECT
public:
    /// `all`: the crowns of all teeth in the jaw get what is shown for this one.
    TModifyBottomMarginWidget(const CrownDesign& design, int tooth, bool all, QWidget* parent);
    ~TModifyBottomMarginWidget() override;

    /// What it takes to change them; empty when the user discards it, or changed nothing.
    std::vector<Act<CrownDesign>> showDialog();

private:
    /// The crown's inside over its base, as it would be.
    void ShowInside(int tooth);

    const CrownDesign m_design;
    const std::vector<int> m_teeth;
    xScanAbutmentBottomMarginLinesParams m_params;
    QWidget* m_controls;
    CataloguePreview* m_view;
    Preview m_preview;
};
