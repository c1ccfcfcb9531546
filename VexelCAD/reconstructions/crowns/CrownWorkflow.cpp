#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"
#include "VexelCAD/reconstructions/crowns/CrownShapes.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/MarginOrder.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"

using namespace CrownWorkflow;
using Roles::Model;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

void Forget(CrownDesign& design, int tooth, std::initializer_list<Role> roles) {
    for (const Role& role : roles) design.meshes.erase({role, tooth});
}

/// Acts run for each jaw; the other one hasn't the tooth.
std::vector<int> Chosen(const CrownDesign& design, std::optional<int> tooth) {
    std::vector<int> teeth = design.Crowned();
    if (tooth) std::erase_if(teeth, [&](int other) { return other != *tooth; });
    return teeth;
}

std::vector<int> Without(const CrownDesign& design, std::vector<int> teeth, const Role& role) {
    std::erase_if(teeth, [&](int tooth) { return design.Mesh(role, tooth); });
    return teeth;
}

bool IsPontic(const CrownDesign& design, int tooth) {
    return design.teeth.at(tooth).type == Tooth::Type::Pontic;
}

Status NeedMargins(CrownDesign& design, Job&) {
    const xPolyData* const scan = design.Mesh(Model);
    if (!scan) return Fail(Failure::Kind::NotFound, Tr("There is no scan of the jaw any more."));
    QStringList missing;
    for (const int tooth : design.Crowned())
        if (const auto line = design.margins.find(tooth); line == design.margins.end() || !line->second.IsDefined())
            missing << ToothText(tooth);
    if (missing.isEmpty()) return {};
    return Fail(
        Failure::Kind::BadInput,
        QObject::tr("Margin lines have to be defined first. Missing: %1").arg(missing.join(", ")).toStdString());
}

Status CutPreparedTeeth(CrownDesign& design, Job& job) {
    return MakeForEach(design.Crowned(), design, Prepared,
                       [&](int tooth) { return ExtractMarginMesh(design.Mesh(Model), design.margins.at(tooth), job); });
}

/// Otherwise a crown would be made for the wrong tooth.
Status NeedOwnMargins(CrownDesign& design, Job&) {
    std::vector<teeth::ToothPlace> places;
    ml::vec3d up;
    for (const int tooth : design.Crowned()) {
        const xMarginLine& line = design.margins.at(tooth);
        ml::vec3d middle;
        for (const ml::vec3f& p : line.points) middle += ml::vec3d(p) / static_cast<double>(line.points.size());
        places.push_back({tooth, middle});
        up += ml::vec3d(FindInsertDirection(line, design.Mesh(Prepared, tooth)));
    }
    QStringList exchanged;
    for (const int tooth : FindExchangedTeeth(design.Mesh(Model), places, up)) exchanged << ToothText(tooth);
    if (exchanged.isEmpty()) return {};
    return Fail(Failure::Kind::BadInput,
                QObject::tr("The margin lines don't lie in the order of their teeth: %1. Trace each on its own tooth.")
                    .arg(exchanged.join(", "))
                    .toStdString());
}

/// Those whose insides come off together.
std::vector<int> Joined(const CrownDesign& design, std::optional<int> tooth) {
    if (!tooth) return design.Crowned();
    std::vector<int> bridge = design.BridgeOf(*tooth);
    std::erase_if(bridge, [&](int other) { return IsPontic(design, other); });
    return bridge;
}

/// Those that the user has set stay. A bridge that has got another tooth needs a new one.
Status FindDirections(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned()) {
        const ml::vec3f& own = design.margins.at(tooth).direction;
        const auto isSame = [&](int other) { return design.margins.at(other).direction == own; };
        if (ml::length(own) > 0 && std::ranges::all_of(Joined(design, tooth), isSame)) continue;
        if (Status found = FindBestDirection(tooth)(design, job); !found) return found;
    }
    return {};
}

Status NeedBottoms(CrownDesign& design, Job& job) {
    for (const int tooth : Without(design, design.Crowned(), Bottom))
        if (Status made = MakeBottoms(design.BottomOf(tooth), tooth)(design, job); !made) return made;
    return {};
}

/// Only for the eye, so a crown without it goes on. The finished one is measured.
Status ShowMinimalThickness(CrownDesign& design, Job& job) {
    const std::vector<int> teeth = design.Crowned();
    std::vector<xPolyDataPtr> shells(teeth.size());
    ml::alg::parallel_for(
        static_cast<long>(teeth.size()),
        [&](long i) {
            auto made =
                crowns::MakeMinimalThickness(design.Mesh(Bottom, teeth[i]), design.margins.at(teeth[i]).direction,
                                             design.bottoms.at(teeth[i]).MinimalThickness, job, design.seat);
            if (made) shells[i] = std::move(*made);
        },
        1);
    if (job.IsCancelled()) return Cancelled();
    for (std::size_t i = 0; i < teeth.size(); ++i)
        if (shells[i]) design.Set(MinimalThickness, teeth[i], std::move(shells[i]));
    return {};
}

/// Whether the crown lies where the pontic stands.
bool Replaces(xPolyData& crown, xPolyData* pontic) {
    constexpr double Near = 6;
    return pontic && ml::distance(ml::vec3d(crown.GetPointsCenter()), ml::vec3d(pontic->GetPointsCenter())) < Near;
}

/// Whether the crown's middle lies within the margin, seen from where it comes off, or near to it.
bool Covers(xPolyData& crown, const xMarginLine& line) {
    ml::vec3d middle;
    for (const ml::vec3f& p : line.points) middle += ml::vec3d(p) / static_cast<double>(line.points.size());
    double radius = 0;
    for (const ml::vec3f& p : line.points) radius = std::max(radius, ml::distance(ml::vec3d(p), middle));
    const ml::vec3d way = ml::vec3d(crown.GetPointsCenter()) - middle, up(line.direction);
    return ml::length(way - up * ml::dot(way, up)) < radius && std::abs(ml::dot(way, up)) < 3 * radius;
}

Status MergeTeeth(const std::vector<int>& teeth, CrownDesign& design, Job& job) {
    return MakeForEach(teeth, design, Merged, [&](int tooth) {
        if (IsPontic(design, tooth))
            return bridges::RestOnGum(design.Mesh(Crown, tooth), design.Mesh(Model), design.DirectionOf(tooth),
                                      design.gum, job);
        return crowns::MergeCrown(design.Mesh(Crown, tooth), design.Mesh(Bottom, tooth),
                                  design.margins.at(tooth).direction, design.preservation, job, design.seat);
    });
}

/// Brushes may have pulled it through itself.
Result<xPolyDataPtr> FinishPontic(xPolyData* shape, Job& job) {
    xPolyDataPtr body = MakePolyData();
    body->ShallowCopy(shape);
    if (Status united = UniteOverlaps(body.get(), job); !united) return tl::unexpected(united.error());
    return body;
}

Status NeedMerged(CrownDesign& design, Job& job) {
    return Merge(design.preservation)(design, job);
}

}  // namespace

Result<std::vector<CrownDesign>> CrownWorkflow::Begin(const WorkflowCase& material) {
    if (material.teeth.empty()) return Fail(Failure::Kind::BadInput, Tr("Choose the teeth that get a crown."));
    auto start = TakeToothScans<CrownDesign>(material, Antagonist);
    if (start)
        for (const CrownDesign& design : *start)
            if (const Status fits = CheckTeeth(design); !fits) return tl::unexpected(fits.error());
    return start;
}

const Workflow<CrownDesign> CrownWorkflow::Table = [] {
    Workflow<CrownDesign> table(0, "CrownBridgeReconstruction", QT_TR_NOOP("Crowns"));
    table.pontics = true;
    AddCrownSteps(table);
    AddBridgeSteps(table);
    AddShrinkSteps(table);
    AddMillingSteps(table);
    AddOverpressSteps(table);
    return table;
}();

// clang-format off
void CrownWorkflow::AddCrownSteps(Workflow<CrownDesign>& table) {
    table.step(MarginLines, QT_TR_NOOP("Margin Lines"), "CrownMargins").shows({{Model, 1}})
            .next(0, InsideParts, QT_TR_NOOP("Next Step"),
                  {NeedMargins, CutPreparedTeeth, NeedOwnMargins, FindDirections})
        .step(InsideParts, QT_TR_NOOP("Inside Parts"), "CrownBottoms").makes({Prepared, Bottom})
            .shows({{Model, 1}, {Bottom, 1}})
            .next(0, TeethPlacement, QT_TR_NOOP("Next Step"), {NeedBottoms, ShowMinimalThickness, PlaceCrowns})
        .step(TeethPlacement, QT_TR_NOOP("Teeth Placement"), "CrownPlacement").makes({MinimalThickness, Crown})
            .shows({{Model, 0.5}, {Antagonist, 1}, {Bottom, 1}, {MinimalThickness, 0.5}, {Crown, 1}})
            .next(0, Modelation, QT_TR_NOOP("Next Step"), {NeedMerged})
        .step(Modelation, QT_TR_NOOP("Modelation"), "CrownModelation").makes({Merged})
            .shows({{Model, 1}, {Antagonist, 1}, {Bottom, 1}, {MinimalThickness, 0.5}, {Merged, 1}});
}
// clang-format on

Act<CrownDesign> CrownWorkflow::SetMargin(const xMarginLine& line) {
    return [=](CrownDesign& design, Job&) -> Status {
        if (Chosen(design, line.tooth).empty()) return {};
        design.margins[line.tooth] = line;
        design.gaps.erase(line.tooth);  // they were drawn within the old one
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::SetGap(const GapDrawing& drawn, int tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        if (!Chosen(design, tooth).empty()) design.gaps[tooth] = drawn;
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::SetDirection(const ml::vec3f& direction, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        for (const int one : Joined(design, tooth)) {
            design.margins[one].direction = direction;
            Forget(design, one, {Bottom});
            design.bottoms.erase(one);
        }
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::FindBestDirection(std::optional<int> tooth) {
    return [=](CrownDesign& design, Job& job) -> Status {
        const std::vector<int> teeth = Joined(design, tooth);
        if (teeth.empty()) return {};
        std::vector<xPolyData*> stumps;
        ml::vec3f start;
        for (const int one : teeth) {
            xPolyData* const prepared = stumps.emplace_back(design.Mesh(Prepared, one));
            if (!prepared)
                return Fail(Failure::Kind::NotFound, ToothName(one) + ": " + Tr("The prepared tooth is missing."));
            start += FindInsertDirection(design.margins.at(one), prepared);
        }
        const xPolyDataPtr all = MakePolyData();
        xMeshLibrary::MergePolys(stumps, all.get(), true, false);
        const auto found = crowns::FindInsertionDirection(all.get(), ml::normalized(start), job);
        if (!found) return Fail(found.error().kind, TeethName(teeth).toStdString() + ": " + found.error().text);
        return SetDirection(*found, tooth)(design, job);
    };
}

Act<CrownDesign> CrownWorkflow::MakeBottoms(const TMilledBottomParams& wanted, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job& job) -> Status {
        TMilledBottomParams params = wanted;
        design.material.Hold(params);
        const std::vector<int> teeth = Chosen(design, tooth);
        Status made = MakeForEach(teeth, design, Bottom, [&](int one) {
            return crowns::MakeCrownBottom(design.Mesh(Prepared, one), design.margins.at(one).direction, params, job,
                                           design.GapOf(one), design.seat);
        });
        if (!made) return made;
        design.bottoms[0] = params;
        for (const int one : teeth) design.bottoms[one] = params;
        std::vector<int> standing = teeth;
        std::erase_if(standing, [&](int one) { return !design.Mesh(Merged, one); });
        if (standing.empty()) return {};
        made = MakeForEach(standing, design, Merged, [&](int one) {
            return crowns::MergeCrown(design.Mesh(Merged, one), design.Mesh(Bottom, one),
                                      design.margins.at(one).direction, 1, job, design.seat);
        });
        return made ? ShowMinimalThickness(design, job) : made;
    };
}

Act<CrownDesign> CrownWorkflow::Merge(float preservation, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job& job) -> Status {
        design.preservation = preservation;
        if (tooth) return design.teeth.count(*tooth) ? MergeTeeth({*tooth}, design, job) : Status();
        return MergeTeeth(Without(design, design.Restored(), Merged), design, job);
    };
}

Act<CrownDesign> CrownWorkflow::FinishCrowns(const Role& body) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (Status merged = Merge(design.preservation)(design, job); !merged) return merged;
        design.thinnest.clear();
        design.bodies.clear();
        design.remarks.clear();
        for (const int tooth : design.Crowned()) design.thinnest[tooth];
        return MakeForEach(design.Restored(), design, body, [&](int tooth) -> Result<xPolyDataPtr> {
            if (IsPontic(design, tooth)) return FinishPontic(design.Mesh(Merged, tooth), job);
            return crowns::FinishCrown(design.Mesh(Merged, tooth), design.Mesh(Bottom, tooth),
                                       design.margins.at(tooth).direction, design.bottoms.at(tooth).MinimalThickness,
                                       job, design.seat)
                .map([&](crowns::FinishedCrown&& made) {
                    design.thinnest.at(tooth) = made.thinnest;
                    return std::move(made.body);
                });
        });
    };
}

Act<CrownDesign> CrownWorkflow::ReplaceCrown(int tooth, MeshPtr crown) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (!design.teeth.count(tooth)) return {};
        const std::vector<int> own{tooth};
        CrownDesign placed = design;
        xPolyData* const standing = design.Mesh(Crown, tooth);
        if (crown && (IsPontic(design, tooth) ? Replaces(*crown, standing) : Covers(*crown, design.margins.at(tooth))))
            placed.meshes[{Crown, tooth}] = crown;
        else if (crown && standing)
            placed.meshes[{Crown, tooth}] = StandIn(*crown, *standing, design.DirectionOf(tooth));
        else if (crown)
            return Fail(Failure::Kind::BadInput, ToothName(tooth) + ": " + Tr("The crown doesn't lie over the tooth."));
        else if (Status done = PlaceCrowns(placed, job); !done)
            return done;
        design.meshes[{Crown, tooth}] = placed.meshes.at({Crown, tooth});
        return design.Mesh(Merged, tooth) ? MergeTeeth(own, design, job) : Status();
    };
}

Act<CrownDesign> CrownWorkflow::CutPontics(float distance) {
    return [=](CrownDesign& design, Job& job) -> Status {
        design.gum = distance;
        std::vector<int> pontics = design.Restored();
        std::erase_if(pontics, [&](int tooth) { return !IsPontic(design, tooth); });
        return MergeTeeth(pontics, design, job);
    };
}

Act<CrownDesign> CrownWorkflow::ResetMerge(std::optional<int> tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        for (const int one : design.Restored())
            if (!tooth || one == *tooth) Forget(design, one, {Merged});
        return {};
    };
}

void CrownWorkflow::Register() {
    Overpress::Register();
    Workflows::Register<CrownDesign>(Table, "Crowns",
                                     QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared teeth"
                                                "<li>Scan of the other jaw, for the bite</ul>"),
                                     Begin);
}
