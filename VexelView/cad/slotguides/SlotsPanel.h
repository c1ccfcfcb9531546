#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/slotguides/SlotGuideWorkflow.h"
#include "foundation/dispatch/dispatch.h"

class QComboBox;
class QLabel;
class QListWidget;
class QToolButton;
class QVBoxLayout;
class TMainForm;
class xMeshLabel;
class xRidoDidAddSlotsWidget;

/// The slots of a design. In one step they are placed, in the others subtracted: from the bones, or from the guide, for
/// which they can be shaped again.
class SlotsPanel : public QWidget, public qv::enable_dispatch_t {
public:
    SlotsPanel(Reconstruction<SlotGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~SlotsPanel() override;

private:
    SlotGuideDesign Design() const { return m_workflow.Take().front(); }
    bool Adds() const { return m_step == SlotGuideWorkflow::AddBoneCuts; }
    bool CutsGuide() const { return m_step == SlotGuideWorkflow::SubtractGuideSlots; }
    void AddSubtractions(QVBoxLayout& column);
    void StartTool();
    void Select(int slot);
    void Place();
    void Save();
    void Subtract(const QString& what, bool all);
    /// As one step of undo. Tells why it can't be done.
    void Change(const QString& what, const Act<SlotGuideDesign>& act);
    void Follow();
    void ShowBodies(const SlotGuideDesign& design);
    /// Slots that come too near to a nerve are red, and so is that.
    void CheckNerves() const;

    Reconstruction<SlotGuideDesign>& m_workflow;
    const int m_step;
    int m_selected = 0;
    std::set<Part> m_hidden;  ///< by this, not by the user
    QListWidget* m_list;
    QComboBox* m_base = nullptr;
    QToolButton *m_one = nullptr, *m_all = nullptr, *m_reject = nullptr;
    QLabel* m_warning;
};
