#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "VexelView/scene/ViewTypes.h"

class QWidget;
class TMainForm;
class xReconstruction;
struct Role;

/// A panel that may ask something before its step is left for the next one.
class AsksBeforeNext {
public:
    virtual ~AsksBeforeNext() = default;
    virtual bool MayGoOn() = 0;
};

/// What the steps of workflows show beside the views, by the names in their tables.
namespace WorkflowPanels {

/// The panel goes before the step or the workflow changes, and is made anew after an undo.
using Make = std::function<QWidget*(xReconstruction& workflow, TMainForm& form, QWidget* parent)>;
void Register(const QString& name, Make make);
bool IsKnown(const QString& name);
/// Null for a step without one.
QWidget* Open(const QString& name, xReconstruction& workflow, TMainForm& form, QWidget* parent);

/// A panel that takes a step's place until the user goes on. Steps that it is for have a button that opens it.
struct Aside {
    const char* button;
    QString title;
    std::function<bool(const xReconstruction& workflow)> isFor;
    Make make;
};
void OfferAside(Aside aside);
const std::vector<Aside>& GetAsides();

/// What becomes of a finished workflow, by the name of its element. Without it the last step offers no way on.
using End = std::function<void(xReconstruction& workflow, TMainForm& form)>;
void RegisterEnd(const QString& element, End end);
/// Empty when there is none.
End GetEnd(const QString& element);

/// The choice that stands for the end of a workflow.
constexpr int Finalize = -1;
/// Asks something before a way out of a step is taken, by the name of the workflow's element. False: it isn't taken.
using Question = std::function<bool(xReconstruction& workflow, TMainForm& form, int choice)>;
void RegisterQuestion(const QString& element, Question ask);
bool MayTake(xReconstruction& workflow, TMainForm& form, int choice);

/// Writes the finished work together with what milling partners read beside it. Open as soon as there is an object of
/// the role.
void RegisterExport(const QString& element, const Role& finished, End write);
/// Empty when there is nothing to write. Of a workflow without its own it writes what stands in for the step.
End GetExport(const xReconstruction& workflow);

/// Workflows that have a page of their own are begun there.
void RegisterLayout(const QString& element, TLayoutType layout);
/// _NOT_DEFINED_TYPE when it has none.
TLayoutType GetLayout(const QString& element);

}  // namespace WorkflowPanels
