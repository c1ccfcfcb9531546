/*
 * Connects the input mode to the shared ToolContext for as long as this object lives. The
 * callbacks refer to the input mode, which must therefore outlive it.
 */
#include "VexelCAD/tools/base/ToolPanelInput.h"

#include "VexelCAD/tools/base/xWidget.h"

ToolPanelInput::ToolPanelInput(xInputMode& input)
    : m_input{input, input, [&input](TToolLayer layer) { return input.GetTool(layer); },
              [&input](TToolLayer layer) {
                  auto* const tool = dynamic_cast<xWidget*>(input.GetToolWidget(layer));
                  return tool ? tool->GetPanel() : TWidgetParams();
              },
              [&input](TToolLayer layer) { input.ResetTool(layer); }} {
    // Set before the notice, so that listeners find the input; the destructor goes the other way
    // round.
    ToolContext::Get().input = &m_input;
    ToolContext::Get().module.NotifyVexelCADLoaded();
}

ToolPanelInput::~ToolPanelInput() {
    ToolContext::Get().module.NotifyVexelCADUnloaded();
    ToolContext::Get().input = nullptr;
}
