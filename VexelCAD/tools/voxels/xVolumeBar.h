#pragma once

#include "VexelCAD/catalogues/xParametricCrossSection.h"
#include "VexelCAD/document/objects/xMeshLabel.h"

/// How a bar was laid, so that it can be changed later. One entry for each control point.
struct BarPath {
    std::vector<std::array<double, 3>> points{};
    std::vector<int> constraints{};  ///< 1 for a corner
    std::vector<xParametricCrossSection> sections{};
    bool closed = false, roundedEnd = false;
    int contactType = 0, smoothStrength = 0;
    float rotation = 0, centerOffset = 0;

    void WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) const;
    /// False when the element is none of a path's.
    bool ReadOnElement(QDomElement& child, xLoadProject* project);
    /// Not after damage.
    bool IsWhole() const {
        return !points.empty() && constraints.size() == points.size() && sections.size() == points.size();
    }

private:
    template <class Archive, class Path>
    static void Values(Archive& a, Path& path);
};

/// A finished bar. It is a mesh like others that knows its path, in its own frame.
class xVolumeBar : public xMeshLabel {
public:
    /// For project readers.
    xVolumeBar() = default;
    xVolumeBar(const QString& name, TCADObjectType type, int id, xPolyData* mesh, BarPath path)
        : xMeshLabel(name, type, id, mesh), Path(std::move(path)) {}
    xVolumeBar(const xVolumeBar* source, int id, bool sharedMesh)
        : xMeshLabel(source, id, sharedMesh), Path(source->Path) {}
    std::unique_ptr<xVisualObject> Clone(bool sharedMesh) override {
        return std::make_unique<xVolumeBar>(this, -1, sharedMesh);
    }

    BarPath Path;

    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) override;
    bool ReadOnElement(QDomElement& child, xLoadProject* project) override;
};

/// The path of a bar that the user hasn't made yet, which waits in the project. It lies in the world.
class xUnfinishedBar : public xSerialize {
public:
    xUnfinishedBar() = default;
    explicit xUnfinishedBar(BarPath path) : Path(std::move(path)) {}
    BarPath Path;

    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) override;
    bool ReadOnElement(QDomElement& child, xLoadProject* project) override;
};

/// Lets projects bring both. Call it once, at start.
void RegisterVolumeBars();
