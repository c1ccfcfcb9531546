/*
 * Gives plan items their common behaviour: a pose, a body that follows it, a look, conflict
 * colours and undo. m_pose is the authority on place and holds even without a body; SetBody()
 * hands it to a body made later. Moves and turns compute a new pose and pass it to the virtual
 * SetPose(), where derived items bring their further bodies along. Shape comes from the virtual
 * Rebuild(), which works from what Values() saves and SetValues() restores. Conflict colours
 * change only the current colour, so the original one can always be brought back.
 */
#include "VexelView/items/TItem3D.h"

#include <QUuid>

#include "VexelView/core/TRawData.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

TItem3D::~TItem3D() = default;

double TItem3D::UnitsPerMm() const {
    const TRawData* const volume = Host().Volume();
    // Without a volume a unit counts as a millimetre.
    return volume ? volume->ConvertScalar_mm_3D({1}).units : 1;
}

void TItem3D::SetBody(ItemMeshPtr mesh) {
    if (!mesh) {
        Body.reset();
        return;
    }
    if (Body) {
        // The existing object is kept and only its mesh exchanged, so a pointer from
        // GetPolyObjectVTK() survives this. A null mesh, in contrast, destroys the body.
        Body->SetMesh(std::move(mesh));
    } else {
        Body = std::make_unique<TPolyObjectVTK>(std::move(mesh), UnitsPerMm());
    }
    // A new body knows nothing of the item, so place, visibility, transparency and brightness are
    // handed over here. Colour isn't; that takes SetColorOn3D().
    Body->SetPose(m_pose);
    Body->SetVisibility(IsVisible());
    DressLike(*Body);
}

const QString& TItem3D::Id() const {
    // Made on first request and then kept, which is why m_id is mutable.
    if (m_id.isEmpty()) m_id = QUuid::createUuid().toString(QUuid::Id128);
    return m_id;
}

void TItem3D::InitVtkHandle(const VolumePoint& centre, const VolumeVector& axis, const VolumeVector& up) {
    // Called on the base on purpose: overrides would place bodies that Rebuild() is only about to
    // make.
    TItem3D::SetPose(ItemPose::From(centre, axis, up));
    Rebuild();
}

void TItem3D::OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) {
    if (Body) Body->OnViewWidgetEvent(view, event);
}
bool TItem3D::IsVisibleOnView(const IxPlannerView* view) const {
    return Body && Body->IsVisibleOnView(view);
}
int TItem3D::ContainsProp(const vtkProp* prop) const {
    return Body && Body->ContainsProp(prop);
}

double TItem3D::HitDistance(const xViewWidgetBase& view, int x, int y) const {
    // HUGE_VAL loses against any real distance, so hidden items drop out when the nearest hit is
    // sought.
    if (!Body || !IsVisible()) return HUGE_VAL;
    VolumePoint eye;
    VolumeVector ray;
    view.GetWorldPointRay(x, y, GetOrigin(), eye, ray);
    return Body->HitDistance(eye, ray);
}

// Place.

const ItemPose& TItem3D::Pose() const {
    return m_pose;
}

void TItem3D::SetPose(const ItemPose& pose) {
    m_pose = pose;
    if (Body) Body->SetPose(pose);
    SetModified(true);
}

void TItem3D::SetPosition(const VolumePoint& position) {
    ItemPose pose = Pose();
    // Goes through the virtual SetPose() with a changed copy, so that overrides see the move.
    pose.Position = position;
    SetPose(pose);
}

void TItem3D::GetDirections(VolumeVector& axis, VolumeVector& up, VolumeVector& third) const {
    axis = Pose().Axis, up = Pose().Up, third = Pose().Third();
}

VolumePoint TItem3D::GetTopOfImplantPoint() const {
    return Body ? Body->Top() : GetOrigin();
}
void TItem3D::SetTopOfImplant(const VolumePoint& top) {
    // Keeps the offset between origin and top. With the origin at height 10 and the top at 15, a
    // target of 20 puts the origin at 20 + (10 - 15) = 15. Without a body the offset is zero and
    // the origin itself goes there.
    SetPosition(top + (GetOrigin() - GetTopOfImplantPoint()));
}
void TItem3D::Move(const VolumeVector& delta) {
    SetPosition(GetOrigin() + delta);
}
void TItem3D::MoveDelta(const VolumeVector& direction, double mm) {
    // At 4 units per millimetre, a step of 2 mm moves the item by -8 units along a direction of
    // length one.
    Move(direction * (-mm * UnitsPerMm()));
}

std::optional<ObjectFrame> TItem3D::GetFrame() const {
    if (!Body) return std::nullopt;
    return ObjectFrame{GetOrigin(), {Pose().Axis, Pose().Up, Pose().Third()}};
}

void TItem3D::ApplyTransform(const std::array<double, 16>& m) {
    // Applies only the matrix's 3 x 3 part, row by row. Directions must not pick up the
    // translation, which sits in elements 3, 7 and 11 and is added to the origin alone.
    const auto turned = [&](const VolumeVector& v) {
        VolumeVector out;
        for (int row = 0; row < 3; ++row) {
            out.v[row] = m[4 * row] * v.v[0] + m[4 * row + 1] * v.v[1] + m[4 * row + 2] * v.v[2];
        }
        return out;
    };
    TObject3D::ApplyTransform(m);
    const VolumePoint origin = VolumePoint{{m[3], m[7], m[11]}} + turned(GetOrigin() - VolumePoint{});
    SetPose(ItemPose::From(origin, turned(Pose().Axis), turned(Pose().Up)));
}

void TItem3D::SetRotation(double degrees) {
    ItemPose pose = Pose();
    // Turns by the difference from the stored angle: from 30 to 45 degrees it is 15. The pivot is
    // the item's own position, so the origin stays.
    pose.Turn((degrees - m_rotation) * M_PI / 180, pose.Axis, pose.Position);
    m_rotation = degrees;
    SetPose(pose);
}

// Look.

void TItem3D::SetVisible(bool on) {
    TObject3D::SetVisible(on);
    if (Body) Body->SetVisibility(on);
    Host().SetIsSceneChanged();
}

void TItem3D::SetSelected(bool on) {
    // Comes first, since SetColorOn3D() asks IsSelected() for the shade.
    TObject3D::SetSelected(on);
    SetColorOn3D(GetColor());
}

void TItem3D::SetColor(const QColor& color) {
    // The original colour has to be set before SetColorOn3D(), which by default compares against
    // it to decide whether a mesh shows its own colours.
    SetOriginalColor(color);
    SetColorOn3D(color);
}

void TItem3D::SetColorOn3D(const QColor& color) {
    if (Body) {
        Body->SetShade(IsSelected() ? TPolyObjectVTK::Shade::Selected() : TPolyObjectVTK::Shade());
        Body->SetColor(color);
        // A coloured mesh is tinted over while the item has another colour than its own, so a
        // conflict shows on it as well.
        Body->SetTinted(!ShowsMeshColors(color));
    }
    Host().SetIsSceneChanged();
}

void TItem3D::DressLike(TPolyObjectVTK& body) const {
    body.SetTransparency(m_transparency);
    body.SetBrightness(m_brightness);
}

void TItem3D::SetTransparency(int percent) {
    m_transparency = std::clamp(percent, 0, 100);
    for (TPolyObjectVTK* const body : Bodies()) {
        // Bodies() may contain null pointers, for instance before the item is built.
        if (body) DressLike(*body);
    }
    Host().SetIsSceneChanged();
}

void TItem3D::SetBrightness(int percent) {
    m_brightness = std::clamp(percent, 0, 100);
    // DressLike() sets both values, so passing the unchanged transparency again spreads the new
    // brightness to all bodies.
    SetTransparency(m_transparency);
}

// Conflicts.

QString TItem3D::GetCollisionStatus() const {
    const std::pair<CollisionType, QString> lines[] = {
        {_NERVE_COLLISION, tr("Nerve collision")},        {_SLEEVE_COLLISION, tr("Sleeve collision")},
        {_IMPLANT_COLLISION, tr("Implant collision")},    {_ANATOMY_COLLISION, tr("Anatomy collision")},
        {_ZONE_COLLISION, tr("Security zone collision")}, {_GUIDE_OUTDATED, tr("Outdated")},
        {_OUTSIDE_IMAGES, tr("Outside the images")}};
    QStringList status;
    for (const auto& [type, text] : lines) {
        // The table sets the order of the lines. Flags 0x13 give "Nerve collision" and then
        // "Implant collision"; bits without an entry, such as _SLEEVE_CHANGED, add no line.
        if (m_collisions & type) status << text;
    }
    return status.join('\n');
}

void TItem3D::ResetCollisionColors() {
    // _NO_COLLISION is a bit of its own, not zero, and stays set beneath the others. Equality
    // therefore holds only while nothing has been added.
    if (m_collisions == _NO_COLLISION) return;
    m_collisions = _NO_COLLISION;
    // The base's method is named because the item's own SetColor() would also replace the original
    // colour.
    TObject3D::SetColor(GetOriginalColor());
    SetColorOn3D(GetOriginalColor());
}

void TItem3D::AddCollision(CollisionType type) {
    const auto differs = [own = GetOriginalColor()](const QColor& c) {
        // Adds up the differences of the three channels. For an item of (250, 5, 5), the default
        // (253, 0, 0) gives 3 + 5 + 5 = 13, too close at a limit of 19, so the next line takes
        // (100, 0, 0).
        return std::abs(c.red() - own.red()) + std::abs(c.green() - own.green()) + std::abs(c.blue() - own.blue()) > 19;
    };
    m_collisions |= type;
    QColor color = ReadColorSetting("Implant", "Collision_Color", QColor(253, 0, 0));
    if (!differs(color)) color = QColor(100, 0, 0);
    if (!differs(color)) color = QColor(255, 0, 0);
    // The conflict is already recorded above; only the repainting is spared.
    if (color == GetColor()) return;
    TObject3D::SetColor(color);
    SetColorOn3D(color);
}

// Undo.

struct TItem3D::State : Object3DState {
    ItemPose Pose;
    double Rotation = 0;
    int Transparency = 100;
    // Whatever the derived item's Values() returned. SetValues() has to cast it to exactly that
    // type.
    std::any Values;
};

std::unique_ptr<UndoState> TItem3D::SaveUndoState(int kind) {
    // An item without a body has nothing to restore, so callers must expect null.
    if (!Body) return nullptr;
    auto state = std::make_unique<State>();
    StoreUndoState(*state);
    state->Color = state->OriginalColor;  // conflicts are found anew
    state->Pose = Pose();
    state->Rotation = m_rotation;
    state->Transparency = m_transparency;
    state->Values = Values();
    if (kind == 1) state->Visible = false, state->Deleted = true, state->Enabled = true;  // before it was created
    return state;
}

bool TItem3D::LoadUndoRedoState(const UndoState& saved) {
    const auto* const state = dynamic_cast<const State*>(&saved);
    if (!state) return false;
    RestoreUndoState(*state);
    TItem3D::ResetCollisionColors();
    // Has to precede Rebuild(), which builds from these values.
    SetValues(state->Values);
    // Set directly, because the saved pose already contains this turn and SetRotation() would add
    // it again.
    m_rotation = state->Rotation;
    // The base's version only stores the pose and moves Body; the other bodies are about to be
    // replaced.
    TItem3D::SetPose(state->Pose);
    Rebuild();
    // Visibility and transparency follow Rebuild() so that they reach the newly made bodies.
    SetVisible(state->Visible);
    SetTransparency(state->Transparency);
    PlanStep::Follow(Host(), this);
    return true;
}
