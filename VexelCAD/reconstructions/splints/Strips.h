#pragma once

#include <map>

#include "VexelCAD/catalogues/BarPath.h"

/// Soft-tissue strips of a guide, by their numbers: bodies along a path that are cut out of it, so that the gum is seen
/// there.
struct TStrips : std::map<int, BarPath> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);
};
