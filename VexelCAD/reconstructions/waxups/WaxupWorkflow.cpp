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
#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"
#include "VexelCAD/reconstructions/waxups/SpacerBridge.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupShrink.h"

using namespace CrownWorkflow;

namespace {

/// The jaw with its margins, to print it.
std::unique_ptr<xReconstruction> SetUpModel(const WorkflowTable::Designs& hosts) {
    return ModelBuilderWorkflow::SetUp(hosts, [](const Design& host, ModelBuilderDesign& model) {
        const auto& crowns = static_cast<const CrownDesign&>(host);
        for (const int tooth : crowns.Crowned()) model.teeth[tooth];
        model.margins = crowns.margins;
    });
}

}  // namespace

Status WaxupWorkflow::ClearSeats(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned()) {
        if (design.TeethOf(design.BodyOf(tooth)).size() < 2) continue;
        xPolyDataPtr seat = MakePolyData();
        xMeshLibrary::CopyMesh(design.Mesh(Bottom, tooth), seat.get(), false, false);
        constexpr float Deep = 5;
        xMeshLibrary::ExtrudeMesh(seat.get(), Deep, design.DirectionOf(tooth).data(), true, true, 1);
        if (Status closed = xMeshLibrary::FillAllHoles(seat.get(), 0, true, false, false, job); !closed)
            return OfTooth(tooth, closed.error());
        const std::string step = QObject::tr("Cut").toStdString();
        const Status cleared = ReworkBody(
            design, tooth, 2, job, [&](SolidChain& chain) { chain.Subtract(step, seat.get()).KeepLargest(step); });
        if (!cleared) return cleared;
    }
    return {};
}

namespace {

/// Crowns of the library stand over the prepared teeth already, down to their margins. Where the user marks a tooth on
/// its stump, that would come through it.
std::unique_ptr<xReconstruction> DesignWaxup(const WorkflowTable::Designs& hosts) {
    std::map<int, MeshPtr> standing;
    for (const auto& host : hosts) {
        const auto& design = static_cast<const CrownDesign&>(*host);
        if (!design.Mesh(Roles::Model)) continue;
        const ml::vec3f up(SetupWorkflow::FindUp(design));
        std::vector<teeth::CrownSite> sites;
        for (const auto& [tooth, kind] : design.teeth) {
            const auto line = design.margins.find(tooth);
            sites.push_back({tooth, line == design.margins.end() ? std::vector<ml::vec3f>() : line->second.points, up});
        }
        const auto poses = teeth::PlaceCrowns(sites, design.Mesh(Roles::Model), design.Mesh(Antagonist));
        if (!poses) continue;  // the user marks them
        for (std::size_t i = 0; i < sites.size(); ++i) {
            const auto found = teeth::FindLibraryTooth(sites[i].tooth);
            if (!found) continue;
            const auto& shape = sites[i].margin.empty() ? (*found)->pontic : (*found)->crown;
            xPolyDataPtr body = teeth::PlacedTooth(shape.get(), (*poses)[i]);
            if (xMeshLibrary::FillAllHoles(body.get(), 0, true, false, false))
                standing[sites[i].tooth] = std::move(body);
        }
    }
    return DigitalWaxup::OpenPart(DigitalWaxup::Table, hosts, {}, standing);
}

Status MergeWaxup(CrownDesign& design, Job& job) {
    const Status opened = WaxupWorkflow::OpenFolded(design, job);
    return opened ? NeedMerged(design, job) : opened;
}

Status TakeDigitalWaxup(CrownDesign& design, Job&) {
    xPolyDataPtr made =
        DigitalWaxup::TakeOutside(dynamic_cast<const Reconstruction<SetupDesign>&>(*design.guest).TakeJaw(design.jaw));
    if (!made) return Fail(Failure::Kind::NotFound, QObject::tr("Finish the digital waxup first.").toStdString());
    design.Set(WaxupWorkflow::Waxup, 0, std::move(made));
    return {};
}

}  // namespace

WorkflowTable WaxupWorkflow::MakeTable(const std::map<int, int>& numbers, std::array<const char*, 2> labels) {
    WorkflowTable crowns = CrownWorkflow::Table;
    const auto any = &Workflow<CrownDesign>::Any;
    auto& inside = crowns.steps.at(InsideParts);
    inside.ways.front().to = Modelation;
    inside.ways.front().acts.back() = any(TakeWaxup);  // which placed crowns
    inside.ways.front().acts.push_back(any(MergeWaxup));
    crowns.steps.at(Modelation).makes.merge(crowns.steps.at(TeethPlacement).makes);
    for (auto& way : crowns.steps.at(Modelation).ways)
        if (way.to == Shrink) way.acts.push_back(any(KeepJoints));
    for (const int from : {Modelation, Shrink})
        for (auto& way : crowns.steps.at(from).ways)
            if (way.to == MergedBridge || way.to == ShrunkCrowns) way.acts.push_back(any(ClearSeats));
    auto& shrunk = crowns.steps.at(ShrunkCrowns);
    shrunk.makes.insert(Reduction);
    shrunk.shows[Reduction] = 0;
    crowns.steps.at(MarginLines).ways.front().label = labels[0];
    inside.ways.front().label = labels[1];
    crowns.steps.at(MarginLines).shows[Waxup] = 0;

    crowns.steps.at(Overpress::StandsIn).guest = Overpress::OverWaxup;
    crowns.waxup = true;
    return crowns.Renumbered(numbers);
}

Status WaxupWorkflow::TakeWaxup(CrownDesign& design, Job& job) {
    if (std::ranges::all_of(design.Restored(), [&](int tooth) { return design.Mesh(Crown, tooth); })) return {};
    const auto isShaped = [&](int tooth) { return design.Mesh(Shaped, tooth); };
    if (std::ranges::all_of(design.Restored(), isShaped)) {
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
    for (std::size_t i = 0; i < sites.size(); ++i) design.Set(Crown, sites[i].tooth, std::move((*parts)[i]));
    return {};
}

Status WaxupWorkflow::OpenFolded(CrownDesign& design, Job& job) {
    std::vector<int> folded;
    for (const int tooth : design.Crowned()) {
        xPolyData *const wax = design.Mesh(Crown, tooth), *const inside = design.Mesh(Bottom, tooth);
        if (!inside || wax == design.Mesh(Shaped, tooth) || !xMeshLibrary::IsMeshClosed(wax)) continue;
        const ml::vec3f direction = design.DirectionOf(tooth);
        const auto merged = crowns::MergeCrown(wax, inside, direction, 0.8f, job, design.seat);
        if (merged && !crowns::FinishCrown(merged->get(), inside, direction, design.BottomOf(tooth).MinimalThickness,
                                           job, design.seat))
            folded.push_back(tooth);
        if (job.IsCancelled()) return Cancelled();
    }
    return MakeForEach(folded, design, Crown, [&](int tooth) {
        return waxups::OpenWax(design.Mesh(Crown, tooth), design.Mesh(Bottom, tooth), design.DirectionOf(tooth));
    });
}

void WaxupWorkflow::AddModelSetup(WorkflowTable& table, int step) {
    auto& ways = table.steps.at(0).ways;
    ways.push_back({1, step, QT_TR_NOOP("Model Setup"), {ways.front().acts.front()}, {}});
    auto& setup = table.steps[step];
    setup.title = QT_TR_NOOP("Model Setup");
    setup.guest = SetUpModel;
}

void WaxupWorkflow::AddDigitalWaxup(WorkflowTable& table, int step) {
    auto& ways = table.steps.at(0).ways;
    const auto hasWaxup = [](const Design& design) { return design.Mesh(Waxup) != nullptr; };
    WorkflowTable::Way usual = ways.front();
    ways.front().when = hasWaxup;
    ways.push_back({0, step, QT_TR_NOOP("Digital Waxup"), {usual.acts.front()}, std::not_fn(hasWaxup)});
    usual.acts.insert(usual.acts.begin(), Workflow<CrownDesign>::Any(TakeDigitalWaxup));
    auto& design = table.steps[step];
    design.title = QT_TR_NOOP("Digital Waxup");
    design.guest = DesignWaxup;
    design.ways = {usual};
    table.waxes = true;
}

const WorkflowTable& WaxupWorkflow::Table() {
    static const WorkflowTable table = [] {
        WorkflowTable own = MakeTable({{MarginLines, 0},
                                       {InsideParts, 2},
                                       {Modelation, 3},
                                       {MergedBridge, 4},
                                       {Shrink, 5},
                                       {ShrunkCrowns, 6},
                                       {MillingDirection, 14},
                                       {MillingSubtraction, 12},
                                       {MillingEnd, 13},
                                       {Overpress::StandsIn, 15}},
                                      {QT_TR_NOOP("Regular Waxup"), QT_TR_NOOP("Regular Waxup")});
        for (auto& way : own.steps.at(5).ways) way.acts.push_back(Workflow<CrownDesign>::Any(TakeReduction));
        WaxupAbutments::AddTelescopes(own, 2, 10, 11);
        GumSteps::Add(own, 2, 8, 10);
        AddModelSetup(own, 16);
        AddDigitalWaxup(own, 1);
        own.kind = &DesignKind::Of<WaxupBridgeDesign>();
        own.type = 6;
        own.element = "CrownBridgeWaxupReconstruction";
        own.name = QT_TR_NOOP("Stumps Waxup");
        return own;
    }();
    return table;
}

MeshPtr WaxupWorkflow::WaxupOf(const WorkflowCase& material, int jaw, std::size_t jaws) {
    const bool ownOnly = jaws > 1 || material.upperProsthesis;
    return jaw == xDocument::Maxilla && ownOnly ? material.upperProsthesis : material.prosthesis;
}

Result<std::vector<CrownDesign>> WaxupWorkflow::Begin(const WorkflowCase& material) {
    auto start = CrownWorkflow::Begin(material);
    if (!start) return start;
    for (CrownDesign& design : *start) {
        const MeshPtr waxup = WaxupOf(material, design.jaw, start->size());
        if (!waxup) return Fail(Failure::Kind::BadInput, QObject::tr("Choose the scan of the waxup.").toStdString());
        design.meshes[{Waxup, 0}] = waxup;
    }
    return start;
}

Result<std::vector<CrownDesign>> WaxupWorkflow::BeginAnyhow(const WorkflowCase& material) {
    return material.prosthesis || material.upperProsthesis ? Begin(material) : CrownWorkflow::Begin(material);
}

void WaxupWorkflow::Register() {
    OfferCrowns<WaxupBridgeDesign>(Table(), 0, "Crowns",
                                   QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared teeth"
                                              "<li>Scan of the waxup, matched to it. Without one you design it"
                                              "<li>Scan of the other jaw, for the bite</ul>"),
                                   WaxupWorkflow::BeginAnyhow);
    WaxupBridge::Register();
    SpacerBridge::Register();
    ShellWorkflow::Register();
}
