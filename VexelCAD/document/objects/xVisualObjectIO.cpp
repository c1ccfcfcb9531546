#include <vtkTransform.h>

#include <QDir>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/mesh/CopyMesh.h"

using namespace xSerializeLibrary;

namespace {

/// Appends one element after another.
class Writer {
public:
    Writer(QDomDocument& document, QDomElement& parent, xSaveProject* project)
        : m_document(document), m_parent(parent), m_project(project) {}

    template <class T>
    void Value(const char* name, const T& value) {
        WriteArray(m_document, m_parent, name, &value, 1);
    }
    template <class T, size_t N>
    void Value(const char* name, const std::array<T, N>& values) {
        WriteArray(m_document, m_parent, name, values.data(), static_cast<int>(N));
    }
    template <class T>
    void Value(const char* name, const std::optional<T>& value) {
        if (value) Value(name, *value);
    }
    void Value(const char* name, const xColor& color) { Value(name, std::array{color.red, color.green, color.blue}); }
    void Text(const char* name, const QString& text) { WriteString(m_document, m_parent, name, text); }
    void Transform(const char* name, vtkTransform* transform) {
        if (transform) WriteTransform(m_document, m_parent, name, transform);
    }
    QDomElement Block(const char* name, long long position) {
        return WriteArray(m_document, m_parent, name, &position, 1);
    }
    template <class T>
    void List(const char* name, const std::vector<T>& values) {
        if (values.empty()) return;
        const int count = static_cast<int>(values.size());
        Block(name, m_project->AddArray(values.data(), count)).setAttribute("Count", count);
    }

private:
    QDomDocument& m_document;
    QDomElement& m_parent;
    xSaveProject* m_project;
};

/// Takes the element when it has the right name.
class Reader {
public:
    Reader(QDomElement& element, xLoadProject* project)
        : m_element(element), m_tag(element.tagName()), m_project(project) {}

    bool Is(const char* name) {
        if (m_tag != name) return false;
        m_known = true;
        return true;
    }
    template <class T>
    void Value(const char* name, T& value) {
        if (Is(name)) ReadArray(m_element, &value, 1);
    }
    void Value(const char* name, bool& value) {
        unsigned char byte = value;
        Value(name, byte);
        value = byte != 0;
    }
    template <class T, size_t N>
    void Value(const char* name, std::array<T, N>& values) {
        if (Is(name)) ReadArray(m_element, values.data(), static_cast<int>(N));
    }
    template <class T>
    void Value(const char* name, std::optional<T>& value) {
        if (m_tag == name) Value(name, value.emplace());
    }
    /// The opacity of a colour isn't stored.
    void Value(const char* name, xColor& color) {
        std::array rgb{color.red, color.green, color.blue};
        Value(name, rgb);
        if (m_tag == name) color = xColor(rgb[0], rgb[1], rgb[2], 1);
    }
    void Text(const char* name, QString& text) {
        if (Is(name)) ReadString(m_element, text);
    }
    void Transform(const char* name, vtkSmartPointer<vtkTransform>& transform) {
        if (!Is(name)) return;
        if (!transform) transform = vtkSmartPointer<vtkTransform>::New();
        ReadTransform(m_element, transform);
    }
    /// Lists and meshes lie in blocks; `load` gets the position.
    template <class Load>
    void Block(const char* name, Load&& load) {
        long long position = -1;
        if (!Is(name)) return;
        ReadArray(m_element, &position, 1);
        if (position >= 0) m_good = m_project && load(position);
    }
    template <class T>
    void List(const char* name, std::vector<T>& values) {
        Block(name, [&](long long position) {
            const auto bytes = m_project->LoadArray(position);
            if (!bytes) return false;
            const size_t stored = bytes->size() / sizeof(T);
            const int count = m_element.attribute("Count").toInt();
            if (count <= 0) return true;
            values.resize(std::min(stored, static_cast<size_t>(count)));
            std::copy_n(bytes->data(), values.size() * sizeof(T), reinterpret_cast<char*>(values.data()));
            return true;
        });
    }

    bool IsKnown() const { return m_known; }
    bool IsGood() const { return m_good; }

private:
    QDomElement& m_element;
    QString m_tag;
    xLoadProject* m_project;
    bool m_known = false, m_good = true;
};

/// What is stored under one name, for writing and reading alike.
template <class Archive, class State>
void Values(Archive& a, State& m) {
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
    a.Value("Origin", m.origin);
    a.Value("FixedWidgetRadius", m.fixedWidgetRadius);
    a.Value("FixedWidgetScale", m.fixedWidgetScale);
}

}  // namespace

QDomElement xVisualObject::WriteData(QDomDocument& document, QDomElement& element, xSaveProject* project) {
    Writer writer(document, element, project);
    writer.Value("Id", m_id);
    writer.Block("Mesh", project->AddMesh(m_mesh));
    Values(writer, m);
    writer.Value("Diffuse", m_diffuse);
    writer.Value("Glossy", m_glossy);
    writer.Value("ViewMode", m_viewMode);
    writer.Value("RenderingLayer", m_layer);
    writer.Value("ComputeContacts", m_computeContacts);
    if (m_tempDisableSave) writer.Value("TempDisableSave", true);
    writer.Transform("Transform", m_transform);
    writer.Transform("TransformInv", m_inverse);
    writer.Transform("ExportTransform", m_exportTransform);
    writer.Transform("ImportTransform", m_importTransform);
    std::vector<double> directions;
    for (const auto& direction : m_storedUndercutDirections)
        directions.insert(directions.end(), direction.begin(), direction.end());
    writer.List("RestoreUndercutDirections", directions);
    for (const auto& transform : m_storedTransforms) writer.Block("RestoreTransform", project->AddTransform(transform));
    for (const QDomElement& unknown : m_unknown) element.appendChild(document.importNode(unknown, true));
    return element;
}

bool xVisualObject::ReadOnElement(QDomElement& child, xLoadProject* project) {
    Reader reader(child, project);
    Values(reader, m);
    reader.Value("Id", m_id);
    reader.Value("Diffuse", m_diffuse);
    reader.Value("Glossy", m_glossy);
    reader.Value("ViewMode", m_viewMode);
    reader.Value("RenderingLayer", m_layer);
    reader.Value("RenderLayer", m_layer);
    reader.Value("ComputeContacts", m_computeContacts);
    if (bool overlay = false; reader.Value("RenderOverlay", overlay), child.tagName() == "RenderOverlay")
        m_layer = overlay ? TRenderingLayer::Overlay : TRenderingLayer::Scene;
    reader.Value("TempDisableSave", m_tempDisableSave);
    reader.Transform("Transform", m_transform);
    reader.Transform("TransformInv", m_inverse);
    reader.Transform("ExportTransform", m_exportTransform);
    reader.Transform("ImportTransform", m_importTransform);
    reader.Block("Mesh", [&](long long position) { return project->LoadMesh(position, m_mesh); });
    if (std::vector<double> directions; reader.List("RestoreUndercutDirections", directions), !directions.empty())
        for (size_t i = 0; i + 3 <= directions.size(); i += 3)
            m_storedUndercutDirections.push_back({directions[i], directions[i + 1], directions[i + 2]});
    reader.Block("RestoreTransform", [&](long long position) {
        return project->LoadTransform(position, m_storedTransforms.emplace_back(vtkSmartPointer<vtkTransform>::New()));
    });
    // Normals are computed from the mesh.
    const bool skipped = reader.Is("MeshPointNormals") || reader.Is("MeshFaceNormals");
    if (!reader.IsKnown() && !skipped) m_unknown.push_back(m_unknownDocument.importNode(child, true).toElement());
    return reader.IsGood();
}

void xVisualObject::OnReadFinished(xLoadProject* project) {
    const bool scan = IsPicture(m.type) || m.type == TCADObjectType::FaceScan || m.type == TCADObjectType::FaceScan2;
    if (project && project->ValidateVersion(3, 0, 0) && scan) m_glossy = false;
    Initialize();
}

Result<xPolyDataPtr> xVisualObject::GetMeshForExport(TExportToFileTransform place) const {
    auto mesh = MakePolyData();
    GetMesh(mesh.get());
    if (!mesh->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The object has no surface.");
    xMeshLibrary::CopyArray(m_mesh, mesh.get(), xArrayNames::Colors);
    // Without a transform for the export the object stays in its own frame.
    const bool exported = place == TExportToFileTransform::Export && m_exportTransform;
    if (exported || place == TExportToFileTransform::World) mesh->TransformPoints(m_transform, false);
    if (exported) mesh->TransformPoints(m_exportTransform, false);
    return mesh;
}

Status xVisualObject::ExportToSTLFile(const QString& folder, const QString& name, TExportToFileTransform place) const {
    return GetMeshForExport(place).and_then([&](const xPolyDataPtr& mesh) {
        return xFileUtils::STLWrite(QDir(folder).filePath(name + ".stl"), mesh.get());
    });
}

Status xVisualObject::ExportToPLYFile(const QString& folder, const QString& name, TExportToFileTransform place) const {
    return GetMeshForExport(place).and_then([&](const xPolyDataPtr& mesh) {
        return xFileUtils::PLYWrite(QDir(folder).filePath(name + ".ply"), mesh.get(), nullptr);
    });
}

Status xVisualObject::ExportToOBJFile(const QString& folder, const QString& name, TExportToFileTransform place) const {
    return GetMeshForExport(place).and_then([&](const xPolyDataPtr& mesh) {
        return xFileUtils::OBJWrite(QDir(folder).filePath(name + ".obj"), mesh.get());
    });
}
