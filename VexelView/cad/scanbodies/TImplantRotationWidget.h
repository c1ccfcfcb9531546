#pragma once

#include <QDialog>

#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"

class CataloguePreview;
class TTeethView;

/// Turns implants about their axes, and shows each in what the scan shows around it.
class TImplantRotationWidget : public QDialog, public qv::enable_dispatch_t {
    Q_OBJECT
public:
    /// Begins with that tooth; `only`: no other one can be chosen. `after`: what else follows a turn.
    TImplantRotationWidget(xReconstruction& workflow, int tooth, bool only, QWidget* parent,
                           const std::vector<xReconstruction::AnyAct>& after = {});
    ~TImplantRotationWidget() override;

private:
    void AddChart(class QVBoxLayout& column, bool isUpper);
    void Choose(int tooth);
    void Show();

    xReconstruction& m_workflow;
    xImplantLibraryEntryRotationParams m_params;
    QWidget* m_controls;
    CataloguePreview* m_preview;
    std::vector<TTeethView*> m_charts;
    std::vector<int> m_teeth;
    int m_tooth = 0;
    teeth::ToothPose m_frame;  ///< the implant's when it was chosen, so that its turns are seen
};
