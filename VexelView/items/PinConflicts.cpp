// What an implant or pin comes too close to.
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/items/TPin.h"
#include "VexelView/items/TSurface.h"
#include "foundation/settings/xIni.h"

// Missing or hidden parts touch nothing; the mesh test runs only when both are there and visible.
static bool Touch(const TPolyObjectVTK* a, const TPolyObjectVTK* b) {
    return a && b && a->GetVisibility() && b->GetVisibility() && a->CollisionDetection(*b);
}

// Marks both partners, so each pair needs checking only once.
bool TPin::CheckCollision(TPin& other) {
    const TPolyObjectVTK *const body = Body.get(), *const theirs = other.Body.get();
    if (!body || !theirs || !IsVisible() || !other.IsVisible()) return false;
    const auto mark = [&](CollisionType type) {
        AddCollision(type);
        other.AddCollision(type);
        return true;
    };
    bool found = false;
    // Contact of the bodies outranks contact of the zones: a pair gets one of these two marks, not
    // both. Sleeves are tested separately and can add theirs to either.
    if (Touch(body, theirs)) {
        found = mark(_IMPLANT_COLLISION);
    } else if (Touch(m_zone.get(), other.m_zone.get()) || Touch(m_zone.get(), theirs) ||
               Touch(other.m_zone.get(), body)) {
        found = mark(_ZONE_COLLISION);
    }
    if (Touch(m_sleeve.get(), other.m_sleeve.get())) {
        found = mark(_SLEEVE_COLLISION);
        for (TPin* const pin : {this, &other}) {
            pin->m_sleeveCollision = true;
            pin->m_sleeve->SetColor(GetColor());
        }
    }
    return found;
}

// The cheap conditions come first. They also guard SleeveHits, which uses the sleeve and the mesh
// of the scan without checking them.
bool TPin::CheckCollision(const TSurface& scan) {
    // A hidden scan counts, too: the sleeve has to lie on the patient, not on the picture.
    if (!Body || !m_sleeve || !scan.GetPolyObjectVTK() || !IsVisible() || !SleeveHits(scan)) return false;
    m_sleeveCollision = true;
    AddCollision(_ANATOMY_COLLISION);
    m_sleeve->SetColor(GetColor());
    return true;
}

bool TPin::SleeveHits(const TSurface& scan) const {
    return m_sleeve->CollisionDetection(*scan.GetPolyObjectVTK());
}

// Tested against the warning tube around the nerve, whereas DistanceToCanal measures to the
// nerve's own mesh.
bool TPin::CheckObjectCollision(TNerve& nerve) {
    const TPolyObjectVTK* const canal = nerve.WarningTube();
    if (!Body || !canal || !IsVisible() || !nerve.IsVisible() || !Body->CollisionDetection(*canal)) return false;
    AddCollision(_NERVE_COLLISION);
    nerve.SetInCollision(true);
    return true;
}

bool TPin::CheckOutside() {
    const TRawData* const volume = Host().Volume();
    if (!Body || !IsVisible() || !volume) return false;
    const auto isOutside = [extent = volume->Get3DDims()](const VolumePoint& end) {
        // Both borders still count as inside: with an extent of 512, an end at 0 or 512 passes,
        // one at -0.1 or 512.1 doesn't.
        for (int axis = 0; axis < 3; ++axis)
            if (end.v[axis] < 0 || end.v[axis] > extent[axis]) return true;
        return false;
    };
    // A pin's head may: it lies in front of the bone.
    const bool isHeadFree = GetType() == _PIN_OBJECT || !isOutside(GetRotateOrigin(TurnAbout::Top));
    if (isHeadFree && !isOutside(GetRotateOrigin(TurnAbout::Bottom))) return false;
    AddCollision(_OUTSIDE_IMAGES);
    return true;
}

// Has to run before a new round of checks. Otherwise a sleeve flag from the last round would keep
// MarkSleeveChange from colouring the sleeve.
void TPin::ResetCollisionColors() {
    TItem3D::ResetCollisionColors();
    m_sleeveCollision = false;
    if (m_sleeve) {
        m_sleeve->SetColor(ReadColorSetting("Sleeves", "Color", QColor(0, 170, 0)));
    }
}

QString TPin::GetCollisionStatus() const {
    QStringList status(TItem3D::GetCollisionStatus());
    // An empty status from the base class would otherwise become a blank first line.
    status.removeAll(QString());
    if (m_canal == KnownCanal::None) status << tr("Nerve not checked");
    if (m_canal == KnownCanal::Proposed) status << tr("Nerve not confirmed");
    if (LacksSleeveSizes()) status << tr("Sleeve Parameters are not set!");
    // Only the plus has to be added, as negative numbers bring their sign: 0.5 gives "+0.5mm",
    // -0.5 gives "-0.5mm".
    if (const double change = SleeveChange(); m_sleeve && change != 0)
        status << tr("Sleeve Changed") + (change > 0 ? " +" : " ") + QString::number(change, 'g', 6) + "mm";
    return status.join('\n');
}

void TPin::MarkSleeveChange() {
    if (!m_sleeve || SleeveChange() == 0) return;
    MarkFinding(_SLEEVE_CHANGED);
    // The colour of a collision outranks the yellow of a change, so this belongs after the
    // collision checks.
    if (!m_sleeveCollision) m_sleeve->SetColor(QColor(255, 255, 0));
}

// Gives 0 also when the body or the nerve's mesh is missing, so 0 alone doesn't prove contact.
double TPin::DistanceToCanal(const TNerve& nerve) const {
    return Body && nerve.GetPolyObject() ? Body->Distance_mm(*nerve.GetPolyObject()) : 0;
}
