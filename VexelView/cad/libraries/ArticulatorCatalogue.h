#pragma once

#include <map>
#include <memory>

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/document/drawing/xColor.h"

class QWidget;
class xMovementMarkerLibrary;

/// The articulators to look at and to try their settings.
void ShowArticulators(QWidget* parent);
/// What a recording of the patient's own jaw tells about its joints.
struct RecordedJoints {
    std::map<TArticulatorMovement, float> angles;
    /// The user may go without it. Otherwise articulators begin with these angles in any case.
    bool isOffered = false;
    bool isUsed = true;
};
/// The one that the user chose, as it was set there, with its meshes; null when cancelled. `present`, which may be
/// null, is shown as it is.
std::shared_ptr<xArticulatorLibrary> ChooseArticulator(const xArticulatorLibrary* present, RecordedJoints& recorded,
                                                       QWidget* parent);
/// Inserts have the colours by which they are called.
xColor ColorOfArticulator(const xArticulatorLibrary::Part& part);
/// The markers and recorders of jaw movements.
void ShowMovementMarkers(QWidget* parent);
/// The one that the user chose; null when cancelled. It begins with `present`, which may be null.
std::shared_ptr<xMovementMarkerLibrary> ChooseMovementMarker(const xMovementMarkerLibrary* present, QWidget* parent);
