/*
 * Turns scans of jaws into printable models that leave room for planned implants and pins. Begin
 * gives new designs the remembered shape and shares the plan's holes out among the jaws; MakeModel
 * then builds the solid from scan, holes and shape. From there on Blank holds the model without
 * text, Uncut the blank from before round holes were cut, and Model what is shown. Acts that are
 * meant for one jaw leave the other as it is and still succeed. Cutting holes and setting texts
 * start from the blank, so MakeModel has to run before them.
 */
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"
#include "foundation/settings/xIni.h"

using Roles::Model;

// Empty until it is installed. TakePlan tests for that first, since calling an empty std::function
// throws.
std::function<std::vector<ModelWorkflow::PlannedHole>()> ModelWorkflow::FindPlannedHoles;

namespace {

// Lies above the two-digit numbers of teeth, so one number tells both apart: 36 is a tooth, 101
// the first pin.
constexpr int FirstPin = 101;

bool IsRoundHole(const std::pair<const Part, MeshPtr>& mesh) {
    return mesh.first.first == ModelWorkflow::TopExtrusion || mesh.first.first == ModelWorkflow::BottomExtrusion;
}

/// Bodies for the holes that aren't cut yet.
void ShowExtrusions(ModelDesign& design) {
    using namespace ModelWorkflow;
    // Old bodies go in either case: after a cut none may be left to show, and otherwise they are
    // built again with the present radii.
    std::erase_if(design.meshes, IsRoundHole);
    if (design.extrusionsSubtracted) return;
    constexpr double Overlap = 0.001;  // so that both make one hole
    const auto add = [&](const Role& role, const PlannedCylinders& one, double radius, double from, double to) {
        // A bottom length of 0 gives a range from 0 to 0.001, no longer than the overlap, and is
        // dropped here. A length of 30 runs from -30 to 0.001 and so reaches a little into the
        // cylinder above.
        if (to - from <= Overlap || radius <= 0) return;
        const std::array<std::array<double, 2>, 2> profile{{{radius, from}, {radius, to}}};
        design.Set(role, one.number, MakeRoundBody({one.platform, one.out}, profile));
    };
    for (const PlannedCylinders& one : design.cylinders) {
        if (!design.GetsHole(one.number)) continue;
        add(TopExtrusion, one, design.topRadii, 0, one.topLength);
        add(BottomExtrusion, one, design.bottomRadii, -one.bottomLength, Overlap);
    }
}

// Reads the scan from the same place that the result goes to, so the scan has to be put back there
// before another run.
Status MakeModel(ModelDesign& design, Job& job) {
    xPolyData* const scan = design.Mesh(Model);
    std::vector<xModelBuilder::Extrusion> holes;
    // A body goes in if the plan gave one, holes are wanted at all and the user hasn't left out
    // this number.
    for (const PlannedWay& way : design.ways)
        if (xPolyData* const body = design.Mesh(ModelWorkflow::Extrusion, way.number);
            body && design.analogHoles && design.GetsHole(way.number))
            holes.push_back({.Name = design.PlaceOf({ModelWorkflow::Extrusion, way.number}).toStdString(),
                             .Body = body,
                             .Direction = ml::vec3d(way.out),
                             .Access = way.access,
                             .IsPin = way.isPin != 0});
    return xModelBuilder::CreateModel(scan, holes, ModelWorkflow::ShapeOf(design, scan), job)
        .map([&](xPolyDataPtr&& model) {
            // Without text Model and Blank are the same mesh. The flag has to be cleared before
            // ShowExtrusions reads it, or the bodies for the new model would stay hidden. If the
            // builder fails, none of this runs and the design keeps its scan.
            design.Set(Model, 0, std::move(model));
            design.meshes[{ModelWorkflow::Blank, 0}] = design.meshes.at({Model, 0});
            design.extrusionsSubtracted = false;
            ShowExtrusions(design);
        });
}

// The radii and leftOut stay, so what the user left out stays left out under a new plan.
void ForgetPlan(ModelDesign& design) {
    std::erase_if(design.meshes, [](const auto& mesh) { return mesh.first.first == ModelWorkflow::Extrusion; });
    design.ways.clear();
    design.cylinders.clear();
    design.withoutHole.clear();
}

/// What the plan has goes to the jaw that it stands in.
void TakePlan(std::vector<ModelDesign>& designs) {
    // Counts across the jaws, so that a letter names one pin in the whole case: after A in one jaw
    // the next pin is B, even in the other.
    int pins = 0;
    for (ModelDesign& design : designs) ForgetPlan(design);
    if (!ModelWorkflow::FindPlannedHoles) return;
    for (const ModelWorkflow::PlannedHole& hole : ModelWorkflow::FindPlannedHoles()) {
        if (!hole.body || !hole.body->HasPoints()) continue;
        std::vector<ModelDesign*> jaws;  // a pin doesn't tell its own
        // An implant can go only to the jaw of its tooth; a pin has tooth 0 and may go to either.
        for (ModelDesign& design : designs)
            if (!hole.tooth || teeth::IsUpper(hole.tooth) == (design.jaw == xDocument::Maxilla))
                jaws.push_back(&design);
        if (jaws.empty()) {
            // Noted on the first design, whichever jaw that is, because the tooth's own jaw isn't
            // among them.
            designs.front().withoutHole.push_back(hole.tooth);
            continue;
        }
        const ml::vec3f place = hole.body->Points().front();
        ModelDesign* const nearest = *std::ranges::min_element(jaws, {}, [&](const ModelDesign* design) {
            return design->Mesh(Model)->polygon_tree()->closest(place).distance2;
        });
        // A second body for the same tooth is numbered like a pin, since under the tooth's number
        // it would replace the first.
        const bool isFirst = hole.tooth && !nearest->Mesh(ModelWorkflow::Extrusion, hole.tooth);
        const int number = isFirst ? hole.tooth : FirstPin + pins++;
        nearest->meshes[{ModelWorkflow::Extrusion, number}] = hole.body;
        nearest->ways.push_back({number, hole.isPin, hole.out, hole.access});
        if (hole.topLength <= 0 && hole.bottomLength <= 0) continue;
        nearest->cylinders.push_back({number, hole.platform, hole.out, hole.topLength, hole.bottomLength});
        // A running mean over the jaw's cylinders: radii of 3 and then 2 give 3, then 3 + (2 - 3)
        // / 2 = 2.5. For the first cylinder the divisor is 1, so whatever the radius was before
        // cancels out and needs no reset.
        const auto count = static_cast<float>(nearest->cylinders.size());
        nearest->topRadii += (hole.topDiameter / 2 - nearest->topRadii) / count;
        nearest->bottomRadii += (hole.bottomDiameter / 2 - nearest->bottomRadii) / count;
    }
}

/// Also after they were saved and read again.
bool HasSamePlan(const ModelDesign& one, const ModelDesign& other) {
    // Bodies count as the same by their centres and directions, with a tolerance for what rounding
    // does to saved numbers. Pairs are compared in order, so the same holes in another order are a
    // new plan.
    const auto isSame = [&](const PlannedWay& a, const PlannedWay& b) {
        constexpr double Moved = 0.01;
        xPolyData *const before = one.Mesh(ModelWorkflow::Extrusion, a.number), *const now = other.Mesh(
                                                                                    ModelWorkflow::Extrusion, b.number);
        return a.number == b.number && before && now && ml::length(a.out - b.out) < Moved &&
               distance(ml::vec3d(before->GetCenter()), ml::vec3d(now->GetCenter())) < Moved;
    };
    return std::ranges::equal(one.ways, other.ways, isSame) && one.withoutHole == other.withoutHole;
}

Result<std::vector<ModelDesign>> Begin(const WorkflowCase& material) {
    auto start = TakeJawScans<ModelDesign>(material);
    if (!start) return start;
    for (ModelDesign& design : *start) ModelWorkflow::TakeRemembered(design, start->size() == 1);
    // Needs the scans in place, because it measures how far each hole is from them.
    TakePlan(*start);
    return start;
}

}  // namespace

// 101 becomes A, 102 becomes B. SwitchHole finds holes by this text, so two holes of one jaw must
// not share it.
QString ModelDesign::PlaceOf(const Part& part) const {
    return part.first == ModelWorkflow::Extrusion && part.second >= FirstPin
               ? QString(QChar('A' + part.second - FirstPin))
               : ToothText(part.second);
}

// The list holds refusals, so a number that it doesn't know gets a hole, also one that a later
// plan brings.
bool ModelDesign::GetsHole(int number) const {
    return !std::ranges::count(leftOut, number);
}

// Drains and grid are passed on only together with a shell, while the design keeps the user's
// choice for when the shell is switched on again. A direction of length 0 means that none was
// chosen; then FindUp derives it from the scan.
xModelBuilder::ModelShape ModelWorkflow::ShapeOf(const ModelDesign& design, xPolyData* scan) {
    return {.Height = design.height,
            .AdjustHeight = design.adjustHeight,
            .Shell = design.shell,
            .ShellThickness = design.shellThickness,
            .Drain = design.shell && design.drain,
            .DrainHeight = design.drainHeight,
            .DrainChannels = static_cast<int>(design.drainChannels),
            .DrainMoved = {design.drainAside, design.drainAhead, design.drainTurn},
            .Front = {0, -1, 0},
            .Grid = design.shell && design.grid,
            .Bars = {design.gridSquareSize, design.gridRotation, design.gridThickness, design.gridHeight},
            .Up = ml::length(design.up) > 0 ? ml::vec3d(design.up) : xModelBuilder::FindUp(scan)};
}

void ModelWorkflow::TakeRemembered(ModelDesign& design, bool alone) {
    constexpr float UsualAlone = 10;
    // Has to come before the loop, which hands the present value to ReadFloatSetting along with
    // the key.
    if (alone) design.height = UsualAlone;
    EachRemembered([&]<class T>(const char* key, T ModelDesign::*value, double least, double most) {
        // Stored numbers are brought into range before use: a height of 80 becomes 50, one of 1
        // becomes 2. The cast back to the member's type makes any value but 0 true for a switch.
        design.*value =
            static_cast<T>(std::clamp<double>(ReadFloatSetting(ShapeSettings, key, design.*value), least, most));
    });
}

// Runs ahead of MakeModel in the table, which uses the scan without a test of its own.
Status ModelWorkflow::NeedsScan(Design& design, Job&) {
    xPolyData* const scan = design.Mesh(Model);
    if (scan && scan->HasPointsPolys()) return {};
    return Fail(Failure::Kind::NotFound, QObject::tr("There is no scan of the jaw any more.").toStdString());
}

// clang-format off
const Workflow<ModelDesign> ModelWorkflow::Table =
    Workflow<ModelDesign>(5, "ModelReconstruction", QT_TR_NOOP("Model"), "MOpposingReconstructionsMap")
        .step(0, QT_TR_NOOP("Model Edit"), "ModelSource").shows({{Model, 1}, {Extrusion, 0.5}})
            .next(0, 1, QT_TR_NOOP("Next Step"), {NeedsScan})
        .step(1, QT_TR_NOOP("Boundary Extrude"), "ModelShape").shows({{Model, 1}, {Extrusion, 0.5}})
            .next(0, 2, QT_TR_NOOP("Next Step"), {NeedsScan, MakeModel})
        .step(2, QT_TR_NOOP("Add Text"), "ModelText").makes({Blank, Uncut, TopExtrusion, BottomExtrusion})
            .shows({{Model, 1}, {TopExtrusion, 0.5}, {BottomExtrusion, 1}});
// clang-format on

Act<ModelDesign> ModelWorkflow::TakeScan(int jaw, const MeshPtr& scan) {
    return [=](ModelDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        design.meshes[{Model, 0}] = scan;
        // The old direction was chosen for the old scan. Without a length, ShapeOf derives one
        // from the new scan.
        design.up = {};
        return {};
    };
}

Act<ModelDesign> ModelWorkflow::SetUp(const ml::vec3f& way) {
    return [=](ModelDesign& design, Job&) -> Status {
        // The sign of the dot product tells whether the way leads into this jaw. With a usual
        // direction of (0, 0, 1), a way of (0, 0, -1) gives -1 and is turned round, while (1, 0,
        // 0) gives 0 and is refused. For vectors of length 1 the limit of 0.5 allows 60 degrees
        // between them.
        constexpr double Flattest = 0.5;
        const ml::vec3d usual = xModelBuilder::FindUp(design.Mesh(Model));
        const double along = dot(usual, ml::vec3d(way));
        if (ml::length(way) > 0 && std::abs(along) < Flattest)
            return Fail(Failure::Kind::BadInput,
                        QT_TR_NOOP("The direction has to lead out of the jaw. Look at the teeth from above "
                                   "or from below first."));
        // A zero way passes the check above too, and clears the direction that was set.
        design.up = along < 0 ? -way : way;
        return {};
    };
}

Act<ModelDesign> ModelWorkflow::MoveDrains(int jaw, const ml::vec3f& way, float turn) {
    return [=](ModelDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        const auto shape = ShapeOf(design, design.Mesh(Model));
        // Splits the way along two axes of the bottom; any part along up is dropped. With up (0,
        // 0, 1), ahead is (0, -1, 0) and the axis aside (-1, 0, 0), so a way of (3, -2, 0) adds -3
        // aside and 2 ahead.
        const ml::vec3d up = normalized(shape.Up), ahead = normalized(shape.Front - up * dot(shape.Front, up));
        design.drainAside += static_cast<float>(dot(ml::vec3d(way), cross(ahead, up)));
        design.drainAhead += static_cast<float>(dot(ml::vec3d(way), ahead));
        design.drainTurn += turn;
        return {};
    };
}

// While the holes are cut this changes just the numbers; the model follows when they are filled
// and cut again.
Act<ModelDesign> ModelWorkflow::SetExtrusionRadii(float bottom, float top) {
    return [=](ModelDesign& design, Job&) -> Status {
        design.bottomRadii = bottom;
        design.topRadii = top;
        ShowExtrusions(design);
        return {};
    };
}

Act<ModelDesign> ModelWorkflow::SubtractExtrusions(bool subtract) {
    return [=](ModelDesign& design, Job& job) -> Status {
        // A second cut would overwrite Uncut with a blank that already has holes, and filling
        // without a cut would find no Uncut to go back to.
        if (design.extrusionsSubtracted == subtract) return {};
        if (subtract && std::ranges::none_of(design.meshes, IsRoundHole)) return {};
        const Part blank{Blank, 0}, uncut{Uncut, 0};
        if (subtract) {
            // The chain works on a copy, so the blank is still whole when it becomes Uncut.
            xPolyDataPtr body = MakePolyData();
            body->DeepCopy(design.Mesh(Blank));
            // There are at most two bodies for each cylinder entry, one above and one below the
            // platform.
            SolidChain chain(std::move(body), 2 * static_cast<int>(design.cylinders.size()), job);
            for (const auto& mesh : design.meshes)
                if (IsRoundHole(mesh)) chain.Subtract("Subtract Analog Extrusions", mesh.second.get());
            auto made = chain.Take();
            // Up to here nothing in the design has changed, so a failed cut leaves it as it was.
            if (!made) return tl::unexpected(made.error());
            design.meshes[uncut] = design.meshes.at(blank);
            design.Set(Blank, 0, std::move(*made));
        } else {
            // Filling brings back the mesh that was kept at the cut, without any boolean
            // operation.
            design.meshes[blank] = design.meshes.at(uncut);
            design.meshes.erase(uncut);
        }
        design.meshes[{Model, 0}] = design.meshes.at(blank);
        // Set before ShowExtrusions, which hides the bodies or builds them again depending on it.
        design.extrusionsSubtracted = subtract;
        ShowExtrusions(design);
        return {};
    };
}

Act<ModelDesign> ModelWorkflow::SwitchHole(const QString& name) {
    return [=](ModelDesign& design, Job&) -> Status {
        // The result of erase decides: 1 means that the number was left out and now gets its hole
        // again, 0 that it has to be added. For other names && stops before anything is erased.
        for (const PlannedWay& way : design.ways)
            if (design.PlaceOf({Extrusion, way.number}) == name && std::erase(design.leftOut, way.number) == 0)
                design.leftOut.push_back(way.number);
        return {};
    };
}

// Works the new plan out on a copy, so that an unchanged one doesn't touch the workflow. The act
// carries the outcome by value and doesn't ask the plan again when it runs. The result is also
// false if the change itself fails.
bool ModelWorkflow::FollowPlan(Reconstruction<ModelDesign>& workflow) {
    const std::vector<ModelDesign> before = workflow.Take();
    std::vector<ModelDesign> now = before;
    TakePlan(now);
    if (std::ranges::equal(before, now, HasSamePlan)) return false;
    const Act<ModelDesign> take = [now](ModelDesign& design, Job&) -> Status {
        const ModelDesign& planned = *std::ranges::find(now, design.jaw, &ModelDesign::jaw);
        // Has to be asked before ForgetPlan empties the cylinders.
        if (design.cylinders.empty()) {  // else the user may have chosen their size
            design.topRadii = planned.topRadii;
            design.bottomRadii = planned.bottomRadii;
        }
        ForgetPlan(design);
        // The design keeps its own scan and model; just the plan's bodies come from the copy.
        for (const auto& [part, mesh] : planned.meshes)
            if (part.first == Extrusion) design.meshes[part] = mesh;
        design.ways = planned.ways;
        design.cylinders = planned.cylinders;
        design.withoutHole = planned.withoutHole;
        return {};
    };
    return workflow.Change(QObject::tr("Analog Holes"), {take}).has_value();
}

Act<ModelDesign> ModelWorkflow::RenewHoles(const std::vector<PlannedHole>& holes) {
    return [=](ModelDesign& design, Job&) -> Status {
        // More or less room around an analog hardly moves the middle of its body, so a hole of the
        // same kind with its middle within 0.5 is taken for the same one. The first match wins.
        // Numbers and directions stay, and a body without a match is kept.
        constexpr double Same = 0.5;
        const auto middle = [](xPolyData& body) { return ml::vec3d(body.GetCenter()); };
        for (const PlannedWay& way : design.ways)
            for (const PlannedHole& hole : holes)
                if (xPolyData* const now = design.Mesh(Extrusion, way.number);
                    now && hole.body && hole.isPin == bool(way.isPin) &&
                    distance(middle(*now), middle(*hole.body)) < Same) {
                    design.meshes[{Extrusion, way.number}] = hole.body;
                    break;
                }
        return {};
    };
}

Act<ModelDesign> ModelWorkflow::SetTexts(int jaw, const std::map<int, PlacedText>& texts,
                                         const std::vector<Letters>& letters) {
    return [=](ModelDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        design.texts = placedtexts::Write(texts);
        // Letters go onto the blank and not onto the present model, so those of an earlier call
        // vanish instead of piling up.
        const MeshPtr blank = design.meshes.at({Blank, 0});
        if (letters.empty()) {
            design.meshes[{Model, 0}] = blank;
            return {};
        }
        xPolyDataPtr body = MakePolyData();
        body->DeepCopy(blank.get());
        SolidChain chain(std::move(body), static_cast<int>(letters.size()), job);
        for (const Letters& one : letters)
            one.engraved ? chain.Subtract("Engrave Text", one.body.get()) : chain.Unite("Embosse Text", one.body.get());
        return chain.Take().map([&](xPolyDataPtr&& model) { design.Set(Model, 0, std::move(model)); });
    };
}

void ModelWorkflow::Register() {
    Workflows::Register<ModelDesign>(
        Table, "AnalogsModel",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from optical scan or segmentation</ul>"), Begin);
}
