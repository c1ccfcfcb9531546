#pragma once

#include "VexelCAD/tools/params/ToolContext.h"

class xInputMode;

/// Lets panels follow the document's tools, from the loading of the CAD module until it is unloaded.
class ToolPanelInput {
public:
    explicit ToolPanelInput(xInputMode& input);
    ~ToolPanelInput();
    ToolPanelInput(const ToolPanelInput&) = delete;
    ToolPanelInput& operator=(const ToolPanelInput&) = delete;

private:
    ToolContext::Input m_input;
};
