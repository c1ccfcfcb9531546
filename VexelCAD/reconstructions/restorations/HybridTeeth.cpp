/*
 * Handles jaws in which each tooth has a restoration of its own kind. The kind is stored as a
 * number per tooth, and small predicates derive from it what the tooth needs, such as a traced
 * line, a scan body or an abutment. Begin makes the first designs; Set and Remove change them and
 * clear data that no longer fits the tooth. For, Any and None turn a predicate into acts and
 * conditions, so that acts written for a jaw of like crowns can serve a mixed one.
 */
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/NaturalTooth.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using namespace HybridTeeth;

namespace {

// The cast isn't checked, so the design has to be a HybridDesign. StandsOnStock and KeepsCoded
// compare the table's kind before they get here.
HybridDesign& Own(Design& design) {
    return static_cast<HybridDesign&>(design);
}
const HybridDesign& Own(const Design& design) {
    return static_cast<const HybridDesign&>(design);
}

// Leaves the entry in teeth to the callers. Of the meshes only the scan body and the implant go;
// others, such as the crown, stay in the design.
void Forget(HybridDesign& design, int tooth) {
    design.margins.erase(tooth);
    design.gaps.erase(tooth);
    design.implants.erase(tooth);
    design.kinds.erase(tooth);
    design.copings.erase(tooth);
    design.cavities.erase(tooth);
    for (const Role& role : {Roles::ScanBody, Roles::Implant}) design.meshes.erase({role, tooth});
}

/// What was traced or found for one kind then holds for the other.
bool StandAlike(ToothKind one, ToothKind other) {
    const auto base = [](ToothKind kind) {
        // Cemented and CementedCoping give the same five values, and so do StockCrown and
        // StockAbutment, so a change within such a pair keeps margin and implant. Cemented and
        // Inlay differ in the last value alone, and a change between them starts afresh.
        return std::tuple(HasLine(kind), HasScanBody(kind), IsStock(kind), IsScrewed(kind), kind == ToothKind::Inlay);
    };
    return base(one) == base(other);
}

/// What ends on a line has one from the beginning, though it isn't traced yet: panels tell by it.
void SetCrown(HybridDesign& design, int tooth, ToothKind kind) {
    design.kinds[tooth] = static_cast<int>(kind);
    if (HasLine(kind)) design.margins[tooth].tooth = tooth;
    // Set doesn't call Forget between Cemented and CementedCoping, so an old coping has to go
    // here. Cavities need no such line: Inlay stands like no other kind, so Set clears them when
    // it is left.
    design.copings.erase(tooth);
    if (kind == ToothKind::CementedCoping) design.copings[tooth] = 1;
    if (kind == ToothKind::Inlay) design.cavities[tooth] = 1;
}

}  // namespace

// The type in teeth goes before the number in kinds. A crown without a number counts as Cemented,
// and so does a tooth that the design doesn't have.
ToothKind HybridDesign::KindOf(int tooth) const {
    const auto tells = teeth.find(tooth);
    if (tells != teeth.end() && tells->second.type == Tooth::Type::Pontic) return ToothKind::Pontic;
    const auto kind = kinds.find(tooth);
    return kind == kinds.end() ? ToothKind::Cemented : ToothKind{kind->second};
}

Result<xPolyDataPtr> HybridDesign::Prepare(int tooth, Job& job) const {
    return HasScanBody(KindOf(tooth)) ? ScanAbutmentDesign::Prepare(tooth, job) : CrownDesign::Prepare(tooth, job);
}

bool HybridDesign::ComesOffAlone(int tooth) const {
    return HasBase(KindOf(tooth));
}

bool HybridDesign::TakesAbutment(int tooth) const {
    return HasAbutment(KindOf(tooth));
}

bool HybridTeeth::HasLine(ToothKind kind) {
    return kind != ToothKind::Pontic && !HasScanBody(kind);
}

bool HybridTeeth::HasScanBody(ToothKind kind) {
    return kind == ToothKind::ScanBodyScrew || kind == ToothKind::ScanBodyAbutment || IsStock(kind);
}

bool HybridTeeth::IsStock(ToothKind kind) {
    return kind == ToothKind::StockCrown || kind == ToothKind::StockAbutment;
}

// The table's kind is compared first because Find casts the designs. A tooth that Find doesn't
// list gets the map's default 0, which is Cemented, so the answer is false.
bool HybridTeeth::StandsOnStock(const xReconstruction& workflow, int tooth) {
    return workflow.GetTable().kind == &DesignKind::Of<HybridDesign>() && IsStock(Find(workflow)[tooth]);
}

// For a crown exactly one of HasInside and HasBase holds; a pontic has neither.
bool HybridTeeth::HasInside(ToothKind kind) {
    return HasLine(kind) || IsStock(kind);
}

bool HybridTeeth::HasBase(ToothKind kind) {
    return HasScanBody(kind) && !IsStock(kind);
}

bool HybridTeeth::IsScrewed(ToothKind kind) {
    return HasScanBody(kind) || kind == ToothKind::TiBaseScrew || kind == ToothKind::TiBaseAbutment;
}

bool HybridTeeth::HasAbutment(ToothKind kind) {
    return kind == ToothKind::TiBaseAbutment || kind == ToothKind::ScanBodyAbutment || kind == ToothKind::StockAbutment;
}

// Picks one of four lists. A table without the Crown role gets the printed one, which reuses three
// kinds under other names: Pontic reads "Archive Model" there. Then OnStructure leaves TiBaseScrew
// alone, and a WaxupId role takes away CementedCoping and Inlay, which leaves 8 of 10. The lists
// are static, so the reference stays valid.
const std::vector<std::pair<ToothKind, const char*>>& HybridTeeth::Offered(const WorkflowTable& table) {
    static const std::vector<std::pair<ToothKind, const char*>> all{
        {ToothKind::Inlay, QT_TRANSLATE_NOOP("QObject", "Inlay/Onlay")},
        {ToothKind::Cemented, QT_TRANSLATE_NOOP("QObject", "Cemented")},
        {ToothKind::CementedCoping, QT_TRANSLATE_NOOP("QObject", "Cemented Coping")},
        {ToothKind::Pontic, QT_TRANSLATE_NOOP("QObject", "Pontic")},
        {ToothKind::TiBaseScrew, QT_TRANSLATE_NOOP("QObject", "Scanned Ti Base Occlusal Screw")},
        {ToothKind::TiBaseAbutment, QT_TRANSLATE_NOOP("QObject", "Scanned Ti Base Abutment")},
        {ToothKind::ScanBodyScrew, QT_TRANSLATE_NOOP("QObject", "Implant Scan Body Occlusal Screw")},
        {ToothKind::ScanBodyAbutment, QT_TRANSLATE_NOOP("QObject", "Implant Scan Body Abutment")},
        {ToothKind::StockCrown, QT_TRANSLATE_NOOP("QObject", "Implant Stock Library Crown")},
        {ToothKind::StockAbutment, QT_TRANSLATE_NOOP("QObject", "Implant Stock Library Abutment")}};
    static const auto waxed = [] {
        auto own = all;
        std::erase_if(own, [](const auto& one) {
            return one.first == ToothKind::CementedCoping || one.first == ToothKind::Inlay;
        });
        return own;
    }();
    static const std::vector<std::pair<ToothKind, const char*>> printed{
        {ToothKind::Cemented, QT_TRANSLATE_NOOP("QObject", "Crown Margin")},
        {ToothKind::Pontic, QT_TRANSLATE_NOOP("QObject", "Archive Model")},
        {ToothKind::ScanBodyScrew, QT_TRANSLATE_NOOP("QObject", "Implant Marker")}};
    if (!table.GetRoles().count(Crown)) return printed;
    static const auto structured = [] {
        auto own = all;
        std::erase_if(own, [](const auto& one) { return one.first != ToothKind::TiBaseScrew; });
        return own;
    }();
    if (table.type == OnStructure) return structured;
    return table.GetRoles().count({"WaxupId", {}, ""}) ? waxed : all;
}

std::map<int, ToothKind> HybridTeeth::Find(const xReconstruction& workflow) {
    std::map<int, ToothKind> kinds;
    for (const auto& design : workflow.Take())
        for (const auto& [tooth, type] : design->teeth) kinds[tooth] = Own(*design).KindOf(tooth);
    return kinds;
}

Status HybridTeeth::NeedCrown(CrownDesign& design, Job&) {
    if (!design.Crowned().empty()) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("Choose the teeth that get a crown.").toStdString());
}

Act<CrownDesign> HybridTeeth::KeepCoded(bool keeps) {
    return [=](CrownDesign& design, Job&) -> Status {
        Own(design).keepsCoded = keeps;
        return {};
    };
}

// The answer comes from the first design alone, and front() needs one to be there.
bool HybridTeeth::KeepsCoded(const xReconstruction& workflow) {
    const WorkflowTable& table = workflow.GetTable();
    return table.kind == &DesignKind::Of<HybridDesign>() && table.GetRoles().count(Crown) &&
           Own(*workflow.Take().front()).keepsCoded;
}

// Teeth without a registered implant are passed over. The first implant without a stock abutment
// ends the loop, and supports entered for teeth before it stay in the design.
Status HybridTeeth::NeedStock(CrownDesign& design, Job&) {
    for (const int tooth : design.Crowned()) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        if (!found) continue;
        if (!found->implant->stockAbutment)
            return OfTooth(tooth,
                           {Failure::Kind::BadInput,
                            QT_TR_NOOP("The implant's library has no ready-made abutment. Choose another one.")});
        // Some makers have no other body for what crowns stand on.
        if (const MeshPtr made = ScanBodies::Placed(*found, ImplantPart::Abutment))
            design.meshes[{Roles::Support, tooth}] = made;
    }
    return {};
}

Act<CrownDesign> HybridTeeth::Set(const std::vector<int>& teeth, ToothKind kind) {
    return [=](CrownDesign& crowns, Job&) -> Status {
        HybridDesign& design = Own(crowns);
        for (const int tooth : teeth) {
            // Teeth of the other jaw are skipped, so one list can be given to the designs of both
            // jaws.
            if (teeth::IsUpper(tooth) != (design.jaw == xDocument::Maxilla)) continue;
            // KindOf says Cemented for a tooth that isn't there. Without the count a new cemented
            // tooth would be taken for done and never added.
            if (design.teeth.count(tooth) && design.KindOf(tooth) == kind) continue;
            // Has to come before the type is written, since KindOf reads it. From Cemented to
            // CementedCoping the margin stays; from Cemented to ScanBodyScrew it goes.
            if (!design.teeth.count(tooth) || !StandAlike(design.KindOf(tooth), kind)) Forget(design, tooth);
            design.teeth[tooth].type = kind == ToothKind::Pontic ? Tooth::Type::Pontic : Tooth::Type::Crown;
            if (kind == ToothKind::Pontic) continue;
            SetCrown(design, tooth, kind);
        }
        return {};
    };
}

Act<CrownDesign> HybridTeeth::Remove(int tooth) {
    return [=](CrownDesign& crowns, Job& job) -> Status {
        HybridDesign& design = Own(crowns);
        // The tooth goes before the check, so the design is changed even when this fails.
        if (design.teeth.erase(tooth)) Forget(design, tooth);
        return design.teeth.empty() ? NeedCrown(design, job) : Status();
    };
}

Status HybridTeeth::FitInlays(CrownDesign& design, Job& job) {
    const std::vector<int> fresh = Without(design, design.Crowned(), Merged);
    if (fresh.empty()) return {};
    const auto left = FindNaturalTeeth(design, job);
    // Asked before the error, so that a cancelled search isn't noted as a remark. Any other
    // failure becomes a remark, and the act still succeeds with the crowns as they were.
    if (job.IsCancelled()) return Cancelled();
    if (!left) return Remark(design, fresh, left.error().text), Status();
    const MeshPtr bite = BiteOf(design);
    for (const NaturalTooth& natural : *left) {
        if (!std::ranges::count(fresh, natural.tooth)) continue;
        // FillTooth changes the mesh it is given, so it gets a copy, which then replaces the
        // design's crown.
        xPolyDataPtr crown = MakePolyData();
        crown->DeepCopy(design.Mesh(Crown, natural.tooth));
        FillTooth(*crown, natural, ml::vec3d(design.DirectionOf(natural.tooth)), bite.get());
        design.Set(Crown, natural.tooth, std::move(crown));
    }
    return {};
}

// Takes the other crowns out of teeth, runs the act and puts the whole map back, whether the act
// succeeded or not. With 11 Cemented, 12 Pontic and 13 ScanBodyScrew, the act sees 11 and 12 under
// HasLine. What it changes in teeth itself is lost; its other changes to the design stay.
WorkflowTable::AnyAct HybridTeeth::For(bool (*isOne)(ToothKind), const WorkflowTable::AnyAct& act) {
    return [=](Design& any, Job& job) -> Status {
        HybridDesign& design = Own(any);
        const std::map<int, Tooth> all = design.teeth;
        std::erase_if(design.teeth, [&](const auto& one) {
            return one.second.type == Tooth::Type::Crown && !isOne(design.KindOf(one.first));
        });
        // An act that demands a crown would otherwise refuse a jaw that merely has none of this
        // kind.
        const Status done = design.Crowned().empty() ? Status() : act(design, job);
        design.teeth = all;
        return done;
    };
}

// A design without teeth gives false here, and therefore true in None.
std::function<bool(const Design&)> HybridTeeth::Any(bool (*isOne)(ToothKind)) {
    return [isOne](const Design& design) {
        return std::ranges::any_of(design.teeth, [&](const auto& one) { return isOne(Own(design).KindOf(one.first)); });
    };
}

std::function<bool(const Design&)> HybridTeeth::None(bool (*isOne)(ToothKind)) {
    return [has = Any(isOne)](const Design& design) { return !has(design); };
}

bool HybridTeeth::IsAbout(const Design& any, const QString& panel, int tooth) {
    const HybridDesign& design = Own(any);
    const ToothKind kind = design.KindOf(tooth);
    if (panel == "CrownMargins") return HasLine(kind);
    if (panel == "ScanBodies") return HasScanBody(kind);
    if (panel == "CrownBottoms") return HasInside(kind);
    if (panel == "SupportMargins") return HasBase(kind);
    if (panel == "WaxupAbutments" || panel == "WaxupNotches" || panel == "WaxupAbutmentFinish")
        return HasAbutment(kind);
    // For a panel not named here the first half is true, so the tooth counts. For WaxupScrews it
    // counts only with a ScrewAccess mesh.
    return panel != "WaxupScrews" || design.Mesh(ScrewAccess, tooth);
}

std::unique_ptr<xReconstruction> HybridTeeth::SetUpModel(const WorkflowTable::Designs& hosts) {
    return ModelBuilderWorkflow::SetUp(hosts, [](const Design& host, ModelBuilderDesign& model) {
        const HybridDesign& own = Own(host);
        // The bare index is enough to make a default entry for the tooth. Pontics get none.
        for (const int tooth : own.Crowned()) model.teeth[tooth];
        model.margins = own.margins;
        model.implants = own.implants;
        for (const auto& [part, mesh] : own.meshes)
            if (part.first == Roles::ScanBody || part.first == Roles::Implant) model.meshes[part] = mesh;
    });
}

Result<WorkflowTable::Designs> HybridTeeth::Begin(const WorkflowCase& material, int step) {
    const auto start = TakeToothScans<CrownDesign>(material, Antagonist);
    if (!start) return tl::unexpected(start.error());
    WorkflowTable::Designs designs;
    for (const CrownDesign& crowns : *start) {
        const auto design = std::make_shared<HybridDesign>();
        // Assigns the CrownDesign part alone, so the fields that HybridDesign adds keep their
        // defaults, such as keepsCoded true.
        static_cast<CrownDesign&>(*design) = crowns;
        design->step = step;
        const bool marked = crowns.jaw == xDocument::Maxilla ? !!material.upperMarkers : !!material.lowerMarkers;
        for (const int tooth : design->Crowned()) {
            const bool onImplant = marked || material.implants.Registered(tooth);
            SetCrown(*design, tooth, onImplant ? ToothKind::ScanBodyScrew : ToothKind::Cemented);
        }
        ScanBodies::BeginOnMarkers(*design, material);
        designs.push_back(design);
    }
    CrownDesign none;
    // A design without teeth fails NeedCrown, so there is an error to take the text from.
    if (designs.empty()) return tl::unexpected(NeedCrown(none, Job::Silent()).error());
    return designs;
}
