/*
 * Makes the tables for plain and hollow crowns from one common list of steps.
 */
#include "VexelCAD/reconstructions/shells/ShellCrowns.h"

#include "VexelCAD/reconstructions/restorations/Row.h"

namespace {

// The tables share type 8 and the numbers of their steps, so name and traits tell them apart. The
// kind is kept by address and must outlive the table.
WorkflowTable MakeCrowns(const char* element, const char* jaws, const DesignKind& kind, const char* name, int traits) {
    return MakeTable({8,
                      element,
                      name,
                      jaws,
                      &kind,
                      traits,
                      {{&Steps::InsideParts, 1},
                       {&Steps::TeethPlacement, 16},
                       {&Steps::Modelation, 2},
                       {&Steps::Anatomical, 3},
                       {&Steps::Connectors, 4},
                       {&Steps::ConnectedBridge, 5}}});
}

}  // namespace

WorkflowTable MakePlainCrowns(const char* element, const char* jaws, const DesignKind& kind) {
    return MakeCrowns(element, jaws, kind, QT_TR_NOOP("Crowns"), 0);
}

// Row::Hollow is the one trait that differs from the plain crowns.
WorkflowTable MakeShellCrowns(const char* element, const char* jaws, const DesignKind& kind) {
    return MakeCrowns(element, jaws, kind, QT_TR_NOOP("Egg Shell"), Row::Hollow);
}
