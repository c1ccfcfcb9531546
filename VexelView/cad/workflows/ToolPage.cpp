/*
 * Builds the panel of a workflow step from the callbacks of a `ToolPage`. The constructor finds
 * the jaws that have an object, lays out the lists and controls that the page asks for, and opens
 * the first jaw. `Open` then either starts the page's tool on that object or, where the page has a
 * `panel`, lets `Edit` build one for it. Changes in the document come back through `ListPieces`,
 * which refills the list and picks another object when the edited one is gone. `m_jaw` and
 * `m_edited` hold what is open now and keep it from being opened twice.
 */
#include "VexelView/cad/workflows/ToolPage.h"

#include <QListWidget>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ListStates.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

namespace {

class ToolPagePanel : public QWidget, public qv::enable_dispatch_t, private IxObjectsChangeEvent {
public:
    ToolPagePanel(xReconstruction& workflow, const ToolPage& page, QWidget* parent)
        : QWidget(parent), m_workflow(workflow), m_page(page), m_column(new QVBoxLayout(this)) {
        m_column->setContentsMargins(0, 0, 0, 0);
        std::vector<int> jaws;
        for (const int jaw : {xDocument::Mandible, xDocument::Maxilla})
            if (m_page.object(workflow, jaw)) jaws.push_back(jaw);
        m_column->addWidget(m_jaws = new JawButtons(
                                jaws, [this](int jaw) { Open(jaw); }, this));
        m_both = workflow.Take().size() > 1;
        if (jaws.empty()) {
            page::Text(m_column, "lblNothing", m_page.nothing)->setWordWrap(true);
            m_column->addStretch();
            return;
        }
        if (m_page.rows) {
            m_column->addWidget(m_rows = Named(new QListWidget, "lstItemList"));
            connect(m_rows, &QListWidget::currentRowChanged, this, [this](int row) {
                ShowListStates(*m_rows);
                // Clearing the list reports row -1, which must not reach `choose`. The tool is
                // looked up each time, as the user may have switched to another one.
                if (xToolBase* const tool = Tool(); tool && row >= 0) m_page.choose(m_workflow, m_jaw, row, *tool);
            });
        }
        if (m_page.pieces) {
            m_column->addWidget(m_pieces = Named(new QListWidget, "lstObjects"));
            m_pieces->setMaximumHeight(adjustHeight(90));
            connect(m_pieces, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem* item) {
                ShowListStates(*m_pieces);
                // The id goes along, not the item: the list may have been refilled by the time
                // this runs. `Edit` looks the object up again and does nothing when it is gone.
                if (item) dispatch([this, id = item->data(Qt::UserRole).toInt()] { Edit(id); });
            });
            xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
        }
        if (!m_page.panel) {
            auto* const controls = new TActiveToolWidget(this);
            controls->SetEnabledFor({m_page.tool});
            m_column->addWidget(controls);
            m_column->addStretch();
        }
        Open(jaws.front());
    }
    ~ToolPagePanel() override {
        // Only pages with pieces were registered, and the document state may be gone before the
        // panel.
        if (const auto& state = xDocument::GetDocumentState(); state && m_pieces)
            state->xObjectsChangeEventSource::Unregister(this);
        // A tool that the user has switched to in the meantime is left running.
        if (Tool()) xDocument::GetInputMode()->ResetTool(TToolLayer::Default);
    }

private:
    /// Null when the user has switched to another one.
    xToolBase* Tool() const {
        // A page without a tool must not match while no tool is chosen, hence the check for
        // `None`.
        const auto& input = xDocument::GetInputMode();
        const bool on = input && m_page.tool != TTool::None && input->GetTool() == m_page.tool;
        return on ? input->GetToolWidget() : nullptr;
    }

    void Open(int jaw) {
        m_jaws->Check(jaw);
        xVisualObject* const object = m_page.object(m_workflow, jaw);
        if (jaw == m_jaw || !object) return;
        m_jaw = jaw;
        if (m_both) {  // each would hide the other one
            ShowOneJaw(m_workflow, jaw);
            LookAtJaw(jaw);
        }
        if (m_page.panel) {
            Edit(object->GetId());
            // After `Edit`, so that `m_edited` is set and its row becomes the current one.
            return ListPieces();
        }
        xDocument::GetInputMode()->SetTool(m_page.tool, ToolFor(object), TToolLayer::Default, true, nullptr, true);
        // Comes before the rows are filled, because setting row 0 below already calls `choose` on
        // this tool.
        if (xToolBase* const tool = Tool(); tool && m_page.started) m_page.started(m_workflow, jaw, *tool);
        if (!m_rows) return;
        m_rows->clear();
        for (const QString& row : m_page.rows(m_workflow, jaw)) m_rows->addItem(row);
        m_rows->setCurrentRow(0);
    }

    void Edit(int id) {
        xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id);
        if (!object || (m_content && id == m_edited)) return;
        // The other one is worked on with the same tool.
        const auto& input = xDocument::GetInputMode();
        // Read before the old panel is deleted, since its end may change the tool. Without an old
        // panel there is nothing to carry over.
        const TTool before = m_content && input ? input->GetTool() : TTool::None;
        // The member is cleared before the deletion starts, so nothing that runs during it finds
        // the dying panel.
        delete std::exchange(m_content, nullptr);
        m_edited = id;
        m_column->addWidget(m_content = m_page.panel(*object, this), 1);
        auto* const edit = m_content->findChild<TModelEditPanel*>();
        if (edit && before != TTool::None) edit->GetParams().SetTool(before);
    }

    /// Many changes come in one go.
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override {
        // The first change sets the flag and queues one refresh; those that follow find it set and
        // add nothing. Three changes in a row give one `ListPieces`, which clears the flag again.
        if (!std::exchange(m_waiting, true)) dispatch([this] { ListPieces(); });
    }
    void ListPieces() {
        m_waiting = false;
        if (!m_pieces || !xDocument::GetInstance()) return;
        std::vector<xVisualObject*> all{m_page.object(m_workflow, m_jaw)};
        if (m_page.others)
            for (xVisualObject* const other : m_page.others(m_workflow, m_jaw)) all.push_back(other);
        for (xMeshLabel* const piece : m_workflow.GetChildObjects(*m_page.pieces, m_jaw)) all.push_back(piece);
        std::erase(all, nullptr);
        // Refilling would otherwise report a new current item and open panels midway. That is also
        // why the states are shown by hand below.
        const QSignalBlocker quiet(m_pieces);
        m_pieces->clear();
        for (const xVisualObject* const object : all) {
            auto* const item = new QListWidgetItem(object->GetDisplayText(), m_pieces);
            item->setData(Qt::UserRole, object->GetId());
            if (object->GetId() == m_edited) m_pieces->setCurrentItem(item);
        }
        ShowListStates(*m_pieces);
        m_pieces->setVisible(all.size() > 1);
        // No current item means that the edited object is no longer listed, so the first one takes
        // over. Signals are still blocked here, hence the direct call to `Edit`.
        if (m_pieces->currentItem() || all.empty()) return;
        m_pieces->setCurrentRow(0);
        Edit(all.front()->GetId());
    }

    xReconstruction& m_workflow;
    // Owned by the function stored in `RegisterToolPage`, so that registration has to outlive the
    // panel.
    const ToolPage& m_page;
    QVBoxLayout* m_column;
    JawButtons* m_jaws;
    QListWidget* m_rows = nullptr;
    QListWidget* m_pieces = nullptr;
    QWidget* m_content = nullptr;
    int m_edited = -1;
    bool m_waiting = false;
    bool m_both = false;  ///< whether both jaws take part
    // -1 until a jaw is open, so the first `Open` is not taken for a repeat.
    int m_jaw = -1;
};

}  // namespace

void RegisterToolPage(const QString& name, ToolPage page) {
    WorkflowPanels::Register(name,
                             [page = std::make_shared<const ToolPage>(std::move(page))](
                                 xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
                                 return new ToolPagePanel(workflow, *page, parent);
                             });
}
