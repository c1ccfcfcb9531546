/*
 * Builds a dental implant's bodies from its catalogue record, its prosthetic parts and the
 * settings, and keeps them together as it moves. m_implant holds the plan's values; m_parts, the
 * two centre lines and the zone are derived from it, and Rebuild() discards and remakes them.
 * Setters therefore change m_implant first and rebuild only once Body exists. Each pose change
 * ends in SetPose(), which lets TPin take the pose and then has PlaceParts() line up the parts and
 * lines with it.
 */
#include "VexelView/items/TImplant.h"

#include "VexelView/items/Shapes.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/xInfoOverlayManager.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

using namespace views;

TImplant::TImplant(PlannerHost& host) : TPin(host) {
    SetType(_IMPLANT_OBJECT);
    SetOriginalColor(ReadColorSetting("Implant", "Color", Qt::green));
    SetInfoVisibility(ReadIntegerSetting("Implant", "ShowImplantInfo", 1) == 1);
}

// The name is read back through GetName(), so the record holds what TPin made of it.
void TImplant::SetName(const QString& name) {
    TPin::SetName(name);
    m_implant.Info.name = GetName().toStdString();  // which outlives a change of the catalogue's entry
}

void TImplant::SetImplantInfo(const TImplantInfo& info) {
    // The shortcut needs a body and a guid: before the implant is drawn, or for records without a
    // guid, the info is taken each time.
    if (Body && !info.guid.empty() && info.guid == m_implant.Info.guid) return;
    m_implant.Info = info;
    // A tip width set for the former record must not carry over; 0 lets MakeMesh() derive it from
    // the new diameter.
    m_implant.ApexDiameter = 0;
    if (!info.name.empty()) SetName(QString::fromStdString(info.name));
    if (info.color) SetOriginalColor(QColor(QRgb(info.color)));
    if (!Body) return;
    // Read before Rebuild(), because a body of another height has its top elsewhere relative to
    // the origin. Moving the top back afterwards keeps the platform in place.
    const VolumePoint top = GetTopOfImplantPoint();
    Rebuild();
    SetTopOfImplant(top);
}

void TImplant::SetMesh(ItemMeshPtr mesh) {
    // From here on the mesh decides the shape: MakeMesh() returns it as it is, and SetDiameter()
    // and SetLength() do nothing.
    m_implant.Info.mesh = std::move(mesh);
    if (Body) Rebuild();
}

ItemMeshPtr TImplant::MakeMesh() const {
    const TImplantInfo& info = m_implant.Info;
    if (info.mesh) return info.mesh;
    // A record without sizes still gets a shape, 4 mm wide and 10 mm long, with a tip of 0.66 * 4
    // = 2.64 mm. The record itself stays unchanged.
    const double diameter = info.diameter > 0 ? info.diameter : 4, length = info.length > 0 ? info.length : 10;
    return shapes::Implant(diameter, length, m_implant.ApexDiameter > 0 ? m_implant.ApexDiameter : 0.66 * diameter);
}

void TImplant::CreateImplantAt3DPoint(const VolumePoint& platform, const VolumeVector& axis) {
    InitVtkHandle(platform, axis, Pose().Up);
    // The body was built with its origin on the platform point. Only now that it exists can its
    // top be measured and shifted there.
    SetTopOfImplant(platform);
    EndDraw();
}

// Sizes.

void TImplant::SetDiameter(double diameter, double apex) {
    if (m_implant.Info.mesh || diameter <= 0) return;
    // Without a figure of its own the tip grows as the rest does.
    if (apex < 0 && m_implant.ApexDiameter > 0) apex = m_implant.ApexDiameter + diameter - m_implant.Info.diameter;
    // Overwritten only after the tip was worked out, which needs the old diameter. Going from 4 to
    // 5 mm with a tip of 3 gives 3 + 5 - 4 = 4 mm.
    m_implant.Info.diameter = diameter;
    // A negative apex, the default, becomes 0 when no tip width was set before, so the tip stays
    // at 0.66 of the diameter.
    m_implant.ApexDiameter = std::max(0., apex);
    if (Body) Rebuild();
}

void TImplant::SetLength(double length) {
    if (m_implant.Info.mesh || length <= 0) return;
    m_implant.Info.length = length;
    if (!Body) return;
    const VolumePoint top = GetTopOfImplantPoint();
    Rebuild();
    SetTopOfImplant(top);
}

// Parts.

void TImplant::SetPartInfo(TObjectType part, const TAbutmentInfo& info) {
    if (info.IsEmpty()) {
        m_implant.Parts.erase(part);
    } else {
        // This creates an empty slot for a new part. Its guid is empty, so the test below can't
        // mistake it for the record coming in.
        Part& slot = m_implant.Parts[part];
        if (!info.guid.empty() && info.guid == slot.Info.guid) return;
        // The whole slot is replaced, so a part that was hidden shows again once it gets another
        // record.
        slot = {info, true};
    }
    SetModified(true);
    if (Body) Rebuild();
}

TAbutmentInfo TImplant::GetPartInfo(TObjectType part) const {
    const auto found = m_implant.Parts.find(part);
    return found == m_implant.Parts.end() ? TAbutmentInfo{} : found->second.Info;
}

void TImplant::SetPartVisibility(bool visible, TObjectType part) {
    // The implant and its sleeve have no entry in Parts and keep their visibility elsewhere.
    if (part == _IMPLANT_OBJECT) return SetVisible(visible);
    if (part == _SLEEVE_OBJECT) return SetSleeveVisibility(visible);
    const auto found = m_implant.Parts.find(part);
    if (found == m_implant.Parts.end()) return;
    // The part's own wish is stored even while the implant is hidden; SetVisible() combines the
    // two when the implant returns.
    found->second.Visible = visible;
    if (TPolyObjectVTK* const body = GetPartPolyObject(part)) body->SetVisibility(visible && IsVisible());
    // Hiding or showing the abutment changes GetProstheticAxis(), so the upper centre line has to
    // be laid anew.
    if (Body) PlaceParts();
    Host().SetIsSceneChanged();
}

bool TImplant::GetPartVisibility(TObjectType part) const {
    if (part == _IMPLANT_OBJECT) return IsVisible();
    if (part == _SLEEVE_OBJECT) return GetSleeveVisibility();
    const auto found = m_implant.Parts.find(part);
    return found != m_implant.Parts.end() && found->second.Visible;
}

TPolyObjectVTK* TImplant::GetPartPolyObject(TObjectType part) const {
    const auto found = m_parts.find(part);
    return found == m_parts.end() ? nullptr : found->second.get();
}

VolumeVector TImplant::GetProstheticAxis() const {
    if (!GetPartVisibility(_ABUTMENT_OBJECT)) return Pose().Axis;  // what isn't shown doesn't lean
    const TAbutmentInfo abutment = GetPartInfo(_ABUTMENT_OBJECT);
    // The lean comes first, the turn about the implant's axis second; the other way round, the
    // turn would leave the axis as it was. With an angle of 15 and a rotationZ of 90, the result
    // leans 15 degrees, a quarter turn round from the third direction's lean.
    VolumeVector axis = Rotated(Pose().Axis, abutment.angle * M_PI / 180, Pose().Third());
    return Rotated(axis, abutment.rotationZ * M_PI / 180, Pose().Axis);
}

void TImplant::RotateAroundProsthetic(double radians) {
    // The angle is absolute, so only the difference is turned: at 0.2 radians, a call with 0.5
    // turns by 0.3. Repeating a call changes nothing.
    RotateImplantFi(radians - m_implant.ProstheticRotation, GetProstheticAxis(), TurnAbout::Top);
    m_implant.ProstheticRotation = radians;
}

/// Abutments are orange, what only serves the laboratory is grey.
static QColor PartColor(TObjectType part, const TAbutmentInfo& info) {
    // A colour of 0 in the record means none was given, and the choice falls to the part's type.
    if (info.color) return QColor(QRgb(info.color));
    if (part == _IMPLANT_ANALOG_OBJECT) return QColor(150, 160, 170);
    return ReadColorSetting("Implant", part == _ABUTMENT_OBJECT ? "Abutment_Color" : "HealingCap_Color",
                            QColor(255, 170, 0));
}

void TImplant::Rebuild() {
    m_parts.clear();
    for (const auto& [type, part] : m_implant.Parts) {
        // Only parts without a mesh of their own use this width. An implant of 3 mm still gets an
        // abutment 3.5 mm wide.
        const double width = std::max(3.5, m_implant.Info.diameter);
        auto body = MakePart(part.Info.mesh ? part.Info.mesh : shapes::Abutment(width, 7, part.Info.angle),
                             PartColor(type, part.Info));
        body->SetVisibility(part.Visible && IsVisible());
        body->SetMeshMode(false);
        // Bodies() leaves the abutment out, so a later SetTransparency() on the implant doesn't
        // alter this value.
        if (type == _ABUTMENT_OBJECT) body->SetTransparency(100);
        m_parts[type] = std::move(body);
    }
    m_zone.reset();
    m_topLine.reset();
    m_axisLine.reset();
    const ItemMeshPtr mesh = MakeMesh();
    // Measured on the mesh instead of read from the record, so that zone and axis line also fit
    // library meshes, whose sizes may differ from the record's.
    const double height = mesh->Height(), width = mesh->Bounds().max.x - mesh->Bounds().min.x;
    if (ReadIntegerSetting("Implant", "Security_Zone_Visible", 1) == 1) {
        const double margin = ReadFloatSetting("Implant", "Security_Zone_Size", 1.5);
        m_zone = MakePart(shapes::SafetyZone(width, height, height - m_implant.Info.connectorHeight, margin),
                          ReadColorSetting("Implant", "Security_Zone_Color", QColor(170, 255, 127)));
        m_zone->SetTransparency(ReadIntegerSetting("Implant", "Security_Zone_Transparency", 20));
        // The zone encloses the implant and would otherwise take the picks meant for the body
        // inside.
        m_zone->SetPickable(false);
        m_zone->SetMeshMode(false);
    }
    // Makes a rod between two heights in millimetres along the axis, with its thickness from the
    // settings. It has no pose yet; PlaceParts() gives it one.
    const auto line = [&](const char* key, double width_mm, double from, double to) {
        auto body =
            std::make_unique<TPolyObjectVTK>(shapes::Cylinder(ReadFloatSetting("Implant", key, width_mm), from, to, 12),
                                             UnitsPerMm(), TPolyObjectVTK::InSlices::Axis);
        body->SetVisibility(IsVisible());
        return body;
    };
    const double reach = ReadIntegerSetting("Implant", "Centerline_Height", 30);
    // Zero is the platform for both rods: this one rises from it by the height in the settings,
    // the next runs down through the implant's full height.
    m_topLine = line("Top_Centerline_Thickness", 1, 0, reach);
    m_axisLine = line("Centerline_Thickness", 0.5, -height, 0);
    TPin::Rebuild();
}

void TImplant::PlaceParts() {
    const double connector = m_implant.Info.connectorHeight;
    for (const auto& [type, body] : m_parts) {
        // Only the abutment sinks deeper, by its connection height. With a connector of 2 and a
        // connection height of 1 it is placed at -3, other parts at -2.
        const double sinks = type == _ABUTMENT_OBJECT ? GetPartInfo(type).connectionHeight : 0;
        PlaceOnAxis(body.get(), -connector - sinks);
        const double turn = GetPartInfo(type).rotationZ;
        if (turn != 0) {
            ItemPose pose = body->Pose();
            // Turns about the part's own axis through its own position, so the part doesn't shift.
            // The angle is the one GetProstheticAxis() uses, which keeps body and line in
            // agreement.
            pose.Turn(turn * M_PI / 180, pose.Axis, pose.Position);
            body->SetPose(pose);
        }
    }
    if (m_axisLine) PlaceOnAxis(m_axisLine.get(), 0);
    if (m_topLine) {
        const VolumeVector axis = GetProstheticAxis();
        // Starts at the top of the implant but follows the abutment, so it departs from the
        // implant's axis when a shown abutment is angled.
        m_topLine->SetPose(ItemPose::From(GetTopOfImplantPoint(), axis, Pose().Up));
    }
}

void TImplant::SetPose(const ItemPose& pose) {
    // Must come first, as PlaceParts() reads the new pose.
    TPin::SetPose(pose);
    PlaceParts();
}

// Views and look.

void TImplant::SetVisible(bool on) {
    TPin::SetVisible(on);
    // Hiding the implant leaves the parts' own flags alone, so a part hidden by itself stays
    // hidden when the implant is shown again.
    for (const auto& [type, body] : m_parts) body->SetVisibility(on && m_implant.Parts[type].Visible);
    for (TPolyObjectVTK* const line : {m_topLine.get(), m_axisLine.get()}) {
        if (line) line->SetVisibility(on);
    }
}

std::vector<TPolyObjectVTK*> TImplant::Bodies() const {
    std::vector<TPolyObjectVTK*> bodies = TPin::Bodies();
    for (const auto& [type, body] : m_parts) {
        if (type != _ABUTMENT_OBJECT) bodies.push_back(body.get());
    }
    // Both lines are null until Rebuild() has run, so callers have to check each pointer, as
    // SetTransparency() does.
    bodies.insert(bodies.end(), {m_topLine.get(), m_axisLine.get()});
    return bodies;
}

bool TImplant::IsBoneDensity() const {
    const auto* const plan = dynamic_cast<const TItem3DCollection*>(Host().Items3D());
    return plan && plan->Bone && plan->Bone->IsShown();
}

void TImplant::SetColorOn3D(const QColor& color) {
    TPin::SetColorOn3D(color);
    // The lines follow selection and conflict colours too, since these also arrive here.
    // Prosthetic parts keep their own colour.
    for (TPolyObjectVTK* const line : {m_topLine.get(), m_axisLine.get()}) {
        if (line) line->SetColor(color);
    }
}

void TImplant::OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) {
    TPin::OnViewWidgetEvent(view, event);
    for (const auto& [type, body] : m_parts) body->OnViewWidgetEvent(view, event);
    // The axis belongs to the slices that show the implant.
    const bool lines = Is3DLike(view->GetImageType()) || IsVisibleOnView(view);
    // In a slice that doesn't show the implant, the lines receive Hidden in place of the actual
    // event.
    for (TPolyObjectVTK* const line : {m_topLine.get(), m_axisLine.get()}) {
        if (line) line->OnViewWidgetEvent(view, lines ? event : TViewEvent::Hidden);
    }
    const auto* const plan = dynamic_cast<const TItem3DCollection*>(Host().Items3D());
    auto* const widget = dynamic_cast<xViewWidgetBase*>(view);
    if (plan && widget) plan->InfoOverlay().OnViewWidgetEvent(widget, event);
}

int TImplant::ContainsProp(const vtkProp* prop) const {
    // The result tells what was hit: 2 for a centre line and the table's numbers for three of the
    // parts. Anything else is left to TPin.
    for (const TPolyObjectVTK* const line : {m_topLine.get(), m_axisLine.get()}) {
        if (line && line->ContainsProp(prop)) return 2;
    }
    const std::pair<TObjectType, int> codes[] = {
        {_ABUTMENT_OBJECT, 3}, {_PRIMARY_SCAN_ABUTMENT_OBJECT, 4}, {_SECONDARY_ABUTMENT_OBJECT, 7}};
    for (const auto& [type, code] : codes) {
        const TPolyObjectVTK* const body = GetPartPolyObject(type);
        if (body && body->ContainsProp(prop)) return code;
    }
    return TPin::ContainsProp(prop);
}

std::string TImplant::GetStdInfoString() const {
    const TImplantInfo& info = m_implant.Info;
    QStringList lines{GetName()};
    // Without manufacturer and model only the joining blank remains, which trimming removes, so no
    // empty line appears.
    const QString line = QString::fromStdString(info.manufacturerName + " " + info.modelName).trimmed();
    if (!line.isEmpty()) lines << line;
    lines << QString::fromUtf8("\u00d8 %1 x %2 mm").arg(info.diameter).arg(info.length);
    return lines.join('\n').toStdString();
}

QString TImplant::GetStandardInfoString() const {
    const TImplantInfo& info = m_implant.Info;
    // Library meshes go by their entry name, if they have one. Otherwise the sizes get one
    // decimal, such as "4.0 x 10.0".
    const QString size = info.mesh && !info.entryName.empty()
                             ? QString::fromStdString(info.entryName)
                             : QString("%1 x %2").arg(info.diameter, 0, 'f', 1).arg(info.length, 0, 'f', 1);
    return GetName() + QString::fromUtf8(" : \u2300") + size;
}
