/*
 * Joins single whole crowns to bridges and keeps track of which teeth share a body. JoinTouching
 * takes crowns that run into each other as joined, while FindConnectors places connectors that can
 * be changed one by one until CreateBridges unites them. Both ways end in JoinChains, which splits
 * the row into chains, writes the Finished meshes and the body number of joined teeth, and lastly
 * takes in virtual gingiva. The state they share is `design.joints`, keyed by the first tooth of a
 * pair, with the ConnectorBody mesh under the same key. Screw accesses are cut or covered tooth by
 * tooth, apart from the joining.
 */
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bottoms/CoverTube.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/engine/VirtualGingiva.h"

using namespace CrownWorkflow;

namespace {

/// Each row of whole crowns in which `isJoined` holds from one to the next.
std::vector<std::vector<int>> ChainsOf(const CrownDesign& design, const std::function<bool(int, int)>& isJoined) {
    // A tooth without a whole crown is skipped and doesn't end a chain by itself: `isJoined` is
    // then asked about the crowns on both sides of it. It is asked once for each such pair, in the
    // order of the row, so it may have side effects, as that of JoinTouching has.
    std::vector<std::vector<int>> chains;
    for (const int tooth : design.Restored()) {
        if (!design.Mesh(Whole, tooth)) continue;
        if (chains.empty() || !isJoined(chains.back().back(), tooth)) chains.emplace_back();
        chains.back().push_back(tooth);
    }
    return chains;
}

/// Crowns that were made to come off one by one may not do so together.
void RemarkObstacles(CrownDesign& design, std::vector<int> chain, Job& job) {
    // Hence the chain is taken by value: those that come off alone are struck from this copy only.
    std::erase_if(chain, [&](int tooth) { return design.ComesOffAlone(tooth); });
    ml::vec3f way;
    for (const int tooth : chain) way += ml::normalized(design.DirectionOf(tooth));
    way = ml::normalized(way);
    const auto isAlong = [&](int tooth) {
        // Between unit vectors 1e-3 is about 0.06 degrees. A chain of one tooth, or one that was
        // emptied above, ends here as well, as nothing in it can disagree.
        return ml::distance(ml::normalized(design.DirectionOf(tooth)), way) < 1e-3f;
    };
    if (std::ranges::all_of(chain, isAlong)) return;
    QStringList held;
    for (const int tooth : chain) {
        // Without an inside or a prepared tooth, as with a pontic, there is nothing that could be
        // held back.
        xPolyData *const inside = design.Mesh(Bottom, tooth), *const stump = design.Mesh(Prepared, tooth);
        if (!inside || !stump) continue;
        const float depth = crowns::FindObstacle(inside, stump, way, job).depth;
        if (depth > crowns::TightSeat) held << QObject::tr("%1 by %2 mm").arg(ToothText(tooth)).arg(depth, 0, 'f', 2);
    }
    if (held.isEmpty()) return;
    Remark(
        design, chain,
        QObject::tr("This bridge doesn't go onto its teeth, as their insert directions differ. It is held back at %1. "
                    "Give them a common direction in the step \"Inside Parts\".")
            .arg(held.join(", "))
            .toStdString());
}

/// Whether `now` still has the places of the insides where `before` had them.
bool KeepsInsides(const CrownDesign& design, const std::vector<int>& teeth, xPolyData* before, xPolyData* now) {
    // `Same` is a distance and goes into the search squared, as 0.0004. `Few` is the share of
    // points that may get lost: of 1000 points that lay on the surface before, 10 may be gone, but
    // not 11.
    constexpr float Same = 0.02f;
    constexpr double Few = 0.01;
    const auto was = before->polygon_tree(), is = now->polygon_tree();
    std::size_t all = 0, lost = 0;
    for (const ml::vec3f& p : design.InsideOf(teeth)->Points()) {
        // Points that weren't on the body before can't be lost by the union, so they don't count.
        // When none were on it, 0 <= 0 holds and the result is accepted.
        if (!was->closest(p, Same * Same)) continue;
        ++all;
        lost += !is->closest(p, Same * Same);
    }
    return lost <= Few * static_cast<double>(all);
}

/// Gum that the user has added becomes part of the bodies that it touches, and joins them.
Status TakeGums(CrownDesign& design, Job& job) {
    // A copy, as the loop erases and sets entries of `design.meshes`, which would break an
    // iteration over the map itself.
    const std::map<Part, MeshPtr> meshes = design.meshes;
    for (const auto& [part, gum] : meshes) {
        if (!(part.first == VirtualGingiva)) continue;
        std::set<int> bodies;
        std::vector<int> teeth;
        for (const int tooth : design.Restored()) {
            // This reads the live design and not the copy, so a second piece of gum meets the body
            // that the first one has already joined. The test is on the body and not on the tooth,
            // so with one tooth of a body all of its restored teeth get into `teeth`.
            xPolyData* const body = design.Mesh(Finished, design.BodyOf(tooth));
            if (!body || body->polygon_tree()->close_pairs(*gum->polygon_tree(), 0).empty()) continue;
            bodies.insert(design.BodyOf(tooth));
            teeth.push_back(tooth);
        }
        if (bodies.empty()) continue;
        std::vector<xPolyData*> parts, alone;
        for (const int body : bodies) alone.push_back(design.Mesh(Finished, body));
        parts = alone;
        parts.push_back(gum.get());
        auto whole = UniteAll(parts, job);
        if (job.IsCancelled()) return Cancelled();
        // The bodies side by side, without the gum and without a union, are the state that the
        // insides are compared with.
        xPolyDataPtr before = MakePolyData();
        xMeshLibrary::MergePolys(alone, before.get(), true, false);
        if (!whole || !KeepsInsides(design, teeth, before.get(), whole->get())) {
            Remark(
                design, teeth,
                QObject::tr("The virtual gingiva stays apart, as it would close the inside of a crown.").toStdString());
            continue;
        }
        // The set is sorted, so the joined body goes under the lowest number: gum that touches the
        // bodies 13 and 11 leaves one body 11. The old entries go first, or 13 would remain as a
        // second body in the same place.
        const int first = *bodies.begin();
        for (const int body : bodies) design.meshes.erase({Finished, body});
        if (teeth.size() > 1)
            for (const int tooth : teeth) design.bodies[tooth] = first;
        design.Set(Finished, first, std::move(*whole));
    }
    return {};
}

/// Unites each chain of teeth in which `isJoined` holds from one to the next.
Status JoinChains(CrownDesign& design, Job& job, const std::function<bool(int, int)>& isJoined) {
    // The chains are found before anything is cleared or written. For JoinTouching this call also
    // fills `design.joints`.
    const std::vector<std::vector<int>> chains = ChainsOf(design, isJoined);
    design.bodies.clear();
    for (const std::vector<int>& chain : chains) {
        std::vector<xPolyData*> crowns, connectors;
        for (const int tooth : chain) {
            crowns.push_back(design.Mesh(Whole, tooth));
            // The connector of the last tooth would lead out of the chain, so it is left out.
            // Pairs that touch without a connector give null, which is erased below.
            if (tooth != chain.back()) connectors.push_back(design.Mesh(ConnectorBody, tooth));
        }
        std::erase(connectors, nullptr);
        // A chain of one gets a default result, which holds no error. So it falls through to the
        // copying below without a remark, while a union that failed gets one there.
        auto bridge = chain.size() > 1 ? bridges::Unite(crowns, connectors, job) : Result<xPolyDataPtr>();
        if (job.IsCancelled()) return Cancelled();
        if (chain.size() > 1 && bridge) {
            std::vector<bridges::Link> links;
            for (const int tooth : chain)
                if (xPolyData* const body = design.Mesh(ConnectorBody, tooth); body && tooth != chain.back())
                    links.push_back({&design.joints.at(tooth).shape, body});
            // A union that fails only leaves the crowns apart, but seams that can't be rounded end
            // the whole step. The insides are handed over along with the crowns and links.
            if (Status done = bridges::RoundSeams(*bridge, crowns, links, design.InsideOf(chain).get(), job); !done)
                return done;
            // The body is named after the lowest tooth number and not after the first of the row:
            // the chain 12, 11, 21 becomes body 11. Each tooth of the chain points to it, as the
            // Finished mesh is stored only there.
            const int first = std::ranges::min(chain);
            for (const int tooth : chain) design.bodies[tooth] = first;
            design.Set(Finished, first, std::move(*bridge));
            RemarkObstacles(design, chain, job);
            continue;
        }
        if (!bridge) Remark(design, chain, QObject::tr("They stay apart.").toStdString() + ' ' + bridge.error().text);
        for (const int tooth : chain) {
            xPolyDataPtr single = MakePolyData();
            // A shallow copy shares the points and cells but is an object of its own, so the
            // Finished entry isn't the same object as the Whole one.
            single->ShallowCopy(design.Mesh(Whole, tooth));
            design.Set(Finished, tooth, std::move(single));
        }
    }
    // Gum comes last, as it needs the Finished bodies and the numbers that the loop has set.
    return job.IsCancelled() ? Cancelled() : TakeGums(design, job);
}

// The insides that there are, so the result may be shorter than `teeth` and holds no null.
std::vector<xPolyData*> InsidesOf(const CrownDesign& design, std::initializer_list<int> teeth) {
    std::vector<xPolyData*> insides;
    for (const int tooth : teeth)
        if (xPolyData* const inside = design.Mesh(Bottom, tooth)) insides.push_back(inside);
    return insides;
}

/// Makes the body of a connector anew, or takes it away when it is off.
Status Build(CrownDesign& design, int tooth) {
    // The joint has to exist, or `at` throws; the callers look it up or create it first.
    Joint& joint = design.joints.at(tooth);
    // The old body and its section go before anything can fail. After an error the joint is still
    // there with its shape, but without a body, so IsConnected treats the pair as apart.
    design.meshes.erase({ConnectorBody, tooth});
    joint.section = 0;
    if (!joint.enabled) return {};
    auto made = bridges::MakeConnector(joint.shape, design.Mesh(Whole, tooth), design.Mesh(Whole, joint.next),
                                       InsidesOf(design, {tooth, joint.next}));
    if (!made) return tl::unexpected(made.error());
    joint.section = made->section;
    design.Set(ConnectorBody, tooth, std::move(made->body));
    return {};
}

/// The same for a change by the user, who has to know which one can't be made.
Status Rebuild(CrownDesign& design, int tooth) {
    Status built = Build(design, tooth);
    // The text is put in front of the error in place, so its kind stays as Build gave it.
    if (!built)
        built.error().text = TeethName({tooth, design.joints.at(tooth).next}).toStdString() + ": " + built.error().text;
    return built;
}

// Whether a pair has a connector with a body. The joint must also lead to this very neighbour, so
// one that was made for another pair doesn't count once the row has changed. The returned function
// refers to `design` and must not outlive it.
std::function<bool(int, int)> IsConnected(const CrownDesign& design) {
    return [&design](int tooth, int next) {
        const auto joint = design.joints.find(tooth);
        return joint != design.joints.end() && joint->second.next == next && design.Mesh(ConnectorBody, tooth);
    };
}

/// With the edges around them, where the crowns begin.
std::vector<ml::vec3f> MarginsOf(const CrownDesign& design, std::initializer_list<int> teeth) {
    // Margin lines and the open rims of the insides are gathered into one loose set of points;
    // their order has no meaning. A tooth without either, such as a pontic, adds nothing.
    std::vector<ml::vec3f> points;
    for (const int tooth : teeth)
        if (const auto line = design.margins.find(tooth); line != design.margins.end())
            points.insert(points.end(), line->second.points.begin(), line->second.points.end());
    for (xPolyData* const inside : InsidesOf(design, teeth)) {
        std::vector<std::pair<int, int>> rim;
        xMeshLibrary::BoundaryEdges(inside, rim);
        for (const auto& [a, b] : rim) points.push_back(inside->Points()[a]);
    }
    return points;
}

/// None without a screw.
std::vector<xPolyDataPtr> PartsOfAccess(const CrownDesign& design, int tooth) {
    // The mesh of the access is split into its separate pieces, which the callers subtract or
    // cover as one way.
    std::vector<xPolyDataPtr> parts;
    if (xPolyData* const access = design.Mesh(ScrewAccess, tooth)) xMeshLibrary::ExtractMeshes(access, parts, false);
    return parts;
}

}  // namespace

Status CrownWorkflow::CutScrewAccesses(CrownDesign& design, Job& job) {
    for (const int tooth : design.Restored()) {
        const std::vector<xPolyDataPtr> parts = PartsOfAccess(design, tooth);
        if (parts.empty()) continue;
        // The count covers one step for each subtraction and one for dropping the crumbs: an
        // access of two pieces makes 3.
        const Status open = ReworkBody(design, tooth, static_cast<int>(parts.size()) + 1, job, [&](SolidChain& chain) {
            constexpr double Crumb = 0.05;
            const std::string step = QObject::tr("Screw Access").toStdString();
            for (const xPolyDataPtr& part : parts) chain.Subtract(step, part.get());
            chain.DropSmall(step, Crumb);
        });
        if (!open) return open;
    }
    return {};
}

// Tries the same cover as CoverScrewAccesses but keeps none of it: a tooth is listed when
// CoverTube hands back a mesh, which means that there was something to cover. A tooth where it
// fails isn't listed.
std::vector<int> CrownWorkflow::FindThinTubes(const CrownDesign& design, float thickness) {
    std::vector<int> thin;
    for (const int tooth : design.Restored()) {
        const std::vector<xPolyDataPtr> way = PartsOfAccess(design, tooth);
        if (way.empty() || !design.Mesh(Merged, tooth)) continue;
        const auto covered = crowns::CoverTube(design.Mesh(Merged, tooth), way, design.DirectionOf(tooth), thickness);
        if (covered && *covered) thin.push_back(tooth);
    }
    return thin;
}

// Gives the screw channels a wall of this thickness in the Merged meshes. An empty result without
// an error means that nothing had to be added, and the mesh stays. The first error ends the act.
Act<CrownDesign> CrownWorkflow::CoverScrewAccesses(float thickness) {
    return [=](CrownDesign& design, Job& job) -> Status {
        for (const int tooth : design.Restored()) {
            const std::vector<xPolyDataPtr> way = PartsOfAccess(design, tooth);
            if (way.empty() || !design.Mesh(Merged, tooth)) continue;
            auto covered =
                crowns::CoverTube(design.Mesh(Merged, tooth), way, design.DirectionOf(tooth), thickness, job);
            if (!covered) return tl::unexpected(covered.error());
            if (*covered) design.Set(Merged, tooth, std::move(*covered));
        }
        return {};
    };
}

// Joins neighbours whose whole crowns have a common section. The test passed to JoinChains also
// records a joint for each pair that it joins, so the joints are cleared before.
Status CrownWorkflow::JoinTouching(CrownDesign& design, Job& job) {
    design.joints.clear();
    return JoinChains(design, job, [&](int tooth, int next) {
        xPolyData *const first = design.Mesh(Whole, tooth), *const second = design.Mesh(Whole, next);
        // The section is taken across the line from one centre to the other.
        const ml::vec3f along(
            ml::normalized(ml::vec3d(second->GetPointsCenter()) - ml::vec3d(first->GetPointsCenter())));
        const auto section = bridges::CommonSection(first, second, along, job);
        if (!section) Remark(design, {tooth, next}, section.error().text);
        // An error is remarked on and counts as not joined, so the other pairs go on. A section of
        // 0 means that they don't meet, which needs no remark.
        if (!section || *section == 0) return false;
        Joint& joint = design.joints[tooth] = {next, true, true, {}, static_cast<float>(*section), {}};
        // No connector was designed here, so all points of the shape get the middle between the
        // two centres: centres at x = 4 and x = 12 give 8.
        joint.shape.points.fill(
            ml::vec3f((ml::vec3d(first->GetPointsCenter()) + ml::vec3d(second->GetPointsCenter())) / 2));
        // Too small a section doesn't part them; it is only remarked on.
        if (*section < design.minimalArea)
            Remark(design, {tooth, next},
                   QObject::tr("They are joined by %1 mm² only.").arg(*section, 0, 'f', 1).toStdString());
        return true;
    });
}

// Proposes a connector for each pair of neighbours in the row and builds its body at once.
// Failures become remarks instead of ending the step, so that the user can still work on the
// others.
Status CrownWorkflow::FindConnectors(CrownDesign& design, Job& job) {
    design.joints.clear();
    const MeshPtr bite = BiteOf(design);
    const std::vector<int> row = design.Restored();
    for (std::size_t i = 0; i + 1 < row.size(); ++i) {
        if (job.IsCancelled()) return Cancelled();
        const int tooth = row[i], next = row[i + 1];
        xPolyData *const first = design.Mesh(Whole, tooth), *const second = design.Mesh(Whole, next);
        if (!first || !second) continue;
        // Places 5 and 6 of the row are beside each other; 5 and 7 have a gap between them.
        const bool beside = teeth::OrderOf(next) - teeth::OrderOf(tooth) < 2;
        // This only tells whether the crowns collide. The section of the connector comes from
        // Build, and an error here counts as no collision.
        const auto common = bridges::CommonSection(first, second, {0, 0, 1}, job);
        const bool colliding = common.value_or(0) > 0;
        const ml::vec3f up = ml::normalized(design.DirectionOf(tooth) + design.DirectionOf(next));
        const auto found = bridges::FindConnector(first, second, up, MarginsOf(design, {tooth, next}),
                                                  design.minimalArea, InsidesOf(design, {tooth, next}), bite.get());
        if (!found) {
            // Across a gap it is normal that no connector is found, so only direct neighbours get
            // a remark.
            if (beside) Remark(design, {tooth, next}, found.error().text);
            continue;
        }
        // A connector across a gap is kept but switched off, unless the crowns collide, so that
        // EnableConnector can turn it on later. The section stays 0 until Build has measured it.
        design.joints[tooth] = {next, beside || colliding, colliding, *found, 0, {}};
        if (Status built = Build(design, tooth); !built) {  // stays where it is, to be moved or made smaller
            Remark(design, {tooth, next}, built.error().text);
        } else if (const float area = design.joints.at(tooth).section; area > 0 && area < design.minimalArea) {
            Remark(design, {tooth, next},
                   QObject::tr("There is only room for a connector of %1 mm², which needs %2 mm². Make the teeth touch "
                               "over a larger area.")
                       .arg(area, 0, 'f', 1)
                       .arg(design.minimalArea, 0, 'f', 1)
                       .toStdString());
        }
    }
    // The directions are already compared here, before the bridges exist, while they can still be
    // changed. Only pairs whose connector has a body form a chain.
    for (const std::vector<int>& chain : ChainsOf(design, IsConnected(design))) RemarkObstacles(design, chain, job);
    return job.IsCancelled() ? Cancelled() : Status();
}

// Moves or reshapes one connector. The shape is first settled against both crowns, and then the
// body is made anew. Without a joint for the tooth nothing happens, and that is no error.
Act<CrownDesign> CrownWorkflow::SetConnector(int tooth, const bridges::Connector& shape) {
    return [=](CrownDesign& design, Job&) -> Status {
        const auto joint = design.joints.find(tooth);
        if (joint == design.joints.end()) return {};
        joint->second.shape =
            bridges::Settled(shape, design.Mesh(Whole, tooth), design.Mesh(Whole, joint->second.next));
        return Rebuild(design, tooth);
    };
}

Act<CrownDesign> CrownWorkflow::EnableConnector(int tooth, bool enable) {
    return [=](CrownDesign& design, Job&) -> Status {
        const auto joint = design.joints.find(tooth);
        if (joint == design.joints.end()) return {};
        // Switching off goes through Rebuild too, which takes the body away but keeps the shape
        // for switching on again.
        joint->second.enabled = enable;
        return Rebuild(design, tooth);
    };
}

// Gives one connector, or all when `tooth` is empty, the form and size of a named section.
Act<CrownDesign> CrownWorkflow::ApplyCrossSection(const CrossSection& section, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        for (auto& [own, joint] : design.joints) {
            if (tooth && own != *tooth) continue;
            joint.sectionName = section.name;
            joint.shape.shape = section.shape;
            joint.shape.width = section.width;
            joint.shape.height = section.height;
            // Contours of the former shape would not match the new form and size.
            joint.shape.contours = {};
            // Has to be read before Rebuild, which erases the body first.
            const bool isNew = !design.Mesh(ConnectorBody, own);
            // When all are changed, a connector that had no body before may go on without one. One
            // that had a body, or that was chosen by itself, reports its error.
            if (Status built = Rebuild(design, own); !built && (tooth || !isNew)) return built;
        }
        return {};
    };
}

// Only stores the values; existing connectors aren't rebuilt. FindConnectors and JoinTouching read
// the minimal area when they next run.
Act<CrownDesign> CrownWorkflow::SetConnectorAreas(float minimal, float current) {
    return [=](CrownDesign& design, Job&) -> Status {
        design.minimalArea = minimal;
        design.currentArea = current;
        return {};
    };
}

Status CrownWorkflow::CreateBridges(CrownDesign& design, Job& job) {
    // JoinChains writes its own remarks, so those of earlier steps or of a former run would
    // otherwise stand beside them.
    design.remarks.clear();
    return JoinChains(design, job, IsConnected(design));
}

// Direct neighbours that were meant to be joined but ended up in different bodies, both of which
// exist.
std::vector<std::pair<int, int>> CrownWorkflow::FindPartings(const CrownDesign& design) {
    std::vector<std::pair<int, int>> parted;
    // One connector with a body is enough to show that this row is being joined by connectors.
    const bool joinsAll = std::ranges::any_of(design.joints, [](const auto& one) { return one.second.HasConnector(); });
    const std::vector<int> row = design.Restored();
    for (std::size_t i = 0; i + 1 < row.size(); ++i) {
        const int tooth = row[i], next = row[i + 1], own = design.BodyOf(tooth), other = design.BodyOf(next);
        if (own == other || teeth::OrderOf(next) - teeth::OrderOf(tooth) > 1 || !design.Mesh(Finished, own) ||
            !design.Mesh(Finished, other))
            continue;
        const auto joint = design.joints.find(tooth);
        // A joint decides by itself: one that is switched off means parted on purpose. Without a
        // joint the pair counts when other connectors exist or when the planned bridge of the
        // tooth includes the next one.
        const bool isWanted = joint != design.joints.end()
                                  ? joint->second.enabled
                                  : joinsAll || std::ranges::count(design.BridgeOf(tooth), next);
        if (isWanted) parted.emplace_back(tooth, next);
    }
    return parted;
}
