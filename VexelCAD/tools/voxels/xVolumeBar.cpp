#include "VexelCAD/tools/voxels/xVolumeBar.h"

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/objects/ObjectArchive.h"
#include "VexelCAD/document/xInputMode.h"

namespace {

constexpr const char *BarElement = "VolumeBarLabel", *UnfinishedElement = "UnfinishedVolumeBar",
                     *SectionsElement = "ParametricCrossSections";

}  // namespace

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
        xSerializeLibrary::AppendParentNode(document, parent, SectionsElement, static_cast<int>(sections.size()));
    for (const xParametricCrossSection& section : sections) section.WriteData(document, list, *project);
}

bool BarPath::ReadOnElement(QDomElement& child, xLoadProject* project) {
    if (child.tagName() == SectionsElement) {
        for (QDomElement own = child.firstChildElement(); !own.isNull(); own = own.nextSiblingElement())
            if (!sections.emplace_back().ReadData(own, *project)) sections.pop_back();
        return true;
    }
    ArchiveReader reader(child, project);
    Values(reader, *this);
    return reader.IsKnown();
}

QDomElement xVolumeBar::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    QDomElement element = xMeshLabel::WriteData(document, parent, project);
    element.setTagName(BarElement);
    Path.WriteData(document, element, project);
    return element;
}

bool xVolumeBar::ReadOnElement(QDomElement& child, xLoadProject* project) {
    return Path.ReadOnElement(child, project) || xMeshLabel::ReadOnElement(child, project);
}

QDomElement xUnfinishedBar::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    QDomElement element = document.createElement(UnfinishedElement);
    parent.appendChild(element);
    Path.WriteData(document, element, project);
    return element;
}

bool xUnfinishedBar::ReadOnElement(QDomElement& child, xLoadProject* project) {
    Path.ReadOnElement(child, project);
    return true;
}

void RegisterVolumeBars() {
    DocumentClasses::RegisterObject(BarElement, [] { return std::make_unique<xVolumeBar>(); });
    xInputMode::RegisterToolData(UnfinishedElement, [] { return std::make_unique<xUnfinishedBar>(); });
}
