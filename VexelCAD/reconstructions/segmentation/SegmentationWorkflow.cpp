/*
 * Turns the user's marks on a jaw scan into a label for each scan point, and these labels into
 * separate meshes for crowns and gingiva. Marks lead to `found`, redrawn borders lie over it in
 * `modified` and `united`, and the conditions on the ways between steps separate, check and cut
 * out. Acts that change marks or numbers must keep these layers in step, as they all refer to the
 * same points. A design whose jaw or teeth an act doesn't concern comes through it unchanged.
 */
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"

#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/segmentation/ExtractCrown.h"
#include "VexelCAD/library/segmentation/ToothBorders.h"
#include "VexelCAD/library/teeth/ToothOrder.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"

using namespace SegmentationWorkflow;
using Roles::Model;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

/// When the last marks are new, the scan was changed, or a project is damaged.
Status Separate(SegmentationDesign& design, Job& job) {
    // The redrawn borders are dropped last, once there are new labels: they were drawn on the old
    // ones, and `Labels()` would go on preferring them. When separating fails, the design keeps
    // what it had.
    xPolyData* const scan = design.Mesh(Model);
    if (!scan) return Fail(Failure::Kind::NotFound, Tr("There is no scan of the jaw any more."));
    const auto made = ToothSeparation::Make(scan, job);
    if (!made) return tl::unexpected(made.error());
    auto labels = made->Separate(design.marks, job);
    if (!labels) return tl::unexpected(labels.error());
    design.found = std::move(*labels);
    design.modified.clear();
    design.united.clear();
    return {};
}

/// A jaw in which nobody has marked a tooth stays as it is: the other one may be all that is wanted.
Status NeedTeeth(SegmentationDesign& design, Job& job) {
    // Labels belong to points by index, so a count that differs from the scan's means that they
    // are missing or of another scan. A missing scan goes to `Separate` too, which has the message
    // for it.
    if (!design.Mesh(Model) || design.Labels().size() != design.Mesh(Model)->Points().size())
        if (Status done = Separate(design, job); !done) return done;
    const std::vector<int> found = design.Found();
    if (found.empty() && !design.marks.empty()) return NoCrown();
    // From here on `teeth` holds what was found, not what was wanted: a tooth without a single
    // labelled point drops out, and the others start with empty entries.
    design.teeth.clear();
    for (const int tooth : found) design.teeth[tooth];
    return {};
}

/// A wrong number would go with the tooth into everything that is made of it.
Status NeedOwnNumbers(SegmentationDesign& design, Job&) {
    // Must run after `NeedTeeth`, because it reads the scan and indexes the labels by its points
    // without checking either.
    if (design.marks.empty()) return {};
    xPolyData* const scan = design.Mesh(Model);
    const ToothLabels& labels = design.Labels();
    const auto points = scan->Points();
    // Sum and count of the points of each tooth, which give its centre below.
    std::map<int, std::pair<ml::vec3d, int>> sums;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (labels[i]) sums[labels[i]].first += ml::vec3d(points[i]), ++sums[labels[i]].second;
    std::vector<teeth::ToothPlace> places;
    for (const auto& [tooth, sum] : sums) places.push_back({tooth, sum.first / static_cast<double>(sum.second)});
    // Each cross product is a triangle's normal, twice its area long. Over a closed surface they
    // cancel out; a crown without its bottom leaves a sum that points away from the opening, if
    // the triangles are wound outwards. Triangles on the edge of the labels, with a corner in 0,
    // are left out.
    ml::vec3d up;  // crowns are open towards the gum
    for (const auto& [a, b, c] : scan->Triangles())
        if (labels[a] && labels[b] && labels[c])
            up += ml::cross(ml::vec3d(points[b] - points[a]), ml::vec3d(points[c] - points[a]));
    QStringList exchanged;
    for (const int tooth : FindExchangedTeeth(scan, places, up)) exchanged << ToothText(tooth);
    if (exchanged.isEmpty()) return {};
    return design.Confirm(QObject::tr("These teeth don't lie in the order of their numbers: %1. Click on each tooth "
                                      "with its own number.\n\nHave they changed places in the patient?")
                              .arg(exchanged.join(", "))
                              .toStdString());
}

// These two decide which way leads on from `Borders`; being opposites, they leave exactly one
// open.
bool WithGingiva(const SegmentationDesign& design) {
    return design.gingiva;
}
bool WithoutGingiva(const SegmentationDesign& design) {
    return !design.gingiva;
}

// Without colours to transfer the part is still good, so this reports nothing.
void KeepColors(const SegmentationDesign& design, xPolyData& part) {
    if (!design.scanColors) return;
    if (const auto colors = TextureColors::Transfer(*design.Mesh(Model), nullptr, part))
        part.GetPointData()->AddArray(colors);
}

// Cuts the parts out by the current labels. With the gingiva wanted alone it ends before the
// crowns; with both it goes on to them.
Status TakeOut(SegmentationDesign& design, Job& job) {
    if (design.teeth.empty()) return {};
    xPolyData* const scan = design.Mesh(Model);
    if (design.gingiva) {
        auto gingiva = ExtractGingiva(scan, design.United());
        if (!gingiva) return Fail(gingiva.error().kind, Tr("The scan has no gingiva beside its teeth."));
        KeepColors(design, **gingiva);
        design.Set(Gingiva, 0, std::move(*gingiva));
        if (!design.keepCrowns) return {};
    }
    const std::vector<int> teeth = design.Found();
    // Each tooth writes to its own slot, so the threads need no lock. The `::` is needed because
    // `Step` has a `Result` as well.
    std::vector<::Result<xPolyDataPtr>> crowns(teeth.size());
    std::atomic<int> done = 0;
    ml::alg::parallel_for(
        static_cast<long>(teeth.size()),
        [&](long i) {
            crowns[i] = ExtractCrown(scan, design.Labels(), teeth[i], job);
            job.Report(double(++done) / static_cast<double>(teeth.size()));
        },
        1);
    // Comes before the failures are gathered, so that a user who cancelled isn't told of teeth
    // that merely weren't finished.
    if (job.IsCancelled()) return Cancelled();
    std::string failures;
    for (std::size_t i = 0; i < teeth.size(); ++i)
        if (!crowns[i]) failures += OfTooth(teeth[i], crowns[i].error()).value().text + '\n';
    // One line for each tooth that failed, without the last line break. No crown is stored unless
    // all of them came out.
    if (!failures.empty()) return Fail(Failure::Kind::NoResult, failures.substr(0, failures.size() - 1));
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        KeepColors(design, **crowns[i]);
        design.Set(Crown, teeth[i], std::move(*crowns[i]));
    }
    return {};
}

constexpr const char *modeKey = "SegmentationEditMode", *colorsKey = "PreserveTextures";

}  // namespace

Status SegmentationWorkflow::NoCrown() {
    return Fail(Failure::Kind::BadInput, Tr("To continue at least one crown must be segmented."));
}

/// The mode: 0: crowns, 1: the gingiva, 2: both.
void SegmentationWorkflow::Recall(SegmentationDesign& design) {
    // The usual mode 0 takes crowns alone. Mode 1 sets `gingiva`, mode 2 `keepCrowns` as well.
    const xDocument& document = *xDocument::GetInstance();
    const int mode = document.ReadContextIntegerSetting("Options", modeKey, 0);
    design.gingiva = mode != 0;
    design.keepCrowns = mode == 2;
    design.scanColors = document.ReadContextIntegerSetting("Options", colorsKey, 0) != 0;
}

// The mode is left as it was where the user had no choice of it, so that a design with a given
// mode doesn't replace his last one. The colours are written in either case.
void SegmentationWorkflow::Remember(const SegmentationDesign& design) {
    const xDocument& document = *xDocument::GetInstance();
    if (design.choosesMode)
        document.WriteContextIntegerSetting("Options", modeKey, !design.gingiva ? 0 : design.keepCrowns ? 2 : 1);
    document.WriteContextIntegerSetting("Options", colorsKey, design.scanColors);
}

// A redrawn border counts as long as it has a label for each point of the present ones; otherwise
// the teeth are united anew.
ToothLabels SegmentationDesign::United() const {
    return united.size() == Labels().size() ? united : UniteTeeth(Labels());
}

// One flag for each value that a label can have, read out in ascending order. Label 0 and anything
// else outside 11 to 48 is no tooth.
std::vector<int> SegmentationDesign::Found() const {
    std::array<bool, 256> there{};
    for (const unsigned char label : Labels()) there[label] = true;
    std::vector<int> teeth;
    for (int tooth = 11; tooth <= 48; ++tooth)
        if (there[tooth]) teeth.push_back(tooth);
    return teeth;
}

// clang-format off
const Workflow<SegmentationDesign> SegmentationWorkflow::Table =
    Workflow<SegmentationDesign>(25, "CrownSegmentationReconstruction", QT_TR_NOOP("Crown Segmentation"),
                                 "CrownSegmentationOpposingReconstructionsMap")
        .step(Marks, QT_TR_NOOP("Crown Segmentation"), "ToothMarks").shows({{Model, 1}})
            .next(0, Borders, QT_TR_NOOP("Next Step"), {NeedTeeth, NeedOwnNumbers})
        .step(Borders, QT_TR_NOOP("Edit Crown Segmentation"), "ToothBorders").shows({{Model, 1}})
            .next(0, Result, QT_TR_NOOP("Next Step"), {NeedTeeth, TakeOut}).when(WithoutGingiva)
            .next(1, GingivaBorder, QT_TR_NOOP("Next Step"), {NeedTeeth}).when(WithGingiva)
        .step(GingivaBorder, QT_TR_NOOP("Edit Gingiva Segmentation"), "GingivaBorder").shows({{Model, 1}})
            .next(0, Result, QT_TR_NOOP("Next Step"), {NeedTeeth, TakeOut})
        .step(Result, QT_TR_NOOP("Edit Segmented Crowns"), "SegmentedCrowns").makes({Crown, Gingiva})
            .shows({{Crown, 1}, {Gingiva, 1}});
// clang-format on

Act<SegmentationDesign> SegmentationWorkflow::SetMarks(int jaw, std::vector<ToothMark> marks) {
    // A marked tooth is added to the wanted ones, but one that lost its mark stays wanted. Marks
    // with number 0 stand for no tooth and add none.
    return [=](SegmentationDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        design.marks = marks;
        for (const ToothMark& mark : marks)
            if (mark.tooth) design.teeth[mark.tooth];
        // A new `FoundTeeth` and not a changed one: an answer still on its way to the old marks
        // then reaches the copies that have these marks, and not this design.
        design.found = FoundTeeth();
        design.modified.clear();
        design.united.clear();
        return {};
    };
}

Act<SegmentationDesign> SegmentationWorkflow::RedrawBorder(int jaw, int tooth, std::vector<ml::vec3f> stroke,
                                                           bool protectTeeth) {
    return [=](SegmentationDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        // Works on a copy of the labels and stores it after success, so a stroke that fails
        // changes nothing. `found` is never touched, which is what lets `ResetBorders` go back to
        // it.
        const bool gingiva = tooth == 1;
        ToothLabels labels = gingiva ? design.United() : design.Labels();
        const Status done = RedrawToothBorder(design.Mesh(Model), labels, tooth, stroke);
        // Puts back each point that belongs to a tooth: one with tooth label 46 that the stroke
        // turned to 0 becomes 1 again.
        if (done && gingiva && protectTeeth)
            for (std::size_t i = 0; i < labels.size(); ++i) labels[i] |= design.Labels()[i] != 0;
        if (done) (gingiva ? design.united : design.modified) = std::move(labels);
        return done;
    };
}

Act<SegmentationDesign> SegmentationWorkflow::ResetBorders(int jaw, bool gingiva) {
    return [=](SegmentationDesign& design, Job&) -> Status {
        // Empty labels make `Labels()` fall back on `found`, and `United()` on uniting the teeth.
        if (design.jaw == jaw) (gingiva ? design.united : design.modified).clear();
        return {};
    };
}

// Numbers count outwards from the middle, so the patient's right side is mirrored: 18 is at place
// 1, 11 at 8, 21 at 9 and 28 at 16. Both jaws share the places: 16 and 46 are both at 3.
int SegmentationWorkflow::PlaceOf(int tooth) {
    const int quadrant = tooth / 10, place = tooth % 10;
    return quadrant == 1 || quadrant == 4 ? 9 - place : 8 + place;
}

// The jaw has to be given, as a place doesn't tell it: place 3 is 16 above and 46 below.
int SegmentationWorkflow::ToothAt(int place, int jaw) {
    const bool upper = jaw == xDocument::Maxilla;
    return place <= 8 ? (upper ? 10 : 40) + 9 - place : (upper ? 20 : 30) + place - 8;
}

// All teeth must be of one jaw, since two with the same place would overwrite each other; `from`
// tells which jaw it is.
std::map<int, int> SegmentationWorkflow::ShiftTeeth(const std::vector<int>& teeth, int from, int to) {
    constexpr int places = 16;
    std::array<int, places + 2> at{};  // who stands at each place; the first and the last are outside
    for (const int tooth : teeth) at[PlaceOf(tooth)] = tooth;
    const int step = PlaceOf(to) > PlaceOf(from) ? 1 : -1;
    // With teeth at 5, 6 and 8 and a drag from 5 to 7, the first round moves 5 to 6 and 6 to 7,
    // where the gap ends the push. The second moves them to 7 and 8, and 8 to 9. A tooth still
    // carried past place 1 or 16 is dropped.
    for (int i = PlaceOf(from); i != PlaceOf(to); i += step) {
        int carried = std::exchange(at[i], 0);
        for (int k = i + step; carried && k >= 1 && k <= places; k += step) std::swap(carried, at[k]);
    }
    std::map<int, int> numbers;
    // Teeth that are no longer at any place keep this 0.
    for (const int tooth : teeth) numbers[tooth] = 0;
    for (int i = 1; i <= places; ++i)
        if (at[i]) numbers[at[i]] = ToothAt(i, from < 30 ? xDocument::Maxilla : xDocument::Mandible);
    return numbers;
}

Act<SegmentationDesign> SegmentationWorkflow::Renumber(std::map<int, int> numbers) {
    return [=](SegmentationDesign& design, Job&) -> Status {
        // A tooth that isn't in the map keeps its number.
        const auto now = [&](int tooth) {
            const auto found = numbers.find(tooth);
            return found == numbers.end() ? tooth : found->second;
        };
        if (std::none_of(numbers.begin(), numbers.end(), [&](const auto& n) { return design.teeth.count(n.first); }))
            return {};
        // Has to come before the renumbering: after it, the marks of a tooth that goes would have
        // number 0 and look like marks for no tooth.
        std::erase_if(design.marks, [&](const ToothMark& mark) { return mark.tooth && !now(mark.tooth); });
        for (ToothMark& mark : design.marks) mark.tooth = now(mark.tooth);
        // Each label is looked up once by its old number, so 45 to 46 and 46 to 47 don't run into
        // each other. The result gets an answer of its own, and copies in the history keep the old
        // numbers.
        ToothLabels found = design.found.Get();
        for (ToothLabels* const labels : {&found, &design.modified})
            for (unsigned char& label : *labels) label = static_cast<unsigned char>(now(label));
        design.found = std::move(found);
        // A second map, because a new number may still be in use by a tooth that hasn't moved yet.
        std::map<int, Tooth> teeth;
        for (const auto& [number, tooth] : design.teeth)
            if (now(number)) teeth[now(number)] = tooth;
        design.teeth = std::move(teeth);
        return {};
    };
}

// Each host gets a design of its own with the host's jaw, teeth and scan, starting at the marks.
// The mode can't be chosen here, so `Remember` won't write it.
std::unique_ptr<xReconstruction> SegmentationWorkflow::Open(const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts) {
        const auto own = std::make_shared<SegmentationDesign>();
        own->choosesMode = false;
        own->step = Marks;
        own->jaw = host->jaw;
        own->teeth = host->teeth;
        if (const MeshPtr scan = host->Shared(Model)) own->meshes[{Model, 0}] = scan;
        start.push_back(own);
    }
    return Guests::Open<SegmentationDesign>(Table, start);
}

void SegmentationWorkflow::Register() {
    Workflows::Register<SegmentationDesign>(
        Table, "CrownSegmentation",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from optical scan or segmentation</ul>"),
        [](const WorkflowCase& material) {
            // Starts each jaw at the marks, which isn't the step with the lowest number, and with
            // the user's last settings.
            return TakeJawScans<SegmentationDesign>(material).map([](std::vector<SegmentationDesign> designs) {
                for (SegmentationDesign& design : designs) {
                    design.step = Marks;
                    Recall(design);
                }
                return designs;
            });
        });
}
