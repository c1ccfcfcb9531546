#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/library/teeth/ToothPose.h"

class QDomDocument;
class QDomElement;
class xImplantLibraryEntry;
class xLoadProject;
class xSaveProject;

/// An implant of which a scan body tells where it is.
struct xMarkerRegistration {
    std::shared_ptr<const xImplantLibraryEntry> implant;  ///< with its meshes; null before it was chosen
    std::optional<ml::vec3d> point;                       ///< where the user clicked the scan body in the scan
    std::optional<teeth::ToothPose> transform;            ///< from the implant's frame to the patient, once it is known
    std::vector<ml::vec3f> scan;  ///< points of the scan around it, as they lay then; tells whether it has moved since
    float searchHeight = 1;       ///< the share of the scan body, from its top, that is looked for
    bool imported = false;        ///< whoever sent the scan told of it
    bool replaced = false;        ///< by another implant, after it was found
    std::optional<float> turnError;  ///< of the turn about its axis, in degrees, where it was measured

    bool IsRegistered() const { return implant && transform; }
    /// The middle of the platform, and out of the bone. Only for one that is registered.
    const ml::vec3d& GetOrigin() const { return transform->origin; }
    const ml::vec3d& GetAxis() const { return transform->z; }
    bool operator==(const xMarkerRegistration&) const = default;
};

/// By the numbers of the teeth that the implants carry.
struct ToothImplants : std::map<int, xMarkerRegistration> {
    /// Null when there is none, or its place isn't known yet.
    const xMarkerRegistration* Registered(int tooth) const {
        const auto found = find(tooth);
        return found != end() && found->second.IsRegistered() ? &found->second : nullptr;
    }
    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);
};
