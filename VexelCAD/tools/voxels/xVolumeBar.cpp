/*
 * Saves and loads finished bars and the path of an unfinished one, each under its own tag, which
 * RegisterVolumeBars ties to the factory that makes the object for reading.
 */
#include "VexelCAD/tools/voxels/xVolumeBar.h"

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/xInputMode.h"

namespace {

constexpr const char *BarElement = "VolumeBarLabel", *UnfinishedElement = "UnfinishedVolumeBar";

}  // namespace

QDomElement xVolumeBar::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    QDomElement element = xMeshLabel::WriteData(document, parent, project);
    // The base class has already written the element; the new tag makes it load as a bar with a
    // path.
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
    // The result isn't passed on, so children that the path doesn't take are skipped.
    Path.ReadOnElement(child, project);
    return true;
}

void RegisterVolumeBars() {
    DocumentClasses::RegisterObject(BarElement, [] { return std::make_unique<xVolumeBar>(); });
    xInputMode::RegisterToolData(UnfinishedElement, [] { return std::make_unique<xUnfinishedBar>(); });
}
