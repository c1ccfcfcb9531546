/*
 * Takes a jaw scan through the steps of a workflow table: teeth are stood on it, joined into one
 * body, given gum, then turned into a finished body or united with a model. Acts on a SetupDesign
 * do the work between steps, reading and replacing meshes filed under a role and a number. The
 * fingerprints `joined` and `grown` tell later acts whether teeth or gum were altered since they
 * were made. On the way back to placement the joined teeth are also filed under a second role; the
 * way forward compares both sets before it drops that record.
 */
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"
#include "VexelCAD/library/gingiva/FollowTeeth.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/teeth/Standing.h"

using namespace SetupWorkflow;
using namespace DigitalWaxup;

// The inner act is built once from the role and runs first. The tooth numbers are read from the
// design after that, so that StandMissing gets them as the inner act has left them.
Act<SetupDesign> DigitalWaxup::StandTeeth(const Role& from) {
    return [take = TakeStanding(from)](SetupDesign& design, Job& job) -> Status {
        if (const Status taken = take(design, job); !taken) return taken;
        std::set<int> chosen;
        for (const auto& [tooth, kind] : design.teeth) chosen.insert(tooth);
        return StandMissing(design, chosen, job);
    };
}

// Works on a copy without the planned teeth, so that StandMarked can't find them and has to go by
// the marks. Only the tooth list and the bodies come back, which leaves the plan in the design for
// another try. When StandMarked fails the design is as it was.
Status DigitalWaxup::StandLibrary(SetupDesign& design, Job& job) {
    SetupDesign bare = design;
    std::erase_if(bare.meshes, [](const auto& own) { return own.first.first == Planned; });
    if (Status stood = StandMarked(bare, job); !stood) return stood;
    design.teeth = bare.teeth;
    for (const auto& [part, mesh] : bare.meshes)
        if (part.first == Body) design.meshes[part] = mesh;
    return {};
}

// The role is captured by value, because the table keeps the predicate long after the argument is
// gone. The number beside the role doesn't matter: one mesh is enough.
std::function<bool(const SetupDesign&)> DigitalWaxup::Has(const Role& role) {
    return [role](const SetupDesign& design) {
        return std::ranges::any_of(design.meshes, [&](const auto& own) { return own.first.first == role; });
    };
}

namespace {

/// The jaw goes on without the crowns that were parted from it. New teeth stand where the chosen ones were, and the
/// others can be moved.
Status ReplaceOwnTeeth(SetupDesign& design, Job& job) {
    // The cast is to a reference and throws std::bad_cast for a guest of another type, so this act
    // belongs on the way out of the segmentation step, where the guest is set.
    const auto& guest = dynamic_cast<const Reconstruction<SegmentationDesign>&>(*design.guest);
    const SegmentationDesign own = guest.TakeJaw(design.jaw);
    std::set<int> parted;
    for (const auto& [part, mesh] : own.meshes)
        if (part.first == SegmentationWorkflow::Crown) parted.insert(part.second);
    // Without a parted crown there is nothing to replace, and the jaw goes the same way as with
    // "Teeth From Library".
    if (parted.empty()) {
        const Status kept = KeepScan(design, job);
        return kept ? StandLibrary(design, job) : kept;
    }
    // Gets a library tooth for each number that is both chosen and parted. With 11, 12 and 13
    // chosen and 12, 13 and 14 parted, `fresh` holds 12 and 13. A tooth that the library lacks
    // ends the act here, before the design has been changed.
    LibraryTeeth fresh;
    std::set<int> chosen;
    for (const auto& [tooth, kind] : design.teeth) chosen.insert(tooth);
    for (const ToothMarker& marker : design.markers) chosen.insert(marker.tooth);
    for (const int tooth : chosen) {
        if (!parted.count(tooth)) continue;
        const auto found = teeth::FindLibraryTooth(tooth);
        if (!found) return tl::unexpected(found.error());
        fresh[tooth] = *found;
    }
    if (const Status taken = TakeOwnTeeth(design, job); !taken) return taken;
    // The holes are filled in a deep copy, since the mesh in the design may be shared with other
    // holders. A scan that was open to begin with has an outer rim besides the gaps of the crowns;
    // `keepLongest` spares that longest boundary, while a closed scan has all of its gaps filled.
    xPolyDataPtr gum = MakePolyData();
    gum->DeepCopy(design.Mesh(Gum));
    const bool open = !xMeshLibrary::IsMeshClosed(design.Mesh(Roles::Model));
    if (const Status closed = xMeshLibrary::FillAllHoles(gum.get(), {.taut = true, .keepLongest = open}, job); !closed)
        return closed;
    // The copied normals belong to the mesh as it was before the filling.
    gum->ClearNormals();
    design.Set(Gum, 0, std::move(gum));

    // The blockout has to fit the jaw without its crowns. The filled gum therefore poses as the
    // model in a copy, and the design keeps its real scan. Only the blockout data and its surface
    // are taken back.
    SetupDesign bare = design;
    bare.meshes[{Roles::Model, 0}] = design.meshes.at({Gum, 0});
    if (const Status made = ::Blockout::Make(bare, job); !made) return made;
    design.blockout = bare.blockout;
    design.meshes[{Roles::BlockoutSurface, 0}] = bare.meshes.at({Roles::BlockoutSurface, 0});
    if (const Status replaced = PlaceTeeth(fresh)(design, job); !replaced) return replaced;
    return StandLibrary(design, job);
}

}  // namespace

namespace {

// A fingerprint for telling whether a mesh is still as it was made. The hash is narrowed to int,
// so different prints prove a change, while equal ones are merely a strong hint. ConfirmLoss reads
// 0 as "nothing recorded".
int PrintOf(xPolyData& mesh) {
    return static_cast<int>(mesh.GetHash(0));
}

}  // namespace

// Goes along the arch and tries a connector between each pair of direct neighbours, then unites
// teeth and connectors. A pair without a fitting connector doesn't fail the act. Without teeth it
// succeeds at once and leaves an earlier merged body alone.
Status DigitalWaxup::JoinTeeth(SetupDesign& design, Job& job) {
    QStringList apart;
    const std::vector<int> row = TeethOf(design);
    if (row.empty()) return {};
    std::vector<xPolyData*> bodies;
    // Owns the connectors while `bodies` holds bare pointers to them, so it has to live until
    // UniteAll is done.
    std::vector<xPolyDataPtr> bars;
    for (std::size_t i = 0; i < row.size(); ++i) {
        xPolyData* const tooth = design.Mesh(Body, row[i]);
        bodies.push_back(tooth);
        // A missing tooth leaves a gap in the order, and no connector bridges it. With orders 3, 4
        // and 6 there is one between 3 and 4, and none between 4 and 6.
        if (i == 0 || teeth::OrderOf(row[i]) - teeth::OrderOf(row[i - 1]) > 1) continue;
        if (job.IsCancelled()) return Cancelled();
        const auto bar = bridges::FindConnector(bodies[i - 1], tooth, ml::vec3f(design.up), {});
        auto made = bar ? bridges::MakeConnector(*bar, bodies[i - 1], tooth)
                        : Result<bridges::ConnectorBody>(tl::unexpected(bar.error()));
        if (made)
            bars.push_back(std::move(made->body));
        else
            apart << ToothText(row[i - 1]) + '-' + ToothText(row[i]);
    }
    // Written on every run that has teeth, also with an empty text, so that a remark from an
    // earlier joining doesn't outlive its cause.
    design.remarks =
        apart.isEmpty()
            ? QString()
            : QObject::tr("No connector fits between these teeth. They stay apart: %1").arg(apart.join(", "));
    // The connectors are added after the loop, because in it `bodies[i - 1]` has to be the tooth
    // `row[i - 1]`.
    for (const xPolyDataPtr& bar : bars) bodies.push_back(bar.get());
    return UniteAll(bodies, job).map([&](xPolyDataPtr&& merged) {
        // The print is taken before the mesh is moved away; afterwards the pointer would be empty.
        design.joined = PrintOf(*merged);
        design.Set(Merged, 0, std::move(merged));
    });
}

Act<SetupDesign> DigitalWaxup::CopyParts(const std::set<Role>& roles) {
    return [roles](SetupDesign& design, Job&) -> Status {
        // Goes through a copy of the map, as Set changes the real one meanwhile. The map's copy
        // shares the meshes; the deep copy below is what separates the design from their other
        // holders.
        for (const auto& [part, mesh] : std::map(design.meshes)) {
            if (!roles.count(part.first)) continue;
            xPolyDataPtr copy = MakePolyData();
            copy->DeepCopy(mesh.get());
            design.Set(part.first, part.second, std::move(copy));
        }
        return {};
    };
}

namespace {

/// What is placed on a scan.
const std::set<Role> placed{Body, Gum, ReferencePlane, ReferenceLine};

// Lays each contour on the blockout surface and grows the gum within these outlines. `collars` are
// the necks that it rises to; an empty list gives a base without them. Without contours it
// succeeds at once, and a base that is there already stays.
Status GrowGum(SetupDesign& design, const std::vector<gingiva::Collar>& collars, Job& job) {
    if (design.gingiva.BaseContours.empty()) return {};
    // Has to come before the surface is fetched, since it provides the blockout where there is
    // none yet.
    if (const Status jaw = ::Blockout::Need(design, job); !jaw) return jaw;
    xPolyData* const surface = design.Mesh(Roles::BlockoutSurface);
    std::vector<std::vector<ml::vec3f>> outlines;
    for (const auto& contour : design.gingiva.BaseContours) {
        if (contour.size() < 3)
            return Fail(Failure::Kind::BadInput,
                        QObject::tr("At least 3 contour points have to be defined for each contour!").toStdString());
        outlines.push_back(gingiva::LayOutline(surface, contour));
    }
    return gingiva::GrowGum(surface, outlines, collars, design.gingiva, job).map([&](xPolyDataPtr&& gum) {
        // Marks this state as untouched by hand. AttachGum later compares against it before it
        // throws the gum away.
        design.grown = PrintOf(*gum);
        design.Set(DentureBase, 0, std::move(gum));
    });
}

/// A jaw without contours gets none.
Status NeedBase(SetupDesign& design, Job& job) {
    // A base that is there is kept along with what was shaped on it. A new one gets no collars
    // here; AttachGum grows those once the necks are known.
    return design.Mesh(DentureBase) ? Status() : GrowGum(design, {}, job);
}

/// Where the teeth stood when they were joined, while the user places them once more.
constexpr Role Stood{"JoinedToothId", TCADObjectType::Generic, "Tooth"};

// Files the same meshes under a second role, without copying them. The table runs CopyParts right
// after this, which gives the bodies meshes of their own. Without that second act both roles would
// share one mesh, and FindChanges would see no tooth move.
Status KeepPlaces(SetupDesign& design, Job& job) {
    for (const auto& [part, mesh] : std::map(design.meshes))
        if (part.first == Body) design.meshes[{Stood, part.second}] = mesh;
    return RememberNecks(design, job);
}

// Has to be the last act on the way to modelation, since AttachGum and NeedJoined both compare
// against this record. Once it is gone, FindChanges returns nothing.
Status ForgetPlaces(SetupDesign& design, Job&) {
    design.formerNecks.clear();
    std::erase_if(design.meshes, [](const auto& own) { return own.first.first == Stood; });
    return {};
}

/// What became of the teeth since they were joined.
struct Changes {
    // Each entry pairs the mesh as it stood with the one that is there now. These are bare
    // pointers, valid while the design holds both.
    std::vector<gingiva::MovedTooth> moved;
    std::vector<int> replaced;         ///< by others
    bool fresh = false, gone = false;  ///< there are more now, or some aren't there any more
    bool None() const { return moved.empty() && replaced.empty() && !fresh && !gone; }
};

/// Nothing where they hadn't been joined.
std::optional<Changes> FindChanges(const SetupDesign& design) {
    // Compares the remembered teeth with the present ones. If 11, 12 and 13 were joined and 11, 12
    // and 14 stand now, `stood` is 3 and `kept` is 2. Tooth 13 sets `gone`, and since three teeth
    // stand but two were kept, `fresh` is set as well.
    Changes changes;
    std::size_t kept = 0, stood = 0;
    for (const auto& [part, mesh] : design.meshes) {
        if (!(part.first == Stood)) continue;
        ++stood;
        xPolyData* const now = design.Mesh(Body, part.second);
        if (!now) {
            changes.gone = true;
            continue;
        }
        ++kept;
        // Asked before the points are compared, because a successor has other points too and would
        // pass for a moved tooth. The comparison is exact, so the smallest shift counts as a move.
        if (IsReplaced(design, Stood, part.second))
            changes.replaced.push_back(part.second);
        else if (!std::ranges::equal(now->Points(), mesh->Points()))
            changes.moved.emplace_back(mesh.get(), now);
    }
    // An empty result means that no places are remembered, which callers have to tell apart from a
    // record in which nothing has changed.
    if (stood == 0) return {};
    changes.fresh = kept != TeethOf(design).size();
    return changes;
}

/// What the user's hand has shaped on that mesh would be lost. `made`: as it was made.
Status ConfirmLoss(SetupDesign& design, const Role& role, int made, const QString& loss) {
    xPolyData* const mesh = design.Mesh(role);
    // There is nothing to ask when the mesh is missing, when no print was recorded, or when the
    // print still matches. Otherwise the user's answer becomes the status, and the callers stop on
    // a refusal before they replace the mesh.
    if (!mesh || !made || PrintOf(*mesh) == made) return {};
    return design.Confirm((loss + "\n\n" + QObject::tr("Go on all the same?")).toStdString());
}

/// What the user's hand has shaped stays while every tooth stands where it did.
Status NeedJoined(SetupDesign& design, Job& job) {
    const auto changes = FindChanges(design);
    // Without remembered places the teeth are joined anew even if a merged body exists, since
    // nothing proves that it still fits them.
    if (design.Mesh(Merged) && changes && changes->None()) return {};
    const Status agreed = ConfirmLoss(design, Merged, design.joined,
                                      QObject::tr("Teeth were changed after they had been joined. What was shaped on "
                                                  "them since will be lost."));
    return agreed ? JoinTeeth(design, job) : agreed;
}

/// The gum that is there goes with its teeth, and reaches from the necks of old ones to those of their successors.
void LetGumFollow(SetupDesign& design, const Changes& changes) {
    // Moved teeth come with their meshes from before and after. For a replaced tooth the two
    // meshes have nothing in common, so its old and new neck points are matched into a pair of
    // meshes that stands in for them.
    std::vector<gingiva::MovedTooth> moved = changes.moved;
    // Owns the neck meshes to which `moved` points. A growing vector moves these pointers but not
    // the meshes, so the addresses stay valid.
    std::vector<std::array<xPolyDataPtr, 2>> necks;
    for (const NeckLine& now : FindNeckLines(design)) {
        if (!std::ranges::count(changes.replaced, now.tooth)) continue;
        std::vector<ml::vec3f> before;
        for (const ToothMarker& place : design.formerNecks)
            if (place.tooth == now.tooth) before.push_back(place.place);
        // A replaced tooth without a neck on either side gives no pair, and the gum isn't drawn
        // along there.
        if (before.empty() || now.points.empty()) continue;
        const auto& [from, to] = necks.emplace_back(gingiva::MatchNecks(before, now.points, now.stands.z));
        moved.emplace_back(from.get(), to.get());
    }
    if (moved.empty()) return;
    // Has to be found out before the gum follows, as that changes the print too. If `grown` is 500
    // and the gum's print is 500, the print after following becomes the new `grown`. If the gum's
    // print was 610, `grown` stays 500, and ConfirmLoss will still ask about the shaping.
    const bool isShaped = PrintOf(*design.Mesh(DentureBase)) != design.grown;
    xPolyDataPtr gum = MakePolyData();
    gum->DeepCopy(design.Mesh(DentureBase));
    gingiva::FollowTeeth(*gum, design.Mesh(Roles::BlockoutSurface), moved);
    if (!isShaped) design.grown = PrintOf(*gum);
    design.Set(DentureBase, 0, std::move(gum));
}

/// The gum that is there rises to the necks as they are now. Once it has done that it goes with its teeth, and stays
/// where one was taken out; only for new ones it has to grow anew.
Status AttachGum(SetupDesign& design, Job& job) {
    // Chooses between three ways: no base means nothing to do, known changes without new teeth let
    // the present gum follow, and the rest grows it anew.
    if (!design.Mesh(DentureBase)) return {};
    const auto changes = FindChanges(design);
    if (changes && !changes->fresh && design.Mesh(Roles::BlockoutSurface)) {
        LetGumFollow(design, *changes);
        return {};
    }
    // The question is put only when places were remembered. On the first rise to the necks the
    // base is replaced without asking.
    if (changes)
        if (Status agreed = ConfirmLoss(design, DentureBase, design.grown,
                                        QObject::tr("The gum grows anew around the new teeth. What was shaped on it "
                                                    "will be lost."));
            !agreed)
            return agreed;
    std::vector<gingiva::Collar> collars;
    for (const NeckLine& neck : FindNeckLines(design)) collars.push_back({neck.points, neck.stands.z});
    return GrowGum(design, collars, job);
}

// Cuts the jaw out of the joined teeth, then adds the base. The order matters: united earlier, the
// base would be cut as well. Small pieces are dropped at the end, when what the base holds
// together counts as one. Without joined teeth it succeeds and makes nothing.
Act<SetupDesign> MakeWaxup(const Role& finished) {
    return [finished](SetupDesign& design, Job& job) -> Status {
        xPolyData* const merged = design.Mesh(Merged);
        if (!merged) return {};
        if (const Status jaw = ::Blockout::Need(design, job); !jaw) return jaw;
        constexpr double Crumb = 0.05;
        const std::string step = QObject::tr("Anatomy Only").toStdString();
        // The 3 matches the number of operations in the chain, and has to change with them.
        return SolidChain(merged, 3, job)
            .Subtract(step, design.Mesh(Roles::BlockoutSurface))
            .Unite(QObject::tr("Merge Base").toStdString(), design.Mesh(DentureBase))
            .DropSmall(step, Crumb)
            .Take()
            .map([&](xPolyDataPtr&& rest) { design.Set(finished, 0, std::move(rest)); });
    };
}

// Starts a model workflow for the jaws that have joined teeth, at its step 1. The model is the
// gum, that is, the jaw as the teeth were placed on it, and not the first scan.
std::unique_ptr<xReconstruction> OpenModel(const std::vector<SetupDesign>& hosts) {
    WorkflowTable::Designs start;
    for (const SetupDesign& host : hosts) {
        if (!host.Mesh(Merged)) continue;
        const auto own = std::make_shared<ModelDesign>();
        own->step = 1;
        own->jaw = host.jaw;
        own->meshes[{Roles::Model, 0}] = host.meshes.at({Gum, 0});
        // The flag goes by the number of hosts, including those skipped above: two hosts of which
        // one has joined teeth still give false.
        ModelWorkflow::TakeRemembered(*own, hosts.size() == 1);
        start.push_back(own);
    }
    return Guests::Open<ModelDesign>(ModelWorkflow::Table, start);
}

/// The jaw that the finished body goes onto.
std::unique_ptr<xReconstruction> SetUpModel(const std::vector<SetupDesign>& hosts) {
    // SetUp wants shared designs, so each host is copied. The copies still share their meshes, and
    // a jaw without gum gets no model.
    WorkflowTable::Designs jaws;
    for (const SetupDesign& host : hosts) jaws.push_back(std::make_shared<SetupDesign>(host));
    return ModelBuilderWorkflow::SetUp(jaws, [](const Design& host, ModelBuilderDesign& model) {
        if (const MeshPtr gum = host.Shared(Gum)) model.meshes[{Roles::Model, 0}] = gum;
    });
}

// Takes the model as the guest has left it and unites it with the joined teeth and the gum. Like
// ReplaceOwnTeeth it relies on a guest of the right type, here on the way out of the model step.
Status PutOnModel(SetupDesign& design, Job& job) {
    xPolyData* const merged = design.Mesh(Merged);
    if (!merged) return {};
    const ModelDesign own = dynamic_cast<const Reconstruction<ModelDesign>&>(*design.guest).TakeJaw(design.jaw);
    // Stays an empty mesh when the jaw has no base, so that the second Unite gets a mesh in both
    // cases.
    const xPolyDataPtr gum = MakePolyData();
    if (xPolyData* const base = design.Mesh(DentureBase)) {
        // It lies a hair's breadth above the jaw, and would come off the print.
        constexpr float Sink = 0.1f;
        constexpr int Samples = 350;
        // Grows the base by its own offset and a bit more, so that it overlaps the jaw and the
        // union becomes one piece. An Offset of 0.05 gives 0.15.
        if (const Status sunk = xMeshLibrary::MeshOffsetViaDistanceMap(base, design.gingiva.Offset + Sink, gum.get(),
                                                                       false, Samples, job);
            !sunk)
            return sunk;
    }
    return SolidChain(own.Mesh(Roles::Model), 2, job)
        .Unite(QObject::tr("Mock-up").toStdString(), merged)
        .Unite(QObject::tr("Merge Base").toStdString(), gum.get())
        .Take()
        .map([&](xPolyDataPtr&& model) { design.Set(PrintedModel, 0, std::move(model)); });
}

/// The user's first clicks on the scan are for the chosen teeth.
void WaitForTeeth(SetupDesign& design) {
    // Queues the chosen teeth that have neither a planned body nor a mark. With 11, 12 and 13
    // chosen, 12 planned and 13 marked, only 11 waits. Call it once per design, after the planned
    // teeth are in: it adds to the list and doesn't clear it.
    for (const auto& [tooth, kind] : design.teeth)
        if (!design.Mesh(Planned, tooth) && !std::ranges::count(design.markers, tooth, &ToothMarker::tooth))
            design.waiting.push_back(tooth);
}

}  // namespace

// `finished` is the role under which MakeWaxup files its result, so that another workflow can use
// the same steps. The order of acts matters in three places. Leaving placement, ForgetPlaces comes
// last, because the acts before it need the remembered teeth. With replaced teeth, KeepNecks comes
// before AttachGum, which reads the necks. On the way back, KeepPlaces comes before CopyParts, so
// that the remembered meshes are the old ones and the user moves the copies.
Workflow<SetupDesign> DigitalWaxup::MakeTable(int type, const char* element, const char* name, const char* jaws,
                                              const Role& finished) {
    // clang-format off
    return Workflow<SetupDesign>(type, element, name, jaws)
        .use({OtherJaw})
        .step(DigitalWaxup::Blockout, QT_TR_NOOP("Blockout"), "MockupBlockout").makes({Roles::BlockoutSurface})
            .shows({{Roles::Model, 1}, {Roles::BlockoutSurface, 0.6}})
            .next(0, Landmarks, QT_TR_NOOP("Next Step"), {::Blockout::Need<SetupDesign>})
        .step(Landmarks, QT_TR_NOOP("Teeth Landmark"), "MockupLandmarks").shows({{Roles::Model, 1}, {Planned, 1}, {SetUp, 0}})
            .next(0, Placement, QT_TR_NOOP("Teeth From Library"), {KeepScan, StandLibrary})
            .next(1, Placement, QT_TR_NOOP("Teeth From Planner"), {KeepScan, StandTeeth(Planned)}).when(Has(Planned))
            .next(2, Placement, QT_TR_NOOP("Teeth From Smile Setup"), {KeepScan, StandTeeth(SetUp)}).when(Has(SetUp))
            .next(3, Segmentation, QT_TR_NOOP("Crown Segmentation"))
        .step(Segmentation, QT_TR_NOOP("Crown Segmentation"), "").shows({{Roles::Model, 1}}).guest(OpenSegmentation)
            .next(0, Placement, QT_TR_NOOP("Teeth Placement"), {ReplaceOwnTeeth})
        .step(Placement, QT_TR_NOOP("Teeth Placement"), "MockupPlacement").makes(placed)
            .shows({{Gum, 1}, {Body, 1}, {ReferencePlane, 0.75}, {ReferenceLine, 1}, {Stood, 0}})
            .next(0, Modelation, QT_TR_NOOP("Modelation"), {AttachGum, NeedJoined, ForgetPlaces})
            .next(1, GingivaBase, QT_TR_NOOP("Gingiva"), {::Blockout::Need<SetupDesign>})
                .when([](const SetupDesign& design) { return !design.Mesh(DentureBase); })
            .next(2, Modelation, QT_TR_NOOP("Existing Gingival Attachments"), {KeepNecks(Stood), AttachGum, NeedJoined, ForgetPlaces})
                .when([](const SetupDesign& design) { return design.Mesh(DentureBase) && HasReplaced(Stood)(design); })
        .step(GingivaBase, QT_TR_NOOP("Gingiva Base"), "GingivaBase").makes({DentureBase})
            .shows({{Roles::BlockoutSurface, 1}, {Body, 0.5}, {DentureBase, 1}})
            .next(0, InsertDirection, QT_TR_NOOP("Next Step"), {NeedBase})
        .step(InsertDirection, QT_TR_NOOP("Insert Direction"), "TeethLibraryInsertDirections")
            .shows({{Body, 1}, {DentureBase, 0.8}})
            .next(0, GingivalAttachment, QT_TR_NOOP("Next Step"))
        .step(GingivalAttachment, QT_TR_NOOP("Gingival Attachment"), "TeethLibraryGingivalAttachments")
            .shows({{Gum, 1}, {Body, 1}})
            .next(0, Modelation, QT_TR_NOOP("Next Step"), {AttachGum, JoinTeeth})
        .step(Modelation, QT_TR_NOOP("Modelation"), "MockupModelation").makes({Merged, DentureBase})
            .shows({{Gum, 1}, {Merged, 1}, {DentureBase, 1}})
            .next(0, Anatomy, QT_TR_NOOP("Anatomy Only"), {MakeWaxup(finished)}).when(Has(Merged))
            .next(1, ModelShape, QT_TR_NOOP("Model")).when(Has(Merged))
            .next(2, ModelSetup, QT_TR_NOOP("Model Setup"), {MakeWaxup(finished)}).when(Has(Merged))
            .next(11, Placement, QT_TR_NOOP("Modify Teeth Placement"), {KeepPlaces, CopyParts(placed)})
        .step(Anatomy, QT_TR_NOOP("Free Form Modeling"), "MockupAnatomy").makes({finished}).shows({{finished, 1}, {Gum, 1}})
        .step(ModelSetup, QT_TR_NOOP("Model Setup"), "").shows({{finished, 1}}).guest(SetUpModel)
        .step(ModelShape, QT_TR_NOOP("Model"), "").shows({{Merged, 1}, {DentureBase, 1}}).guest(OpenModel)
            .next(0, DigitalWaxup::Model, QT_TR_NOOP("Next Step"), {PutOnModel})
        .step(DigitalWaxup::Model, QT_TR_NOOP("Free Form Modeling"), "MockupModel").makes({PrintedModel})
            .shows({{PrintedModel, 1}});
    // clang-format on
}

// Has to stay below `placed`: such objects are initialised in the order of their definition within
// a file, and MakeTable reads that set.
const Workflow<SetupDesign> DigitalWaxup::Table =
    MakeTable(15, "DigitalWaxupReconstruction", QT_TR_NOOP("Mock-up/Snap-On/Digital Waxup"),
              "DWOpposingReconstructionsMap", Waxup);

// A failure of the common start passes through unchanged. Teeth of a setup are filed under their
// own role and don't spare the user a click, since WaitForTeeth looks for planned ones.
Result<std::vector<SetupDesign>> DigitalWaxup::Begin(const WorkflowCase& material) {
    return SetupWorkflow::Begin(material).map([&](std::vector<SetupDesign> designs) {
        for (SetupDesign& design : designs) {
            design.step = DigitalWaxup::Blockout;
            for (const auto& [tooth, mesh] : FindSetupTeeth(design.jaw, material.setup))
                design.meshes[{SetUp, tooth}] = mesh;
            WaitForTeeth(design);
        }
        return designs;
    });
}

std::unique_ptr<xReconstruction> DigitalWaxup::Open(const WorkflowTable::Designs& hosts) {
    return OpenPart(Table, hosts);
}

// Builds a fresh design per host that has a scan, and skips the others. Work starts at the
// landmarks, unlike in Begin, which starts at the blockout.
std::unique_ptr<xReconstruction> DigitalWaxup::OpenPart(const WorkflowTable& steps, const WorkflowTable::Designs& hosts,
                                                        const QString& remarks,
                                                        const std::map<int, MeshPtr>& standing) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts) {
        const MeshPtr scan = host->Shared(Roles::Model);
        if (!scan) continue;
        const auto own = std::make_shared<SetupDesign>();
        own->step = Landmarks;
        own->jaw = host->jaw;
        own->teeth = host->teeth;
        own->remarks = remarks;
        own->meshes[{Roles::Model, 0}] = scan;
        if (const MeshPtr other = host->Shared(OtherJaw)) own->meshes[{OtherJaw, 0}] = other;
        // Comes after the scans are in, as FindUp gets the design itself.
        own->up = FindUp(*own);
        for (const auto& [part, mesh] : host->meshes)
            if ((part.first == Planned || part.first == SetUp) && own->teeth.count(part.second))
                own->meshes[part] = mesh;
        // `try_emplace` lets the host's own plan win. If the host has 11 planned and `standing`
        // brings 11 and 21, only 21 is added, provided that it is among the chosen teeth.
        for (const auto& [tooth, body] : standing)
            if (own->teeth.count(tooth)) own->meshes.try_emplace({Planned, tooth}, body);
        WaitForTeeth(*own);
        start.push_back(own);
    }
    return Guests::Open<SetupDesign>(steps, start);
}

// The cast is to a pointer here, so a missing guest or one of another type gives null instead of
// an exception. The copy leaves the guest's own mesh untouched by what the host does with it.
xPolyDataPtr DigitalWaxup::TakeWaxup(const Design& host) {
    const auto* const guest = dynamic_cast<const Reconstruction<SetupDesign>*>(host.guest);
    const MeshPtr made = guest ? guest->TakeJaw(host.jaw).Shared(Waxup) : nullptr;
    if (!made) return nullptr;
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(made.get());
    return copy;
}

// Drops the triangles whose middle lies on the blockout surface, for those are what the
// subtraction in MakeWaxup left behind, and closes the opening. It also returns null when the
// holes can't be filled.
xPolyDataPtr DigitalWaxup::TakeOutside(const SetupDesign& design) {
    xPolyData *const waxup = design.Mesh(Waxup), *const jaw = design.Mesh(Roles::BlockoutSurface);
    if (!waxup || !jaw) return nullptr;
    constexpr float Cut = 0.005f;  // its places are as exact as that
    const auto tree = jaw->polygon_tree();
    const auto points = waxup->Points();
    std::vector<ml::triangle_ids> seen;
    for (const auto& triangle : waxup->Triangles()) {
        const auto& [a, b, c] = triangle;
        // The tree gets a squared distance. A middle 0.003 from the jaw finds a hit and its
        // triangle goes; one at 0.02 finds none and stays.
        if (!tree->closest((points[a] + points[b] + points[c]) / 3.f, Cut * Cut)) seen.push_back(triangle);
    }
    xPolyDataPtr outside = MakePolyData();
    outside->DeepCopy(waxup);
    outside->SetPolys(ml::vtk::memory::make_polys(seen));
    ml::vtk::poly::merge_points(outside.get(), outside.get(), false);
    return xMeshLibrary::FillAllHoles(outside.get(), {.taut = true}) ? std::move(outside) : nullptr;
}

// Captures by value, since the act runs after this call has returned. A design of the other jaw
// passes unchanged and counts as success.
Act<SetupDesign> DigitalWaxup::SetGingiva(int jaw, const TGingivaParams& params) {
    return [=](SetupDesign& design, Job&) -> Status {
        if (design.jaw == jaw) design.gingiva = params;
        return {};
    };
}

// Replaces the base without asking about shaping, and without collars. When no contours are drawn,
// GrowGum returns early and the old base stays.
Act<SetupDesign> DigitalWaxup::MakeBase(int jaw) {
    return [=](SetupDesign& design, Job& job) { return design.jaw == jaw ? GrowGum(design, {}, job) : Status(); };
}

// `grown` keeps its old value, which does no harm: ConfirmLoss looks for the mesh first. Erasing a
// base that isn't there does nothing.
Act<SetupDesign> DigitalWaxup::DeleteBase(int jaw) {
    return [=](SetupDesign& design, Job&) -> Status {
        if (design.jaw == jaw) design.meshes.erase({DentureBase, 0});
        return {};
    };
}

// JoinTeeth relies on this order, since it compares each tooth with the one before it in the row.
std::vector<int> DigitalWaxup::TeethOf(const SetupDesign& design) {
    std::vector<int> row;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Body) row.push_back(part.second);
    std::ranges::sort(row, {}, teeth::OrderOf);
    return row;
}

// The other jaw is looked up when the act runs, so each design is cut against its own opposing
// scan. The counter is shared, so the caller can read it afterwards.
Act<SetupDesign> DigitalWaxup::CutOcclusal(float offset, float roundness, std::shared_ptr<int> jaws) {
    return SetupWorkflow::CutAtSurface(
        Merged, [](const SetupDesign& design) { return design.Shared(OtherJaw); }, offset, roundness, jaws);
}

// Waxups use the same design type and pass the cast as well, so the table has to be compared too.
// Inserting at the front turns the document's order round. The pointers belong to the document.
std::vector<const xReconstruction*> DigitalWaxup::FindSetups(bool withMockups) {
    std::vector<const xReconstruction*> setups;
    if (const xDocument* const document = xDocument::GetInstance())
        for (const auto& any : document->GetReconstructions())
            if (const auto* const setup = dynamic_cast<const Reconstruction<SetupDesign>*>(any.get());
                setup &&
                (&setup->GetTable() == &SetupWorkflow::Table ||
                 (withMockups && setup->GetTable().type == SmileMockup)) &&
                std::ranges::any_of(setup->Take(), Has(Body)))
                setups.insert(setups.begin(), setup);
    return setups;
}

std::map<int, MeshPtr> DigitalWaxup::FindSetupTeeth(int jaw, std::optional<int> wanted) {
    std::map<int, MeshPtr> teeth;
    for (const xReconstruction* const setup : FindSetups(true)) {
        // Goes on until a setup yields teeth. If the last one has none in this jaw, the one before
        // it gets its turn; with a wanted number the others are passed over.
        if (!teeth.empty() || (wanted && setup->GetId() != *wanted)) continue;
        for (const auto& [part, mesh] : static_cast<const Reconstruction<SetupDesign>*>(setup)->TakeJaw(jaw).meshes) {
            if (!(part.first == Body)) continue;
            xPolyDataPtr tooth = MakePolyData();
            tooth->DeepCopy(mesh.get());
            teeth[part.second] = std::move(tooth);
        }
    }
    return teeth;
}

// `design.teeth` and `design.jaw` have to be set before. Plan and setup keep separate roles, so a
// tooth can have a body from both.
void DigitalWaxup::KeepStanding(Design& design, const WorkflowCase& material) {
    const auto keep = [&](const Role& role, const std::map<int, MeshPtr>& standing) {
        for (const auto& [tooth, mesh] : standing)
            if (design.teeth.count(tooth)) design.meshes[{role, tooth}] = mesh;
    };
    keep(Planned, material.standing);
    keep(SetUp, FindSetupTeeth(design.jaw, material.setup));
}

void DigitalWaxup::Register() {
    Workflows::Register<SetupDesign>(
        Table, "DigitalWaxup",
        QT_TR_NOOP("<b>TEETH LIBRARY BASED</b> workflow that includes:<ul><li>Try-in mockup<li>Snap-on-smile"
                   "<li>Digital Waxup with gingiva<li>Mockup merged with model for thermoforming masks</ul>"),
        DigitalWaxup::Begin);
}
