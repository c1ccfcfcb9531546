#pragma once

#include "VexelCAD/reconstructions/scanabutments/ScanAbutmentWorkflow.h"

/// What a tooth gets, and what that stands on. Projects know them by these numbers.
enum class ToothKind : int {
    Cemented = 0,
    Pontic = 1,
    CementedCoping = 10,
    TiBaseScrew = 200,
    TiBaseAbutment = 209,
    ScanBodyScrew = 400,
    ScanBodyAbutment = 409,
    StockCrown = 416,     ///< on what is ready-made
    StockAbutment = 417,  ///< with one more abutment between
    Inlay = 2000,
};

/// Teeth of one jaw, each with a restoration of its own kind, which bridges may join.
struct HybridDesign : ScanAbutmentDesign {
    PerTooth<int> kinds;     ///< of those that aren't pontics
    bool keepsCoded = true;  ///< crowns may stand on implants that coded healing abutments told of

    ToothKind KindOf(int tooth) const;
    Result<xPolyDataPtr> Prepare(int tooth, Job& job) const override;
    bool ComesOffAlone(int tooth) const override;
    bool TakesAbutment(int tooth) const override;

    static void Fields(auto&& field) {
        ScanAbutmentDesign::Fields(field);
        field("ToothReconstructionTypes", &HybridDesign::kinds);
        field("DravikTessalySystem", &HybridDesign::keepsCoded);
    }
};

namespace HybridTeeth {

/// Its crown ends on a margin line that the user traces in the scan.
bool HasLine(ToothKind kind);
/// It stands on an implant that its scan body tells.
bool HasScanBody(ToothKind kind);
/// And there on a ready-made abutment, as others do on prepared teeth.
bool IsStock(ToothKind kind);
bool StandsOnStock(const xReconstruction& workflow, int tooth);
/// Its inside is made for what it is cemented onto.
bool HasInside(ToothKind kind);
/// It ends where its implant's base tells.
bool HasBase(ToothKind kind);
/// Its crown, or its abutment, has a way for a screw.
bool IsScrewed(ToothKind kind);

/// It gets an abutment, with a crown on it.
bool HasAbutment(ToothKind kind);

/// What is worn over a scanned bar or telescopes; projects know that workflow by this number.
inline constexpr int OnStructure = 51;
/// Those that users can choose from, with their untranslated names.
const std::vector<std::pair<ToothKind, const char*>>& Offered(const WorkflowTable& table);
/// As the workflow has them now.
std::map<int, ToothKind> Find(const xReconstruction& workflow);
/// Refuses a jaw of pontics alone.
Status NeedCrown(CrownDesign& design, Job& job);
/// Where the user restores with the maker's own parts, coded healing abutments have to be replaced by scan bodies.
Act<CrownDesign> KeepCoded(bool keeps);
bool KeepsCoded(const xReconstruction& workflow);
/// Refuses implants whose libraries have no ready-made abutment.
Status NeedStock(CrownDesign& design, Job& job);
/// New teeth are added.
Act<CrownDesign> Set(const std::vector<int>& teeth, ToothKind kind);
/// One tooth of the jaw at least stays.
Act<CrownDesign> Remove(int tooth);

/// What is left of a tooth with a cavity tells better where its crown stands than the hand did. Where it can't be told
/// from its surroundings the crown stays, and the remarks say so.
Status FitInlays(CrownDesign& design, Job& job);

/// The same as if the jaw had only such crowns, beside its pontics; nothing where it has none.
WorkflowTable::AnyAct For(bool (*isOne)(ToothKind), const WorkflowTable::AnyAct& act);
inline WorkflowTable::AnyAct For(bool (*isOne)(ToothKind), const Act<CrownDesign>& act) {
    return For(isOne, Workflow<CrownDesign>::Any(act));
}
std::function<bool(const Design&)> Any(bool (*isOne)(ToothKind));
std::function<bool(const Design&)> None(bool (*isOne)(ToothKind));

/// Which teeth a step is about, for StepTeeth.
bool IsAbout(const Design& design, const QString& panel, int tooth);

/// The jaws to print, with dies of the prepared teeth and analogs of the implants.
std::unique_ptr<xReconstruction> SetUpModel(const WorkflowTable::Designs& hosts);

/// The first designs. Teeth on implants of the plan, and all that were scanned with scan bodies, stand on these. The
/// others are prepared. Pontics may stand beyond the last one.
Result<WorkflowTable::Designs> Begin(const WorkflowCase& material, int step);

}  // namespace HybridTeeth
