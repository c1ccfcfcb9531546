/*
 * Saves and loads an object's stored state as project elements, and writes its mesh to STL, PLY
 * and OBJ files. One field list, Values, serves both directions: WriteData runs it with a writer,
 * ReadOnElement with a reader for one child element at a time. Once the children are read,
 * OnReadFinished corrects the values that depend on others and brings the actors in line. The
 * three exports share GetMeshForExport, which works on a copy, so the object's own mesh and place
 * stay as they are.
 */
#include <vtkPointData.h>
#include <vtkTransform.h>

#include <QDir>

#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/ObjectArchive.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/library/mesh/CopyMesh.h"

// The tags are the project format, and each field is passed by reference so that a reader can fill
// what a writer only reads. A field added here is both saved and loaded. After a change of tag,
// older projects no longer fill the field; their element lands among the unknown ones instead.
template <class Archive>
void xVisualObject::Values(Archive& a) {
    a.Value("Id", m_id);
    a.Mesh("Mesh", m_mesh);
    a.Value("Type", m.type);
    a.Text("Name", m.name);
    a.Text("DisplayText", m.displayText);
    a.Value("DisplayTextFormat", m.displayTextFormat);
    a.Text("InfoText", m.infoText);
    a.Value("Render", m.render);
    a.Value("Color", m.color);
    a.Value("OverrideColor", m.overrideColor);
    a.Value("OutlineColor", m.outlineColor);
    a.Value("Opacity", m.opacity);
    a.Value("Visible", m.visible);
    a.Value("Matched", m.matched);
    a.Value("DisableExport", m.disableExport);
    a.Value("FreeformOptions", m.freeformOptions);
    a.Value("Pickable", m.pickable);
    a.Value("Locked", m.locked);
    a.Value("Maxilla", m.maxilla);
    a.Value("Pontic", m.pontic);
    a.Value("Auxiliary", m.auxiliary);
    a.Value("ParseUSToothName", m.parseUSToothName);
    a.Value("MeshHash", m.meshHash);
    a.Value("CadMeshHash", m.cadMeshHash);
    a.Value("UndercutDir", m.undercutDirection);
    a.Value("UndercutOrigin", m.undercutOrigin);
    a.Value("Retention", m.undercutRetention);
    a.Value("Representation", m.representation);
    a.List("ParentIds", m.parentIds);
    a.List("ParentToothIds", m.parentToothIds);
    a.List("ParentToothOrderNumbers", m.parentToothOrderNumbers);
    a.List("ParentMeshHashes", m.parentMeshHashes);
    a.Value("ObjectEditingFlags", m.editingFlags);
    a.Text("ImportPath", m.importPath);
    a.Text("CAM5File", m.cam5File);
    a.Value("Origin", m.origin);
    a.Value("FixedWidgetRadius", m.fixedWidgetRadius);
    a.Value("FixedWidgetScale", m.fixedWidgetScale);
    a.Value("Diffuse", m_diffuse);
    a.Value("Glossy", m_glossy);
    a.Value("ViewMode", m_viewMode);
    a.Value("RenderingLayer", m_layer);
    // A second tag for the field above: on reading, either one can fill m_layer.
    a.Former("RenderLayer", m_layer);
    a.Value("ComputeContacts", m_computeContacts);
    a.Value("TempDisableSave", m_tempDisableSave);
    a.Transform("Transform", m_transform);
    a.Transform("TransformInv", m_inverse);
    a.Transform("ExportTransform", m_exportTransform);
    a.Transform("ImportTransform", m_importTransform);
    a.List("RestoreUndercutDirections", m_storedUndercutDirections);
    a.Transforms("RestoreTransform", m_storedTransforms);
}

// The unknown elements follow the known ones. They belong to m_unknownDocument, and a DOM node can
// only be placed in its own document, hence the deep import of each.
QDomElement xVisualObject::WriteData(QDomDocument& document, QDomElement& element, xSaveProject* project) {
    ArchiveWriter writer(document, element, project);
    Values(writer);
    for (const QDomElement& unknown : m_unknown) element.appendChild(document.importNode(unknown, true));
    return element;
}

// Offers one child element to the whole field list. A tag that no entry claims is no failure: the
// element is kept, and the result depends on the reader alone.
bool xVisualObject::ReadOnElement(QDomElement& child, xLoadProject* project) {
    ArchiveReader reader(child, project);
    Values(reader);
    bool overlay = false;
    reader.Former("RenderOverlay", overlay);
    // Only a true value may touch the layer. `overlay` is also false for children with another
    // tag, so assigning in both cases would undo a layer that was read before.
    if (overlay) m_layer = TRenderingLayer::Overlay;
    // Normals are computed from the mesh.
    const QString tag = child.tagName();
    // Without this exception the stored normals would count as unknown and be written back with
    // each save, even after the mesh had changed.
    const bool skipped = tag == "MeshPointNormals" || tag == "MeshFaceNormals";
    if (!reader.IsKnown() && !skipped) m_unknown.push_back(m_unknownDocument.importNode(child, true).toElement());
    return reader.IsGood();
}

// Needs all children read, since it looks at the type and the jaw together. Initialize comes last
// because it takes the gloss and the jaw's values from the fields that are set just before.
void xVisualObject::OnReadFinished(xLoadProject* project) {
    const bool scan = IsPicture(m.type) || m.type == TCADObjectType::FaceScan || m.type == TCADObjectType::FaceScan2;
    if (project && project->ValidateVersion(3, 0, 0) && scan) m_glossy = false;
    SetJaw(*this, m.maxilla);  // older projects have the lower jaw's direction for both
    Initialize();
}

// GetMesh brings only points and triangles, so colours and texture coordinates are copied one by
// one. A mesh without colours is still exported; one without a surface ends in BadInput.
Result<xPolyDataPtr> xVisualObject::GetMeshForExport(TExportToFileTransform place) const {
    auto mesh = MakePolyData();
    GetMesh(mesh.get());
    if (!mesh->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The object has no surface.");
    xMeshLibrary::CopyArray(m_mesh, mesh.get(), xArrayNames::Colors);
    if (GetTextureImage() && xMeshLibrary::CopyArray(m_mesh, mesh.get(), xArrayNames::Texture2DCoordinates))
        mesh->GetPointData()->SetActiveTCoords(xArrayNames::Texture2DCoordinates);
    // Without a transform for the export the object stays in its own frame.
    const bool exported = place == TExportToFileTransform::Export && m_exportTransform;
    // The order matters: first into the world, then on by the export transform. With a place of
    // (10, 0, 0) and an export turn of 90 degrees about z, the object's zero point goes to (10, 0,
    // 0) and then to (0, 10, 0); the other way round it would end at (10, 0, 0).
    if (exported || place == TExportToFileTransform::World) mesh->TransformPoints(m_transform, false);
    if (exported) mesh->TransformPoints(m_exportTransform, false);
    return mesh;
}

// A failure to get the mesh is passed on and nothing is written. The suffix is always added, so
// the name "crown.stl" would give "crown.stl.stl".
Status xVisualObject::ExportToSTLFile(const QString& folder, const QString& name, TExportToFileTransform place) const {
    return GetMeshForExport(place).and_then([&](const xPolyDataPtr& mesh) {
        return xFileUtils::STLWrite(QDir(folder).filePath(name + ".stl"), mesh.get());
    });
}

Status xVisualObject::ExportToPLYFile(const QString& folder, const QString& name, TExportToFileTransform place) const {
    return GetMeshForExport(place).and_then([&](const xPolyDataPtr& mesh) {
        // The picture is null for objects without one; the mesh then carries no texture
        // coordinates either.
        return xFileUtils::PLYWrite(QDir(folder).filePath(name + ".ply"), mesh.get(), GetTextureImage());
    });
}

Status xVisualObject::ExportToOBJFile(const QString& folder, const QString& name, TExportToFileTransform place) const {
    return GetMeshForExport(place).and_then([&](const xPolyDataPtr& mesh) {
        return xFileUtils::OBJWrite(QDir(folder).filePath(name + ".obj"), mesh.get(), GetTextureImage());
    });
}
