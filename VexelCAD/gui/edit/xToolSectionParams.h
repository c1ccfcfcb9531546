#pragma once

#include "VexelCAD/tools/params/declare.h"

/// A section for a tool that brings its own panel. A click on it switches the tool on, and off again.
class xToolSectionParams : public QObject {
    Q_OBJECT
    PARAM_COLLAPSIBLE(Section, QString(), TParamsGroup(1), 0)
    PARAM_ACTIVE_TOOL(Tool, 1)
};
