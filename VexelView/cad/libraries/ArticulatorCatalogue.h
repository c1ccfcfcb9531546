#pragma once

#include <memory>

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/document/drawing/xColor.h"

class QWidget;
class xMovementMarkerLibrary;

/// The articulators to look at and to try their settings.
void ShowArticulators(QWidget* parent);
/// The one that the user chose, as it was set there, with its meshes; null when cancelled. `present`, which may be
/// null, is shown as it is.
std::shared_ptr<xArticulatorLibrary> ChooseArticulator(const xArticulatorLibrary* present, QWidget* parent);
/// Inserts have the colours by which they are called.
xColor ColorOfArticulator(const xArticulatorLibrary::Part& part);
/// The markers and recorders of jaw movements.
void ShowMovementMarkers(QWidget* parent);
/// The one that the user chose; null when cancelled. It begins with `present`, which may be null.
std::shared_ptr<xMovementMarkerLibrary> ChooseMovementMarker(const xMovementMarkerLibrary* present, QWidget* parent);
