/*
 * Keeps the segmented teeth of a CT as meshes under their tooth numbers and lets them be modelled
 * in a second step. Teeth outside the jaw charts are numbered from `FirstCustom` by their line in
 * `custom`, so names and meshes have to change together. The acts replace, remove or renumber
 * entries in the design's meshes, and the design of the project can be opened again as a guest of
 * another workflow.
 */
#include "VexelCAD/reconstructions/segmentation/ToothSegmentation.h"

#include <QObject>

#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/engine/TreeGroups.h"

using namespace ToothSegmentation;

static Status NeedsTooth(ToothDesign& design, Job&) {
    if (!TeethOf(design).empty()) return {};
    return Fail(Failure::Kind::BadInput,
                QObject::tr("To continue at least one tooth must be segmented.").toStdString());
}

// clang-format off
const Workflow<ToothDesign> ToothSegmentation::Table =
    Workflow<ToothDesign>(33, "ToothSegmentationReconstruction", QT_TR_NOOP("Tooth Segmentation"))
        .step(0, QT_TR_NOOP("Tooth Segmentation"), "ToothSegmentation").makes({SegmentedTooth}).shows({{SegmentedTooth, 1}})
            .next(0, 1, QT_TR_NOOP("Next Step"), {NeedsTooth})
        .step(1, QT_TR_NOOP("Free Form Modeling"), "ToothModeling").shows({{SegmentedTooth, 1}});
// clang-format on

QString ToothDesign::PlaceOf(const Part& part) const {
    // A custom number without a name gives an empty text.
    return part.second < FirstCustom ? ToothText(part.second) : CustomTeeth(*this)[part.second];
}

// An empty line gives no tooth but still uses up its number, so that removing one doesn't renumber
// those after it: of three lines with the middle one empty, 133 and 135 remain.
std::map<int, QString> ToothSegmentation::CustomTeeth(const ToothDesign& design) {
    std::map<int, QString> teeth;
    int number = FirstCustom;
    for (const QString& name : design.custom.split('\n')) {
        if (!name.isEmpty()) teeth[number] = name;
        ++number;
    }
    return teeth;
}

Act<ToothDesign> ToothSegmentation::NameCustom(int number, const QString& name) {
    return [=](ToothDesign& design, Job&) -> Status {
        // Splitting an empty text gives one empty line. Lines are added until the number has its
        // own: 135 needs three. The number must not be below `FirstCustom`, and a line break in
        // the name would shift all later numbers.
        QStringList names = design.custom.split('\n');
        while (names.size() <= number - FirstCustom) names << QString();
        names[number - FirstCustom] = name;
        design.custom = names.join('\n');
        // A mesh left behind would belong to a tooth without a name.
        if (name.isEmpty()) design.meshes.erase({SegmentedTooth, number});
        return {};
    };
}

std::map<int, MeshPtr> ToothSegmentation::TeethOf(const ToothDesign& design) {
    std::map<int, MeshPtr> teeth;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == SegmentedTooth && mesh) teeth[part.second] = mesh;
    return teeth;
}

Act<ToothDesign> ToothSegmentation::TakeJaw(bool upper, const std::map<int, MeshPtr>& teeth) {
    return [=](ToothDesign& design, Job&) -> Status {
        // Upper teeth have numbers below 30, lower ones above. Custom teeth belong to neither jaw
        // and stay.
        std::erase_if(design.meshes, [=](const auto& mesh) {
            const auto& [role, tooth] = mesh.first;
            return role == SegmentedTooth && tooth < FirstCustom && (tooth < 30) == upper;
        });
        for (const auto& [number, tooth] : teeth) design.meshes[{SegmentedTooth, number}] = tooth;
        return {};
    };
}

Act<ToothDesign> ToothSegmentation::TakeTeeth(const std::map<int, MeshPtr>& teeth) {
    return [=](ToothDesign& design, Job&) -> Status {
        for (const auto& [number, tooth] : teeth) {
            // Erasing first makes a null mesh remove its tooth rather than leave an empty entry.
            design.meshes.erase({SegmentedTooth, number});
            if (tooth) design.meshes[{SegmentedTooth, number}] = tooth;
        }
        return {};
    };
}

Act<ToothDesign> ToothSegmentation::Renumber(const std::map<int, int>& numbers) {
    return [=](ToothDesign& design, Job&) -> Status {
        // Meshes are looked up in this copy and all old numbers are erased before any new one is
        // set. So 44 and 45 can change places, where moving them one by one would lose a tooth.
        const std::map<int, MeshPtr> teeth = TeethOf(design);
        for (const auto& [from, to] : numbers) design.meshes.erase({SegmentedTooth, from});
        for (const auto& [from, to] : numbers)
            if (const auto tooth = teeth.find(from); to && tooth != teeth.end())
                design.meshes[{SegmentedTooth, to}] = tooth->second;
        return {};
    };
}

// Gives an empty design if the project has none; of several, the last counts.
ToothDesign ToothSegmentation::OfProject() {
    ToothDesign design;
    for (const auto& known : xDocument::GetInstance()->GetReconstructions())
        if (const auto* const own = dynamic_cast<const Reconstruction<ToothDesign>*>(known.get()))
            design = own->Take().front();
    return design;
}

std::unique_ptr<xReconstruction> ToothSegmentation::Open() {
    const auto start = std::make_shared<ToothDesign>(OfProject());
    // The project's design may already be at the modelling, so the guest is set back to the first
    // step.
    start->step = 0;
    return Guests::Open<ToothDesign>(Table, {start});
}

void ToothSegmentation::Register() {
    TreeGroups::Register(Table.element, [](const Role& role, const Design&) {
        return role == SegmentedTooth ? QT_TR_NOOP("Segmented Teeth") : nullptr;
    });
    Workflows::Register<ToothDesign>(
        Table, "TeethFromCT", "",
        [](const WorkflowCase&) -> Result<std::vector<ToothDesign>> { return std::vector(1, ToothDesign()); });
}
