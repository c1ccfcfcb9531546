/*
 * Builds a body from the plan record and keeps a sleeve, a guide and a model tool lined up on its
 * axis. Rebuild makes body and sleeve from m_plan, and SetPose carries the attached parts along
 * whenever the item moves; the turning methods end there too. Places along the axis are
 * millimetres above the top, which PlaceOnAxis converts to volume units. The Make methods hand out
 * a placed part without keeping it, while the Show methods store one as a member. Derived classes
 * adapt this through MakeMesh, SleeveTurn and ConnectorHeight.
 */
#include "VexelView/items/TPin.h"

#include <QFileInfo>

#include "VexelView/core/VectorMath.h"
#include "VexelView/items/Shapes.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/views/ViewPlane.h"
#include "foundation/settings/xIni.h"

using namespace views;

TPin::TPin(PlannerHost& host) : TItem3D(host) {
    SetType(_PIN_OBJECT);
    SetName("Pin3D");
    SetOriginalColor(QColor(159, 180, 200));
}
TPin::~TPin() = default;

void TPin::SetPinInfo(const TPinInfo& info) {
    m_plan.Pin = info;
    // The name is cut from the path of the mesh file: "pins/a.stl" gives "a.stl".
    if (info.fileName.empty()) {
        m_plan.Pin.fileName = QFileInfo(QString::fromStdString(info.stlFile)).fileName().toStdString();
    }
    if (!info.name.empty()) SetName(QString::fromStdString(info.name));
    SetOriginalColor(QColor(QRgb(info.color)));
    // Before there is a body, the record is only kept; a later Rebuild uses it.
    if (Body) Rebuild();
}

// A ready mesh wins over sizes. If either size is missing, both are looked up by the pin's name,
// and one that is still missing becomes 1.5 mm for the diameter or 20 mm for the length.
ItemMeshPtr TPin::MakeMesh() const {
    const TPinInfo& pin = m_plan.Pin;
    if (pin.mesh) return pin.mesh;
    double diameter = pin.diameter, length = pin.length;
    if (diameter <= 0 || length <= 0) getDiameterAndLength(pin.name, diameter, length);
    return shapes::Pin(diameter > 0 ? diameter : 1.5, length > 0 ? length : 20);
}

// The body comes first, because the sleeve isn't made without it and a pin's sleeve is placed by
// its height. Setting the same pose again at the end moves the other parts to where the new body
// needs them.
void TPin::Rebuild() {
    SetBody(MakeMesh());
    RebuildSleeve();
    SetColorOn3D(GetColor());
    SetPose(Pose());
}

// Place.

void TPin::SetPose(const ItemPose& pose) {
    // The base goes first: the parts below are placed from the pose and top point of the item.
    TItem3D::SetPose(pose);
    if (m_zone) m_zone->SetPose(pose);
    if (m_sleeve) PlaceSleeve(*m_sleeve);
    if (m_guide) PlaceOnAxis(m_guide.get(), SleeveBase());
    if (m_modelTool) PlaceOnAxis(m_modelTool.get(), -ConnectorHeight());
}

// Values are negative, below the top. For a pin with a body 20 mm high this is -20, so a sleeve
// distance of 25 ends up 5 mm above the top.
double TPin::SleeveBase() const {
    return GetType() == _PIN_OBJECT && Body ? -Body->Mesh().Height() : -ConnectorHeight();
}

void TPin::PlaceSleeve(TPolyObjectVTK& sleeve) const {
    PlaceOnAxis(&sleeve, SleeveBase() + m_plan.Sleeve.distanceFromImplant);
    if (SleeveTurn() == 0) return;
    ItemPose pose = sleeve.Pose();
    // Turning about the axis through the sleeve's own position changes its direction but doesn't
    // shift it.
    pose.Turn(SleeveTurn() * M_PI / 180, pose.Axis, pose.Position);
    sleeve.SetPose(pose);
}

// The part takes over the item's orientation, and only its position differs. At 2 units per mm,
// -20 puts it 40 units back along the axis from the top.
void TPin::PlaceOnAxis(TPolyObjectVTK* part, double mm) const {
    ItemPose pose = Pose();
    pose.Position = GetTopOfImplantPoint() + pose.Axis * (mm * UnitsPerMm());
    part->SetPose(pose);
}

VolumePoint TPin::GetRotateOrigin(TurnAbout end) const {
    // Without a body there are no ends to turn about, so the item's origin serves for both.
    return !Body ? GetOrigin() : end == TurnAbout::Top ? Body->Top() : Body->Bottom();
}

void TPin::RotateImplantFi(double radians, const VolumeVector& axis, TurnAbout end) {
    ItemPose pose = Pose();
    pose.Turn(radians, axis, GetRotateOrigin(end));
    SetPose(pose);
}

// Takes from both points, seen from the fixed end, the part that runs along the axis, then
// measures the signed angle between the rest. About the z axis, going from the x to the y
// direction gives +90 degrees, and the way back -90.
void TPin::Rotate(const VolumePoint& from, const VolumePoint& to, const VolumeVector& axis, TurnAbout end) {
    const VolumeVector n = Unit(axis), a = from - GetRotateOrigin(end), b = to - GetRotateOrigin(end);
    const VolumeVector p = a - n * Dot(a, n), q = b - n * Dot(b, n);
    // A point on the axis has no direction around it, so the drag is ignored.
    if (Length(p) < 1e-6 || Length(q) < 1e-6) return;
    RotateImplantFi(std::atan2(Dot(Cross(p, q), n), Dot(p, q)), n, end);
}

void TPin::RotateNormal(const VolumePoint& target, TurnAbout end) {
    const VolumePoint origin = GetRotateOrigin(end);
    // A target at the fixed end gives no direction to point in.
    if (Length(target - origin) < 1e-6) return;
    // From the top the body points away from the target, from the bottom towards it.
    const VolumeVector wanted = Unit(end == TurnAbout::Top ? origin - target : target - origin), axis = Pose().Axis;
    // The cross product vanishes when the axis already points the wanted way or exactly opposite.
    // Up then serves as the axis to turn about, which matters for the half turn.
    const VolumeVector about = Length(Cross(axis, wanted)) > 1e-9 ? Cross(axis, wanted) : Pose().Up;
    // Rounding can push the product of two unit vectors just past 1, where acos would give NaN;
    // hence the clamp.
    RotateImplantFi(std::acos(std::clamp(Dot(axis, wanted), -1., 1.)), about, end);
}

void TPin::GetRotatePoints(VolumePoint& bottom, VolumePoint& top, bool beyond) const {
    // Both handles move outwards by 5 mm, which is 10 units at 2 units per mm.
    const VolumeVector further = Pose().Axis * (beyond ? 5 * UnitsPerMm() : 0);
    bottom = GetRotateOrigin(TurnAbout::Bottom) - further;
    top = GetRotateOrigin(TurnAbout::Top) + further;
}

// The sleeve.

std::unique_ptr<TPolyObjectVTK> TPin::MakePart(ItemMeshPtr mesh, const QColor& color) const {
    // The part has no place yet: the caller has to put it on the axis.
    auto part = std::make_unique<TPolyObjectVTK>(std::move(mesh), UnitsPerMm());
    part->SetColor(color);
    DressLike(*part);
    part->SetVisibility(IsVisible());
    return part;
}

void TPin::RebuildSleeve() {
    // A hidden sleeve is dropped rather than made invisible, so GetSleevePolyObject gives null for
    // it.
    m_sleeve = m_plan.SleeveVisible ? MakeSleeve() : nullptr;
    if (m_sleeve) Host().SetIsSceneChanged();
}

// Doesn't look at SleeveVisible, so a sleeve can also be had while it is hidden. A mesh in the
// record is preferred to a shape computed from the sizes.
std::unique_ptr<TPolyObjectVTK> TPin::MakeSleeve() const {
    if (!Body || !m_plan.Sleeve.HasSizes()) return nullptr;
    const TSleeveInfo& info = m_plan.Sleeve;
    auto sleeve = MakePart(
        info.mesh ? info.mesh : shapes::Sleeve(info.dExternal, info.dInternal, info.lSleeve, info.lLip, info.dHexagon),
        ReadColorSetting("Sleeves", "Color", QColor(0, 170, 0)));
    sleeve->SetMeshMode(false);
    PlaceSleeve(*sleeve);
    return sleeve;
}

void TPin::SetSleeveParameters(const TSleeveInfo& info) {
    m_plan.Sleeve = info;
    // Works on the kept copy, not the caller's record, and before the rebuild, which asks for the
    // sizes.
    m_plan.Sleeve.Measure();
    SetModified(true);
    RebuildSleeve();
}

QString TPin::GetSleeveParameters(TSleeveInfo& info) const {
    info = m_plan.Sleeve;
    // An external diameter of 5 reads "5.00 mm; ".
    const auto value = [](float mm) { return QString("%1 mm; ").arg(double(mm), 4, 'f', 2); };
    return tr("D(ext): ") + value(info.dExternal) + tr("D(int): ") + value(info.dInternal) + tr("L(sl): ") +
           value(info.lSleeve);
}

// A name that contains "unassign", in upper or lower case, stands for no choice even when the
// record has sizes.
bool TPin::HasSleeve() const {
    return m_plan.Sleeve.HasSizes() && !getSleeveName().contains("unassign", Qt::CaseInsensitive);
}

double TPin::SleeveChange() const {
    const TSleeveInfo& info = m_plan.Sleeve;
    // A distance of 6 with an original of 4 gives 2. A negative original gives 0, and so does a
    // difference below 0.0001, which may be mere float rounding.
    const double change = double(info.distanceFromImplant) - double(info.originalDistanceFromImplant);
    // With drill lengths the distance follows from the drill.
    return !info.drillSizes.empty() || info.originalDistanceFromImplant < 0 || std::abs(change) < 1e-4 ? 0 : change;
}

void TPin::SetSleeveVisibility(bool visible) {
    if (visible == m_plan.SleeveVisible) return;
    m_plan.SleeveVisible = visible;
    RebuildSleeve();
}

void TPin::ShowGuide(bool show, solids::GuidePart part) {
    m_guide = show ? MakeGuide(part) : nullptr;
    Host().SetIsSceneChanged();
}

std::unique_ptr<TPolyObjectVTK> TPin::MakeGuide(solids::GuidePart part) const {
    // A guide needs a sleeve that was really chosen, whereas MakeModelTool makes do with the body.
    if (!Body || !HasSleeve()) return nullptr;
    const bool pin = GetType() == _PIN_OBJECT;
    const double diameter = pin ? ReadFloatSetting("Guides", "PIN_SLEEVE_SUPPORT_DIAMETER", 5)
                                : ReadFloatSetting("Guides", "IMPLANT_SLEEVE_SUPPORT_DIAMETER", 10);
    const solids::GuideShape shape{diameter, 40, ReadFloatSetting("Guides", "Tolerance", 0.12), pin};
    ItemMeshPtr mesh = solids::Guide(m_plan.Sleeve, shape, part);
    if (!mesh) return nullptr;
    auto guide = MakePart(std::move(mesh), ReadColorSetting("Guides", "Support_Color", QColor(0, 170, 255)));
    // Has to be the same base as in SetPose, or the guide would jump when the item is next moved.
    PlaceOnAxis(guide.get(), SleeveBase());
    return guide;
}

void TPin::ShowModelTool(bool show, solids::ModelPart part) {
    m_modelTool = show ? MakeModelTool(part) : nullptr;
    Host().SetIsSceneChanged();
}

std::unique_ptr<TPolyObjectVTK> TPin::MakeModelTool(solids::ModelPart part) const {
    if (!Body) return nullptr;
    const double tolerance = ReadFloatSetting("ModelTools", "Tolerance", 0.12);
    ItemMeshPtr mesh = solids::ModelTool(m_plan.Model, tolerance, GetType() == _PIN_OBJECT, part);
    if (!mesh) return nullptr;
    auto tool = MakePart(std::move(mesh), ReadColorSetting("ModelTools", "Color", QColor(0, 0, 255)));
    // SetPose uses this height as well; the two have to agree.
    PlaceOnAxis(tool.get(), -ConnectorHeight());
    return tool;
}

void TPin::SetModelInfo(const TModelInfo& info) {
    m_plan.Model = info;
    SetModified(true);
    // A tool on display still has the shape of the former record, so it is made anew.
    if (m_modelTool) ShowModelTool(true);
}

// Views and look.

void TPin::OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) {
    TItem3D::OnViewWidgetEvent(view, event);
    for (TPolyObjectVTK* const part : Attached()) {
        if (part) part->OnViewWidgetEvent(view, event);
    }
}

// Tells which part was hit: 1 the body, 5 the sleeve, 6 the zone around it, and 0 none of these.
// Guide and model tool aren't asked, so a hit on them gives 0 here.
int TPin::ContainsProp(const vtkProp* prop) const {
    if (TItem3D::ContainsProp(prop)) return 1;
    if (m_sleeve && m_sleeve->ContainsProp(prop)) return 5;
    return m_zone && m_zone->ContainsProp(prop) ? 6 : 0;
}

void TPin::SetVisible(bool on) {
    TItem3D::SetVisible(on);
    // Reaches the parts that exist now; MakePart gives later ones the visibility of the item.
    for (TPolyObjectVTK* const part : Attached()) {
        if (part) part->SetVisibility(on);
    }
}

// Leaves out the zone, unlike Attached. Entries are null for parts that don't exist, so callers
// have to check them.
std::vector<TPolyObjectVTK*> TPin::Bodies() const {
    return {Body.get(), m_sleeve.get(), m_guide.get(), m_modelTool.get()};
}
