#pragma once

class QWidget;
class xVisualObject;

/// A window that colours a copy of the object by how thick it is, with all that is thinner than the user wants in red.
void ShowAnalyzeThickness(const xVisualObject& object, QWidget* parent);
