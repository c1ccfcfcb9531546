/*
 * Puts locators and screws on a bar, builds slots, seats, spacers and channels around them, and
 * cuts them out of the merged bar. The meshes lie in the design by role and number, and the values
 * they are built from in design.parts under the same number. A part's frame isn't stored but found
 * from its body and foothold whenever it is needed, mostly through ForEach, which also puts the
 * part's title before errors. AddSteps ties this into the workflow: helper bodies can be reshaped
 * freely in their steps, and the bar is cut on the way out of Slots.
 */
#include "VexelCAD/reconstructions/bars/BarParts.h"

#include <numbers>

#include "VexelCAD/library/bars/Pillar.h"
#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/milling/MillingCut.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/bars/BarWaxup.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

using namespace BarParts;
using Kind = BarPart::Kind;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

// This body decides whether a part stands at all, where it stands, and what hole the bar gets.
const Role& BodyOf(Kind kind) {
    return kind == Kind::Locator ? Locator : Screw;
}

// Takes what later steps derived from the part along with its own bodies. A role for part meshes
// that is missing in this list would leave its mesh behind under a number that Add may give out
// again.
void Erase(BarDesign& design, int number) {
    for (const Role& role : {Locator, Cap, CapSupport, Retention, RetentionSupport, Screw, ScrewSeat,
                             ParametricScrewSeat, Slot, Spacer, LocatorChannel, BarRoles::ScrewWay})
        design.meshes.erase({role, number});
    design.parts.erase(number);
}

// Works on a deep copy, so the body that was passed in keeps its points and can be placed again
// elsewhere.
MeshPtr Placed(const MeshPtr& body, const ml::frame& place) {
    MeshPtr moved(MakePolyData());
    moved->DeepCopy(body.get());
    for (ml::vec3f& p : moved->Points()) p = place.Out(ml::vec3d(p));
    moved->PointsModified();
    // A frame that mirrors would turn the triangles inside out, so they are set right after the
    // move.
    FaceOutwards(*moved);
    return moved;
}

tl::unexpected<Failure> Of(const BarDesign& design, int number, const Failure& failure) {
    // A cancelled job is no fault of the part, so it passes unchanged and keeps its kind. Other
    // texts get the title in front, as in "Locator 2: it has no margin line.", which is why the
    // messages in this code start in lower case.
    if (failure.kind == Failure::Kind::Cancelled) return tl::unexpected(failure);
    return Fail(failure.kind, TitleOf(design, number).toStdString() + ": " + failure.text);
}

/// Works on one part, or on all of that kind, where it stands.
Status ForEach(BarDesign& design, std::optional<Kind> kind, std::optional<int> number,
               const std::function<Status(int number, BarPart& part, const ml::frame& place)>& work) {
    // Goes through a list made beforehand, locators first and then screws. The first failure ends
    // the loop without undoing what earlier parts got. If nothing matches the kind and number,
    // that is a success without work.
    for (const int one : Standing(design)) {
        BarPart& part = design.parts.at(one);
        if ((kind && part.kind != *kind) || (number && one != *number)) continue;
        const auto place = FindPlace(design, one);
        // This error names the part already, so it doesn't go through Of.
        if (!place) return tl::unexpected(place.error());
        if (Status done = work(one, part, *place); !done) return Of(design, one, done.error());
    }
    return {};
}

Status MakeSlots(BarDesign& design, Job&) {
    return ForEach(design, {}, {}, [&](int number, BarPart& part, const ml::frame& place) -> Status {
        // Built from the stored values, so coming back to this step keeps the shape that
        // ShapeSlots left.
        design.Set(Slot, number, bars::MakeSlot(part.slot, place));
        return {};
    });
}

/// As large as their screws ask for.
Status MakeSeats(BarDesign& design, Job&) {
    return ForEach(design, Kind::Screw, {}, [&](int number, BarPart& part, const ml::frame& place) -> Status {
        // Measured in the frame of the part, so the size is along and across the screw's axis,
        // however it leans in the jaw.
        ml::box3d box;
        for (const ml::vec3f& p : design.Mesh(Screw, number)->Points()) box.add(place.In(p));
        part.seat = bars::SeatFor(box.max - box.min);
        // Leaves at least 0.4 mm around the collar on either side. A collar of 5 mm with a base of
        // 5.2 mm gets a base of 5.8 mm.
        part.seat.BaseDiameter = std::max(part.seat.BaseDiameter, part.seat.CollarDiameter + 0.8f);
        auto seat = bars::MakeScrewSeat(part.seat, place);
        if (!seat) return tl::unexpected(seat.error());
        design.Set(ParametricScrewSeat, number, std::move(*seat));
        return {};
    });
}

/// Takes a part's body out of the finished bar, which has to stay in one piece. What merely stands on it cuts nothing.
Status Cut(BarDesign& design, xPolyData* body, const ml::vec3d& up, float roundness, Job& job) {
    constexpr float Longest = 0.4f;                                   // the bar gets its triangles
    // Crumbs is a share of the volume, Standing a distance along up, and Grazed a volume.
    constexpr double Crumbs = 0.005, Standing = 0.02, Grazed = 0.05;  // mm3
    const xPolyDataPtr fine = MakePolyData();
    if (Status divided = xMeshLibrary::AdaptiveSubdivide(body, fine.get(), Longest); !divided) return divided;
    // Lifts the body a little, so that a face lying exactly on the bar no longer touches it. The
    // caller's body stays as it is, since only the fine copy moves.
    for (ml::vec3f& p : fine->Points()) p += ml::vec3f(up * Standing);
    fine->PointsModified();
    // Goes through a copy of the map, because Set changes the meshes within the loop. The copied
    // pointers also keep the old bars alive meanwhile.
    for (const auto& [part, bar] : std::map<Part, MeshPtr>(design.meshes)) {
        if (!(part.first == BarRoles::Merged)) continue;
        auto cut = milling::Attach(bar.get(), fine.get(), true, roundness, nullptr, job);
        // Rounding the edges may fail or make the surface run through itself. The cut is then made
        // once more with sharp edges, and only a failure of that one counts.
        if (roundness > 0 && (!cut || (*cut && xMeshLibrary::IsSelfIntersecting((*cut)->body.get()))))
            cut = milling::Attach(bar.get(), fine.get(), true, 0, nullptr, job);
        if (!cut) return tl::unexpected(cut.error());
        // No result, or less than 0.05 mm3 taken away, means that the body misses or barely
        // touches this bar, which then keeps its mesh.
        if (!*cut || bar->ComputeVolume() - (*cut)->body->ComputeVolume() < Grazed) continue;
        // Has to be taken before the body is moved into the chain.
        const double whole = (*cut)->body->ComputeVolume();
        auto left = SolidChain(std::move((*cut)->body), 1, job).KeepLargest(Tr("Bar")).Take();
        if (!left) return tl::unexpected(left.error());
        // Small splinters may go, but not a real piece. Of 800 mm3 after the cut, the largest
        // piece has to keep at least 796 mm3.
        if ((*left)->ComputeVolume() < (1 - Crumbs) * whole)
            return Fail(Failure::Kind::BadInput, Tr("it would cut the bar into pieces."));
        design.Set(part.first, part.second, std::move(*left));
    }
    return {};
}

// Cuts add up: each one starts from the merged bars that the one before stored. A part without a
// slot is passed over.
Status CutSlots(BarDesign& design, Job& job) {
    return ForEach(design, {}, {}, [&](int number, BarPart&, const ml::frame& place) -> Status {
        xPolyData* const slot = design.Mesh(Slot, number);
        return slot ? Cut(design, slot, place.z, design.slotRoundness, job) : Status();
    });
}

/// The pockets, and a hole for what reaches into the bar.
Status CutParts(BarDesign& design, Job& job) {
    if (Status cut = CutSlots(design, job); !cut) return cut;
    return ForEach(design, {}, {}, [&](int number, BarPart& part, const ml::frame& place) -> Status {
        // ForEach only comes here for parts that have this body, so it isn't null.
        xPolyData* const body = design.Mesh(BodyOf(part.kind), number);
        if (!xMeshLibrary::IsMeshClosed(body))
            return Fail(Failure::Kind::BadInput, Tr("its body isn't closed, so the bar can't get a hole for it."));
        // Cut with sharp edges, unlike the slots, so the hole follows the body.
        return Cut(design, body, place.z, 0, job);
    });
}

// Spacer and channel start at the height of the margin line, not at the origin of the part. The
// frame is a copy, so the caller's stays.
ml::frame AtMargin(const BarPart& part, ml::frame place) {
    place.origin += place.z * part.marginHeight;
    return place;
}

// Shared by MakeSpacers and ShapeChannels. Switching the channel off removes a mesh made earlier,
// so none is left from old values.
void MakeChannel(BarDesign& design, int number, const BarPart& part, const ml::frame& place) {
    constexpr float Wall = 1;
    const TLocatorChannelParams& channel = part.channel;
    const TPillarTubeParams bore{.PillarOffset = 0,
                                 .PillarHeight = channel.SlotHeight,
                                 .PillarInnerRadii = channel.SlotRadii,
                                 .PillarOuterRadii = channel.SlotRadii + Wall};
    if (channel.Enabled)
        design.Set(LocatorChannel, number, bars::MakeBore(bore, AtMargin(part, place), 0, 0));
    else
        design.meshes.erase({LocatorChannel, number});
}

Status MakeSpacers(BarDesign& design, Job&) {
    constexpr float Room = 0.2f, Narrowest = 0.05f;
    return ForEach(design, Kind::Locator, {}, [&](int number, BarPart& part, const ml::frame& place) -> Status {
        // The radius is 0 until SetMargin has run, and spacer and channel both derive from it.
        if (part.marginRadius <= 0) return Fail(Failure::Kind::BadInput, Tr("it has no margin line."));
        part.spacer = bars::SpacerFor(part.marginRadius, Room);
        design.Set(Spacer, number, bars::MakeSpacer(part.spacer, AtMargin(part, place)));
        // The channel stays 0.4 mm inside the margin line: a radius of 2.5 mm gives 2.1 mm.
        // Narrowest keeps it above zero for very small circles. Whether it is enabled and how high
        // it is stay as the user set them.
        part.channel.SlotRadii = std::max(part.marginRadius - 2 * Room, Narrowest);
        MakeChannel(design, number, part, place);
        return {};
    });
}

/// Whether an attachment would close what has to stay free for an implant and its screw.
bool CoverImplants(const BarDesign& design) {
    for (const auto& [number, how] : design.attachments) {
        xPolyData* const body = design.Mesh(CrownWorkflow::Attachment, number);
        // An attachment that is subtracted adds no material, so it can't close anything.
        if (!body || how.subtract) continue;
        for (const auto& [tooth, plan] : design.abutments)
            for (const Role& role : {BarRoles::Room, CrownWorkflow::ScrewAccess})
                if (xPolyData* const room = design.Mesh(role, tooth);
                    room && (!room->polygon_tree()->close_pairs(*body->polygon_tree(), 0).empty() ||
                             xMeshLibrary::IsPointInsideClosedMesh(room->Points()[0].data(), body)))
                    return true;
    }
    return false;
}

/// What the user put on the bar before it was merged becomes part of it. Their places for the implants stay free.
Status JoinAttachments(BarDesign& design, Job& job) {
    if (design.attachments.empty()) return {};
    // Asked before the joining, of the attachments as the user placed them.
    const bool covers = CoverImplants(design);
    const auto report = std::make_shared<CrownWorkflow::AttachmentReport>();
    if (Status done = CrownWorkflow::SubtractAttachments(design.jaw, design.attachmentRoundness, report)(design, job);
        !done)
        return done;
    if (!report->refused.isEmpty())
        return Fail(Failure::Kind::NoResult,
                    QObject::tr("Not joined: %1").arg(report->refused.join('\n')).toStdString());
    // Attachments that touch no bar don't stop the step by themselves. The user is asked, and a
    // refusal ends it with the status of Confirm.
    if (!report->apart.isEmpty()) {
        const QString apart = QObject::tr("These attachments touch no bar: %1. Go on without them?");
        if (Status agreed = design.Confirm(apart.arg(report->apart.join(", ")).toStdString()); !agreed) return agreed;
    }
    if (!covers || report->cut.isEmpty()) return {};
    // Joined material may have filled the rooms of the implants, so these are taken out of the
    // merged bars again, and the screw accesses after them. Without this the bar would no longer
    // fit over its abutments.
    for (const auto& [part, bar] : std::map<Part, MeshPtr>(design.meshes)) {
        if (!(part.first == BarRoles::Merged)) continue;
        SolidChain chain(bar.get(), static_cast<int>(design.abutments.size()), job);
        for (const auto& [tooth, plan] : design.abutments)
            chain.Subtract(Tr("Abutment Room"), design.Mesh(BarRoles::Room, tooth));
        auto free = chain.Take();
        if (!free) return tl::unexpected(free.error());
        design.Set(part.first, part.second, std::move(*free));
    }
    return CrownWorkflow::CutScrewAccesses(design, job);
}

/// Dentures for both jaws are held alike.
Status NeedAlike(BarDesign& design, Job&) {
    // With only one jaw there is nothing to compare.
    if (!design.opposite) return {};
    const auto& other = static_cast<const BarDesign&>(*design.opposite);
    const auto has = [](const BarDesign& own, Kind kind) { return !Standing(own, kind).empty(); };
    const bool locators = has(design, Kind::Locator), screws = has(design, Kind::Screw),
               otherLocators = has(other, Kind::Locator), otherScrews = has(other, Kind::Screw);
    const char* text = nullptr;
    // Looks at both jaws together and comes first, so locators above and screws below are reported
    // as a mix. After it at most one kind is in use, and the last two checks only ask whether both
    // jaws have it.
    if ((locators || otherLocators) && (screws || otherScrews))
        text = QT_TR_NOOP("A mix of locators and screw seats is not allowed.");
    else if (locators != otherLocators)
        text = QT_TR_NOOP("Locators have to be defined on both arches.");
    else if (screws != otherScrews)
        text = QT_TR_NOOP("Screw seats have to be defined on both arches.");
    return text ? Status(Fail(Failure::Kind::BadInput, Tr(text))) : Status();
}

bool HasParts(const BarDesign& design) {
    return !Standing(design).empty();
}

template <Kind Sort>
bool Has(const BarDesign& design) {
    return !Standing(design, Sort).empty();
}

/// Bodies of the library make room for all caps, so no spacers are needed.
bool HasSupports(const BarDesign& design) {
    // Only locators are asked for supports. With screws alone all_of runs over an empty list and
    // holds, while HasParts keeps out a design without parts.
    return HasParts(design) && std::ranges::all_of(Standing(design, Kind::Locator),
                                                   [&](int number) { return SupportOf(design, number) != nullptr; });
}

}  // namespace

Act<BarDesign> BarParts::Add(const NewPart& part, const ml::frame& place) {
    return [=](BarDesign& design, Job& job) -> Status {
        // Clears away entries whose body is gone, with the other meshes under their numbers,
        // before a new number is chosen. The loop runs over a copy, since Erase changes
        // design.parts.
        const std::vector<int> standing = Standing(design);
        for (const auto& [number, known] : BarPartList(design.parts))
            if (!std::ranges::count(standing, number)) Erase(design, number);
        std::map<Role, MeshPtr> bodies = part.bodies;
        MeshPtr& body = bodies[BodyOf(part.kind)];
        auto solid = CrownWorkflow::MakeSolid(body, job);
        // Comes before the new entry is made, so a body that can't become solid leaves no
        // half-made part behind.
        if (!solid) return tl::unexpected(solid.error());
        body = std::move(*solid);
        // One past the highest number, then on past those of teeth, because meshes are found by
        // role and number and a tooth may use the same roles. With parts 1 and 4, the search
        // starts at 5 and the gap isn't filled.
        int number = design.parts.empty() ? 1 : design.parts.rbegin()->first + 1;
        while (teeth::IsToothNumber(number)) ++number;
        BarPart& own = design.parts[number];
        own.kind = part.kind;
        own.name = part.name;
        for (const auto& [role, mesh] : bodies) design.meshes[{role, number}] = Placed(mesh, place);
        // Taken from the placed body in the design, because FindPlace later compares that same
        // mesh with it to get the frame back.
        own.foothold = bars::TakeFoothold(design.Mesh(BodyOf(part.kind), number), place);
        return {};
    };
}

Act<BarDesign> BarParts::Remove(Kind kind, bool onlyLast) {
    return [=](BarDesign& design, Job&) -> Status {
        std::vector<int> numbers = Standing(design, kind);
        // Numbers come in rising order, and Add counts upwards, so the last one is the part of
        // this kind that was added last.
        if (onlyLast && !numbers.empty()) numbers = {numbers.back()};
        for (const int number : numbers) Erase(design, number);
        return {};
    };
}

// The support of a cap goes before that of a retention. Null means the library brought neither,
// and then HasSupports fails and spacers are needed.
xPolyData* BarParts::SupportOf(const BarDesign& design, int number) {
    xPolyData* const cap = design.Mesh(CapSupport, number);
    return cap ? cap : design.Mesh(RetentionSupport, number);
}

// An entry in design.parts may outlive its body, so both have to be there. The result rises by
// number, as the map does.
std::vector<int> BarParts::Standing(const BarDesign& design, Kind kind) {
    std::vector<int> numbers;
    for (const auto& [number, part] : design.parts)
        if (part.kind == kind && design.Mesh(BodyOf(kind), number)) numbers.push_back(number);
    return numbers;
}

Act<BarDesign> BarParts::Remove(int number) {
    return [=](BarDesign& design, Job&) { return Erase(design, number), Status(); };
}

// Ordered by kind first and not by number: locators 1 and 3 with screw 2 give 1, 3, 2.
std::vector<int> BarParts::Standing(const BarDesign& design) {
    std::vector<int> numbers = Standing(design, Kind::Locator);
    for (const int number : Standing(design, Kind::Screw)) numbers.push_back(number);
    return numbers;
}

// Counts among the standing parts of the same kind instead of showing the stored number. With
// locators 1 and 3 and screw 2, number 3 is "Locator 2", and it becomes "Locator 1" once number 1
// is removed. The number has to be in design.parts, or at throws.
QString BarParts::TitleOf(const BarDesign& design, int number) {
    const Kind kind = design.parts.at(number).kind;
    const std::vector<int> alike = Standing(design, kind);
    return QString("%1 %2")
        .arg(kind == Kind::Locator ? QObject::tr("Locator") : QObject::tr("Screw Seat"))
        .arg(std::ranges::find(alike, number) - alike.begin() + 1);
}

// The frame comes from the body as it is now, so there is no second copy of it to keep up to date.
// It fails when the body is missing or the foothold isn't found on it.
Result<ml::frame> BarParts::FindPlace(const BarDesign& design, int number) {
    const BarPart& part = design.parts.at(number);
    xPolyData* const body = design.Mesh(BodyOf(part.kind), number);
    const auto place = body ? bars::FindPlace(body, part.foothold) : std::nullopt;
    if (place) return *place;
    return Fail(Failure::Kind::BadInput, QObject::tr("%1 was changed by hand, so where it stands isn't known any more. "
                                                     "Remove it and add it again.")
                                             .arg(TitleOf(design, number))
                                             .toStdString());
}

Act<BarDesign> BarParts::ShapeSlots(const TSlotParams& params, std::optional<int> number) {
    return [=](BarDesign& design, Job&) {
        return ForEach(design, {}, number, [&](int one, BarPart& part, const ml::frame& place) -> Status {
            // Reshapes only slots that exist already. A part without one keeps its old values too,
            // so MakeSlots will use those.
            if (!design.Mesh(Slot, one)) return {};
            part.slot = params;
            design.Set(Slot, one, bars::MakeSlot(params, place));
            return {};
        });
    };
}

Act<BarDesign> BarParts::ShapeSeats(const TParametricScrewSeatParams& params, std::optional<int> number) {
    return [=](BarDesign& design, Job&) {
        return ForEach(design, Kind::Screw, number, [&](int one, BarPart& part, const ml::frame& place) -> Status {
            auto seat = bars::MakeScrewSeat(params, place);
            if (!seat) return tl::unexpected(seat.error());
            // Stored only once the seat could be made, so a refused shape leaves values and mesh
            // as they were and still matching.
            part.seat = params;
            design.Set(ParametricScrewSeat, one, std::move(*seat));
            return {};
        });
    };
}

// Stores one closed way for each screw. Where there is a parametric seat, its way is united with
// that of the screw, so a single body opens both.
Status BarParts::OpenScrews(BarDesign& design, Job& job) {
    return ForEach(design, Kind::Screw, {}, [&](int number, BarPart& part, const ml::frame& place) -> Status {
        SolidChain way(bars::MakeScrewWay(*design.Mesh(Screw, number), place), 1, job);
        if (design.Mesh(ParametricScrewSeat, number))
            way.Unite(Tr("Screw Seat"), bars::MakeSeatWay(part.seat, place).get());
        auto open = way.Take();
        if (!open) return tl::unexpected(open.error());
        design.Set(BarRoles::ScrewWay, number, std::move(*open));
        return {};
    });
}

// Only the spacer is built anew. The channel has its own values and stays, though MakeSpacers sets
// up the two together.
Act<BarDesign> BarParts::ShapeSpacers(const TSpacerParams& params, std::optional<int> number) {
    return [=](BarDesign& design, Job&) {
        return ForEach(design, Kind::Locator, number, [&](int one, BarPart& part, const ml::frame& place) -> Status {
            part.spacer = params;
            design.Set(Spacer, one, bars::MakeSpacer(params, AtMargin(part, place)));
            return {};
        });
    };
}

Act<BarDesign> BarParts::ShapeChannels(const TLocatorChannelParams& params, std::optional<int> number) {
    return [=](BarDesign& design, Job&) {
        return ForEach(design, Kind::Locator, number, [&](int one, BarPart& part, const ml::frame& place) -> Status {
            // The values are kept even when the channel is switched off, so its size is still
            // there when it is switched on again.
            part.channel = params;
            MakeChannel(design, one, part, place);
            return {};
        });
    };
}

Act<BarDesign> BarParts::SetMargin(int number, const ml::vec3f& on) {
    return [=](BarDesign& design, Job&) {
        return ForEach(design, Kind::Locator, number, [&](int, BarPart& part, const ml::frame& place) -> Status {
            constexpr double Least = 0.5;  // mm
            // In the part's frame the distance from the axis is the radius and z is the height. A
            // click at (3, 4, 2) gives a circle with a radius of 5 mm at 2 mm.
            const ml::vec3d own = place.In(on);
            const double radius = std::hypot(own.x, own.y);
            // A click this close to the axis has hit the top rather than the side, and no useful
            // circle runs through it.
            if (radius < Least)
                return Fail(Failure::Kind::BadInput, Tr("the margin line has to run around it. Click its side."));
            part.marginRadius = static_cast<float>(radius);
            part.marginHeight = static_cast<float>(own.z);
            return {};
        });
    };
}

// Points 6 degrees apart, in the coordinates of the design. The first isn't repeated at the end,
// so whoever draws it has to close the circle. Empty while there is no margin or the place can't
// be found.
std::vector<ml::vec3f> BarParts::MarginOf(const BarDesign& design, int number) {
    constexpr int Steps = 60;
    std::vector<ml::vec3f> circle;
    const BarPart& part = design.parts.at(number);
    const auto place = FindPlace(design, number);
    for (int i = 0; place && part.marginRadius > 0 && i < Steps; ++i) {
        const double angle = 2 * std::numbers::pi * i / Steps;
        circle.push_back(
            place->Out({part.marginRadius * std::cos(angle), part.marginRadius * std::sin(angle), part.marginHeight}));
    }
    return circle;
}

// The roles of bodies that are placed as they are, not built from values. AddSteps lets the
// construction step make them and shows them in the modelling steps.
const std::set<Role>& BarParts::GetPlaced() {
    static const std::set<Role> roles{Locator,
                                      Cap,
                                      CapSupport,
                                      Retention,
                                      RetentionSupport,
                                      Screw,
                                      ScrewSeat,
                                      CrownWorkflow::Attachment,
                                      CrownWorkflow::AttachmentHousing,
                                      CrownWorkflow::AttachmentMatrix};
    return roles;
}

// clang-format off
void BarParts::AddSteps(Workflow<BarDesign>& bar) {
    using Roles::Model;
    const std::map<Role, double> all{{BarRoles::Merged, 1}, {Locator, 1}, {Cap, 0.5}, {CapSupport, 0.5}, {Retention, 0.5},
                                     {RetentionSupport, 0.5}, {Screw, 1}, {ScrewSeat, 0.5}};
    // What is passed in wins, because insert leaves existing keys alone and only adds the rest of
    // all.
    const auto with = [&](std::map<Role, double> more) { return more.insert(all.begin(), all.end()), more; };
    const std::set<Role>& placed = GetPlaced();
    auto& construction = bar.steps.at(BarWorkflow::BarConstruction);
    construction.makes.insert(placed.begin(), placed.end());
    for (const int step : {BarWorkflow::BarConstruction, BarWorkflow::BarModelation, BarWorkflow::FreeFormModeling})
        for (const Role& role : placed) bar.steps.at(step).shows[role] = 1;
    for (auto& way : bar.steps.at(BarWorkflow::BarModelation).ways) {
        // The jaws are compared before any other act of the way, so a mismatch stops it before
        // work is done. Attachments are joined last, because they need the bar that the acts
        // before have merged.
        way.acts.insert(way.acts.begin(), bar.Any(NeedAlike));
        way.acts.push_back(bar.Any(JoinAttachments));
    }
    // A copy, so the new label and acts don't change the way that free-form modelling has itself.
    WorkflowTable::Way milling = bar.steps.at(BarWorkflow::FreeFormModeling).ways.front();
    milling.label = QT_TR_NOOP("Parallelometer Milling");
    // The ways into Slots here compare the jaws and build the slots anew. Leaving Slots cuts the
    // parts, so until then slots can be reshaped without touching the bar. If the locators all
    // bring supports, the margin lines and spacers can be passed over, and BarWaxup::Has then
    // picks exactly one of the two ways named Supports.
    bar.from(BarWorkflow::FreeFormModeling)
            .next(1, Slots, QT_TR_NOOP("Slots"), {NeedAlike, MakeSlots}).when(HasParts)
            .next(2, Locators, QT_TR_NOOP("Locators"))
            .next(3, ScrewSeats, QT_TR_NOOP("Screw Seats"))
        .step(Locators, QT_TR_NOOP("Locators"), "BarLocators")
            .makes({Locator, Cap, CapSupport, Retention, RetentionSupport}).shows(with({{Model, 0.3}}))
            .next(0, Slots, QT_TR_NOOP("Slots"), {NeedAlike, MakeSlots}).when(HasParts)
            .next(1, ScrewSeats, QT_TR_NOOP("Screw Seats"))
        .step(ScrewSeats, QT_TR_NOOP("Screw Seats"), "BarScrewSeats").makes({Screw, ScrewSeat}).shows(with({{Model, 0.3}}))
            .next(0, Slots, QT_TR_NOOP("Slots"), {NeedAlike, MakeSlots}).when(HasParts)
            .next(1, ParametricScrewSeats, QT_TR_NOOP("Parametric Seats"), {MakeSeats}).when(Has<Kind::Screw>)
        .step(ParametricScrewSeats, QT_TR_NOOP("Parametric Screw Seats"), "BarParametricScrewSeats").makes({ParametricScrewSeat})
            .shows({{BarRoles::Merged, 1}, {Locator, 1}, {Screw, 1}, {ParametricScrewSeat, 0.75}})
            .next(0, Slots, QT_TR_NOOP("Slots"), {NeedAlike, MakeSlots})
        .step(Slots, QT_TR_NOOP("Slots"), "BarSlots").makes({Slot}).shows(with({{Slot, 0.5}}))
            .next(1, LocatorMarginLines, QT_TR_NOOP("Spacers"), {CutParts}).when(Has<Kind::Locator>)
            .next(2, BarWorkflow::OverdentureStep, QT_TR_NOOP("Supports"), {CutParts})
                .when([](const BarDesign& design) { return HasSupports(design) && BarWaxup::Has(design); })
            .next(3, BarWorkflow::DigitalWaxup, QT_TR_NOOP("Supports"), {CutParts})
                .when([](const BarDesign& design) { return HasSupports(design) && !BarWaxup::Has(design); })
        .step(LocatorMarginLines, QT_TR_NOOP("Margin Lines"), "BarLocatorMarginLines").shows(all)
            .next(0, Spacers, QT_TR_NOOP("Next Step"), {MakeSpacers})
        .step(Spacers, QT_TR_NOOP("Spacers"), "BarSpacers").makes({Spacer, LocatorChannel})
            .shows(with({{Spacer, 0.5}, {LocatorChannel, 0.5}}));
    // Has no condition, so it is offered without locators or supports as well.
    bar.from(Slots).next(4, BarWorkflow::FinalFreeFormModeling, QT_TR_NOOP("Finalize"), {CutParts});
    milling.choice = 0;
    // The order matters: Spacers gets the way without CutParts, since the bar was cut on the way
    // from Slots to the margin lines. Only then is the act put in front for Slots, where the parts
    // haven't been cut yet. Swapped, the bar would be cut a second time after the spacers.
    bar.steps.at(Spacers).ways.push_back(milling);
    milling.acts.insert(milling.acts.begin(), bar.Any(CutParts));
    bar.steps.at(Slots).ways.push_back(milling);
}
// clang-format on
