#pragma once

class QWidget;
class xVisualObject;

/// All tools that mend and shape one object.
QWidget* MakeEditPanel(xVisualObject& object, QWidget* parent);

/// The panel "ObjectEdit": all tools that mend, cut and sculpt, for the scan of a jaw.
void RegisterObjectPanel();
