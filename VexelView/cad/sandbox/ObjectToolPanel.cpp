/*
 * Keeps a list of the document's objects that suit one tool and runs that tool, or a panel in its
 * place, on the chosen object. Choices from the list, from the names in the views and from other
 * code meet in Open, which remembers the id in m_opened. Document changes lead to Fill, which
 * rebuilds the list around that id and opens another object when the remembered one is no longer
 * listed. Work that follows from signals and document events goes through dispatch instead of
 * running inside them.
 */
#include "VexelView/cad/sandbox/ObjectToolPanel.h"

#include <QComboBox>
#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

ObjectToolPanel::ObjectToolPanel(Tool tool, QWidget* parent)
    : QWidget(parent), m_tool(std::move(tool)), m_column(new QVBoxLayout(this)) {
    m_column->setContentsMargins(0, 0, 0, 0);
    page::Text(m_column, "lblObject", m_tool.label.isEmpty() ? tr("Object") : m_tool.label);
    m_column->addWidget(m_objects = Named(new QComboBox, "cmbObject"));
    m_objects->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    QLabel* const nothing = page::Text(
        m_column, "lblNothing", m_tool.nothing.isEmpty() ? tr("There is no object for this tool.") : m_tool.nothing);
    nothing->setWordWrap(true);
    m_nothing = nothing;
    // Also the same object again, after its tool has ended.
    connect(m_objects, qOverload<int>(&QComboBox::activated), this,
            [this](int row) { dispatch([this, id = m_objects->itemData(row).toInt()] { Open(id); }); });
    // Without a panel of its own the tool shows its controls in the shared TActiveToolWidget.
    // Otherwise Open creates the content.
    if (!m_tool.panel) {
        auto* const controls = new TActiveToolWidget(this);
        m_column->addWidget(controls);
        m_column->addStretch();
    }
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    if (m_tool.isOnce)
        xDocument::GetInputMode()->RegisterLambda(
            this, [this](TTool now, TTool before, TToolLayer layer, xInputMode::TToolEndChange) {
                // Reacts when this tool ended and none took its place; a switch to another tool is
                // left alone. The state is checked again in the dispatched call, as a tool may
                // have started in between.
                if (now == TTool::None && before == m_tool.kind && layer == TToolLayer::Default)
                    dispatch([this] {
                        if (const auto& input = xDocument::GetInputMode(); input && input->GetTool() == TTool::None)
                            Open(m_opened);
                    });
            });
    Fill();
}

ObjectToolPanel::~ObjectToolPanel() {
    // Notices are stopped first, so that none arrives while the panel is coming apart. The content
    // is deleted by hand because Qt would delete it as a child only after this body, when the tool
    // has already been reset.
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
    delete m_content;
    // The generator holds a pointer to this panel and must not outlive it.
    xInfoOverlayCAD::SetObjectDropdownItemGenerator(nullptr);
    xInfoOverlayCAD::ResetObjectInfoColors();
    const auto& input = xDocument::GetInputMode();
    if (!input) return;
    // Unregistered before the reset; otherwise the end of a tool with isOnce would be reported and
    // ask for it to be opened again.
    input->UnregisterLambda(this);
    input->ResetTool(TToolLayer::Default);
}

void ObjectToolPanel::Open(int id) {
    xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id);
    if (!object) return;
    // Set before the list is touched. An object added a moment ago may not be listed yet: findData
    // gives -1, no row is current, and the next Fill finds the row by this id. Setting the row
    // does not emit activated, so Open is not called again.
    m_opened = id;
    m_objects->setCurrentIndex(m_objects->findData(id));
    object->SetVisibility(true, true);
    xSelection only;  // some tools work on what is selected
    only.Add(object);
    xDocument::GetInstance()->SetSelection(only, nullptr, false);
    if (m_tool.panel) {
        // The old controls go before the new ones are made, so the two never exist side by side.
        delete std::exchange(m_content, nullptr);
        m_column->addWidget(m_content = m_tool.panel(*object, this), 1);
    } else {
        Start(*object);
    }
    if (!m_tool.namesObjects) OfferNames(*object);
}

void ObjectToolPanel::OfferNames(const xVisualObject& object) {
    xInfoOverlayCAD::ResetObjectInfoColors();
    xInfoOverlayCAD::SetObjectInfoColor(object, xColor(0, 1, 0, 1));
    xInfoOverlayCAD::SetObjectDropdownItemGenerator([this](xVisualObject& other) {
        std::vector<xInfoOverlayCAD::ObjectDropdownItem> offered;
        // Objects that are not in the list get no entry. m_opened is read when the menu is asked
        // for, so it is up to date.
        if (m_objects->findData(other.GetId()) >= 0)
            offered.push_back({tr("Select"), [this, id = other.GetId()] { dispatch([this, id] { Open(id); }); },
                               other.GetId() != m_opened});
        return offered;
    });
}

void ObjectToolPanel::Start(const xVisualObject& object) {
    xDocument::GetInputMode()->SetTool(m_tool.kind, ToolFor(&object), TToolLayer::Default, true, nullptr, true);
}

void ObjectToolPanel::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) {
    // Several changes in a row lead to one Fill: the first sets the flag and the others find it
    // set.
    if (!std::exchange(m_waiting, true)) dispatch([this] { Fill(); });
}

void ObjectToolPanel::Fill() {
    // Cleared before reading, so that a change from now on asks for a new Fill. The document may
    // have closed since the call was dispatched.
    m_waiting = false;
    if (!xDocument::GetInstance()) return;
    const auto objects = sandboxobjects::Find(m_tool.suits);
    m_objects->clear();
    for (const xVisualObject* const object : objects) m_objects->addItem(object->GetDisplayText(), object->GetId());
    m_nothing->setVisible(objects.empty());
    m_objects->setVisible(!objects.empty());
    const int row = m_objects->findData(m_opened);
    // With nothing opened yet, row is -1 and the first entry is shown.
    m_objects->setCurrentIndex(std::max(0, row));
    // If the opened object is still listed, its tool goes on undisturbed.
    if (row >= 0 || objects.empty()) return;
    // Tools that start must find the panel on the screen.
    const int first = m_objects->findData(m_tool.first) >= 0 ? m_tool.first : objects.front()->GetId();
    // The check is repeated in the dispatched call, because another object may have been opened by
    // then, such as one just added.
    dispatch([this, id = first] {
        if (m_objects->findData(m_opened) < 0) Open(id);
    });
}
