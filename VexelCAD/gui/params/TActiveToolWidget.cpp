/*
 * Decides which parameter objects a panel shows and lets xPanelGenerator build their controls.
 * Signals of a fixed object, notices from ToolContext's input and show or hide events all end in
 * LoadActiveTool or ClearActiveTool. The first asks Elements for the list and passes m_created
 * along; the second takes the controls down again through it. m_followsTools, fixed by the
 * constructor, picks the source of that list.
 */
#include "VexelCAD/gui/params/TActiveToolWidget.h"

#include <QVBoxLayout>
#include <algorithm>

#include "VexelCAD/tools/params/ToolContext.h"

namespace {

/// Connects a signal that the object may have.
void ConnectIfThere(QObject* sender, const char* signal, QObject* receiver, const char* slot) {
    // The sender's type is known here only as QObject, so the signal is looked up by its text,
    // which must be in Qt's normalized form. The lookup gives -1 for a signal that the class
    // lacks.
    const int from = sender->metaObject()->indexOfSignal(signal);
    if (from >= 0)
        QMetaObject::connect(sender, from, receiver, receiver->metaObject()->indexOfSlot(slot), Qt::DirectConnection);
}

}  // namespace

TActiveToolWidget::TActiveToolWidget(QWidget* parent)
    : QWidget(parent), m_followsTools(true), m_items(new QVBoxLayout(this)) {
    m_items->setAlignment(Qt::AlignTop);
    m_items->setContentsMargins(0, 0, 0, 0);
    m_items->setSpacing(6);
    ToolContext::Get().module.Register(this);
    OnVexelCADLoaded();
}

TActiveToolWidget::TActiveToolWidget(QObject* params, QWidget* parent)
    : QWidget(parent), m_params(params), m_followsTools(false), m_items(new QVBoxLayout(this)) {
    m_items->setAlignment(Qt::AlignTop);
    m_items->setContentsMargins(0, 0, 0, 0);
    m_items->setSpacing(6);
    ConnectIfThere(params, "NotifyWidgetParamsChanged()", this, "LoadActiveTool()");
    ConnectIfThere(params, "NotifyWidgetParamsClear()", this, "ClearActiveTool()");
}

TActiveToolWidget::~TActiveToolWidget() {
    ToolContext::Get().module.Unregister(this);
    if (m_followsTools) OnVexelCADUnloaded();
}

// Also called by the constructor, since the input may exist before the panel does.
void TActiveToolWidget::OnVexelCADLoaded() {
    if (ToolContext::Input* const input = ToolContext::Get().input) {
        input->Changes.Register(this);
        input->ParamsChanges.Register(this);
    }
    LoadActiveTool();
}

void TActiveToolWidget::OnVexelCADUnloaded() {
    if (ToolContext::Input* const input = ToolContext::Get().input) {
        input->Changes.Unregister(this);
        input->ParamsChanges.Unregister(this);
    }
    ClearActiveTool();
}

bool TActiveToolWidget::IsNamed(TTool tool) const {
    return std::ranges::find(m_enabledFor, tool) != m_enabledFor.end();
}

TWidgetParams TActiveToolWidget::Elements() const {
    if (!m_followsTools) {
        if (!m_params) return {};
        TWidgetParams elements;
        // Asked first because invokeMethod prints a warning for a method that doesn't exist;
        // elements then stays empty.
        if (m_params->metaObject()->indexOfMethod("GetAppendParams()") >= 0)
            QMetaObject::invokeMethod(m_params, "GetAppendParams", Qt::DirectConnection,
                                      Q_RETURN_ARG(TWidgetParams, elements));
        // The object's own elements come before those it appends.
        elements.prepend({QString(), m_params, false, false});
        return elements;
    }
    const ToolContext::Input* const input = ToolContext::Get().input;
    // An empty m_enabledFor lets any tool of the layer through.
    if (!input || (!m_enabledFor.empty() && !IsNamed(input->GetTool(m_layer)))) return {};
    return input->GetParams(m_layer);
}

bool TActiveToolWidget::LoadActiveTool() {
    // A hidden panel isn't filled; showEvent calls this again, and by then isVisible is true.
    if (!isVisible()) return false;
    // Comes before Elements is asked, so an empty list leaves an empty panel and not the previous
    // tool's controls.
    ClearActiveTool();
    const TWidgetParams elements = Elements();
    if (elements.isEmpty()) return false;
    const bool isInline = property("inline").toBool();
    if (isInline) m_items->setContentsMargins(m_margin, 0, m_margin, 0);
    xPanelGenerator::CreateGUIFromParams(elements, this, m_items, m_created, isInline,
                                         property("inlineSmall").toBool());
    return true;
}

void TActiveToolWidget::ClearActiveTool() {
    xPanelGenerator::ClearCreatedGUIFromParams(m_created);
}

void TActiveToolWidget::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    LoadActiveTool();
}

void TActiveToolWidget::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    ClearActiveTool();
}

TNestedToolWidget::TNestedToolWidget(QObject* params, const TToolMethods& methods, QWidget* parent)
    : QWidget(parent), ToolElement(params, methods, 2, 8) {
    // Without an object at place 7 the panel follows the tools. Just then do the layer and the
    // tool list matter, as Elements reads neither for a fixed object. All settings arrive before
    // the panel is first shown, and so before its first build.
    auto* const inner = m_element.Get<QObject*>(7);
    auto* const panel = inner ? new TActiveToolWidget(inner, this) : new TActiveToolWidget(this);
    panel->SetToolLayer(m_element.Get(3, TToolLayer::Default));
    panel->SetEnabledFor(m_element.Get(4, std::vector<TTool>()));
    panel->SetMargin(m_element.Get(5, 6));
    if (m_element.Get(6, false)) panel->setProperty("inline", true);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(panel);
    FollowVisible(this, 0, 1);
}
