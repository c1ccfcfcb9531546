/*
 * Joins two fixed tables with the registered workflows to get the designs a user can choose from,
 * and the ways to each. One table describes the designs, the other ties workflow elements to a
 * design. GetReconstructionDesigns goes through the designs in table order, lets Add collect the
 * ways whose element is registered, and then has Describe write the text, which depends on how
 * many ways were found. Registered workflows that the second table doesn't mention follow at the
 * end as designs of their own.
 */
#include "VexelView/cad/workflows/ReconstructionDesigns.h"

#include <QObject>
#include <algorithm>

#include "VexelCAD/reconstructions/engine/Workflows.h"

namespace {

// The texts are kept in their source language and go through QObject::tr when the list is built,
// so that they follow the translators installed by then. Choosing teeth is the default here,
// unlike in ReconstructionDesign, so a design without that step has to say false.
struct KnownDesign {
    const char *key, *name, *picture, *about;
    bool needsTeeth = true, forImplants = false, needsPictures = false, fromProject = false;
};
// The values are positions in designs: GetReconstructionDesigns compares them with a running
// index. A new design needs its entry at the same place in both, or the ways after it end up under
// the wrong design. For example, Denture is 3 and belongs to the fourth row, RD_DENTURE.
enum Known {
    CrownBridge,
    SmileSetup,
    Overdenture,
    Denture,
    Provisional,
    ModelSetup,
    FormaxaModel,
    Splints,
    Diagnosis,
    PreOp,
    Clarvet,
    BoneGraft,
    BoneGrid,
    BoneFromCT,
    TeethFromCT,
    CrownsFromStl
};
// The order of the rows is the order in which the designs are offered. The flags at the end are
// given by position: false, false, true asks for pictures but not for teeth, and false, false,
// false, true begins from the project. The text about a design is used just where it has several
// ways.
const KnownDesign designs[]{
    {"RD_CROWN_BRIDGE", QT_TRANSLATE_NOOP("QObject", "Crown & Bridge"), "CrownBridge",
     QT_TRANSLATE_NOOP("QObject", "<b>TEETH LIBRARY OR WAXUP BASED</b> reconstruction type that includes:")},
    {"RD_DIGITAL_SMILE_DESIGN", QT_TRANSLATE_NOOP("QObject", "Smile Setup"), "SmileSetup", "", false, false, true},
    {"RD_BAR", QT_TRANSLATE_NOOP("QObject", "Overdenture"), "Overdenture",
     QT_TRANSLATE_NOOP("QObject", "<b>TEETH LIBRARY BASED</b> reconstruction type that includes:")},
    {"RD_DENTURE", QT_TRANSLATE_NOOP("QObject", "Denture"), "Denture",
     QT_TRANSLATE_NOOP("QObject", "<b>TEETH LIBRARY BASED</b> reconstruction type that includes:")},
    {"RD_IL_PROVISIONAL", QT_TRANSLATE_NOOP("QObject", "Immediate Load Provisional"), "ImmediateLoadProvisional",
     QT_TRANSLATE_NOOP("QObject", "<b>GUIDED SURGERY PLANNING BASED</b> reconstruction type that includes:"), true,
     true},
    {"RD_MODEL_BUILDER", QT_TRANSLATE_NOOP("QObject", "Model Setup"), "ModelSetup", "", false},
    {"RD_FORMAXA", QT_TRANSLATE_NOOP("QObject", "Formaxa"), "Formaxa", ""},
    {"RD_SPLINTS", QT_TRANSLATE_NOOP("QObject", "Splints"), "BiteSplint",
     QT_TRANSLATE_NOOP("QObject", "<b>SCAN BASED</b> workflow that includes:")},
    {"RD_TMJ_DIAGNOSIS", QT_TRANSLATE_NOOP("QObject", "TMJ Diagnosis"), "TMJDiagnosis", "", false},
    {"RD_PRE_OP", QT_TRANSLATE_NOOP("QObject", "Pre-Op"), "PreOp",
     QT_TRANSLATE_NOOP("QObject", "<b>TEETH LIBRARY AND SEGMENTATION BASED</b> reconstruction type that includes:"),
     false},
    {"RD_QUENRA_IMPLANT_CHECK", QT_TRANSLATE_NOOP("QObject", "Clarvet"), "Quenra",
     QT_TRANSLATE_NOOP("QObject", "<b>Clarvet</b> workflow that includes:"), false},
    {"RD_BONE_GRAFT", QT_TRANSLATE_NOOP("QObject", "Bone Graft"), "BoneGraft", "", false, false, false, true},
    {"RD_BONE_GRID", QT_TRANSLATE_NOOP("QObject", "Bone Grid"), "BoneGraft", "", false, false, false, true},
    {"RD_BONE_FROM_CT", QT_TRANSLATE_NOOP("QObject", "Bone From CT"), "BoneFromCT", "", false, false, false, true},
    {"RD_TEETH_FROM_CT", QT_TRANSLATE_NOOP("QObject", "Teeth From CT"), "TeethFromCT", "", false, false, false, true},
    {"RD_CROWNS_FROM_STL", QT_TRANSLATE_NOOP("QObject", "Crowns From STL"), "CrownSegmentation", "", false},
};

/// The ways to them, by the elements of their workflows and in the order in which they are offered.
struct Way {
    // Compared with the element in the workflow's table. A row whose element isn't registered adds
    // nothing, so rows may stand here for workflows that a program doesn't have.
    const char* element;
    Known design;
    // The key goes into the settings, where CountUse stores it, so changing one loses the
    // remembered last choice and count. It has to be unique within its design only: the count is
    // filed under the design's key and this one together, which lets WF_NONE recur under several
    // designs.
    const char *key, *picture;
    int material;
    bool fromLibrary = false;
    const char* name = nullptr;  ///< null: as the workflow is called
    bool waxupOfEachJaw = false, fromDentures = false;
    // FDI numbers, whose tens digit tells the quadrant: 1 and 2 lie in the upper jaw, 3 and 4 in
    // the lower one. A list such as 16 to 26 with 46 and 36 therefore concerns both jaws.
    std::vector<int> teeth = {};
    bool bothJaws = false;
};
// Within a design the rows keep this order, and the first registered one has a special part:
// FindQuickPicks offers it even if it was never begun. Moving a row thus changes the quick picks
// as well as the list.
const Way ways[]{
    {"HybridReconstruction", CrownBridge, "WF_C_B_HYBRID", "FromLibrary", 20, true,
     QT_TRANSLATE_NOOP("QObject", "From Library")},
    {"HybridWaxupReconstruction", CrownBridge, "WF_C_B_HYBRID_WAXUP", "FromWaxup", 21, false,
     QT_TRANSLATE_NOOP("QObject", "From Waxup"), true},
    {"CrownBridgeReconstruction", CrownBridge, "WF_C_B_TEETH_LIBRARY", "FromLibrary", 20, true},
    {"CrownBridgeWaxupReconstruction", CrownBridge, "WF_C_B_WAXUP", "FromWaxup", 21},
    {"InlayOnlayReconstruction", CrownBridge, "WF_I_O_TEETH_LIBRARY", "InlayOnlay", 22, true},
    {"DigitalWaxupReconstruction", CrownBridge, "WF_C_B_DIGITAL_WAXUP", "DigitalWaxup", 23, true},
    {"CustomAbutmentReconstruction", CrownBridge, "WF_C_B_MANUAL_IMPLANT", "CustomAbutment", 24, true},
    {"DravikAbutmentReconstruction", CrownBridge, "WF_C_B_DRAVIK_ABUTMENT", "DravikAbutment", 24, true},
    {"WaxupBridgeReconstruction", CrownBridge, "WF_C_B_MANUAL_IMPLANT_WAXUP", "ScannedTiBase", 21},
    {"ScanAbutmentReconstruction", CrownBridge, "WF_C_B_IMPLANT_LIBRARY", "ScanAbutment", 20, true},
    {"ScanAbutmentWaxupReconstruction", CrownBridge, "WF_C_B_IMPLANT_LIBRARY_WAXUP", "ScanAbutment", 21, false, nullptr,
     true},
    {"TessalyEvolutionReconstruction", CrownBridge, "WF_TESSALY_EVOLUTION", "CustomAbutment", 24, false, nullptr, true},
    {"CrownBridgeShellReconstruction", CrownBridge, "CrownBridgeShell", "ShellLibrary", 20, true},
    {"WaxupBridgeShellReconstruction", CrownBridge, "WaxupBridgeShell", "ShellWaxup", 21, false, nullptr, true},
    {"DSDMockupReconstruction", SmileSetup, "WF_NONE", "SmileSetup", 1, true},
    {"BarCustomAbutmentReconstruction", Overdenture, "WF_BAR_MANUAL_IMPLANT", "ScannedTiBaseBar", 25, true, nullptr,
     true},
    {"BarScanAbutmentReconstruction", Overdenture, "WF_BAR_IMPLANT_LIBRARY", "ScanAbutmentBar", 26, true, nullptr,
     true},
    {"ScanAbutmentLocatorWaxupReconstruction", Overdenture, "WF_C_B_IMPLANT_LIBRARY_LOCATOR_WAXUP", "Overdenture", 27,
     false, nullptr, true},
    {"ScannedStructureReconstruction", Overdenture, "WF_SCANNED_STRUCTURE", "ScannedTiBaseBar", 34, false, nullptr,
     true},
    {"EggShellPreOpReconstruction", PreOp, "WF_EGG_SHELL_PRE_OP", "EggShellPreOp", 29, true},
    {"ThimblePreOpReconstruction", PreOp, "WF_THIMBLE_PRE_OP", "ThimblePreOp", 30, true},
    {"DentureReconstruction",
     Denture,
     "WF_DENTURE_FROM_TEETH_LIBRARY",
     "Denture",
     4,
     true,
     QT_TRANSLATE_NOOP("QObject", "From Library"),
     false,
     false,
     {},
     true},
    {"DentureCopyReconstruction", Denture, "WF_DENTURE_FROM_COPY", "Denture", 4, true,
     QT_TRANSLATE_NOOP("QObject", "From Copy"), false, true},
    {"DentureImportReconstruction", Denture, "WF_DENTURE_FROM_IMPORT", "Denture", 4, true,
     QT_TRANSLATE_NOOP("QObject", "Guide From Import")},
    {"ILProvisionalReconstruction", Provisional, "WF_I_L_WAXUP", "ParametricProvisional", 31, false, nullptr, true},
    {"ScanAbutmentImplantWaxupReconstruction", Provisional, "WF_C_B_IMPLANT_LIBRARY_IMPLANT_WAXUP",
     "ImmediateLoadProvisional", 28, false, nullptr, true},
    {"EggShellReconstruction", Provisional, "WF_I_L_EGG_SHELL", "HealingAbutmentEggShell", 32, true},
    {"EggShellWaxupReconstruction", Provisional, "WF_I_L_EGG_SHELL_WAXUP", "HealingAbutmentEggShellWaxup", 33, false,
     nullptr, true},
    {"WaxupBridgeILWithoutBarReconstruction", Provisional, "WaxupBridgeILWithoutBar", "ImmediateLoadProvisional", 31,
     false, nullptr, true},
    {"ModelBuilderReconstruction", ModelSetup, "WF_NONE", "ModelSetup", 6},
    {"FormaxaReconstruction", FormaxaModel, "WF_NONE", "Formaxa", 7},
    {"BiteSplintReconstruction", Splints, "WF_BITE_SPLINT", "BiteSplint", 9, false, nullptr, false, false, {}, true},
    {"OrthoticBiteReconstruction",
     Splints,
     "WF_ORTHOTIC_BITE",
     "BiteSplint",
     9,
     false,
     nullptr,
     false,
     false,
     {},
     true},
    {"TMJDiagnosisReconstruction", Diagnosis, "WF_NONE", "TMJDiagnosis", 10},
    {"TryInRxGuideReconstruction",
     PreOp,
     "WF_TRY_IN_RX_GUIDE",
     "TryInRxGuide",
     -1,
     true,
     nullptr,
     false,
     false,
     {16, 13, 12, 11, 21, 22, 23, 26, 46, 36},
     true},
    {"QuenraFromDentureReconstruction", Clarvet, "WF_QUENRA_I_C_FROM_DENTURE", "FromDenture", -1, false,
     QT_TRANSLATE_NOOP("QObject", "From Denture"), true, true},
    {"QuenraFromBridgeReconstruction", Clarvet, "WF_QUENRA_I_C_FROM_BRIDGE", "FromBridge", -1, false,
     QT_TRANSLATE_NOOP("QObject", "From Bridge"), true},
    {"QuenraDirectReconstruction", Clarvet, "WF_QUENRA_I_C_DIRECT", "Direct", -1, false,
     QT_TRANSLATE_NOOP("QObject", "Direct"), true},
    {"QuenraCompareReconstruction", Clarvet, "WF_QUENRA_I_C_COMPARE", "Compare", -1, false,
     QT_TRANSLATE_NOOP("QObject", "Compare")},
    {"BoneGraftReconstruction", BoneGraft, "WF_NONE", "BoneGraft", -1},
    {"BoneGridReconstruction", BoneGrid, "WF_NONE", "BoneGraft", -1},
    {"BoneSegmentationReconstruction", BoneFromCT, "WF_NONE", "BoneFromCT", -1},
    {"ToothSegmentationReconstruction", TeethFromCT, "WF_NONE", "TeethFromCT", -1},
    {"CrownSegmentationReconstruction", CrownsFromStl, "WF_NONE", "CrownSegmentation", -1},
};

void Add(ReconstructionDesign& design, const Way& way, const WorkflowEntry& entry) {
    // The name is for a list under the design, the title for use by itself. A way named "From
    // Library" under "Crown & Bridge" gets the title "Crown & Bridge From Library". Without a name
    // in the table, the workflow's own name serves as both.
    const QString own = QObject::tr(entry.table->name), name = way.name ? QObject::tr(way.name) : own;
    const QString title = way.name ? design.name + ' ' + name : own;
    // Filled by position, in the order of the fields of ReconstructionWay. Name and title have the
    // same type, as have the neighbouring flags, so a swap would still compile. The way keeps the
    // address of the entry and doesn't own it.
    design.ways.push_back({&entry, way.key, name, title, way.picture, way.material, way.fromLibrary, way.waxupOfEachJaw,
                           way.fromDentures, way.teeth, way.bothJaws});
}

QString Describe(const ReconstructionDesign& design, const char* about) {
    // A single way leaves nothing to list, so its workflow's description stands for the design.
    // With several, their names follow the introduction, separated by commas.
    if (design.ways.size() == 1) return QObject::tr(design.ways.front().entry->description);
    QStringList names;
    // The result is rich text, in which an ampersand or angle bracket in a translated name would
    // be read as markup. The introduction is not escaped, because it brings its own bold tags.
    for (const ReconstructionWay& way : design.ways) names << way.name.toHtmlEscaped();
    return QObject::tr(about) + ' ' + names.join(", ");
}

}  // namespace

std::vector<ReconstructionDesign> GetReconstructionDesigns() {
    // The ways returned point to entries of this list, so they can be used as long as those
    // entries stay where they are.
    const auto& all = Workflows::GetAll();
    const auto leads = [](const Way& way, const WorkflowEntry& entry) {
        return entry.table->element == QString(way.element);
    };
    std::vector<ReconstructionDesign> offered;
    for (int i = 0; const KnownDesign& known : designs) {
        // The text about the design stays empty here, since Describe needs the ways first. The
        // four flags are passed by position and must follow the order of the fields in
        // ReconstructionDesign.
        ReconstructionDesign design{known.key,         QObject::tr(known.name), known.picture,     {}, known.needsTeeth,
                                    known.forImplants, known.needsPictures,     known.fromProject, {}};
        // The table is the outer loop, so the ways come in its order and not in that of
        // registration.
        for (const Way& way : ways)
            for (const WorkflowEntry& entry : all)
                if (way.design == i && leads(way, entry)) Add(design, way, entry);
        // Counted before the design can be skipped. After the continue, a design without ways
        // would shift the index, and the ways of those behind it would no longer match.
        ++i;
        // None of its workflows is registered, so there is nothing to begin. This also keeps
        // Describe and FindQuickPicks from meeting a design without a way.
        if (design.ways.empty()) continue;
        design.about = Describe(design, known.about);
        offered.push_back(std::move(design));
    }
    for (const WorkflowEntry& entry : all) {
        // Looks through the whole table, whatever the design, so a workflow taken up above isn't
        // offered a second time.
        if (std::ranges::any_of(ways, [&](const Way& way) { return leads(way, entry); })) continue;
        const QString name = QObject::tr(entry.table->name);
        // The element serves as the design's key, which keeps the counts in the settings apart
        // although the way's key is WF_NONE for all of these. No flag is set, so neither teeth nor
        // pictures are asked for, and the way keeps its defaults: no material and no library.
        offered.push_back({entry.table->element,
                           name,
                           entry.design,
                           QObject::tr(entry.description),
                           false,
                           false,
                           false,
                           false,
                           {{&entry, "WF_NONE", name, name, entry.design}}});
    }
    return offered;
}
