#pragma once

#include <memory>

#include "VexelCAD/library/ml/vec3.h"

class QDomDocument;
class QDomElement;
class xArticulatorLibrary;
class xLoadProject;
class xMovementMarkerLibrary;
class xMovements;
class xSaveProject;

/// Something by which a workflow's jaws move, as the user has set it: a virtual articulator, the patient's own
/// movements as a recorder took them, or the marker that it followed.
template <class T>
struct Articulation {
    std::shared_ptr<const T> library;  ///< with its meshes; null: none was chosen

    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);
    bool operator==(const Articulation&) const = default;
};
extern template struct Articulation<xArticulatorLibrary>;
extern template struct Articulation<xMovementMarkerLibrary>;
extern template struct Articulation<xMovements>;

/// A place on the patient that tells where an articulator stands. Sides are the patient's.
struct ArticulatorLandmark {
    enum Kind : long long { CondyleLeft = 143, CondyleRight, OrbitalLeft, OrbitalRight, SNA };
    Kind kind = CondyleLeft;
    ml::vec3d place;
    bool operator==(const ArticulatorLandmark&) const = default;
};
