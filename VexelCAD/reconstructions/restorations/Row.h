#pragma once

#include "VexelCAD/reconstructions/steps/Steps.h"

/// A workflow of crowns and bridges: its steps in their order, under the numbers that projects know. What they do, and
/// the ways between them, follow from there.
struct Row {
    int type;
    const char *element, *name;
    const char* jaws;
    const DesignKind* kind;
    enum Trait {
        Waxup = 1,   ///< the crowns' shapes come from one, and not from the library
        Hollow = 2,  ///< they are lined in the mouth
        Mixed = 4,   ///< each tooth stands on something of its own: its designs are HybridDesigns
    };
    int traits;
    std::vector<std::pair<const SharedStep*, int>> steps;
    std::map<const SharedStep*, const char*> labels = {};  ///< of the ways there, where they are called otherwise
};

WorkflowTable MakeTable(const Row& row);
