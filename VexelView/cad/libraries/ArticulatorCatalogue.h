#pragma once

class QWidget;

/// The articulators to look at and to try their settings.
void ShowArticulators(QWidget* parent);
/// The markers and recorders of jaw movements.
void ShowMovementMarkers(QWidget* parent);
