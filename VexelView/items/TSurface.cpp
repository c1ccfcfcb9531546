/*
 * Adds to the item base what a plan surface needs: its CAD origin, its tracking mark and a mesh
 * that is kept in m_file and handed to the body by Rebuild.
 */
#include "VexelView/items/TSurface.h"

#include "foundation/settings/xIni.h"
#include "plan/Kinds.h"

TSurface::TSurface(PlannerHost& host) : TItem3D(host) {
    SetType(_STL_OBJECT);
    SetSubType(_STL_OBJECT);
    SetOriginalColor(ReadColorSetting("Implant", "Color", Qt::green));
}

void TSurface::SetCADItem(int cadType, int cadNumber, bool tracked) {
    Record.CadType = cadType;
    Record.CadDesign = Record.CadWorkflow = cadNumber;
    // Without `tracked` an earlier mark stays as it is.
    if (tracked) Record.Tracking = 1;
}

bool TSurface::IsCADItem(int cadType, int cadNumber) const {
    return Record.CadType == cadType && Record.CadDesign == cadNumber;
}

bool TSurface::isTrackedObject() const {
    return Record.Tracking > 0 || plan::Has(GetName(), plan::Made);
}

void TSurface::SetMesh(ItemMeshPtr mesh) {
    m_file.mesh = std::move(mesh);
    if (Body) Rebuild();
}

void TSurface::Rebuild() {
    SetBody(m_file.mesh);
    SetColorOn3D(GetColor());
    SetPose(Pose());
}

void TSurface::SetValues(const std::any& values) {
    const QString designs = Record.Designs;  // were begun in the CAD module, which has its own undo
    // The value must hold the very pair that Values packs, or any_cast throws.
    std::tie(Record, m_file) = std::any_cast<const std::pair<SurfaceRecord, TImplantInfo>&>(values);
    Record.Designs = designs;
}

// With MeshColor "#ff0000" the mesh's colours can show while the item is red, and any other colour
// covers them.
bool TSurface::ShowsMeshColors(const QColor& color) const {
    return TItem3D::ShowsMeshColors(color) && (Record.MeshColor.isEmpty() || Record.MeshColor == color.name());
}
