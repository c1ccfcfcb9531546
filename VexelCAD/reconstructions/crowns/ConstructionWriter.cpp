/*
 * Builds the XML for one part in either of two dialects, picked in the constructor and asked again
 * wherever they differ. Callers hang elements below `root`, and the order of their calls is the
 * order in the file. Points and matrices come in the frame of the design and are converted to that
 * of the file on their way in. Finish closes the document: it puts the mesh's name into the
 * elements that Implant left empty, so it has to come after them.
 */
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include <QDateTime>

#include "VexelCAD/io/StudyFrame.h"
#include "VexelCAD/io/implants/xAbutmentMaterials.h"
#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/io/implants/xMarkerRegistration.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"

/// In which implants lie as their matrices say.
constexpr const char* MeshFile = "MatrixImplantGeometryTargetOutputConstructionFile";

static QString Inline(const ml::vec3f& p) {
    return ConstructionWriter::Number(p.x) + ' ' + ConstructionWriter::Number(p.y) + ' ' +
           ConstructionWriter::Number(p.z);
}

ConstructionWriter::ConstructionWriter(ConstructionFormat wanted) : format(wanted) {
    xSerializeLibrary::CreateProcessingInstruction(m_document);
    root = m_document.createElement(format == ConstructionFormat::HyperDENT ? "Part" : "ConstructionInfo");
    m_document.appendChild(root);
}

// The handle that comes back shares its data with the node in the tree, so children and attributes
// set on it later still reach the file.
QDomElement ConstructionWriter::Add(QDomElement& parent, const char* name) {
    return parent.appendChild(m_document.createElement(name)).toElement();
}

void ConstructionWriter::Text(QDomElement& parent, const char* name, const QString& text) {
    xSerializeLibrary::WriteString(m_document, parent, name, text);
}

void ConstructionWriter::Point(QDomElement& parent, const char* name, const ml::vec3f& inDesign) {
    // The name decides the conversion: "ZDirection" goes through as a direction, "Position" as a
    // place. The match is case-sensitive, and a vector under a name with neither word is treated
    // as a place.
    const bool isWay = std::strstr(name, "Axis") || std::strstr(name, "Direction");
    const ml::vec3f p = isWay ? studyframe::DirectionInFile(inDesign) : studyframe::PlaceInFile(inDesign);
    if (format == ConstructionFormat::HyperDENT) return Text(parent, name, Inline(p));
    QDomElement element = Add(parent, name);
    Text(element, "x", Number(p.x));
    Text(element, "y", Number(p.y));
    Text(element, "z", Number(p.z));
}

void ConstructionWriter::Curve(QDomElement& parent, const char* name, std::span<const ml::vec3f> points) {
    if (format == ConstructionFormat::HyperDENT) {
        // Here the curve's name becomes an attribute of a common Margin element, and a point is
        // one text such as "1.5 0 -2". The other format names the element itself and gives a point
        // x, y and z as children.
        QDomElement margin = Add(parent, "Margin"), list = Add(margin, "Points");
        margin.setAttribute("type", name);
        for (const ml::vec3f& p : points) Point(list, "P", p);
        return;
    }
    QDomElement element = Add(parent, name);
    for (const ml::vec3f& p : points) Point(element, "Vec3", p);
}

void ConstructionWriter::SeatEdges(QDomElement& parent, xPolyData* seat) {
    std::vector<xPolyDataPtr> borders;
    xMeshLibrary::BoundaryEdges(seat, borders);
    const auto length = [](const xPolyDataPtr& one) { return one->GetNumberOfPoints(); };
    // Largest first by number of points, not by length in space. Of loops with 300, 45 and 12
    // points the first two are written; a second loop of 20 points or fewer is left out, and a
    // third is not looked at.
    std::ranges::sort(borders, std::greater(), length);
    if (!borders.empty()) Curve(parent, "MarginOverpress", borders[0]->Points());
    constexpr vtkIdType Few = 20;
    if (borders.size() > 1 && length(borders[1]) > Few) Curve(parent, "InnerMarginOverpress", borders[1]->Points());
}

void ConstructionWriter::Matrix(QDomElement& parent, const char* name, std::span<const double, 16> values) {
    QDomElement element = Add(parent, name);
    std::array<double, 16> placed;
    vtkMatrix4x4::Multiply4x4(studyframe::ToFile().data(), values.data(), placed.data());
    // The names give the column first: "_30" takes placed[3], the x of the translation, while
    // "_03" takes placed[12] from the bottom row.
    for (std::size_t column = 0; column < 4; ++column)
        for (std::size_t row = 0; row < 4; ++row)
            Text(element, QString("_%1%2").arg(column).arg(row).toLatin1(),
                 QString::number(placed[4 * row + column], 'g', 12));
}

void ConstructionWriter::Implant(QDomElement& own, const xMarkerRegistration& found) {
    const xImplantLibraryEntry& implant = *found.implant;
    const QString shown = implant.displayInformations.join(" : ");
    if (format == ConstructionFormat::HyperDENT) {
        Text(own, "ImplantLibraryEntryDisplayInformation", shown);
        QDomElement connection = Add(own, "ImplantConnect");
        Text(connection, "system", shown);
        const auto& [x, y, z, origin] = *found.transform;
        Point(connection, "Position", ml::vec3f(origin));
        Point(connection, "XDirection", ml::vec3f(x));
        Point(connection, "YDirection", ml::vec3f(y));
        Point(connection, "ZDirection", ml::vec3f(z));
        return;
    }
    teeth::ToothPose pose = *found.transform;
    // An initial axis transform of the library entry is multiplied in from the right, so it acts
    // on the implant's geometry before the pose does.
    if (const auto upright = implant.GetInitialAxisTransform())
        pose = pose * teeth::ToothPose::FromMatrix(upright->GetMatrix()->GetData());
    for (const char* const name : {"ZRotationMatrix", "MatrixImplantGeometry"}) Matrix(own, name, pose.Matrix());
    Add(own, MeshFile);  // its name comes last
    Text(own, "FilenameImplantGeometry", implant.Filename(ImplantPart::Support));
    Text(own, "ImplantLibraryEntryDescriptor", implant.GetImplantLibraryEntryDescriptor());
    Text(own, "ImplantLibraryEntryDisplayInformation", shown);
    // The flag becomes a double on its way and is written as 1 or 0.
    Parameter(own, "ImplantLibraryEntryWithInterface", implant.isWithInterface);
    Parameter(own, "ImplantLibraryEntryWithPremillAbutmentCollider", implant.isColliderConstraint);
    // Read here and not in Finish, so the flag has to be set before this call. The HyperDENT
    // branch has returned by now and ignores it.
    if (namesKit) {
        Add(own, "System").setAttribute("Name", implant.GetName());
        Add(own, "System").setAttribute("Value", implant.GetName());
        Add(own, "Kit").setAttribute("Name", shown);
        Add(own, "Name").setAttribute("Value", shown);
    }
    if (implant.material)
        Text(own, "Material", GetAbutmentMaterialText(static_cast<TAbutmentMaterial>(*implant.material)));
}

void ConstructionWriter::Parameter(QDomElement& parent, const char* name, double value) {
    QDomElement element = Add(parent, "Parameter");
    Text(element, "Type", name);
    Text(element, "Value", Number(value));
}

QByteArray ConstructionWriter::Finish(const File& mesh) {
    // Found by tag, so the elements of several implants all get the name. A second call would
    // append it again and add another list: finish a document once.
    const QDomNodeList places = m_document.elementsByTagName(MeshFile);
    for (int i = 0; i < places.size(); ++i) places.at(i).appendChild(m_document.createTextNode(mesh.name));
    if (format == ConstructionFormat::HyperDENT) {
        QDomElement part = Add(root, "PartData");
        if (mesh.material.IsChosen()) Text(part, "Material", mesh.material.MaterialType);
        return m_document.toByteArray();
    }
    QDomElement list = Add(root, "ConstructionFileList"), file = Add(list, "ConstructionFile");
    Text(file, "Filename", mesh.name);
    if (mesh.material.IsChosen()) {
        Text(file, "Material", mesh.material.MaterialType);
        Text(file, "MaterialName", mesh.material.MaterialName);
        Text(file, "MaterialPostfix", {});
        Text(file, "MaterialColor", mesh.material.GetSelectedMaterialColor());
    }
    QDomElement numbers = Add(file, "ToothNumbers");
    for (const int tooth : mesh.teeth) Text(numbers, "int", QString::number(tooth));
    Text(file, "PartType", mesh.type);
    Text(file, "PartName", mesh.part);
    Text(file, "IsScrewRetained", mesh.isScrewRetained ? "true" : "false");
    Text(file, "SaveTime", QDateTime::currentDateTime().toString("yyyyMMddHHmm"));
    Text(root, "ConstructionFileCount", "1");
    return m_document.toByteArray();
}

xPolyDataPtr FindSeat(xPolyData* body, xPolyData* under) {
    constexpr float Same = 0.001f;
    const auto tree = under->polygon_tree();
    std::vector<unsigned char> on;
    // `closest` takes the squared radius. The flags stand in the order of the body's points, one
    // for each, as the mask below needs them.
    for (const ml::vec3f& p : body->Points()) on.push_back(bool(tree->closest(p, Same * Same)));
    xPolyDataPtr seat = MakePolyData();
    ml::vtk::poly::subset_polys_from_point_mask(body, seat.get(), on, false);
    return seat;
}
