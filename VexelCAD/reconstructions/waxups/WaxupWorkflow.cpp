/*
 * Brings a waxup into the crown workflow, from a scan or from a digital design. The waxup lies in
 * each design under the role Waxup with key 0. TakeWaxup parts it into a Crown mesh for each
 * restored tooth, and MergeWaxup opens those that can't be finished over their bottoms before they
 * are merged. So a waxup has to be there before the parting, and the parting has to come before
 * the merge. Other steps clear the seats of bridges and open the workflows for models and digital
 * waxups.
 */
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/holes/ExtrudeMesh.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/teeth/PlaceCrowns.h"
#include "VexelCAD/library/waxups/GumProfile.h"
#include "VexelCAD/library/waxups/PartWaxup.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/PinkWax.h"
#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"
#include "VexelCAD/reconstructions/waxups/SpacerBridge.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupShrink.h"

using namespace CrownWorkflow;

std::unique_ptr<xReconstruction> WaxupWorkflow::SetUpModel(const WorkflowTable::Designs& hosts) {
    return ModelBuilderWorkflow::SetUp(hosts, [](const Design& host, ModelBuilderDesign& model) {
        const auto& crowns = static_cast<const CrownDesign&>(host);
        for (const int tooth : crowns.Crowned()) model.teeth[tooth];
        model.margins = crowns.margins;
    });
}

Status WaxupWorkflow::ClearSeats(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned()) {
        // Bodies of a single tooth are left as they are; in a bridge, the wax of one tooth can
        // reach into the seat of another.
        if (design.TeethOf(design.BodyOf(tooth)).size() < 2) continue;
        xPolyDataPtr seat = MakePolyData();
        // The bottom itself is still needed, so a copy is drawn out by 5 along the tooth's
        // direction and closed. Only then is it a solid that can be subtracted. KeepLargest drops
        // whatever the cut splits off.
        xMeshLibrary::CopyMesh(design.Mesh(Bottom, tooth), seat.get(), false, false);
        constexpr float Deep = 5;
        xMeshLibrary::ExtrudeMesh(seat.get(), Deep, design.DirectionOf(tooth).data(), true, true, 1);
        if (Status closed = xMeshLibrary::FillAllHoles(seat.get(), {.taut = true}, job); !closed)
            return OfTooth(tooth, closed.error());
        const std::string step = QObject::tr("Cut").toStdString();
        const Status cleared = ReworkBody(
            design, tooth, 2, job, [&](SolidChain& chain) { chain.Subtract(step, seat.get()).KeepLargest(step); });
        if (!cleared) return cleared;
    }
    return {};
}

std::unique_ptr<xReconstruction> WaxupWorkflow::DesignWaxup(const WorkflowTable::Designs& hosts) {
    std::map<int, MeshPtr> standing;
    for (const auto& host : hosts) {
        const auto& design = static_cast<const CrownDesign&>(*host);
        if (!design.Mesh(Roles::Model)) continue;
        const ml::vec3f up(SetupWorkflow::FindUp(design));
        std::vector<teeth::CrownSite> sites;
        for (const auto& [tooth, kind] : design.teeth) {
            // A site without a margin is treated as a pontic below. That also happens to a crown
            // whose neck can't be found, since the failure becomes an empty line.
            const bool isSeated = kind.type == Tooth::Type::Crown && design.margins.count(tooth);
            const auto neck = isSeated ? design.NeckOf(tooth) : std::vector<ml::vec3f>();
            sites.push_back({tooth, neck.value_or(std::vector<ml::vec3f>()), up});
        }
        const auto poses = teeth::PlaceCrowns(sites, design.Mesh(Roles::Model), design.Mesh(Antagonist));
        if (!poses) continue;  // the user marks them
        for (std::size_t i = 0; i < sites.size(); ++i) {
            const auto found = teeth::FindLibraryTooth(sites[i].tooth);
            // A tooth that the library lacks is passed over only here, after the poses were found,
            // so sites and poses keep the same index.
            if (!found) continue;
            const auto& shape = sites[i].margin.empty() ? (*found)->pontic : (*found)->crown;
            xPolyDataPtr body =
                teeth::PlacedCrown({sites[i].tooth, {}, up}, shape.get(), (*poses)[i], design.Mesh(Antagonist));
            // A body whose holes can't be filled is left out, and its tooth opens without a
            // proposal.
            if (xMeshLibrary::FillAllHoles(body.get(), {.taut = true})) standing[sites[i].tooth] = std::move(body);
        }
    }
    return DigitalWaxup::OpenPart(DigitalWaxup::Table, hosts, {}, standing);
}

Status WaxupWorkflow::MergeWaxup(CrownDesign& design, Job& job) {
    const Status opened = WaxupWorkflow::OpenFolded(design, job);
    return opened ? NeedMerged(design, job) : opened;
}

Status WaxupWorkflow::TakeDigitalWaxup(Design& design, Job&) {
    // The guest has to be a setup workflow, or the cast throws. If it yields no outside, a waxup
    // taken earlier stays and is enough.
    xPolyDataPtr made =
        DigitalWaxup::TakeOutside(dynamic_cast<const Reconstruction<SetupDesign>&>(*design.guest).TakeJaw(design.jaw));
    if (made) design.Set(WaxupWorkflow::Waxup, 0, std::move(made));
    if (design.Mesh(Waxup)) return {};
    return Fail(Failure::Kind::NotFound, QObject::tr("Finish the digital waxup first.").toStdString());
}

Status WaxupWorkflow::NeedWaxup(CrownDesign& design, Job&) {
    if (design.Mesh(Waxup)) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("Waxup has to be selected first.").toStdString());
}

Status WaxupWorkflow::TakeWaxup(CrownDesign& design, Job& job) {
    // Keeps the crowns if no tooth lacks one. As soon as one is missing, all are made again, from
    // the known shapes if every tooth has one, else by parting the waxup.
    if (std::ranges::all_of(design.Restored(), [&](int tooth) { return design.Mesh(Crown, tooth); })) return {};
    const auto isShaped = [&](int tooth) { return design.Mesh(Shaped, tooth); };
    if (std::ranges::all_of(design.Restored(), isShaped)) {
        // Both roles then hold the very same mesh. OpenFolded knows such crowns by the equal
        // pointers and leaves them closed.
        for (const int tooth : design.Restored()) design.meshes[{Crown, tooth}] = design.meshes.at({Shaped, tooth});
        return {};
    }
    std::vector<waxups::Site> sites;
    for (const int tooth : design.Restored()) {
        waxups::Site& site = sites.emplace_back(waxups::Site{tooth, {}, design.DirectionOf(tooth)});
        if (const auto line = design.margins.find(tooth); line != design.margins.end())
            site.margin = line->second.points;
        constexpr float BesideScrew = 5;  // implants don't always stand under the middles of their crowns
        if (design.Mesh(ScrewAccess, tooth)) site.reach = BesideScrew;
    }
    auto parts = waxups::PartWaxup(design.Mesh(Waxup), sites, job);
    if (!parts) return tl::unexpected(parts.error());
    // Parts come in the order of the sites. Nothing is stored until the whole parting has
    // succeeded.
    for (std::size_t i = 0; i < sites.size(); ++i) design.Set(Crown, sites[i].tooth, std::move((*parts)[i]));
    return {};
}

Act<CrownDesign> WaxupWorkflow::ReplaceWaxup(int jaw, const MeshPtr& scan) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        design.meshes[{Waxup, 0}] = scan;
        bool isTaken = false;
        // Shaped has to go as well, or TakeWaxup would take the old shapes over instead of parting
        // the new scan. If nothing was there to erase, the waxup hasn't been parted yet and the
        // new scan just waits for that.
        for (const int tooth : design.Restored())
            for (const Role& role : {Shaped, Crown, Merged}) isTaken |= design.meshes.erase({role, tooth}) > 0;
        if (!isTaken) return {};
        if (Status taken = TakeWaxup(design, job); !taken) return taken;
        const Status open = GumSteps::OpenWax(design, job);
        return open ? MergeWaxup(design, job) : open;
    };
}

// Tries for each closed wax crown whether it can be merged with its bottom and finished; the
// trial's meshes are thrown away. Those that merge but can't be finished are opened. Wax that is
// open already is passed over, so a second run doesn't open it again.
Status WaxupWorkflow::OpenFolded(CrownDesign& design, Job& job) {
    std::vector<int> folded;
    for (const int tooth : design.Crowned()) {
        xPolyData *const wax = design.Mesh(Crown, tooth), *const inside = design.Mesh(Bottom, tooth);
        if (!inside || wax == design.Mesh(Shaped, tooth) || !xMeshLibrary::IsMeshClosed(wax)) continue;
        if (HasPinkWax(design, tooth)) continue;
        const ml::vec3f direction = design.DirectionOf(tooth);
        const auto merged = crowns::MergeCrown(wax, inside, direction, 0.8f, job, design.SeatKindOf(tooth));
        if (merged && !crowns::FinishCrown(merged->get(), inside, direction, design.BottomOf(tooth).MinimalThickness,
                                           job, design.SeatKindOf(tooth)))
            folded.push_back(tooth);
        // A cancelled trial can look like a failed one, so the list is dropped here before any
        // crown is opened because of it.
        if (job.IsCancelled()) return Cancelled();
    }
    return MakeForEach(folded, design, Crown, [&](int tooth) {
        return waxups::OpenWax(design.Mesh(Crown, tooth), design.Mesh(Bottom, tooth), design.DirectionOf(tooth));
    });
}

MeshPtr WaxupWorkflow::WaxupOf(const WorkflowCase& material, int jaw, std::size_t jaws) {
    // With two jaws the upper one takes only its own scan, even if that is null. Alone, it falls
    // back to the general one when it has none. The lower jaw takes the general one in any case.
    const bool ownOnly = jaws > 1 || material.upperProsthesis;
    return jaw == xDocument::Maxilla && ownOnly ? material.upperProsthesis : material.prosthesis;
}

Result<std::vector<CrownDesign>> WaxupWorkflow::Begin(const WorkflowCase& material) {
    auto start = CrownWorkflow::Begin(material);
    if (!start) return start;
    for (CrownDesign& design : *start) {
        const MeshPtr waxup = WaxupOf(material, design.jaw, start->size());
        // One jaw without its scan fails the whole start, also when the other has one.
        if (!waxup) return Fail(Failure::Kind::BadInput, QObject::tr("Choose the scan of the waxup.").toStdString());
        design.meshes[{Waxup, 0}] = waxup;
    }
    return start;
}

Result<std::vector<CrownDesign>> WaxupWorkflow::BeginAnyhow(const WorkflowCase& material) {
    // With no scan at all the designs start without a waxup, which has to be supplied before it is
    // parted. With only one of two scans the strict rule of Begin still holds.
    return material.prosthesis || material.upperProsthesis ? Begin(material) : CrownWorkflow::Begin(material);
}
