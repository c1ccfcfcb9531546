/*
 * Makes a surgical guide in two steps: undercuts of the jaw scan are filled, then the guide is
 * built over the outlined areas of that surface. With a prosthesis the first step is skipped and
 * the guide is made from the prosthesis instead. The design stores the plain guide, the letters
 * and the index bodies as separate meshes, and Finish combines them on demand without storing the
 * result. That way a text or index can be changed or removed without making the guide again, but a
 * new guide discards them all.
 */
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"

#include <vtkPoints.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "foundation/settings/xIni.h"

using Roles::Model;

namespace {

// Copies the points in their order and does not repeat the first one at the end.
vtkSmartPointer<vtkPoints> Loop(const std::vector<ml::vec3f>& line) {
    auto points = vtkSmartPointer<vtkPoints>::New();
    for (const ml::vec3f& p : line) points->InsertNextPoint(p.data());
    return points;
}

// Fills the undercuts on the way to the next step if the user has not done so; an existing surface
// is kept.
Status NeedsUndercut(GuideDesign& design, Job& job) {
    return design.Mesh(GuideWorkflow::Undercut) ? Status() : GuideWorkflow::MakeUndercut(design, job);
}

/// Whether the scan clearly faces away from where the guide is put on.
bool ShowsOtherJaw(const GuideDesign& design) {
    // Within this margin the direction is taken as undecided. For the maxilla, a z of 0.9 tells of
    // the wrong jaw, while 0.1 does not.
    constexpr double clearly = 0.2;
    const double up = xModelBuilder::FindUp(design.Mesh(Model)).z;
    return design.jaw == xDocument::Maxilla ? up > clearly : up < -clearly;
}

Result<std::vector<GuideDesign>> Begin(const WorkflowCase& material) {
    GuideDesign design;
    // A lower scan wins if both are given, in step with the choice of the scan below. isUpper
    // matters only when there is no scan at all, as can happen with a prosthesis.
    const bool upper = material.lowerJaw ? false : material.upperJaw || material.isUpper;
    design.jaw = upper ? xDocument::Maxilla : xDocument::Mandible;
    const MeshPtr scan = material.lowerJaw ? material.lowerJaw : material.upperJaw;
    if (!scan && !material.prosthesis)
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("A surgical guide is made on a scan of the jaw. Import one first.").toStdString());
    if (material.prosthesis) {  // there is no undercut to fill
        design.prosthesis = true;
        design.step = 1;
        design.meshes[{GuideWorkflow::Prosthesis, 0}] = material.prosthesis;
    }
    // Negative z for the maxilla, positive for the mandible; ShowsOtherJaw expects the same signs.
    design.direction = {0, 0, upper ? -1. : 1.};
    // As they were set for the last guide.
    const auto last = [](const char* key, float& value) {
        value = static_cast<float>(ReadFloatSetting("Undercut", key, value));
    };
    last("Blockout_Offset", design.Offset);
    last("Blockout_Angle", design.BlockoutAngle);
    last("Retention", design.Retention);
    last("Smooth_Diameter", design.Smooth);
    last("Repair_Mesh_Filter", design.RepairMesh);
    // Kept with a prosthesis too, because MakeGuide and Finish pass the scan on.
    if (scan) design.meshes[{Model, 0}] = scan;
    return std::vector{design};
}

}  // namespace

// clang-format off
const Workflow<GuideDesign> GuideWorkflow::Table =
    Workflow<GuideDesign>(29, "GuideReconstruction", QT_TR_NOOP("Surgical Guide"))
        .step(0, QT_TR_NOOP("Undercut Generation"), "GuideUndercut").shows({{Model, 1}, {Undercut, 1}})
            .next(0, 1, QT_TR_NOOP("Next Step"), {NeedsUndercut})
        .step(1, QT_TR_NOOP("Guide Generation"), "GuideBody").makes({Guide, Text, Index})
            .shows({{Undercut, 1}, {Prosthesis, 1}, {Guide, 1}, {Text, 1}, {Index, 1}});
// clang-format on

Status GuideWorkflow::MakeUndercut(GuideDesign& design, Job& job) {
    // The design supplies both the direction and the blockout settings. The old surface is
    // replaced only on success.
    return MakeBlockout(design.Mesh(Model), design.direction, design, job).map([&](MeshPtr&& blocked) {
        design.meshes[{Undercut, 0}] = std::move(blocked);
    });
}

std::vector<GuideArea> GuideWorkflow::CurvesOf(const std::vector<Area>& areas) {
    std::vector<GuideArea> curves;
    for (const Area& area : areas) {
        // The reference is used only within this round, as the next emplace_back may move the
        // elements.
        GuideArea& made = curves.emplace_back(GuideArea{Loop(area.Outline)});
        for (const auto& opening : area.Openings) made.Openings.push_back(Loop(opening));
    }
    return curves;
}

Act<GuideDesign> GuideWorkflow::MakeGuide(const std::vector<Area>& areas, const GuideRecipe& recipe,
                                          const QString& plan) {
    return [=](GuideDesign& design, Job& job) -> Status {
        // A copy, because what the action captured is constant. The scan is filled in when the
        // action runs, so it is the one the design has then.
        GuideRecipe own = recipe;
        own.Scan = design.Mesh(Model);
        auto guide = design.prosthesis ? MakeProsthesisGuide(design.Mesh(Prosthesis), own, job)
                                       : MakeSurgicalGuide(design.Mesh(Undercut), CurvesOf(areas), own, job);
        // Bad input has many causes, and a scan of the wrong jaw is one that the user can put
        // right, so it gets its own message. Other kinds of failure, such as a cancelled job, are
        // passed on unchanged.
        if (!guide && guide.error().kind == Failure::Kind::BadInput && design.Mesh(Model) && ShowsOtherJaw(design)) {
            const bool upper = design.jaw == xDocument::Maxilla;
            return Fail(Failure::Kind::BadInput,
                        (upper ? QObject::tr("The scan shows the lower jaw, but the sleeves are in the upper one. Go "
                                             "back and choose a scan of the upper jaw, or import one.")
                               : QObject::tr("The scan shows the upper jaw, but the sleeves are in the lower one. Go "
                                             "back and choose a scan of the lower jaw, or import one."))
                            .toStdString());
        }
        if (!guide) return tl::unexpected(guide.error());
        // Only after success, so that a failed attempt leaves the old guide with its texts. It
        // must also precede the next two lines, since it would erase the new guide and clear the
        // plan.
        RemoveGuide(design);
        design.Set(Guide, 0, std::move(*guide));
        design.plan = plan;
        return {};
    };
}

// Letters and indexes were placed on the old guide, so they go with it, whatever their numbers.
// Scan, undercut surface and prosthesis remain for the next attempt.
void GuideWorkflow::RemoveGuide(GuideDesign& design) {
    std::erase_if(design.meshes, [](const auto& mesh) {
        const Role& role = mesh.first.first;
        return role == Guide || role == Text || role == Index;
    });
    design.texts.clear();
    design.plan.clear();
}

Act<GuideDesign> GuideWorkflow::SetText(int number, const PlacedText& text, MeshPtr letters,
                                        std::vector<GuideSupport> supports) {
    return [=](GuideDesign& design, Job& job) -> Status {
        // The texts are stored as one string, so each change reads all of them, alters one and
        // writes them back.
        auto texts = placedtexts::Read(design.texts);
        texts[number] = text;
        design.texts = placedtexts::Write(texts);
        // The letters need the same number as the text, because Finish pairs them by it.
        design.meshes[{Text, number}] = letters;
        // A trial run: the finished body is thrown away, and only a failure to combine the parts
        // is reported.
        return Finish(design, supports, job).map([](xPolyDataPtr&&) {});
    };
}

// Needs no Finish, as the stored guide never contained the letters. A number that does not exist
// changes nothing.
Act<GuideDesign> GuideWorkflow::RemoveText(int number) {
    return [=](GuideDesign& design, Job&) -> Status {
        auto texts = placedtexts::Read(design.texts);
        texts.erase(number);
        design.texts = placedtexts::Write(texts);
        design.meshes.erase({Text, number});
        return {};
    };
}

Act<GuideDesign> GuideWorkflow::SetIndexes(const std::map<int, SleeveIndex>& all, const std::set<int>& wanted,
                                           std::vector<GuideSupport> supports) {
    return [=](GuideDesign& design, Job& job) -> Status {
        // Former indexes go first, so an empty choice simply removes them all.
        std::erase_if(design.meshes, [](const auto& mesh) { return mesh.first.first == Index; });
        if (wanted.empty()) return {};
        std::vector<SleeveIndex> indexes;
        // Bodies are made for all sleeves, not just the wanted ones, and come back in the order of
        // the map.
        for (const auto& [tooth, index] : all) indexes.push_back(index);
        auto stars = MakeSleeveIndexes(indexes, job);
        if (!stars) return tl::unexpected(stars.error());
        auto star = stars->begin();
        for (const auto& [tooth, index] : all) {
            // Matched by position, so the iterator has to advance for unwanted ones too. With
            // teeth 11, 12 and 21 and only 12 wanted, the second body is stored under 12. Bodies
            // without polygons are left out.
            if (wanted.count(tooth) && (*star)->HasPolys()) design.Set(Index, tooth, std::move(*star));
            ++star;
        }
        return Finish(design, supports, job).map([](xPolyDataPtr&&) {});
    };
}

// Changes nothing in the design, so it can be called as often as needed, for a trial as well as
// for the final body.
Result<xPolyDataPtr> GuideWorkflow::Finish(const GuideDesign& design, const std::vector<GuideSupport>& supports,
                                           Job& job) {
    xPolyData* const guide = design.Mesh(Guide);
    if (!guide) return Fail(Failure::Kind::NotFound, QObject::tr("Create the guide first.").toStdString());
    const auto known = placedtexts::Read(design.texts);
    std::vector<GuideText> texts;
    std::vector<xPolyData*> cuts;
    for (const auto& [part, mesh] : design.meshes) {
        if (part.first == Index) cuts.push_back(mesh.get());
        // Letters count only if a text with their number is stored, since the wording and whether
        // it is engraved come from there. For other parts end() stands for no text.
        const auto text = part.first == Text ? known.find(part.second) : known.end();
        if (text != known.end()) texts.push_back({text->second.text.toStdString(), mesh.get(), text->second.engraved});
    }
    return FinishGuide(guide, supports, texts, cuts, design.Mesh(Model), job);
}

void GuideWorkflow::Register() {
    Workflows::Register<GuideDesign>(
        Table, "SurgicalGuide",
        QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw<li>Implants or pins with sleeves in the plan</ul>"), Begin);
}
