/*
 * Stores the lip lines and guides of a smile as project XML and reads them back. Write and Read
 * must agree on element names, which for the values of a guide the two ForEach helpers ensure by
 * serving both directions. With a project, blocks of numbers go through it and the element keeps
 * just the block's id; without one the numbers stand in the element. Lip lines without a numeric
 * key and guides with too few points are dropped on reading.
 */
#include <vtkPoints.h>

#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/reconstructions/smile/SmileDesign.h"

using namespace xSerializeLibrary;
using ml::vec3f;

namespace {

/// Without a project the values lie in the element itself.
QDomElement WritePlaces(QDomDocument& document, QDomElement& parent, const QString& name,
                        const std::vector<vec3f>& places, xSaveProject* project) {
    vtkNew<vtkPoints> points;
    for (const vec3f& p : places) points->InsertNextPoint(p.data());
    return project ? WritePoints(document, parent, name, points, project) : WritePoints(document, parent, name, points);
}

void ReadPlaces(const QDomElement& element, std::vector<vec3f>& places, xLoadProject* project) {
    vtkNew<vtkPoints> points;
    // `places` changes only after a successful read; a failed one leaves the caller's points as
    // they were, which for a newly keyed lip line means none.
    if (!(project ? ReadPoints(element, points, project) : ReadPoints(element, points))) return;
    places.clear();
    for (vtkIdType i = 0; i < points->GetNumberOfPoints(); ++i) places.emplace_back(points->GetPoint(i));
}

/// The values of a guide under the names of their elements: those that lie in blocks, and then the others.
void ForEachBlock(auto& guide, auto&& value) {
    // Each count must fit its field, since Write reads and Read fills that many floats from the
    // pointer. A renamed element is no longer found in projects that are already saved.
    value("VerticalDir", guide.vertical.data(), 3);
    value("HorizontalDir", guide.horizontal.data(), 3);
    value("HorizontalDirOrig", guide.picture.horizontal.data(), 3);
    value("VerticalDirOrig", guide.picture.vertical.data(), 3);
    value("ComplexOffset", guide.scaling.data(), 2);
    value("ImageBounds", guide.picture.bounds.data(), 4);
    value("PlaneOrigin", guide.planeOrigin.data(), 3);
    value("LipLineCenter", guide.picture.middle.data(), 3);
    value("Color", guide.color.data(), 3);
}
void ForEachValue(auto& guide, auto&& value) {
    value("Opacity", guide.opacity);
    value("Visible", guide.visible);
    value("PrimitiveType", guide.type);
    value("PlaneEdgeLength", guide.planeEdge);
}

}  // namespace

void LipLines::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const {
    // Without pictures no element is made, so a list with a count of 0 is never written.
    if (empty()) return;
    QDomElement list = AppendParentNode(document, parent, name, static_cast<int>(size()));
    for (const auto& [picture, line] : *this)
        WritePlaces(document, list, "LipLine", line, project).setAttribute("Key", picture);
}

void LipLines::Read(const QDomElement& element, xLoadProject* project) {
    for (QDomElement line = element.firstChildElement("LipLine"); !line.isNull();
         line = line.nextSiblingElement("LipLine")) {
        bool isNumber = false;
        const int picture = line.attribute("Key").toInt(&isNumber);
        // The entry is made before its points are read, so a picture whose points can't be read
        // stays with an empty line. If a key comes twice, the later readable line replaces the
        // earlier one.
        if (isNumber) ReadPlaces(line, (*this)[picture], project);
    }
}

void SmileGuideList::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const {
    for (std::size_t i = 0; i < size(); ++i) {
        const xSmileDesignHelperPrimitive& guide = (*this)[i];
        QDomElement own = document.createElement(name);
        own.setAttribute("Idx", static_cast<int>(i));
        parent.appendChild(own);
        WritePlaces(document, own, "PrimitiveRepPoints", guide.points, project);
        ForEachBlock(guide, [&](const char* value, const float* numbers, int count) {
            if (!project) return void(WriteArray(document, own, value, numbers, count));
            // The element then holds a single number, the id, whatever the count.
            const long long block = project->AddArray(numbers, count);
            WriteArray(document, own, value, &block, 1);
        });
        ForEachValue(guide,
                     [&](const char* value, const auto& number) { WriteArray(document, own, value, &number, 1); });
    }
}

void SmileGuideList::Read(const QDomElement& element, xLoadProject* project) {
    xSmileDesignHelperPrimitive& guide = emplace_back();
    ReadPlaces(element.firstChildElement("PrimitiveRepPoints"), guide.points, project);
    ForEachBlock(guide, [&](const char* value, float* numbers, int count) {
        const QDomElement own = element.firstChildElement(value);
        if (!project) return void(ReadArray(own, numbers, count));
        long long id = -1;
        ReadArray(own, &id);
        const auto block = project->LoadArray(id);
        // A block that is too short is ignored as a whole: ImageBounds needs 4 floats, thus 16
        // bytes, and with fewer the guide keeps the values it was made with.
        const std::size_t bytes = sizeof(float) * static_cast<std::size_t>(count);
        if (block && block->size() >= bytes) std::memcpy(numbers, block->data(), bytes);
    });
    ForEachValue(guide, [&](const char* value, auto& number) { ReadArray(element.firstChildElement(value), &number); });
    // A damaged one would be without the points that it needs.
    const bool isCurve = guide.type == xSmileDesignHelperPrimitive::TPrimitiveType::Curve;
    // A curve needs three points and other types one. The type is known only once the values are
    // read, so the guide is added first and taken off again here.
    if (guide.points.size() < (isCurve ? 3u : 1u)) pop_back();
}
