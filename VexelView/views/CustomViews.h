#pragma once

#include <QString>
#include <map>

#include "VexelView/core/Coordinates.h"

class xVarororAzerudiDocument;

/// Directions from which the user looks at the 3-D view again and again, by the names that he gave them.
class CustomViews {
public:
    struct Orientation {
        VolumeVector ViewUp, DirectionOfProjection;
    };

    const std::map<QString, Orientation>& All() const { return m_views; }
    /// Keeps a direction under the next free name and returns it.
    QString Add(const Orientation& orientation);
    /// One of that name stays. A camera can't look along its own upward direction, so such a view is left out.
    void Insert(const QString& name, const Orientation& orientation);
    /// False when the new name is taken, also by the view itself.
    bool Rename(const QString& from, const QString& to);
    void Remove(const QString& name) { m_views.erase(name); }

    void SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    /// Replaces what there was.
    void LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix);

private:
    std::map<QString, Orientation> m_views;
};
