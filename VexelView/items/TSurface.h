#pragma once

#include "VexelView/items/CatalogueRecords.h"
#include "VexelView/items/TItem3D.h"

/// What the plan keeps with a surface.
struct SurfaceRecord {
    /// Where the middle of the mesh lay in its file, in millimetres. Scans that were taken together share their places
    /// by it.
    std::optional<MmPoint> FileOrigin;
    QString MeshColor;  ///< stands for the colours of the mesh. When the user chooses another one, that covers them
    QString Cam5File;   ///< the job description that came with the mesh, in base64
    QString Markers;    ///< of a prosthesis that was scanned twice: where they are in its mesh, four numbers each
    QString Sources;    ///< of a design: what it was made of, see plan::Sources
    QString Designs;    ///< that were begun on it, see designedon
    // Of what came out of the CAD document: its kind there, and the workflow that made it.
    int CadType = -1, CadDesign = -1, CadWorkflow = -1;
    int Tracking = -1;  ///< above 0: its place belongs to a guide or to another module
};

/// A scan, a guide, a tooth or any other surface of the plan that is no part of a catalogue. Its name tells the kind,
/// see plan::Kinds.
class TSurface : public TItem3D {
    Q_OBJECT

public:
    explicit TSurface(PlannerHost& host);

    SurfaceRecord Record;
    void SetCADItem(int cadType, int cadNumber, bool tracked = true);
    bool IsCADItem(int cadType, int cadNumber) const override;
    bool isTrackedObject() const;
    /// It stays where it is.
    void SetMesh(ItemMeshPtr mesh);

    bool ShowsMeshColors(const QColor& color) const override;
    QList<ContextCommand> SetupPopup(IxPlannerView* view) const override;
    PopupResult popupTriggered(const QString& command) override;

    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

protected:
    std::any Values() const override { return std::pair(Record, m_file); }
    void SetValues(const std::any& values) override;
    void Rebuild() override;

private:
    TImplantInfo m_file;  ///< projects keep the mesh in such a record
};
