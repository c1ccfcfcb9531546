#pragma once

#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/tools/base/Preview.h"

class QFileDialog;
class xMeshLabel;

/// Shows the files that are marked in a browser. Those that can't be read are left out.
class MarkedPreview : public ObjectsPreview {
public:
    /// In the background.
    using Read = std::function<Result<xFileUtils::ImportedMesh>(const QString& file, Job& job)>;
    using Make = std::function<std::shared_ptr<xMeshLabel>(const xFileUtils::ImportedMesh& read, const QString& file)>;
    MarkedPreview(const QFileDialog& browser, Read read, Make make, QWidget* parent);
    ~MarkedPreview() override;

private:
    void ShowMarked(const QStringList& files);

    const Read m_read;
    const Make m_make;
    std::vector<std::shared_ptr<xMeshLabel>> m_shown;
    Preview m_reader;
};
