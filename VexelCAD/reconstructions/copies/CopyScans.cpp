/*
 * Brings the scans for a copied prosthesis into one place. The scan with the scan bodies is
 * matched with the waxup, then the scan of the jaw takes over as Model and is laid on the implants
 * as the old prosthesis holds them. What Model stands for thus changes on the way: first the scan
 * with the scan bodies, then the jaw, or the surface taken from the inside of the denture. The old
 * registrations are kept in held, so that those found later in the jaw can be compared with them.
 */
#include "VexelCAD/reconstructions/copies/CopyScans.h"

#include <QStringList>
#include <cmath>
#include <numbers>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/dentures/DentureInside.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/matching/SurfaceMatch.h"
#include "VexelCAD/library/scanbodies/MatchImplants.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using Roles::Model;
using teeth::ToothPose;

namespace {

constexpr double Same = 0.15;  ///< mm: more strains a bar that is screwed onto all of them
constexpr double Other = 2;    ///< so far apart they aren't the same implants

Failure Missing(const QString& text) {
    return {Failure::Kind::NotFound, text.toStdString()};
}

/// Such a scan body is screwed into a prosthesis from below: no jaw shows it.
bool Hangs(const xMarkerRegistration& found) {
    // Bounds 4 and 5 are the lowest and highest z. A body from -8 to 2 reaches further below its
    // origin than above it, so it hangs. One without a mesh doesn't count as hanging.
    const auto& body = found.implant->Mesh(ImplantPart::Marker);
    return body && -body->GetBounds()[4] > body->GetBounds()[5];
}

/// Null where the scans show nothing of the same for sure. The present place counts when it is about right.
std::optional<ToothPose> FindMove(xPolyData& moving, xPolyData& still, Job& job) {
    const auto scan = [](xPolyData& mesh) { return ml::matching::Scan{mesh.Points(), mesh.Triangles()}; };
    const auto match = ml::matching::MatchParts(scan(moving), scan(still), ToothPose().Matrix(), job);
    return match ? std::optional(ToothPose::FromMatrix(match->Move.data())) : std::nullopt;
}

/// Scans that lie together as well as they can stay as they are.
bool IsMove(const ToothPose& move, xPolyData& mesh) {
    constexpr double Least = 0.02;  // mm
    const double* const box = mesh.GetBounds();
    // The three bits of the number choose the smaller or larger x, y and z: corner 5 has the
    // largest x, the smallest y and the largest z. No point within the box moves further than the
    // furthest of its corners, so eight points are enough for the whole mesh.
    for (int corner = 0; corner < 8; ++corner) {
        const ml::vec3d p(box[corner & 1], box[2 + (corner >> 1 & 1)], box[4 + (corner >> 2)]);
        if (distance(move(p), p) > Least) return true;
    }
    return false;
}

// Puts a moved copy in place of the mesh. Where there is none, or the move is too small to matter,
// the design keeps what it has.
void Move(Design& design, const Role& role, const ToothPose& move) {
    xPolyData* const mesh = design.Mesh(role);
    if (mesh && IsMove(move, *mesh)) design.Set(role, 0, teeth::PlacedTooth(mesh, move));
}

// Puts the scan body and the implant of each tooth where its registration says. If Placed gives
// nothing, a mesh that is there already stays.
void ShowImplants(Design& design) {
    for (auto& [tooth, found] : design.implants)
        for (const auto& [role, part] :
             {std::pair(Roles::ScanBody, ImplantPart::Marker), {Roles::Implant, ImplantPart::Implant}})
            if (const MeshPtr body = ScanBodies::Placed(found, part)) design.meshes[{role, tooth}] = body;
}

// Needs a Model, which it uses without asking. Callers check or set it first.
void Remember(Design& design) {
    for (auto& [tooth, found] : design.implants)
        if (found.IsRegistered()) ScanBodies::Remember(found, *design.Mesh(Model));
}

// An empty list means there is nothing to ask, and the act goes on. Otherwise the teeth are put in
// place of %1 and the user decides.
Status Confirm(Design& design, const QString& text, const QStringList& teeth) {
    if (teeth.isEmpty()) return {};
    return design.Confirm((text.arg(teeth.join(", ")) + "\n\n" + QObject::tr("Go on all the same?")).toStdString());
}

QString Away(int tooth, double distance) {
    return QString("%1 (%2 mm)").arg(ToothText(tooth)).arg(distance, 0, 'f', 2);
}

Failure NoJaw() {
    return Missing(QObject::tr("There is no scan of the jaw any more."));
}

}  // namespace

Status CopyScans::LayMarkers(CopyDesign& design, Job& job) {
    xPolyData *const markers = design.Mesh(Model), *const waxup = design.Mesh(WaxupWorkflow::Waxup);
    if (!markers || !waxup)
        return tl::unexpected(Missing(QObject::tr("A scan was deleted. Undo that, or begin again.")));
    // The search begins where the scan lies now, so one that was already matched by hand stays
    // close to its place.
    auto move = FindMove(*markers, *waxup, job);
    if (!move && !job.IsCancelled()) {
        // A second try with the waxup's faces turned round, in case the same surface faces the
        // other way in the two scans. It is done on a copy, since the waxup itself must stay as it
        // is.
        const xPolyDataPtr inside = MakePolyData();
        inside->DeepCopy(waxup);
        inside->ReversePolys();
        move = FindMove(*markers, *inside, job);
    }
    // Asked before the result is used: a search that was broken off says nothing about whether the
    // scans fit.
    if (job.IsCancelled()) return Cancelled();
    // The comma runs Move and then returns an empty Status, which means success.
    if (move) return Move(design, Model, *move), Status();
    return design.Confirm(QObject::tr("The scan with the scan bodies couldn't be matched with the waxup. Match them by "
                                      "hand.\n\nGo on if they lie on each other already?")
                              .toStdString());
}

Status CopyScans::TakeJaw(CopyDesign& design, Job& job) {
    // Holds the jaw's mesh while its entry under JawScan is erased below.
    const MeshPtr jaw = design.Shared(Roles::JawScan);
    if (!jaw) return tl::unexpected(NoJaw());
    std::vector<xPolyData*> bodies;
    std::vector<StandingScanBody> standing;
    for (const auto& [tooth, found] : design.implants)
        if (xPolyData* const body = design.Mesh(Roles::ScanBody, tooth)) {
            bodies.push_back(body);
            // All bodies go into the merged markers, but only those that stand on the jaw can help
            // to find it. Hanging ones would have no counterpart in its scan.
            if (!Hangs(found)) standing.push_back({found.implant->Mesh(ImplantPart::Marker).get(), *found.transform});
        }
    // The registrations as the old prosthesis gives them, kept before later steps change them.
    // LayJaw compares with these.
    design.held = design.implants;
    design.meshes.erase({Roles::JawScan, 0});
    // From here on Model is the jaw, no longer the scan with the scan bodies. Those go on under
    // HeldMarkers.
    design.meshes[{Model, 0}] = jaw;
    if (bodies.empty()) return {};
    const auto move = standing.empty() ? std::nullopt : FindMoveOnto(standing, *jaw, job);
    if (job.IsCancelled()) return Cancelled();
    // If the jaw isn't found it stays where it was scanned, and the act still succeeds.
    if (move) Move(design, Model, *move);
    xPolyDataPtr markers = MakePolyData();
    xMeshLibrary::MergePolys(bodies, markers.get(), true, false);
    design.Set(HeldMarkers, 0, std::move(markers));
    return {};
}

Status CopyScans::KeepImplants(CopyDesign& design, Job&) {
    if (!design.Mesh(Model)) return tl::unexpected(NoJaw());
    Remember(design);
    return {};
}

// Drops where each implant was found but keeps which one it is, so that it can be sought again in
// the jaw's scan. The old place still gives a point on the surface from which a search can start.
Status CopyScans::ForgetImplants(CopyDesign& design, Job&) {
    constexpr double Above = 25, Aside = 1.7;  // mm: on the rim of a scan body, beside the hole for its screw
    constexpr int Ways = 8;
    if (!design.Mesh(Model)) return tl::unexpected(NoJaw());
    const auto surface = design.Mesh(Model)->polygon_tree();
    for (auto& [tooth, known] : design.implants) {
        xMarkerRegistration sought;
        sought.implant = known.implant;
        double nearest = Above;
        // Eight rays, 45 degrees apart, start 25 mm above the implant and run down along its axis.
        // An implant that isn't registered gets none, and so no point.
        for (int i = 0; i < Ways && known.IsRegistered(); ++i) {
            const double angle = 2 * std::numbers::pi * i / Ways;
            const ml::vec3d from = (*known.transform)({Aside * std::cos(angle), Aside * std::sin(angle), Above});
            const ml::vec3d down = known.GetAxis() * -1.;
            // The range ends at the nearest hit so far, so a later ray counts only if it meets
            // something higher. After a hit at 18 mm, one at 20 is no longer seen.
            const auto hit = surface->first_hit({from, down}, 0, nearest);
            if (hit) nearest = hit.t, sought.point = from + down * hit.t;
        }
        known = sought;
        // The bodies shown at the old place would pass for implants that have been found, so they
        // go too.
        design.meshes.erase({Roles::ScanBody, tooth});
        design.meshes.erase({Roles::Implant, tooth});
    }
    return {};
}

Status CopyScans::CheckImplants(CopyDesign& design, Job& job) {
    if (!design.Mesh(Model)) return tl::unexpected(NoJaw());
    QStringList unseen, elsewhere;
    for (const auto& [tooth, known] : design.implants) {
        if (job.IsCancelled()) return Cancelled();
        if (!known.IsRegistered()) continue;
        const auto& body = known.implant->Mesh(ImplantPart::Marker);
        // A scan body without a mesh counts as unseen. The failure made for it only fills the
        // place of a result, and its text isn't shown.
        const auto fit = body ? ScanBody(*body, known.searchHeight).Refine(*design.Mesh(Model), *known.transform)
                              : Result<ScanBodyFit>(tl::unexpected(NoJaw()));
        // Sorts into two lists: not found at all, or found more than 0.15 mm away. One that is 0.1
        // mm off is in neither.
        if (!fit)
            unseen << ToothText(tooth);
        else if (const double away = distance(fit->pose.origin, known.GetOrigin()); away > Same)
            elsewhere << Away(tooth, away);
    }
    // The two lists are asked about one after the other. Whoever refuses the first isn't asked the
    // second.
    if (Status agreed = Confirm(design,
                                QObject::tr("The jaw's scan doesn't show the scan bodies of these teeth where the old "
                                            "prosthesis holds them: %1. Match the scans again, or register them in "
                                            "the jaw's scan."),
                                unseen);
        !agreed)
        return agreed;
    return Confirm(design,
                   QObject::tr("The jaw's scan shows these implants beside where the old prosthesis holds them: %1."),
                   elsewhere);
}

Status CopyScans::LayJaw(CopyDesign& design, Job&) {
    if (!design.Mesh(Model)) return tl::unexpected(NoJaw());
    std::vector<int> teeth;
    std::vector<ToothPose> found, held;
    // Only teeth registered both now and in the old prosthesis can be compared. The three lists
    // grow together, so one index means the same tooth in each.
    for (const auto& [tooth, known] : design.implants)
        if (const xMarkerRegistration* const old = design.held.Registered(tooth); old && known.IsRegistered()) {
            teeth.push_back(tooth);
            found.push_back(*known.transform);
            held.push_back(*old->transform);
        }
    const auto match = MatchImplants(found, held);
    // Without a match nothing is moved, and this isn't an error.
    if (!match) return {};
    // What is left after the best fit decides: over 2 mm at a single implant ends the act, between
    // 0.15 and 2 mm the user is asked, and less passes without a word.
    if (std::ranges::max(match->apart) > Other)
        return Fail(
            Failure::Kind::BadInput,
            QObject::tr("The implants in the jaw don't fit the old prosthesis. Check that each was found at its "
                        "own tooth, and with the right scan body in both scans.")
                .toStdString());
    QStringList elsewhere;
    for (std::size_t i = 0; i < teeth.size(); ++i)
        if (match->apart[i] > Same) elsewhere << Away(teeth[i], match->apart[i]);
    if (Status agreed = Confirm(design,
                                QObject::tr("These implants stand elsewhere in the jaw than in the old prosthesis: %1. "
                                            "The new one is made for the jaw."),
                                elsewhere);
        !agreed)
        return agreed;
    Move(design, Model, match->move);
    // The implants go with the jaw, so they keep their place in its scan. The new move stands on
    // the left because it is applied after the pose that was there.
    for (auto& [tooth, known] : design.implants)
        if (known.IsRegistered()) known.transform = match->move * *known.transform;
    // Must follow the new poses, which the shown bodies are placed by. Remember comes last since
    // it reads the Model that has just been moved.
    ShowImplants(design);
    Remember(design);
    return {};
}

Status CopyScans::TakeAntagonist(CopyDesign& design, Job&) {
    const MeshPtr other = design.opposite ? design.opposite->Shared(Model) : nullptr;
    // Without an opposite jaw there is no antagonist, and the act succeeds all the same.
    if (other) design.meshes[{AbutmentCrowns::Antagonist, 0}] = other;
    return {};
}

Act<CopyDesign> CopyScans::SetInside(int jaw, const std::vector<float>& sides) {
    // The jaw and sides are copied into the act, since it runs after this function has returned.
    // For a design of the other jaw, or without a denture, it does nothing.
    return [=](CopyDesign& design, Job&) -> Status {
        xPolyData* const denture = design.Mesh(WaxupWorkflow::Waxup);
        if (design.jaw != jaw || !denture) return {};
        // Away from the gum is downwards for the upper jaw and upwards for the lower.
        const ml::vec3d up(0, 0, jaw == xDocument::Maxilla ? -1 : 1);
        // The surface is stored only if it could be made. A failure goes on to the caller and
        // leaves an earlier Inside in place.
        return dentures::TakeJawFromDenture(denture, sides, up).map([&](xPolyDataPtr&& inside) {
            design.Set(Inside, 0, std::move(inside));
        });
    };
}

// Changes nothing: it holds the user back until SetInside has left a surface.
Status CopyScans::NeedInside(CopyDesign& design, Job&) {
    if (design.Mesh(Inside)) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("Margin line has to be defined first.").toStdString());
}

Status CopyScans::TakeInside(CopyDesign& design, Job&) {
    const MeshPtr inside = design.Shared(Inside);
    if (!inside) return tl::unexpected(NoJaw());
    // The inside of the denture takes the place of the jaw and also stays under its own role. It
    // has to be set before Remember, which reads Model.
    design.meshes[{Model, 0}] = inside;
    Remember(design);
    return {};
}
