#pragma once

#include <QStringList>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Result.h"

class QDomDocument;
class QDomElement;
class xLoadProject;
class xPolyData;
class xSaveProject;

/// What a recorder of jaw movements follows: a marker on the teeth, or whatever a recorder of its own system has.
class xMovementMarkerLibrary {
public:
    QString name;
    int coordinateSystem = -1;  ///< in which recordings with it are
    int system = -1;            ///< of the recorder; -1: a plain marker
    teeth::ToothPose initialTransform;
    /// From recordings to the patient, for systems whose recordings lie as the scans do in their files.
    std::optional<teeth::ToothPose> transform;
    std::shared_ptr<xPolyData> mesh, meshDecoration;  ///< the second one is for the eye

    static Result<xMovementMarkerLibrary> Read(const QString& folder);
    /// Into that folder.
    Status Save(const QString& folder) const;
    /// As projects hold it.
    void Write(QDomDocument& document, QDomElement& parent, const char* element, xSaveProject* project) const;
    static std::shared_ptr<const xMovementMarkerLibrary> Read(const QDomElement& element, xLoadProject* project);
    /// Those in subfolders that have a mesh, and after them the systems that the program knows. `only`: nothing but the
    /// marker in the folder of that name, in any case.
    static std::vector<xMovementMarkerLibrary> Find(const QStringList& folders, const QString& only = {});
    static QStringList Folders();
};
