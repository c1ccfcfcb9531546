/*
 * Puts library crowns on the teeth of a design. Sites are gathered first, all are posed together
 * against model and bite, and then each shape is placed, fitted to what a cavity left of its
 * tooth, and stored. An empty margin marks a pontic throughout. Copings come last, once all crowns
 * are set.
 */
#include "VexelCAD/library/teeth/PlaceCrowns.h"

#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/teeth/ToothOrder.h"
#include "VexelCAD/reconstructions/crowns/CrownShapes.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/NaturalTooth.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"

using namespace CrownWorkflow;

// The scan and the crowns of the opposite jaw in one mesh. A tooth gives its merged crown or else
// its plain one, never both. Without such crowns it is the scan itself, which may be null.
MeshPtr CrownWorkflow::BiteOf(const CrownDesign& design) {
    const MeshPtr scan = design.Shared(Antagonist);
    std::vector<xPolyData*> parts;
    if (scan) parts.push_back(scan.get());
    if (const auto* const opposite = static_cast<const CrownDesign*>(design.opposite))
        for (const int tooth : opposite->Restored())
            for (const Role& role : {Merged, Crown})
                if (xPolyData* const crown = opposite->Mesh(role, tooth)) {
                    parts.push_back(crown);
                    break;
                }
    if (parts.size() == (scan ? 1u : 0u)) return scan;
    const MeshPtr all(MakePolyData());
    xMeshLibrary::MergePolys(parts, all.get(), true, false);
    return all;
}

/// One that the user has worked on stays where it was, unless the tooth is elsewhere now.
static MeshPtr TakeWorked(CrownDesign& design, const teeth::CrownSite& site, xPolyData& placed) {
    constexpr double Near = 2;
    const auto known = design.past.shaped.find({Crown, site.tooth});
    if (known == design.past.shaped.end()) return {};
    xPolyData& own = *known->second;
    // A pontic has no neck to compare, so its centre has to lie within 2 of the new one: 1.5 away
    // keeps the user's shape, 2.5 doesn't.
    const bool isThere =
        site.margin.empty() ? ml::distance(ml::vec3d(own.GetPointsCenter()), ml::vec3d(placed.GetPointsCenter())) < Near
                            : CoversNeck(own, site.margin, site.direction);
    return isThere ? design.past.Take(Crown, site.tooth) : nullptr;
}

Status CrownWorkflow::PlaceCrowns(CrownDesign& design, Job& job) {
    std::vector<NaturalTooth> left;
    if (design.seat == crowns::Seat::Cavity) {
        auto found = FindNaturalTeeth(design, job);
        if (!found) return tl::unexpected(found.error());
        left = std::move(*found);
    }
    std::vector<teeth::CrownSite> sites;
    for (const auto& [tooth, kind] : design.teeth) {
        if (kind.type == Tooth::Type::Pontic) {
            sites.push_back({tooth, {}, {}});
            continue;
        }
        auto neck = design.NeckOf(tooth);
        if (!neck) return OfTooth(tooth, neck.error());
        ml::vec3f up = design.margins.at(tooth).direction;
        // A tooth stands in its row, however its implant leans.
        if (design.implants.Registered(tooth))
            up = ml::vec3f(teeth::FindBiteDirection(design.Mesh(Roles::Model), ml::vec3d(up)));
        sites.push_back({tooth, std::move(*neck), up});
        // In a cavity the line found on the scan takes the place of the margin.
        for (const NaturalTooth& natural : left)
            if (natural.tooth == tooth) sites.back().margin = natural.neck, sites.back().isWhole = true;
    }
    const MeshPtr bite = BiteOf(design);
    const auto poses = teeth::PlaceCrowns(sites, design.Mesh(Roles::Model), bite.get(), job);
    if (!poses) return tl::unexpected(poses.error());
    // Poses come in the order of the sites, so both go by the same index.
    for (std::size_t i = 0; i < sites.size(); ++i) {
        const auto found = teeth::FindLibraryTooth(sites[i].tooth);
        if (!found) return tl::unexpected(found.error());
        const auto& shape = sites[i].margin.empty() ? (*found)->pontic : (*found)->crown;
        xPolyDataPtr placed = teeth::PlacedCrown(sites[i], shape.get(), (*poses)[i], bite.get());
        for (const NaturalTooth& natural : left)
            if (natural.tooth == sites[i].tooth) {
                // Filling changes the shape, so the bite is cleared after it.
                FillTooth(*placed, natural, (*poses)[i].z, bite.get());
                teeth::ClearBite(*placed, natural.tooth, (*poses)[i].z, (*poses)[i].x, bite.get());
            }
        // Compared with the crown as placed and filled, so this has to come last.
        if (const MeshPtr own = TakeWorked(design, sites[i], *placed))
            design.meshes[{Crown, sites[i].tooth}] = own;
        else
            design.Set(Crown, sites[i].tooth, std::move(placed));
    }
    return ShapeCopings(design);
}
