/*
 * Finds where a connector can stand at the jaw, and builds connectors into the pieces of a guide.
 * PlaceConnector gives a frame on the reduction plane, with y pointing into the jaw and z out of
 * it. AttachConnectors takes such frames, refuses connectors that collide with pins or with each
 * other, joins a socket to the base and a plate to each guide that is there, and returns the pins
 * that lock them. It works on copies and hands them over at the end, so a failure leaves the
 * caller's pieces as they were.
 */
#include "VexelCAD/library/stackedguides/GuideConnectors.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"

using ml::vec3d;
using ml::vec3f;

namespace stacked {

namespace {

// Serves as a height without limit, and in PlaceConnector as the mark that no point of the jaw was
// found.
constexpr double All = 1000;

/// What is left of a part beside the jaw: the side on which it stands.
Result<xPolyDataPtr> Beside(xPolyDataPtr part, const std::string& name, xPolyData* patient, const vec3f& place,
                            Job& job) {
    // The jaw can cut a part in two; the piece nearest to the place is kept, and what comes out on
    // the far side is dropped.
    const auto free = SolidChain(std::move(part), 1, job).Subtract(name, patient).Take();
    if (!free) return tl::unexpected(free.error());
    xPolyDataPtr side = MakePolyData();
    xMeshLibrary::ExtractClosestMesh(free->get(), side.get(), place.data(), nullptr, false);
    return side;
}

auto Refuse(const std::string& why) {
    return Fail(Failure::Kind::BadInput, why);
}

/// Tells by name which pin a connector is in the way of.
std::string FindBlocked(const xBRGPluginConnector& connector, const std::vector<Support>& pins, xPolyData* patient) {
    for (const Support& pin : pins) {
        const auto column = MakeSupport(pin.Held.Sleeve, pin.Shape, ReachOf(pin.Held.Sleeve, pin.Shape, patient));
        std::vector<xPolyData*> bodies = pin.Held.Bores;
        // The column lives until the end of this turn of the loop, as long as the pointer to it is
        // used. If none could be made, the bores alone are tested.
        if (column) bodies.push_back(column->get());
        for (xPolyData* const body : bodies)
            if (Meet(connector.Body.get(), body) || Meet(connector.Pin.get(), body)) return pin.Held.Name;
    }
    return {};
}

/// Turned until the wall lies across it.
ml::frame AlongWall(ml::frame place, double side, const vec3f& middle, xPolyData* patient) {
    constexpr int Turns = 3;
    constexpr double Away = 20, Far = 60;
    const auto tree = patient->polygon_tree();
    // Two rays, one at each side, start 20 before the middle and run 60 along y; y is then set
    // square to the line between their hits. If the right one lies 2 deeper over a width of 10,
    // that is a turn of about 11 degrees. Turned rays hit other places, so this is done up to
    // three times. The last pass just brings x in line with y, and a ray that misses ends it with
    // the direction found so far.
    for (int turn = 0; turn <= Turns; ++turn) {
        place.x = cross(place.y, place.z);
        const auto hit = [&](double at) {
            return tree->first_hit({vec3d(middle) + place.x * at - place.y * Away, place.y}, 0, Far);
        };
        const auto left = hit(-side), right = hit(side);
        if (turn == Turns || !left || !right) break;
        const vec3d along = right.point - left.point;
        place.y = normalized(cross(place.z, along));
    }
    return place;
}

}  // namespace

std::optional<ml::frame> PlaceConnector(const vec3d& near, xPolyData* patient, const GuideLevels& levels,
                                        const TBRGPluginConnectorParams& sizes) {
    constexpr double Around = 15, Least = 0.2;
    const ml::frame& level = levels.Reduction;
    const vec3d& up = level.z;
    const vec3d place = near - up * dot(near - level.origin, up);
    const vec3f middle(place - up * (sizes.DovetailHeight / 2));
    const auto wall = patient->polygon_tree()->closest(middle);
    if (!wall) return {};
    const auto points = patient->Points();
    const auto& [a, b, c] = patient->Triangles()[wall.id];
    // The winding of the triangle gives its outward normal, so the negative one leads into the
    // jaw.
    const vec3d inwards = -normalized(vec3d(cross(points[b] - points[a], points[c] - points[a])));
    const vec3d flat = inwards - up * dot(inwards, up);
    // Where the surface is within about 11 degrees of level, its normal has too little level part
    // to tell a direction.
    if (length(flat) < Least) return {};
    const double side = sizes.DovetailWidth / 2 + sizes.BaseThickness;
    const ml::frame found = AlongWall({place, {}, normalized(flat), up}, side, middle, patient);
    const vec3d& y = found.y;
    double jaw = All;
    // Looks for the foremost point of the jaw in the space that the connector and its base take
    // up. The limit along y keeps out parts of the jaw further away, such as the other side of the
    // arch.
    for (const vec3f& p : patient->Points()) {
        const vec3d at = found.In(p);
        if (std::abs(at.x) < side && at.z > -sizes.DovetailHeight - sizes.BaseThickness && at.z < sizes.BaseThickness &&
            std::abs(at.y) < Around)
            jaw = std::min(jaw, at.y);
    }
    if (jaw == All) return {};
    // With the foremost point at -1 and a Room of 4, the place moves 5 out of the jaw. As y is
    // level, it stays on the reduction plane.
    return ml::frame{place + y * (jaw - sizes.Room()), found.x, y, up};
}

Result<std::vector<xPolyDataPtr>> AttachConnectors(GuidePieces& pieces, const std::vector<PlacedConnector>& connectors,
                                                   const std::vector<Support>& pins, xPolyData* patient,
                                                   const GuideLevels& levels, Job& job, xPolyData* ground) {
    constexpr float Inwards = 8;
    constexpr double Crumb = 0.01;  // what the slot cuts off the base
    if (!ground) ground = patient;
    const auto copy = [](const xPolyDataPtr& mesh) -> xPolyDataPtr {
        if (!mesh) return nullptr;
        xPolyDataPtr own = MakePolyData();
        own->ShallowCopy(mesh.get());
        return own;
    };
    struct Piece {
        std::string Name;
        xPolyDataPtr* Mesh;
        double High;
        xPolyDataPtr Made;
    };
    // High is where a guide ends on top, and the plates joined to it are cut there; the pin guide
    // has no such limit.
    Piece guides[]{{"Pin Guide", &pieces.PinGuide, All, copy(pieces.PinGuide)},
                   {"Osteotomy Guide", &pieces.Platform, levels.Platform, copy(pieces.Platform)},
                   {"Carrier Guide", &pieces.Carrier, levels.Carrier, copy(pieces.Carrier)}};
    xPolyDataPtr base = copy(pieces.Base);
    std::map<std::string, xBRGPluginConnector> standing;
    for (const PlacedConnector& one : connectors) {
        auto own = xBRGPluginConnector::Make(one.Sizes, 0, job);
        if (!own) return tl::unexpected(own.error());
        // The first connector is for the collision tests and the returned pin. This one is made
        // with Inwards and gives the parts that are joined to or cut from the pieces.
        auto held = xBRGPluginConnector::Make(one.Sizes, Inwards, job);
        if (!held) return tl::unexpected(held.error());
        own->MoveTo(one.Place);
        held->MoveTo(one.Place);
        // Tested before anything is joined, and against the connectors accepted so far, so the
        // later one of a pair is refused.
        if (const std::string pin = FindBlocked(*own, pins, ground); !pin.empty())
            return Refuse(one.Name + " stands in the way of " + pin + ". Remove it, and place it further away.");
        for (const auto& [name, other] : standing)
            if (Meet(other.Body.get(), own->Body.get()))
                return Refuse(one.Name + " and " + name + " stand in each other's way. Remove one of them.");
        standing.emplace(one.Name, std::move(*own));

        const vec3f middle = one.Place.Out({0, one.Sizes.DovetailDepth / 2, -one.Sizes.DovetailHeight / 2});
        const auto socket = Beside(std::move(held->Body), one.Name, ground, middle, job);
        if (!socket) return tl::unexpected(socket.error());
        // The socket comes first and the slot and pin are cut afterwards, as it would fill them
        // again otherwise. Crumbs must go before the regions are counted, or they would pass for a
        // base that doesn't reach.
        auto joined = SolidChain(std::move(base), 3, job)
                          .Unite(one.Name, socket->get())
                          .Subtract(one.Name, held->Slot.get())
                          .Subtract(one.Name, held->Pin.get())
                          .DropSmall(one.Name, Crumb)
                          .Take();
        if (!joined) return tl::unexpected(joined.error());
        base = std::move(*joined);
        if (base->GetNumberOfRegions() > 1)
            return Refuse("The fixation base doesn't reach " + one.Name +
                          ". Place it elsewhere, or go back and make the guide larger there.");
        const auto top = Beside(std::move(held->Top), one.Name, patient, middle, job);
        if (!top) return tl::unexpected(top.error());
        for (Piece& guide : guides) {
            // A guide that isn't there stays null up to the end.
            if (!guide.Made) continue;
            const auto part = KeepBetween(top->get(), levels.Reduction, -All, guide.High, one.Name, job);
            if (!part) return tl::unexpected(part.error());
            auto whole = SolidChain(std::move(guide.Made), 2, job)
                             .Unite(one.Name, part->get())
                             .DropSmall(one.Name, 0.001)
                             .Take();
            if (!whole) return tl::unexpected(whole.error());
            guide.Made = std::move(*whole);
            if (guide.Made->GetNumberOfRegions() > 1)
                return Refuse("The " + guide.Name + " doesn't reach " + one.Name +
                              ". Place it elsewhere, or go back and make the guide larger there.");
        }
    }
    pieces.Base = std::move(base);
    for (Piece& guide : guides) *guide.Mesh = std::move(guide.Made);
    std::vector<xPolyDataPtr> locks;
    // The map sorts by name, so the pins come in that order and not in that of the connectors.
    // Names have to differ, since it holds one entry for each.
    for (auto& [name, connector] : standing) locks.push_back(std::move(connector.Pin));
    return locks;
}

}  // namespace stacked
