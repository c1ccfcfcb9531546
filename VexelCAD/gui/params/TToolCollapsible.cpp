/*
 * Keeps a section's open state in step with a flag of the parameter object, the active tool of one
 * layer and clicks on the header. Open writes the state to the object and shows it; the handler at
 * place 3 goes the other way. A click invokes the object's method, but moves the content directly
 * just when the section names no tools.
 */
#include "VexelCAD/gui/params/TToolCollapsible.h"

#include <algorithm>

#include "VexelCAD/tools/params/ToolContext.h"

TToolCollapsible::TToolCollapsible(QObject* params, const TToolMethods& methods,
                                   std::vector<std::unique_ptr<QWidget>> children, QWidget* parent)
    : TCollapsibleWidget(parent),
      ToolElement(params, methods, 8, 15),
      m_tools(m_element.Get(14, std::vector<TTool>())),
      m_layer(m_element.Get(17, TToolLayer::Default)) {
    const auto label = [this] { setHeaderText(m_element.Get(0, QString())); };
    const auto icon = [this] {
        if (const auto path = m_element.Get(9, QString()); !path.isEmpty()) setHeaderIcon(path);
    };
    label();
    icon();
    for (auto& child : children) addToolWidget(std::move(child), false);
    m_element.On(1, this, label);
    m_element.On(11, this, icon);
    setContentShowing(m_element.Get(2, false));
    m_element.On(3, this, [this] {
        const bool on = m_element.Get(2, false);
        if (on != contentShowing()) setContentShowing(on);
        ToolContext::Input* const input = ToolContext::Get().input;
        // When the object closes the section, its tools are reset in each of sLayers, although
        // m_layer alone can open it.
        if (on || !input) return;
        for (const TToolLayer layer : TToolLayers::sLayers)
            if (IsMine(input->GetTool(layer))) input->ResetTool(layer);
    });
    FollowVisible(this, 4, 5);
    FollowEnable(this, 6, 7);
    if (ToolContext::Input* const input = ToolContext::Get().input) {
        input->Changes.Register(this);
        // A tool that was switched on earlier sent its notice before this section registered, so
        // the current one is asked for.
        if (IsMine(input->GetTool(m_layer))) Open(true);
    }
}

TToolCollapsible::~TToolCollapsible() {
    if (ToolContext::Input* const input = ToolContext::Get().input) input->Changes.Unregister(this);
}

bool TToolCollapsible::IsMine(TTool tool) const {
    return tool != TTool::None && std::ranges::find(m_tools, tool) != m_tools.end();
}

void TToolCollapsible::Open(bool on) {
    m_element.Set(16, on);
    setContentShowing(on);
}

void TToolCollapsible::toggleContent() {
    m_element.Invoke(13);
    if (m_tools.empty()) {
        Open(!contentShowing());
        emit manuallyToggled(contentShowing());
    } else {
        update();  // the press flipped the header; the tool decides
    }
}

// A change between two of the section's own tools closes it here, and OnToolEndChange opens it
// again.
void TToolCollapsible::OnToolBeginChange(IxToolChangeEvent*, TTool, TTool before, TToolLayer layer) {
    if (layer == m_layer && IsMine(before)) Open(false);
}

void TToolCollapsible::OnToolEndChange(IxToolChangeEvent*, TTool now, TTool, TToolLayer layer) {
    if (layer == m_layer && IsMine(now)) Open(true);
}
