#include "VexelCAD/library/teeth/PlaceCrowns.h"

#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/NaturalTooth.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"

using namespace CrownWorkflow;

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
        sites.push_back({tooth, std::move(*neck), design.margins.at(tooth).direction});
        for (const NaturalTooth& natural : left)
            if (natural.tooth == tooth) sites.back().margin = natural.neck;
    }
    const auto poses = teeth::PlaceCrowns(sites, design.Mesh(Roles::Model), design.Mesh(Antagonist), job);
    if (!poses) return tl::unexpected(poses.error());
    for (std::size_t i = 0; i < sites.size(); ++i) {
        const auto found = teeth::FindLibraryTooth(sites[i].tooth);
        if (!found) return tl::unexpected(found.error());
        const auto& shape = sites[i].margin.empty() ? (*found)->pontic : (*found)->crown;
        xPolyDataPtr placed = teeth::PlacedTooth(shape.get(), (*poses)[i]);
        for (const NaturalTooth& natural : left)
            if (natural.tooth == sites[i].tooth) FitToTooth(*placed, natural);
        design.Set(Crown, sites[i].tooth, std::move(placed));
    }
    return ShapeCopings(design);
}
