/*
 * Moves a bar's laid path into and out of XML and keeps its per-point lists in step with its
 * control points. One table of names, Values, serves both directions, while the cross-sections go
 * through a list element of their own. Read fills a fresh path and takes it over only when it is
 * whole, so damaged data leaves the old path as it was.
 */
#include "VexelCAD/catalogues/BarPath.h"

#include <algorithm>

#include "VexelCAD/document/objects/ObjectArchive.h"

constexpr const char* Sections = "ParametricCrossSections";

// Path is a template argument so that the writer can pass a const path and the reader one to fill.
template <class Archive, class Path>
void BarPath::Values(Archive& a, Path& path) {
    a.List("ControlPoints", path.points);
    a.List("CardinalConstraints", path.constraints);
    a.Value("Closed", path.closed);
    a.Value("RoundedEnd", path.roundedEnd);
    a.Value("ContactType", path.contactType);
    a.Value("SmoothStrength", path.smoothStrength);
    a.Value("BarRotation", path.rotation);
    a.Value("BarCenterOffset", path.centerOffset);
}

void BarPath::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) const {
    ArchiveWriter writer(document, parent, project);
    Values(writer, *this);
    const QDomElement list =
        xSerializeLibrary::AppendParentNode(document, parent, Sections, static_cast<int>(sections.size()));
    for (const xParametricCrossSection& section : sections) section.WriteData(document, list, *project);
}

bool BarPath::ReadOnElement(QDomElement& child, xLoadProject* project) {
    if (child.tagName() == Sections) {
        // Where there was one section for each point, dropping an unreadable one makes the counts
        // differ, and Read then discards the whole path.
        for (QDomElement own = child.firstChildElement(); !own.isNull(); own = own.nextSiblingElement())
            if (!sections.emplace_back().ReadData(own, *project)) sections.pop_back();
        return true;
    }
    ArchiveReader reader(child, project);
    Values(reader, *this);
    return reader.IsKnown();
}

void BarPath::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const {
    if (!project || points.empty()) return;
    QDomElement own = parent.appendChild(document.createElement(name)).toElement();
    WriteData(document, own, project);
}

void BarPath::Read(const QDomElement& element, xLoadProject* project) {
    BarPath read;
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement())
        read.ReadOnElement(child, project);
    if (read.IsWhole()) *this = std::move(read);
}

void BarPath::Follow(const std::vector<std::array<double, 3>>& now) {
    // Expects a whole path and at most one point more or less per call. When A, B, C becomes A, X,
    // B, C, the first difference is at 1, so X gets a copy of B's entries. A point added at the
    // end differs at 3, which is clamped to 2, and copies the last ones.
    const auto differs = std::ranges::mismatch(points, now).in1 - points.begin();
    const auto at = std::min<std::ptrdiff_t>(differs, std::ssize(points) - 1);
    if (now.size() > points.size()) {
        sections.insert(sections.begin() + at, xParametricCrossSection(sections[at]));
        constraints.insert(constraints.begin() + at, int{constraints[at]});
    } else if (now.size() < points.size()) {
        sections.erase(sections.begin() + at);
        constraints.erase(constraints.begin() + at);
    }
    points = now;
}
