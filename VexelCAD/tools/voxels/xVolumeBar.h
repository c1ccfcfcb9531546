#pragma once

#include "VexelCAD/catalogues/BarPath.h"
#include "VexelCAD/document/objects/xMeshLabel.h"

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
