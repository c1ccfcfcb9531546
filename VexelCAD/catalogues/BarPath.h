#pragma once

#include "VexelCAD/catalogues/xParametricCrossSection.h"

/// How a bar was laid, so that it can be changed later. One entry for each control point.
struct BarPath {
    std::vector<std::array<double, 3>> points{};
    std::vector<int> constraints{};  ///< 1 for a corner
    std::vector<xParametricCrossSection> sections{};
    bool closed = false, roundedEnd = false;
    int contactType = 0, smoothStrength = 0;
    float rotation = 0, centerOffset = 0;

    bool operator==(const BarPath&) const = default;

    void WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) const;
    /// False when the element is none of a path's.
    bool ReadOnElement(QDomElement& child, xLoadProject* project);
    /// As the value of a workflow: an element of its own with all that, which a text without a project doesn't need.
    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);

    /// Not after damage.
    bool IsWhole() const {
        return !points.empty() && constraints.size() == points.size() && sections.size() == points.size();
    }

    /// After its control points were moved, put in or taken out by hand: each keeps its cross-section, and a new one
    /// has that of the point behind it.
    void Follow(const std::vector<std::array<double, 3>>& now);

private:
    template <class Archive, class Path>
    static void Values(Archive& a, Path& path);
};
