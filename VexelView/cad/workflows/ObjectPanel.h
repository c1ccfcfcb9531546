#pragma once

#include <functional>

class QWidget;
class xVisualObject;

/// All tools that mend and shape one object.
QWidget* MakeEditPanel(xVisualObject& object, QWidget* parent);

/// Only those that sculpt by hand. `object`: the one that is worked on when a tool is chosen.
QWidget* MakeFreeformTools(const std::function<const xVisualObject*()>& object, QWidget* parent);

/// The panel "ObjectEdit": all tools that mend, cut and sculpt, for the scan of a jaw.
void RegisterObjectPanel();
