#pragma once

#include <memory>

#include "VexelCAD/library/ml/vec3.h"

class QDomDocument;
class QDomElement;
class xArticulatorLibrary;
class xLoadProject;
class xSaveProject;

/// The virtual articulator that a workflow's jaws stand in, as the user has set it.
struct Articulation {
    std::shared_ptr<const xArticulatorLibrary> library;  ///< with its meshes; null: none was chosen

    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);
    bool operator==(const Articulation&) const = default;
};

/// A place on the patient that tells where an articulator stands. Sides are the patient's.
struct ArticulatorLandmark {
    enum Kind : long long { CondyleLeft = 143, CondyleRight, OrbitalLeft, OrbitalRight, SNA };
    Kind kind = CondyleLeft;
    ml::vec3d place;
    bool operator==(const ArticulatorLandmark&) const = default;
};
