/*
 * Lets the teeth of a denture be joined into bridges by lending them to a crown workflow. Open
 * makes a crown design from each jaw and proposes connectors; Join takes the edited design back
 * and stores its bodies as one merged mesh. PiecesOf later splits that mesh and finds out which
 * teeth each part holds, as the mesh itself doesn't tell. FindDirections uses these pieces, or the
 * single teeth when nothing was merged, to look for a way out of the gum.
 */
#include "VexelCAD/reconstructions/dentures/TeethConnectors.h"

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"
#include "foundation/jobs/RunWithProgress.h"

using CrownWorkflow::ConnectorBody, CrownWorkflow::Whole;
using ml::vec3d, ml::vec3f;
using MockupWorkflow::Merged;
using SetupWorkflow::Body, SetupWorkflow::Gum;
using TeethLibraryWorkflow::DirectionOf;

// clang-format off
static const Workflow<CrownDesign> table =
    Workflow<CrownDesign>(14, "DentureCrownConnectors", QT_TR_NOOP("Connectors"), "DentureCrownConnectorsJaws")
        .step(0, Steps::Connectors.title, Steps::Connectors.panel).makes({Whole, ConnectorBody})
            .shows({{Roles::Model, 1}, {Whole, 1}, {ConnectorBody, 1}});
// clang-format on

std::unique_ptr<xReconstruction> TeethConnectors::Open(const std::vector<DentureDesign>& hosts) {
    WorkflowTable::Designs start;
    for (const DentureDesign& host : hosts) {
        const auto own = std::make_shared<CrownDesign>();
        own->jaw = host.jaw;
        own->meshes[{Roles::Model, 0}] = host.Shared(Gum);
        for (const int tooth : MockupWorkflow::TeethOf(host)) {
            own->teeth[tooth];
            own->margins[tooth].direction = vec3f(DirectionOf(host, tooth));
            own->meshes[{Whole, tooth}] = host.Shared(Body, tooth);
        }
        // A jaw without teeth is left out beside others, but a lone one still opens.
        if (!own->teeth.empty() || hosts.size() == 1) start.push_back(own);
    }
    (void)RunWithProgress(QObject::tr("Connectors"), [&](Job& job) -> Status {
        // A failed search becomes a remark and doesn't keep the workflow from opening. After a
        // cancel the remaining jaws simply start without proposals.
        for (const auto& design : start)
            if (auto& own = static_cast<CrownDesign&>(*design); !job.IsCancelled())
                if (const Status found = CrownWorkflow::FindConnectors(own, job); !found)
                    Remark(own, own.Restored(), found.error().text);  // the user lays them by hand
        return {};
    });
    return Guests::Open<CrownDesign>(table, start);
}

// The design's guest must be the one that Open made: a workflow of another type makes the cast
// throw.
Status TeethConnectors::Join(DentureDesign& design, Job& job) {
    CrownDesign own = dynamic_cast<const Reconstruction<CrownDesign>&>(*design.guest).TakeJaw(design.jaw);
    if (const Status joined = CrownWorkflow::CreateBridges(own, job); !joined) return joined;
    std::vector<xPolyData*> bodies;
    for (const auto& [part, body] : own.meshes)
        if (part.first == CrownWorkflow::Finished) bodies.push_back(body.get());
    // Taken over even when no body was finished; in that case the merged mesh stays as it was.
    design.remarks = own.remarks;
    if (bodies.empty()) return {};
    xPolyDataPtr all = MakePolyData();
    xMeshLibrary::MergePolys(bodies, all.get(), true, false);
    design.Set(Merged, 0, std::move(all));
    return {};
}

// Each tooth goes to the piece that most of its sampled points lie on.
std::vector<TeethConnectors::Piece> TeethConnectors::PiecesOf(const SetupDesign& design) {
    std::vector<xPolyDataPtr> bodies;
    if (xPolyData* const merged = design.Mesh(Merged)) xMeshLibrary::ExtractMeshes(merged, bodies, false);
    std::vector<Piece> pieces;
    for (xPolyDataPtr& body : bodies) pieces.push_back({std::move(body), {}});
    if (pieces.empty()) return pieces;
    constexpr float Near = 0.1f;
    constexpr std::size_t Samples = 200;
    for (const int tooth : MockupWorkflow::TeethOf(design)) {
        const auto points = design.Mesh(Body, tooth)->Points();
        // Its neighbours touch it, too.
        const auto share = [&](const Piece& piece) {
            const auto tree = piece.body->polygon_tree();
            std::size_t on = 0;
            // Takes at most 200 points spread over the tooth: 1000 points give a step of 6 and 167
            // samples. The added 1 keeps the step from being zero on small meshes.
            for (std::size_t i = 0; i < points.size(); i += points.size() / Samples + 1)
                on += bool(tree->closest(points[i], Near * Near));
            return on;
        };
        std::ranges::max_element(pieces, {}, share)->teeth.push_back(tooth);
    }
    std::erase_if(pieces, [](const Piece& piece) { return piece.teeth.empty(); });
    return pieces;
}

/// What of a body the gum holds: it lies below the necks.
static xPolyDataPtr RootOf(xPolyData* body, const std::vector<const SetupWorkflow::NeckLine*>& necks, const vec3d& up) {
    // Each point is compared with the neck point nearest to it when seen along the way up, which
    // must have unit length. With up (0, 0, 1), a point at (0, 0, 5) and a neck point at (3, 4, 9)
    // are 5 apart sideways, and the point is below. Without necks nothing is, and the root stays
    // empty.
    std::vector<unsigned char> below;
    for (const vec3f& p : body->Points()) {
        const auto height = [&](const vec3f& q) { return dot(vec3d(q), up); };
        const auto flat = [&](const vec3f& q) {
            const vec3d way(q - p);
            return length(way - up * dot(way, up));
        };
        const vec3f* nearest = nullptr;
        for (const auto* const neck : necks)
            for (const vec3f& q : neck->points)
                if (!nearest || flat(q) < flat(*nearest)) nearest = &q;
        below.push_back(nearest && height(p) < height(*nearest));
    }
    xPolyDataPtr root = MakePolyData();
    ml::vtk::poly::subset_polys_from_point_mask(body, root.get(), below, false);
    return root;
}

Status TeethConnectors::FindDirections(DentureDesign& design, Job& job) {
    const std::vector<SetupWorkflow::NeckLine> necks = SetupWorkflow::FindNeckLines(design);
    const auto find = [&](xPolyData* body, const std::vector<int>& teeth) -> Status {
        // A piece comes out as a whole, so one tooth with a direction settles it for all of them.
        if (std::ranges::any_of(teeth, [&](int tooth) {
                return std::ranges::count(design.directions, tooth, &ToothMarker::tooth) > 0;
            }))
            return {};
        std::vector<const SetupWorkflow::NeckLine*> own;
        for (const auto& neck : necks)
            if (std::ranges::count(teeth, neck.tooth)) own.push_back(&neck);
        const vec3d up = normalized(design.up);
        const xPolyDataPtr root = RootOf(body, own, up);
        if (!root->HasPointsPolys()) return {};
        const auto found = crowns::FindInsertionDirection(root.get(), vec3f(-up), job);
        if (job.IsCancelled()) return Cancelled();
        // Farther aside it would meet its neighbours.
        constexpr double Widest = 0.87;  // cosine of 30 degrees
        // A way tilted by 20 degrees has a cosine of 0.94 and is kept; at 40 degrees it is 0.77
        // and the teeth go without a direction. That is no error.
        if (!found || -dot(vec3d(*found), up) < Widest) return {};
        // The search was given the way into the jaw, so its result is turned round to lead out.
        // All teeth of a bridge share it.
        for (const int tooth : teeth) design.directions.push_back({tooth, -*found});
        return {};
    };
    const std::vector<Piece> pieces = PiecesOf(design);
    for (const Piece& piece : pieces)
        if (Status done = find(piece.body.get(), piece.teeth); !done) return done;
    if (pieces.empty())
        for (const int tooth : MockupWorkflow::TeethOf(design))
            if (Status done = find(design.Mesh(Body, tooth), {tooth}); !done) return done;
    return {};
}

void TeethConnectors::Register() {
    Guests::Register<CrownDesign>(table);
}
