/*
 * Turns the points set along a nerve canal into a smooth line and wraps two tubes around it: the
 * canal that is shown and a wider one for its margin. New points, a new diameter, a transform,
 * loading and undo all lead to CreateSpline, which derives line and tubes afresh from m_diameter
 * and the points. Points are kept in volume units and sizes in millimetres, with UnitsPerMm
 * between them. Colour, transparency and visibility act on the canal alone, and a conflict changes
 * its current colour without touching the original one.
 */
#include "VexelView/items/TNerve.h"

#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/Shapes.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "foundation/files/WriteFile.h"
#include "foundation/settings/xIni.h"

/// What undo keeps of a canal besides its points.
struct TNerve::State : Object3DState {
    double Diameter = 0;
    bool Proposed = false;
    int Transparency = 100;
};

// The diameter comes from the setting that SetDiameter writes, so a new canal starts with the size
// last chosen.
TNerve::TNerve(PlannerHost& host) : TCurve3D(host), m_diameter(ReadFloatSetting("Nerve", "Diameter", 3)) {
    SetType(_NERVE_OBJECT);
    SetOriginalColor(ReadColorSetting("Implant", "Nerve_Color", QColor(255, 85, 255)));
}
TNerve::~TNerve() = default;

// Without a volume the factor is 1, so volume units then count as millimetres.
double TNerve::UnitsPerMm() const {
    return Host().Volume() ? Host().Volume()->ConvertScalar_mm_3D({1}).units : 1;
}

// Points.

bool TNerve::AppendNewPoint(const VolumePoint& point) {
    // A point that the base refuses leaves line and tubes as they were, and PointsChanged isn't
    // called.
    if (!AppendPoint(point)) return false;
    CreateSpline();
    PointsChanged();
    return true;
}

void TNerve::DeletePoint(int index) {
    if (index < 0 || index >= GetPointCount()) return;
    TCurve3D::DeletePoint(index);
    CreateSpline();
    PointsChanged();
}

void TNerve::DeleteLastPoint() {
    if (GetPointCount() == 0) return;
    DeletePoint(GetPointCount() - 1);
    TCoordinateSystem* const cross = Host().Controls() ? Host().Controls()->GetActiveWheelControl(nullptr) : nullptr;
    // The point before the deleted one is now the last, and the cross moves to it. When the canal
    // has become empty there is nowhere to go, so it stays.
    if (cross && GetPointCount() > 0) cross->SetCenter(Points().back(), nullptr);
}

void TNerve::SetPoints(const std::vector<VolumePoint>& points) {
    // Points past MaxInputPoints are cut off at the end of the list. The signed type lets the
    // limit and the unsigned size be compared and added to the iterator.
    Points().assign(points.begin(), points.begin() + std::min<std::ptrdiff_t>(MaxInputPoints, points.size()));
    SetModified(true);
    CreateSpline();
    PointsChanged();
}

// Runs the points through the spline and divides the result by the units per millimetre, because
// the radii are in millimetres: at 2 units per mm a point at 10 becomes 5. The bodies are given
// the same factor to get back to volume units.
void TNerve::CreateSpline() {
    m_spline.SetInput(Points());
    m_spline.CalculateSpline();
    const double units = UnitsPerMm();
    std::vector<ml::vec3d> line;
    for (const VolumePoint& p : m_spline.Points()) line.push_back(ml::vec3d(p.v) / units);
    // No mesh removes the body. An existing body only gets a new mesh, so a pointer from
    // GetPolyObject outlives a rebuild as long as there is still a tube.
    const auto build = [&](std::unique_ptr<TPolyObjectVTK>& body, double radius) {
        ItemMeshPtr mesh = shapes::Tube(line, radius);
        if (!mesh) {
            body.reset();
        } else if (body) {
            body->SetMesh(std::move(mesh));
        } else {
            body = std::make_unique<TPolyObjectVTK>(std::move(mesh), units);
        }
    };
    // A diameter of 3 and a warning distance of 2 give radii of 1.5 and 3.5 mm.
    build(m_canal, m_diameter / 2);
    build(m_warning, m_diameter / 2 + ReadFloatSetting("Implant", "Nerve_Warning_Distance", 2));
    // The body may have been created just now, so it has to be given the look that the item
    // already has.
    if (m_canal) {
        m_canal->SetVisibility(IsVisible());
        m_canal->SetTransparency(m_transparency);
        m_canal->Refresh();
    }
    ShowColor();
}

void TNerve::SetDiameter(double mm) {
    // The size in use is left out too, so that setting it again neither marks the item as modified
    // nor rebuilds the tubes.
    if (mm <= 0 || mm == m_diameter) return;
    m_diameter = mm;
    WriteFloatSetting("Nerve", "Diameter", mm);
    SetModified(true);
    CreateSpline();
}

void TNerve::SetProposed(bool proposed) {
    if (proposed == m_proposed) return;
    m_proposed = proposed;
    SetModified(true);
}

void TNerve::EndDraw() {
    TCurve3D::EndDraw();
    TItem3DCollection::CheckPlan(Host());
}

// Line and tubes are derived from the points, so they have to follow once the base has applied the
// matrix.
void TNerve::ApplyTransform(const std::array<double, 16>& matrix) {
    TCurve3D::ApplyTransform(matrix);
    CreateSpline();
}

std::optional<ObjectFrame> TNerve::GetFrame() const {
    if (GetPointCount() == 0) return std::nullopt;
    // With four points, a CurrentPoint of 1 gives the second one; -1 or 4 lies outside the range
    // and gives the last.
    const bool editing = CurrentPoint >= 0 && CurrentPoint < GetPointCount();
    return ObjectFrame{editing ? GetPoint(CurrentPoint) : GetPoint(GetPointCount() - 1), {}};
}

// Look.

void TNerve::ShowColor() {
    if (m_canal) m_canal->SetColor(GetColor());
    Host().SetIsSceneChanged();
}

void TNerve::SetColor(const QColor& color) {
    SetOriginalColor(color);
    ShowColor();
}

void TNerve::SetTransparency(int percent) {
    m_transparency = std::clamp(percent, 0, 100);
    if (m_canal) m_canal->SetTransparency(m_transparency);
    Host().SetIsSceneChanged();
}

void TNerve::SetInCollision(bool collides) {
    if (collides == m_collides) return;
    m_collides = collides;
    // The base's SetColor is named on purpose: the one of this class would replace the original
    // colour, which is needed again when the conflict ends.
    TObject3D::SetColor(collides ? ReadColorSetting("Implant", "Collision_Color", QColor(253, 0, 0))
                                 : GetOriginalColor());
    ShowColor();
}

void TNerve::SetVisible(bool on) {
    TCurve3D::SetVisible(on);
    if (m_canal) m_canal->SetVisibility(on);
    Host().SetIsSceneChanged();
}

void TNerve::OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) {
    if (m_canal) m_canal->OnViewWidgetEvent(view, event);
}

void TNerve::UpdateStatusInfo(Object3DMode mode) {
    switch (mode) {
        case _MOVE_MODE:
            return Host().ShowInfo(tr("Move Nerve Point"));
        case _POINT_MODE:
            return Host().ShowInfo(tr("Click to Insert Nerve Point"));
        case _MOVE_INFO_MODE:
            return Host().ShowInfo(tr("Move Nerve Info"));
        case _DRAW_MODE:
            return Host().ShowInfo(tr("Add Nerve Point"));
        default:
            return;
    }
}

TObject3D::PopupResult TNerve::popupTriggered(const QString& command) {
    if (command == "export_curve") {
        const QString file =
            Host().ChooseSaveFile(tr("Export curve data"), ReadStringSetting("BoneDensity", "XLS_PATH", ""),
                                  tr("Excel comma delimited file (*.csv)"));
        // An empty name means that no file was chosen, so the remembered path stays.
        if (file.isEmpty()) return PopupResult::Nothing;
        // Stored before writing, so the choice is remembered even if the export fails.
        WriteStringSetting("BoneDensity", "XLS_PATH", file);
        if (const Status written = ExportCurveToCVS(file); !written) {
            Host().ReportError(QString::fromStdString(written.error().text));
        }
        return PopupResult::Nothing;
    }
    TObject3DCollection* const items = Host().Items3D();
    // Unlike the export, this command goes on to the base afterwards.
    if (command == "editnerve" && items) {
        items->SelectItem(this);
        items->SetMode(TItem3DCollection::DrawNerve);
    }
    return TCurve3D::popupTriggered(command);
}

Status TNerve::ExportCurveToCVS(const QString& path) const {
    QByteArray text;
    for (const VolumePoint& p : m_spline.Points()) {
        const TRawData* const volume = Host().Volume();
        const MmPoint at = volume ? StudyPlace::Of(*volume).ToFiles(volume->Convert3D_mm(p)) : MmPoint::From(p.v);
        for (const double value : at.v) text += QByteArray::number(double(float(value)), 'f', 6) + "; ";
        text += '\n';
    }
    return WriteFile(path, text);
}

// Project and undo.

Status TNerve::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status base = TCurve3D::SaveToXML(document, prefix); !base) return base;
    // RADIUS is in volume units and DIAMETER in millimetres: a 3 mm canal at 2 units per mm has a
    // RADIUS of 3. LoadFromXML relies on this difference.
    document.SetData(prefix + "RADIUS", m_diameter / 2 * UnitsPerMm());
    document.SetData(prefix + "DIAMETER", m_diameter);
    document.SetData(prefix + "TRANSPARENCY", m_transparency);
    if (m_proposed) document.SetData(prefix + "PROPOSED", 1);
    return {};
}

Status TNerve::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    if (const Status base = TCurve3D::LoadFromXML(document, prefix); !base) return base;
    // The present radius is what a document without RADIUS falls back on. A stored radius of 3 at
    // 2 units per mm gives 3 mm; DIAMETER is read after it and so takes precedence.
    double radius = m_diameter / 2 * UnitsPerMm();
    document.GetData(prefix + "RADIUS", radius);
    if (radius > 0) m_diameter = 2 * radius / UnitsPerMm();
    document.GetData(prefix + "DIAMETER", m_diameter);
    int proposed = 0;
    document.GetData(prefix + "PROPOSED", proposed);
    m_proposed = proposed != 0;
    int transparency = 100;
    document.GetData(prefix + "TRANSPARENCY", transparency);
    m_transparency = std::clamp(transparency, 0, 100);
    // The tubes are built before EndDraw, because that starts the check of the plan.
    CreateSpline();
    EndDraw();
    // Comes last, so that no step of loading leaves the item marked as modified.
    SetModified(false);
    return {};
}

std::unique_ptr<UndoState> TNerve::SaveUndoState(int kind) {
    auto state = std::make_unique<State>();
    StoreUndoState(*state);
    // A conflict isn't part of the state: the plain colour is kept, and LoadUndoRedoState clears
    // m_collides to match.
    state->Color = state->OriginalColor;
    state->Diameter = m_diameter;
    state->Proposed = m_proposed;
    state->Transparency = m_transparency;
    // Undoing the creation thus brings back a hidden, deleted item.
    if (kind == 1) state->Visible = false, state->Deleted = true;  // before it was created
    return state;
}

bool TNerve::LoadUndoRedoState(const UndoState& saved) {
    const auto* const state = dynamic_cast<const State*>(&saved);
    // A state of another kind is turned down before anything has changed.
    if (!state) return false;
    RestoreUndoState(*state);
    // The restored colour is the plain one. If the flag stayed set, SetInCollision(true) would
    // return early and the canal wouldn't take the colour of conflicts again.
    m_collides = false;
    m_diameter = state->Diameter;
    m_proposed = state->Proposed;
    m_transparency = state->Transparency;
    // Needs the restored points and diameter, so it follows them.
    CreateSpline();
    PointsChanged();
    if (IsDeleted() && IsDrawing()) {
        Host().Items3D()->SetMode(0);  // the tool would draw on
        EndDraw();
    }
    PlanStep::Follow(Host(), this);
    return true;
}
