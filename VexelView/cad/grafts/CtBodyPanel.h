#pragma once

class QWidget;
class xVisualObject;

/// All tools that mend and shape one body out of the CT, and whether the slices show the borders of such bodies.
QWidget* MakeCtBodyPanel(xVisualObject& object, QWidget* parent);
/// The same, where the slices themselves can be made thicker or thinner.
QWidget* MakeBonePanel(xVisualObject& object, QWidget* parent);
