#pragma once

#include <QWidget>
#include <functional>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelView/cad/workflows/ReconstructionInfo.h"
#include "VexelView/cad/workflows/TAddNewReconstructionWidget.h"
#include "foundation/dispatch/dispatch.h"

class QLabel;
class QToolButton;
class TMainForm;
class xDocument;

/// The workflows of the CAD project: adds and deletes them, chooses the active one and tells what it is made of.
class TReconstructionSetupWizard : public QWidget, public IxReconstructionsChangeEvent, public qv::enable_dispatch_t {
    Q_OBJECT

public:
    TReconstructionSetupWizard(TMainForm& form, xDocument& document);

    void LoadActiveReconstruction();
    void AddReconstruction() { AddReconstruction({}); }
    void AddReconstruction(const TAddNewReconstructionWidget::Known& known);
    void Delete(xReconstructionBase& chosen);
    /// Once there is something to produce.
    static bool CanExport(const xReconstructionBase& design);
    void ExportConstructionInfo(xReconstructionBase& design);
    /// Forgets what it shows: the document goes.
    void Clear() { m_info.Clear(); }

    /// Undo brings workflows back.
    void OnReconstructionsChange(IxReconstructionsChangeEvent*) override {
        if (Changed) Changed();
        Follow();
    }
    void OnReconstructionsSelectionChange(IxReconstructionsChangeEvent*) override { Follow(); }

    std::function<void()> Added;    ///< a new workflow stands at its first step
    std::function<void()> Changed;  ///< there are others than before

private:
    void Follow();
    void DeleteReconstruction();
    void SelectActiveReconstruction();
    void ExportActive();

    TMainForm& m_form;
    xDocument& m_document;
    QToolButton *btnDeleteReconstruction, *btnSelectActiveReconstruction, *btnExportConstructionInfo;
    QLabel* lblActiveReconstruction;
    ReconstructionInfo m_info;
};
