/*
 * Records the state of the items that a design was made of, and later finds what in the plan no
 * longer agrees with it. Present picks the items that count, See measures one of them, and
 * Describe joins the measurements with id, name and uses. To compare, Changes reads the record
 * from its text, gets from Back how the plan has been turned since, and lets Compare measure the
 * present items in the older frame. MarkOutdated and MayLeave build on Changes and turn its answer
 * into marks or a question. Without a volume nothing is compared.
 */
#include "VexelView/items/PlanSources.h"

#include <vtkMatrix4x4.h>

#include <QCoreApplication>
#include <cmath>
#include <limits>
#include <map>

#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/JawOfImplant.h"
#include "VexelView/items/MeshSum.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/views/ViewPlane.h"

namespace {

using Matrix = std::array<double, 16>;
constexpr Matrix Unmoved{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

/// From where the plan lies now to where it lay then.
Matrix Back(const TRawData& volume, const Matrix& then) {
    Matrix now, back;
    vtkMatrix4x4::Invert(StudyPlace::Of(volume).Plan().data(), now.data());
    // The product first undoes the present transform, then applies the old one. If both are equal,
    // the exact identity is returned instead, so rounding in the inversion can't move anything.
    vtkMatrix4x4::Multiply4x4(then.data(), now.data(), back.data());
    return then == StudyPlace::Of(volume).Plan() ? Unmoved : back;
}

// `place` is the fourth coordinate: 1 for points, which the shift moves, and 0 for directions,
// which are only turned. With a shift of 5 along x, the point (1, 2, 3) becomes (6, 2, 3), while
// the direction (1, 2, 3) stays.
void Append(std::vector<double>& to, const double* v, const Matrix& by, double place) {
    const double from[]{v[0], v[1], v[2], place};
    double moved[4];
    vtkMatrix4x4::MultiplyPoint(by.data(), from, moved);
    to.insert(to.end(), moved, moved + 3);
}

void AppendSleeve(std::vector<double>& to, const TSleeveInfo& sleeve) {
    // The values carry no names, only their order. Another order would no longer line up with
    // records made before.
    for (const float size : {sleeve.dExternal, sleeve.dInternal, sleeve.dHexagon, sleeve.lSleeve, sleeve.lLip,
                             sleeve.lCut, sleeve.distanceFromImplant, sleeve.rotationAll, sleeve.rotationCut})
        to.push_back(size);
    to.push_back(sleeve.connectionIndex);
}

// The order of the values matters here as well: the axis comes first in the directions, and
// IsForUpper reads its third value. `uses` limits what is measured, and `back` brings places and
// directions into the older frame.
plan::Seen See(const TItem3D& item, const TRawData& volume, const Matrix& back, unsigned uses) {
    plan::Seen seen;
    if (uses & plan::Place) {
        const ItemPose& pose = item.Pose();
        for (const VolumeVector& direction : {pose.Axis, pose.Up}) Append(seen.directions, direction.v, back, 0);
        Append(seen.lengths, volume.Convert3D_mm(pose.Position).data(), back, 1);
    }
    const auto* const pin = dynamic_cast<const TPin*>(&item);
    if (!pin) {
        // A surface is known by the sum of its mesh, and nothing after this applies to it. The
        // item must have a body, which Present and Of make sure of.
        if (uses & plan::Shape) seen.mesh = MeshSum(item.GetPolyObjectVTK()->SharedMesh());
        return seen;
    }
    if (uses & plan::Sleeve) AppendSleeve(seen.lengths, pin->SleeveInfo());
    if (uses & plan::Shape) {
        const auto* const implant = dynamic_cast<const TImplant*>(pin);
        seen.lengths.push_back(implant ? implant->Diameter() : pin->GetPinInfo().diameter);
        seen.lengths.push_back(implant ? implant->Length() : pin->GetPinInfo().length);
    }
    if (uses & plan::Lean) Append(seen.directions, pin->GetProstheticAxis().v, back, 0);
    return seen;
}

bool IsSurface(const TItem3D* item) {
    return dynamic_cast<const TSurface*>(item) != nullptr;
}

// Deleted items, items without a body and tooth markers are left out. Hidden ones stay in.
std::vector<const TItem3D*> Present(const TObject3DCollection& plan) {
    std::vector<const TItem3D*> present;
    for (const TObject3D* const object : plan.AllItems())
        if (const auto* const item = dynamic_cast<const TItem3D*>(object);
            item && !item->IsDeleted() && item->GetPolyObjectVTK() && item->GetType() != _TOOTH_MARKER_OBJECT)
            present.push_back(item);
    return present;
}

plan::Source Describe(const TItem3D& item, unsigned uses) {
    // An item with uses of 0 is recorded as unused, yet measured as for a guide. The volume must
    // exist; the callers check that before.
    return {item.Id(), item.GetDisplayText(), IsSurface(&item), uses,
            See(item, *item.Host().Volume(), Unmoved, uses ? uses : plan::ForGuide)};
}

/// The jaw that a guide is for, as far as its implants tell: pins alone don't.
std::optional<bool> IsForUpper(const plan::Sources& made) {
    // Adds up the z parts of the axes. Two implants with -0.95 and -0.9 give -1.85, which means
    // the upper jaw. A sum of 0.2 is too close to level to tell, and no jaw is returned.
    double up = 0;
    for (const plan::Source& one : made.of)
        if (!one.isSurface && one.uses && one.seen.directions.size() > 2) up += one.seen.directions[2];
    constexpr double Upright = 0.3;
    return std::abs(up) > Upright ? std::optional(up < 0) : std::nullopt;
}

QStringList Compare(const plan::Sources& made, const TItem3DCollection& plan, const Matrix& back) {
    // Only a record with `all` set, as OfGuide makes it, is tied to a jaw. If the jaw can't be
    // told, no item counts as standing in the other one.
    const std::optional<bool> upper = made.all ? IsForUpper(made) : std::nullopt;
    const auto others = upper ? sources::InOtherJaw(plan, *upper) : std::set<const TItem3D*>();
    std::vector<plan::Item> now;
    for (const TItem3D* const item : Present(plan))
        now.push_back({item->Id(), item->GetDisplayText(), IsSurface(item), others.count(item) > 0,
                       [item, &back](unsigned uses) { return See(*item, *item->Host().Volume(), back, uses); }});
    return plan::Changes(made, now);
}

QString Text(const char* text) {
    return QCoreApplication::translate("PlanSources", text);
}

/// Designs with what changed since.
using Outdated = std::vector<std::pair<QString, QStringList>>;

/// Those that the same made outdated share a line.
QStringList Lines(const Outdated& designs) {
    // Keyed by the joined changes: if "Guide" and "Crown" both suffer from the same change, one
    // line names both. A name occurs once in a line, and the lines are sorted by their changes.
    std::map<QString, QStringList> alike;
    for (const auto& [name, changes] : designs)
        if (QStringList& names = alike[changes.join(", ")]; !names.contains(name)) names << name;
    QStringList lines;
    for (const auto& [changes, names] : alike)
        lines << (names.size() == 1 ? Text("%1 is outdated. Changed since it was made: %2")
                                    : Text("%1 are outdated. Changed since they were made: %2"))
                     .arg(names.join(", "), changes);
    return lines;
}

// With nothing outdated the answer is yes, without a question.
bool Ask(PlannerHost& host, const Outdated& outdated, bool isGuide) {
    return outdated.empty() ||
           host.AskCautiously(Text("Warning"),
                              Lines(outdated).join('\n') + "\n\n" +
                                  (isGuide ? Text("Implants placed with it would not stand where the plan has them. "
                                                  "Go on with the outdated guide?")
                                           : Text("What is outdated may not fit any more. Go on all the same?")));
}

}  // namespace

std::set<const TItem3D*> sources::InOtherJaw(const TItem3DCollection& plan, bool upper) {
    std::set<const TItem3D*> others;
    std::vector<const TItem3D*> pins;
    std::vector<std::pair<const TItem3D*, bool>> implants;
    VolumeVector up;  // as the implants stand, however the patient lies in the images
    for (const TItem3D* const item : Present(plan)) {
        if (item->GetType() == _PIN_OBJECT) pins.push_back(item);
        const auto* const implant = dynamic_cast<const TImplant*>(item);
        if (!implant) continue;
        const bool isUpper = StandsInUpperJaw(*implant);
        implants.emplace_back(item, isUpper);
        // Axes of upper implants are turned round before adding, so that both jaws contribute to
        // the same upward direction. The sum isn't normalised; heights are only compared with one
        // another, so its length doesn't matter.
        up = isUpper ? up - item->Pose().Axis : up + item->Pose().Axis;
        if (isUpper != upper) others.insert(item);
    }
    const auto height = [&up](const TItem3D* pin) { return views::Dot(pin->Pose().Position - VolumePoint(), up); };
    // Each infinity stays when its jaw has no implants. The middle is then not finite, and no pin
    // is assigned to the other jaw.
    constexpr double none = std::numeric_limits<double>::infinity();
    double lowestAbove = none, highestBelow = -none;
    for (const auto& [implant, isUpper] : implants)
        isUpper ? lowestAbove = std::min(lowestAbove, height(implant))
                : highestBelow = std::max(highestBelow, height(implant));
    // Halfway between the nearest implants of both jaws: with upper ones at heights 40 and 44 and
    // lower ones at 10 and 14, it is (40 + 14) / 2 = 27. A pin at 30 then belongs to the upper
    // jaw.
    const double middle = (lowestAbove + highestBelow) / 2;
    for (const TItem3D* const pin : pins)
        if (std::isfinite(middle) && (height(pin) > middle) != upper) others.insert(pin);
    return others;
}

plan::Sources sources::OfGuide(const TItem3DCollection& plan, const std::vector<const TSurface*>& surfaces,
                               std::optional<bool> upper) {
    plan::Sources made;
    const TRawData* const volume = plan.Host().Volume();
    if (!volume) return made;
    made.all = true;
    made.planTransform = StudyPlace::Of(*volume).Plan();
    const auto others = upper ? InOtherJaw(plan, *upper) : std::set<const TItem3D*>();
    for (const TItem3D* const item : Present(plan)) {
        if (!IsSurface(item))
            made.of.push_back(Describe(*item, item->IsVisible() && !others.count(item) ? plan::ForGuide : 0u));
        else if (std::ranges::find(surfaces, item) != surfaces.end())
            made.of.push_back(Describe(*item, plan::Place | plan::Shape));
    }
    return made;
}

// Items that are null or lack a body or a volume are skipped. Surfaces are recorded with place and
// shape whatever `uses` says.
plan::Sources sources::Of(const std::vector<const TItem3D*>& items, unsigned uses) {
    plan::Sources made;
    for (const TItem3D* const item : items) {
        if (!item || !item->GetPolyObjectVTK() || !item->Host().Volume()) continue;
        made.planTransform = StudyPlace::Of(*item->Host().Volume()).Plan();
        made.of.push_back(Describe(*item, IsSurface(item) ? plan::Place | plan::Shape : uses));
    }
    return made;
}

plan::Sources sources::Renewed(plan::Sources made, const TItem3DCollection& plan) {
    const TRawData* const volume = plan.Host().Volume();
    if (!volume) return made;
    made.planTransform = StudyPlace::Of(*volume).Plan();
    std::vector<plan::Source> renewed;
    for (const plan::Source& one : made.of)
        for (const TItem3D* const item : Present(plan))
            if (item->Id() == one.id || (one.id.isEmpty() && item->GetDisplayText() == one.name)) {
                renewed.push_back(Describe(*item, one.uses));
                break;
            }
    made.of = renewed;
    return made;
}

QStringList sources::Changes(const QString& text, const TObject3DCollection& items, Where where) {
    const plan::Sources made = plan::Sources::FromText(text);
    const auto* const plan = dynamic_cast<const TItem3DCollection*>(&items);
    const TRawData* const volume = plan ? plan->Host().Volume() : nullptr;
    if (made.IsEmpty() || !volume) return {};
    // A matrix of zeros means that the record holds no transform. The items are then compared
    // where they lie now.
    const bool isKnown = made.planTransform != Matrix{};
    const QStringList changes = Compare(made, *plan, isKnown ? Back(*volume, made.planTransform) : Unmoved);
    // Older ones don't tell how the plan lay: mostly as the study did.
    const bool isAsInStudy = where == Where::InPlan && !isKnown && !changes.isEmpty() &&
                             Compare(made, *plan, Back(*volume, Unmoved)).isEmpty();
    return isAsInStudy ? QStringList() : changes;
}

QStringList sources::Changes(const TSurface& design) {
    const TObject3DCollection* const plan = design.Host().Items3D();
    return plan ? Changes(design.Record.Sources, *plan) : QStringList();
}

QStringList sources::MadeOn(const TSurface& surface) {
    QStringList made;
    const auto* const plan = surface.Host().Items3D();
    for (const TObject3D* const item : plan ? plan->AllItems() : QList<TObject3D*>()) {
        const auto* const design = dynamic_cast<const TSurface*>(item);
        if (!design || design->IsDeleted()) continue;
        // The record is read anew for each design. A source without an id is compared by name, as
        // in Renewed.
        for (const plan::Source& one : plan::Sources::FromText(design->Record.Sources).of)
            if (one.isSurface && (one.id.isEmpty() ? one.name == surface.GetDisplayText() : one.id == surface.Id()))
                made << design->GetDisplayText();
    }
    return made;
}

QStringList sources::MarkOutdated(const TObject3DCollection& plan) {
    Outdated outdated;
    for (TObject3D* const item : plan.AllItems()) {
        auto* const design = dynamic_cast<TSurface*>(item);
        if (!design || design->IsDeleted() || design->Record.Sources.isEmpty()) continue;
        // Reset before comparing, so a design that has come to agree again loses its old mark.
        // Designs without sources are not touched.
        design->ResetCollisionColors();
        const QStringList changes = Changes(*design);
        if (changes.isEmpty()) continue;
        design->AddCollision(_GUIDE_OUTDATED);
        outdated.emplace_back(design->GetDisplayText(), changes);
    }
    return Lines(outdated);
}

bool sources::MayLeave(PlannerHost& host, const std::vector<const TObject3D*>& objects) {
    Outdated outdated;
    bool isGuide = false;
    for (const TObject3D* const object : objects) {
        const auto* const design = dynamic_cast<const TSurface*>(object);
        // Anything but a surface has no changes and is skipped, null included; `design` is
        // therefore valid after the next check.
        const QStringList changes = design ? Changes(*design) : QStringList();
        if (changes.isEmpty()) continue;
        outdated.emplace_back(design->GetDisplayText(), changes);
        // One outdated guide is enough for the sterner question, even among other designs.
        isGuide |= plan::Sources::FromText(design->Record.Sources).all;
    }
    return Ask(host, outdated, isGuide);
}

// Without a collection the list stays empty, and the answer is yes without asking.
bool sources::MayLeave(PlannerHost& host) {
    std::vector<const TObject3D*> shown;
    if (host.Items3D())
        for (const TObject3D* const item : host.Items3D()->AllItems())
            if (!item->IsDeleted() && item->IsVisible()) shown.push_back(item);
    return MayLeave(host, shown);
}

bool sources::MayLeave(PlannerHost& host, const QString& name, const QString& made) {
    const QStringList changes = host.Items3D() ? Changes(made, *host.Items3D()) : QStringList();
    return changes.isEmpty() || Ask(host, {{name, changes}}, plan::Sources::FromText(made).all);
}
