#pragma once

#include <QString>
#include <functional>
#include <vector>

class TMainForm;

/// What another module adds to the planning window: pages, tools, kinds of plan objects, the keeper of the project.
/// It runs for every new window, when the window's collections, page host and toolbar stand but no volume is loaded.
using PlannerPart = std::function<void(TMainForm&)>;

/// `main` calls the modules' register functions before the first window opens. Parts run in rising order, which also
/// orders the tabs of their pages. A part of the same name is replaced.
void RegisterPlannerPart(const QString& name, int order, PlannerPart part);

/// In their order.
std::vector<PlannerPart> PlannerParts();
