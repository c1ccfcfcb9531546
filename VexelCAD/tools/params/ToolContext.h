#pragma once

#include <functional>
#include <map>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/document/observers/VexelCADEvents.h"
#include "VexelCAD/tools/params/SharedValue.h"
#include "VexelCAD/tools/params/TWidgetParam.h"

/// Where panels find the tools that are switched on. The input mode fills it while the CAD module is loaded; otherwise
/// it has no input. For the GUI thread.
struct ToolContext {
    static ToolContext& Get();

    struct Input {
        xToolChangeEventSource& Changes;
        xToolParamsChangeEventSource& ParamsChanges;
        std::function<TTool(TToolLayer)> GetTool;
        std::function<TWidgetParams(TToolLayer)> GetParams;  ///< of the layer's tool
        std::function<void(TToolLayer)> ResetTool;
        std::map<TProperty, float> Shared{};
    };
    Input* input = nullptr;
    xVexelCADEventSource module;  ///< tells when that changes
};
