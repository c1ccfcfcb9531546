#pragma once

#include <QPoint>
#include <vector>

class QWidget;

/// What the user can do with a measurement: with what it says, its colour, the body that it stands for. Every change is
/// a step that can be undone.
void ShowMeasureMenu(int id, QPoint place, QWidget* parent);

/// As one step.
void RemoveMeasures(const std::vector<int>& ids);

/// Asks what an annotation says, or what a landmark is called. `step` is empty while that belongs to placing it.
void AskMeasureText(int id, const QString& step, QWidget* parent);
