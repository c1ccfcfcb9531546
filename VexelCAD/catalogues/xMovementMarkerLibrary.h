#pragma once

#include <QStringList>
#include <memory>
#include <vector>

#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Result.h"

class xPolyData;

/// What a recorder of jaw movements follows: a marker on the teeth, or whatever a recorder of its own system has.
class xMovementMarkerLibrary {
public:
    QString name;
    int coordinateSystem = -1;  ///< in which recordings with it are
    int system = -1;            ///< of the recorder; -1: a plain marker
    teeth::ToothPose initialTransform;
    std::shared_ptr<xPolyData> mesh, meshDecoration;  ///< the second one is for the eye

    static Result<xMovementMarkerLibrary> Read(const QString& folder);
    /// Into that folder.
    Status Save(const QString& folder) const;
    /// Those in subfolders that have a mesh, and after them the systems that the program knows. `only`: nothing but the
    /// marker in the folder of that name, in any case.
    static std::vector<xMovementMarkerLibrary> Find(const QStringList& folders, const QString& only = {});
    static QStringList Folders();
};
