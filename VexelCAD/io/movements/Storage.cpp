/*
 * Stores xMovements as elements of a project and reads them back. Write and Read share the tables
 * Texts, Angles and VectorsOf, so an entry added there is both written and read; tracks and
 * positions share WriteMarks and ReadMarks. The project pointer is handed down to the blocks of
 * points, and when it is null the overloads without a project are used. Empty lists and unset
 * optional values leave no element, and Read then leaves those members empty.
 */
#include <vtkNew.h>
#include <vtkPoints.h>

#include "VexelCAD/io/movements/xMovements.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

using namespace xSerializeLibrary;
using ml::vec3f;

namespace {

// The names are part of stored projects: after renaming one here, Read no longer finds that text
// in older projects.
const std::pair<const char*, QString xMovements::*> Texts[]{{"Program", &xMovements::program},
                                                            {"ProgramVersion", &xMovements::programVersion},
                                                            {"BiteForkName", &xMovements::biteForkName},
                                                            {"BiteForkId", &xMovements::biteForkId},
                                                            {"PatientFirstName", &xMovements::patientFirstName},
                                                            {"PatientLastName", &xMovements::patientLastName},
                                                            {"PatientBorn", &xMovements::patientBorn},
                                                            {"PatientSex", &xMovements::patientSex}};
const std::pair<const char*, std::optional<float> xMovements::*> Angles[]{
    {"BennettAngleLeft", &xMovements::bennettAngleLeft},
    {"BennettAngleRight", &xMovements::bennettAngleRight},
    {"CondylarAngleLeft", &xMovements::condylarAngleLeft},
    {"CondylarAngleRight", &xMovements::condylarAngleRight}};

/// The axis and the planes, each with its element.
template <class Hinge>
auto VectorsOf(Hinge& hinge) {
    // The template takes a const hinge for writing and a plain one for reading. The pairs point
    // into the hinge, so it has to outlive them.
    return std::array{std::pair("HingeAxis", &hinge.direction),     std::pair("HingePt", &hinge.point),
                      std::pair("FHPlaneNormal", &hinge.fh.normal), std::pair("FHPlaneOrigin", &hinge.fh.origin),
                      std::pair("CEPlaneNormal", &hinge.ce.normal), std::pair("CEPlaneOrigin", &hinge.ce.origin),
                      std::pair("OPPlaneNormal", &hinge.op.normal), std::pair("OPPlaneOrigin", &hinge.op.origin)};
}

/// What tracks and positions have in common.
template <class Marks>
QDomElement WriteMarks(QDomDocument& document, QDomElement& parent, const char* name, const Marks& marks,
                       xSaveProject* project) {
    QDomElement element = parent.appendChild(document.createElement(name)).toElement();
    WriteString(document, element, "Id", marks.id);
    WriteArray(document, element, "Type", &marks.type, 1);
    // Only tracks have a frequency; for a position this line compiles to nothing.
    if constexpr (requires { marks.frequency; }) WriteArray(document, element, "Frequency", &marks.frequency, 1);
    vtkNew<vtkPoints> points;
    for (const vec3f& p : marks.points) points->InsertNextPoint(p.data());
    if (project)
        WritePoints(document, element, "Points", points, project);
    else
        WritePoints(document, element, "Points", points);
    return element;
}

template <class Marks>
void ReadMarks(const QDomElement& element, Marks& marks, xLoadProject* project) {
    ReadString(element.firstChildElement("Id"), marks.id);
    ReadArray(element.firstChildElement("Type"), &marks.type);
    if constexpr (requires { marks.frequency; }) ReadArray(element.firstChildElement("Frequency"), &marks.frequency);
    const QDomElement stored = element.firstChildElement("Points");
    // VTK hands out each point as doubles, so it passes through vec3d before it is narrowed to
    // float. When reading fails nothing is added, and Read can tell such a track by its empty
    // points.
    vtkNew<vtkPoints> points;
    if (!stored.isNull() && (project ? ReadPoints(stored, points, project) : ReadPoints(stored, points)))
        for (vtkIdType i = 0; i < points->GetNumberOfPoints(); ++i)
            marks.points.push_back(vec3f(ml::vec3d(points->GetPoint(i))));
}

void ForEach(const QDomElement& list, const char* name, const std::function<void(const QDomElement&)>& read) {
    // A missing list is a null element, which has no children, so read isn't called at all. Only
    // direct children count.
    for (QDomElement one = list.firstChildElement(name); !one.isNull(); one = one.nextSiblingElement(name)) read(one);
}

}  // namespace

void xMovements::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const {
    QDomElement element = parent.appendChild(document.createElement(name)).toElement();
    for (const auto& [child, text] : Texts) WriteString(document, element, child, this->*text);
    if (!movements.empty()) {
        QDomElement list = AppendParentNode(document, element, "Movements", static_cast<int>(movements.size()));
        for (const xMovement& movement : movements) {
            QDomElement one = list.appendChild(document.createElement("Movement")).toElement();
            WriteString(document, one, "Id", movement.id);
            QDomElement tracks =
                AppendParentNode(document, one, "MovementTracks", static_cast<int>(movement.tracks.size()));
            for (const xMovementTrack& track : movement.tracks)
                WriteMarks(document, tracks, "MovementTrack", track, project);
            WriteArray(document, one, "Type", &movement.type, 1);
        }
    }
    WriteArray(document, element, "CoordinateSystem", &coordinateSystem, 1);
    if (!positions.empty()) {
        QDomElement list = AppendParentNode(document, element, "Positions", static_cast<int>(positions.size()));
        for (const xPosition& position : positions) WriteMarks(document, list, "Position", position, project);
    }
    WriteArray(document, element, "PreservePositions", &preservePositions, 1);
    // The eight vectors are written together or not at all, as Read accepts only a full set. The
    // hinge has doubles but floats are stored: 4, 5, 6 come back exactly, 0.1 only nearly.
    if (hinge)
        for (const auto& [child, value] : VectorsOf(*hinge))
            WriteArray(document, element, child, vec3f(*value).data(), 3);
    for (const auto& [child, angle] : Angles)
        if (const auto& value = this->*angle) WriteArray(document, element, child, &*value, 1);
    // This Position stands directly under the element while the others are inside Positions, so
    // Read can't mistake one for the other.
    if (upperPosition) WriteMarks(document, element, "Position", *upperPosition, project);
}

std::shared_ptr<const xMovements> xMovements::Read(const QDomElement& element, xLoadProject* project) {
    const auto read = std::make_shared<xMovements>();
    const auto find = [&](const char* child) { return element.firstChildElement(child); };
    for (const auto& [child, text] : Texts) ReadString(find(child), (*read).*text);
    ForEach(find("Movements"), "Movement", [&](const QDomElement& one) {
        // Filled in place, then taken back if one of its tracks has no points or a number other
        // than Moments(), since tracks share their moments by index. pop_back destroys what the
        // reference movement refers to, so it has to stay the last step. A movement that has no
        // tracks at all stays.
        xMovement& movement = read->movements.emplace_back();
        ReadString(one.firstChildElement("Id"), movement.id);
        ReadArray(one.firstChildElement("Type"), &movement.type);
        ForEach(one.firstChildElement("MovementTracks"), "MovementTrack",
                [&](const QDomElement& track) { ReadMarks(track, movement.tracks.emplace_back(), project); });
        // Damaged blocks leave tracks without places.
        if (std::ranges::any_of(movement.tracks, [&](const xMovementTrack& track) {
                return track.points.empty() || track.points.size() != movement.Moments();
            }))
            read->movements.pop_back();
    });
    ReadArray(find("CoordinateSystem"), &read->coordinateSystem);
    ForEach(find("Positions"), "Position",
            [&](const QDomElement& one) { ReadMarks(one, read->positions.emplace_back(), project); });
    ReadArray(find("PreservePositions"), &read->preservePositions);
    articulator::HingeAxis hinge;
    bool isWhole = true;
    // isWhole stays false once a vector lacks its three numbers, and stored is new for each, so
    // nothing is left over from the one before. With seven good vectors of eight the hinge stays
    // unset rather than partly filled.
    for (const auto& [child, value] : VectorsOf(hinge)) {
        std::vector<float> stored;
        ReadArray(find(child), stored);
        isWhole = isWhole && stored.size() == 3;
        if (isWhole) *value = ml::vec3d(stored[0], stored[1], stored[2]);
    }
    if (isWhole) read->hinge = hinge;
    // Write leaves out an unknown angle, and emplace is called only for an element that is there,
    // so a missing angle stays empty instead of becoming 0.
    for (const auto& [child, angle] : Angles)
        if (!find(child).isNull()) ReadArray(find(child), &((*read).*angle).emplace());
    if (const QDomElement upper = find("Position"); !upper.isNull())
        ReadMarks(upper, read->upperPosition.emplace(), project);
    return read;
}
