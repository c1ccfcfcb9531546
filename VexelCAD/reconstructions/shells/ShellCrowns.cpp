#include "VexelCAD/reconstructions/shells/ShellCrowns.h"

#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"

enum Crowns : int { Bottoms = 1, Modelled = 2, Merged = 3, Connectors = 4, Connected = 5, Placement = 16 };

WorkflowTable MakePlainCrowns(const char* element, const char* jaws, const DesignKind& kind) {
    std::map<int, int> numbers;
    for (const int step : {Bottoms, Modelled, Merged, Connectors, Connected, Placement}) numbers[step] = step;
    WorkflowTable own = AbutmentCrowns::CrownTable().Renumbered(numbers);
    own.element = element;
    own.jaws = jaws;
    own.kind = &kind;
    return own;
}

WorkflowTable MakeShellCrowns(const char* element, const char* jaws, const DesignKind& kind) {
    WorkflowTable own = MakePlainCrowns(element, jaws, kind);
    own.name = QT_TR_NOOP("Egg Shell");
    ShellWorkflow::MakeHollow(own, Modelled);
    return own;
}
