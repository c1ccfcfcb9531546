#pragma once

#include <vtkImageData.h>
#include <vtkSmartPointer.h>
#include <vtkTransform.h>

#include <QDomElement>
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/mesh/xPolyData.h"

/// Both ways of storing an object of a project. Its class lists each field once, for writing and reading alike:
///
///     template <class Archive>
///     void Values(Archive& a) {
///         a.Value("Opacity", m_opacity);
///         a.List("ParentIds", m_parentIds);
///     }
///
/// An ArchiveWriter appends an element for each of them. An ArchiveReader is made for one element, and fills the field
/// that has its name. Numbers lie in the elements; lists, meshes and volumes in blocks beside them.
class ArchiveWriter {
public:
    ArchiveWriter(QDomDocument& document, QDomElement& parent, xSaveProject* project)
        : m_document(document), m_parent(parent), m_project(project) {}

    template <class T>
    void Value(const char* name, const T& value) {
        xSerializeLibrary::WriteArray(m_document, m_parent, name, &value, 1);
    }
    template <class T, size_t N>
    void Value(const char* name, const std::array<T, N>& values) {
        xSerializeLibrary::WriteArray(m_document, m_parent, name, values.data(), static_cast<int>(N));
    }
    template <class T>
    void Value(const char* name, const std::optional<T>& value) {
        if (value) Value(name, *value);
    }
    void Value(const char* name, const xColor& color) { Value(name, std::array{color.red, color.green, color.blue}); }
    void Text(const char* name, const QString& text) {
        xSerializeLibrary::WriteString(m_document, m_parent, name, text);
    }
    void Transform(const char* name, vtkTransform* transform) {
        if (transform) xSerializeLibrary::WriteTransform(m_document, m_parent, name, transform);
    }
    template <class T>
    void List(const char* name, const std::vector<T>& values) {
        if (values.empty()) return;
        const int count = static_cast<int>(values.size());
        Block(name, m_project->AddArray(values.data(), count)).setAttribute("Count", count);
    }
    /// Stored as plain numbers.
    void List(const char* name, const std::vector<std::array<double, 3>>& vectors) {
        std::vector<double> numbers;
        for (const auto& vector : vectors) numbers.insert(numbers.end(), vector.begin(), vector.end());
        List(name, numbers);
    }
    void Mesh(const char* name, xPolyData* mesh) { Block(name, m_project->AddMesh(mesh)); }
    /// Not without one.
    void Volume(const char* name, vtkImageData* volume) {
        if (volume) Block(name, m_project->AddVolume(volume));
    }
    /// Bytes that belong to the points of a mesh, such as colours.
    void PointBytes(const char* name, xPolyData* mesh, const char* array);
    /// A picture, which may be null, and the points' coordinates in it.
    void Texture(xPolyData* mesh, const vtkSmartPointer<vtkImageData>& image);
    /// One element each, all with that name.
    void Transforms(const char* name, const std::vector<vtkSmartPointer<vtkTransform>>& transforms) {
        for (const auto& transform : transforms) Block(name, m_project->AddTransform(transform));
    }
    /// Parts that store themselves.
    template <class T>
    void Parts(const char* name, const char*, const std::vector<std::shared_ptr<T>>& parts) {
        if (parts.empty()) return;
        QDomElement list =
            xSerializeLibrary::AppendParentNode(m_document, m_parent, name, static_cast<int>(parts.size()));
        for (const auto& part : parts) part->WriteData(m_document, list, m_project);
    }
    /// Older names are only read.
    template <class T>
    void Former(const char*, const T&) {}

private:
    template <class Array>
    void PointArray(const char* name, xPolyData* mesh, const char* array);
    QDomElement Block(const char* name, long long position) {
        return xSerializeLibrary::WriteArray(m_document, m_parent, name, &position, 1);
    }

    QDomDocument& m_document;
    QDomElement& m_parent;
    xSaveProject* m_project;
};

class ArchiveReader {
public:
    ArchiveReader(QDomElement& element, xLoadProject* project)
        : m_element(element), m_tag(element.tagName()), m_project(project) {}

    template <class T>
    void Value(const char* name, T& value) {
        if (Is(name)) xSerializeLibrary::ReadArray(m_element, &value, 1);
    }
    void Value(const char* name, bool& value) {
        unsigned char byte = value;
        Value(name, byte);
        value = byte != 0;
    }
    template <class T, size_t N>
    void Value(const char* name, std::array<T, N>& values) {
        if (Is(name)) xSerializeLibrary::ReadArray(m_element, values.data(), static_cast<int>(N));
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
        if (Is(name)) xSerializeLibrary::ReadString(m_element, text);
    }
    void Transform(const char* name, vtkSmartPointer<vtkTransform>& transform) {
        if (!Is(name)) return;
        if (!transform) transform = vtkSmartPointer<vtkTransform>::New();
        xSerializeLibrary::ReadTransform(m_element, transform);
    }
    template <class T>
    void List(const char* name, std::vector<T>& values) {
        Block(name, [&](long long position) {
            const auto bytes = m_project->LoadArray(position);
            if (!bytes) return false;
            size_t count = bytes->size() / sizeof(T);
            if (m_element.hasAttribute("Count"))
                count = std::min(count, static_cast<size_t>(std::max(m_element.attribute("Count").toInt(), 0)));
            values.resize(count);
            std::copy_n(bytes->data(), count * sizeof(T), reinterpret_cast<char*>(values.data()));
            return true;
        });
    }
    void List(const char* name, std::vector<std::array<double, 3>>& vectors) {
        std::vector<double> numbers;
        List(name, numbers);
        for (size_t i = 0; i + 3 <= numbers.size(); i += 3)
            vectors.push_back({numbers[i], numbers[i + 1], numbers[i + 2]});
    }
    void Mesh(const char* name, xPolyData* mesh) {
        Block(name, [&](long long position) { return m_project->LoadMesh(position, mesh); });
    }
    void Volume(const char* name, vtkImageData* volume) {
        Block(name, [&](long long position) { return m_project->LoadVolume(position, volume); });
    }
    /// Makes the volume when there is none.
    void Volume(const char* name, vtkSmartPointer<vtkImageData>& volume) {
        Block(name, [&](long long position) {
            if (!volume) volume = vtkSmartPointer<vtkImageData>::New();
            return m_project->LoadVolume(position, volume);
        });
    }
    /// The mesh may come later: whoever owns it has to check the length once all is read.
    void PointBytes(const char* name, xPolyData* mesh, const char* array);
    void Texture(xPolyData* mesh, vtkSmartPointer<vtkImageData>& image);
    void Transforms(const char* name, std::vector<vtkSmartPointer<vtkTransform>>& transforms) {
        Block(name, [&](long long position) {
            return m_project->LoadTransform(position, transforms.emplace_back(vtkSmartPointer<vtkTransform>::New()));
        });
    }
    template <class T>
    void Parts(const char* name, const char* part, std::vector<std::shared_ptr<T>>& parts) {
        if (!Is(name)) return;
        m_good = xSerializeLibrary::ReadData(m_element, [&](QDomElement& child) {
            return child.tagName() != part ||
                   parts.emplace_back(std::make_shared<T>())->xSerialize::ReadData(child, m_project, true);
        });
    }
    template <class T>
    void Former(const char* name, T& value) {
        Value(name, value);
    }

    /// Whether a field had the element's name, and whether its content could be read.
    bool IsKnown() const { return m_known; }
    bool IsGood() const { return m_good; }

private:
    template <class Array>
    void PointArray(const char* name, xPolyData* mesh, const char* array);
    bool Is(const char* name) {
        if (m_tag != name) return false;
        m_known = true;
        return true;
    }
    /// `load` gets the position of what was stored; below zero there was nothing.
    template <class Load>
    void Block(const char* name, Load&& load) {
        long long position = -1;
        if (!Is(name)) return;
        xSerializeLibrary::ReadArray(m_element, &position, 1);
        if (position >= 0) m_good = m_project && load(position);
    }

    QDomElement& m_element;
    QString m_tag;
    xLoadProject* m_project;
    bool m_known = false, m_good = true;
};
