/*
 * Finds bones in the CT and lets the user correct them with a brush. BonePanel starts the
 * segmentation tool and hangs its own methods on the tool's callbacks; each result goes into the
 * workflow as a change of the design. Painted seeds travel from the tool through Follow to Edit,
 * which works on one bone in the background, and then through Keep into the design. There the
 * seeds are compared with the tool's again at the next stroke. A search for a whole jaw runs in
 * CtFinder. At the end the step's bones are registered for further modeling and for the plan.
 */
#include <vtkExtractVOI.h>

#include <QRegularExpression>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/grafts/BoneSegmentation.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/bones/xBoneSegmentationWidget.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelView/cad/grafts/BoneFiles.h"
#include "VexelView/cad/grafts/CtBodyPanel.h"
#include "VexelView/cad/grafts/GraftPanels.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/pages/CtFinder.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "ai/head/xBoneSegmentation2.h"
#include "ai/surfaces/SurfaceOf.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using namespace BoneSegmentation;

namespace {

// Bones of the first design that have an object for this jaw, in the order of their numbers. The
// cast throws if the workflow has another kind of design.
std::vector<xVisualObject*> FindBones(const xReconstruction& workflow, int jaw) {
    std::vector<xVisualObject*> found;
    for (const auto& [number, bone] : BonesOf(dynamic_cast<const Reconstruction<BoneDesign>&>(workflow).Take().front()))
        if (auto* const object = workflow.Find({Bone, number}, jaw)) found.push_back(object);
    return found;
}

/// Whether that bone is still there and wasn't found last.
bool HasOtherOrigin(const BoneDesign& design, int number) {
    // A new segmentation may have removed the bone, and then the caller has no object to hide.
    if (!design.Mesh(Bone, number)) return false;
    const auto& all = design.origins;
    const auto own = std::ranges::find(all, number, &BoneOrigin::number);
    // Goes by thresholds, not by number. If the last origin has 500 to 3000, a bone with 300 to
    // 3000 is another, while an earlier one with 500 to 3000 counts as the same. A bone without a
    // recorded origin is another too. The first test also guards back(), as an empty list ends
    // there.
    return own == all.end() || own->lower != all.back().lower || own->upper != all.back().upper;
}

/// The part of the CT that the plan's space view shows.
vtkSmartPointer<vtkImageData> GetVisibleCt(const TMainForm& form) {
    vtkImageData* const ct = xDatasetResampleWidget::GetCt();
    const TPresenterWindow3D* const space = form.LayoutManager->Get3DWindow();
    const xVolumeVTK* const look = space ? space->Widget3D()->GetViewVolume() : nullptr;
    // Without a space view, a volume in it or a clipping, the whole CT is taken, uncopied.
    if (!look || !look->IsVolumeClipped()) return ct;
    VolumePoint corners[2];
    look->GetClippingPoints(corners[0], corners[1]);
    const MmPoint low = form.Volume()->Convert3D_mm(corners[0]), high = form.Volume()->Convert3D_mm(corners[1]);
    int box[6];
    for (int k = 0; k < 3; ++k)
        for (int side = 0; side < 2; ++side) {
            // From millimeters to a voxel index: with origin -100 and spacing 0.5, the place -90
            // gives 20. The clamp keeps a box that reaches beyond the CT within it, so 700 becomes
            // 511 for 512 voxels. The cast drops the fraction.
            const double place = ((side ? high : low).v[k] - ct->GetOrigin()[k]) / ct->GetSpacing()[k];
            box[2 * k + side] = static_cast<int>(std::clamp(place, 0.0, ct->GetDimensions()[k] - 1.0));
        }
    vtkNew<vtkExtractVOI> cut;
    cut->SetInputData(ct);
    cut->SetVOI(box);
    cut->Update();
    vtkSmartPointer<vtkImageData> seen = cut->GetOutput();
    double first[3];
    // The cut volume still counts its voxels as in the CT. Its first point is read before the
    // extent changes, as GetPoint depends on that. Then 20 to 59 becomes 0 to 39, and the origin
    // moves from -100 to -90 at spacing 0.5. The number of voxels stays the same, so the data fit
    // without a copy.
    seen->GetPoint(0, first);
    seen->SetExtent(0, box[1] - box[0], 0, box[3] - box[2], 0, box[5] - box[4]);
    seen->SetOrigin(first);
    return seen;
}

// Shows the segmentation tool's controls, or just a hint when there is no CT. m_finder stays null
// in that case, and Start isn't called.
class BonePanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
public:
    BonePanel(Reconstruction<BoneDesign>& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent), m_workflow(workflow), m_form(form) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        if (xDatasetResampleWidget::GetCt()) {
            auto* const controls = new TActiveToolWidget(this);
            controls->SetEnabledFor({xBoneSegmentationWidget::Kind});
            column->addWidget(m_finder = new CtFinder(form, "btnFindJaw", {}, tr("Bone segmentation...")));
            // The search is started by the tool's FindJaw callback, so the finder's own button
            // isn't needed.
            m_finder->Button().hide();
            column->addWidget(controls);
            // The tool must find the panel on the screen.
            dispatch([this] { Start(); });
        } else {
            page::Text(column, "lblNothing", tr("Bones are found in a CT. Open the study of one first."))
                ->setWordWrap(true);
        }
        column->addStretch();
    }
    // The tool's callbacks hold this panel, so the tool ends with it.
    ~BonePanel() override { EndStepTool<xBoneSegmentationWidget>(); }

    /// What was painted last takes effect first.
    bool MayGoOn() override {
        if (m_finder && m_finder->IsRunning()) {
            m_form.ShowInfo(tr("The jaw is still being found. Wait for it, or cancel that."));
            return false;
        }
        // Follow drops an edit that is still running in the background and does it again while the
        // user waits. So the next step finds the corrected bone in the design.
        if (auto* const tool = FindStepTool<xBoneSegmentationWidget>()) Follow(*tool, true);
        return true;
    }

private:
    void Start() {
        xDocument::GetInputMode()->SetTool(xBoneSegmentationWidget::Kind);
        auto* const tool = FindStepTool<xBoneSegmentationWidget>();
        if (!tool) return;
        // Gives the tool the same seeds as the design, so that Follow takes a later difference for
        // something painted.
        tool->SetSeeds(m_workflow.Take().front().seeds);
        tool->Segment = [this](const BoneWindow& window, const std::vector<BoneSeed>& seeds) {
            // An edit under way was computed from a bone that this change may replace.
            m_edit.Drop();
            const vtkSmartPointer<vtkImageData> ct = GetVisibleCt(m_form);
            // Has to be read before the change, since it tells the old bones from the new ones.
            const std::map<int, MeshPtr> before = GetBones();
            const Status made = m_workflow.Change(tr("Segment Bone"), {BoneSegmentation::Segment(ct, window, seeds)});
            if (!Succeeded(made, tr("Bone Segmentation"))) return;
            // Those between other thresholds would lie around the new ones.
            for (const auto& [number, bone] : before)
                if (const BoneDesign design = m_workflow.Take().front(); HasOtherOrigin(design, number))
                    m_workflow.Find({Bone, number})->SetVisibility(false, false);
            // Just the first bones reset the scene; later the user keeps the view that he has set.
            if (before.empty()) xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
            xDocument::GetDocumentState()->SceneRepaint();
        };
        tool->FindJaw = [this](bool upper, bool teeth) { FindJaw(upper, teeth); };
        tool->Painted = [this, tool] { Follow(*tool); };
        tool->Freed = [this, tool](const std::vector<BoneSeed>& freed) { Edit(*tool, freed); };
        tool->Export = [this] {
            std::vector<MarkedBody> bones;
            for (const auto& [number, bone] : GetBones()) {
                const xMeshLabel& object = *m_workflow.Find({Bone, number});
                // In the joint volume 2 marks the upper jaw and 1 everything else. GetMaxilla is
                // set for the jaws that FindJaw brings in.
                bones.push_back({object.GetDisplayText(), short(object.GetMaxilla() ? 2 : 1), bone});
            }
            QString name = window()->windowTitle();  // which tells whose they are
            // "Case 12-B" becomes "Case12B", and its marks go to "Case12B_bone". A title without
            // any such letter or digit falls back to the fixed name. The whole CT is exported,
            // even if the space view shows a part of it.
            name.remove(QRegularExpression("[^a-zA-Z0-9_]"));
            ExportBodies(bones, {name.isEmpty() ? "boneSegmentation" : name, "_bone", true},
                         xDatasetResampleWidget::GetCt(), window());
        };
        tool->Import = [this] {
            if (const MeshPtr bone = ImportBone(window()))
                Succeeded(m_workflow.Change(tr("Import Segmentation"), {AddBone(bone)}), tr("Bone Segmentation"));
        };
    }
    void FindJaw(bool upper, bool teeth) {
        // The origin is copied here, so the search itself doesn't touch the document.
        const ml::vec3d origin(xDatasetResampleWidget::GetCt()->GetOrigin());
        const auto find = [=](const ai::Ct& ct, Job& job) -> Result<MeshPtr> {
            const auto jaw = xBoneSegmentation2::Segmentation(ct, ai::Models::OfProgram(),
                                                              upper ? ai::Jaw::Upper : ai::Jaw::Lower, job);
            if (!jaw) return tl::unexpected(jaw.error());
            return ai::SurfaceOf(jaw->grid, teeth ? jaw->Together() : jaw->bone, origin, job)
                .map([](xPolyDataPtr&& surface) { return MeshPtr(std::move(surface)); });
        };
        m_finder->Start(find, [=, this](const MeshPtr& jaw) {
            m_edit.Drop();
            const bool first = GetBones().empty();
            const QString step = upper ? tr("Segment Maxilla") : tr("Segment Mandible");
            if (!Succeeded(m_workflow.Change(step, {TakeJaw(upper, teeth, jaw)}), tr("Bone Segmentation"))) return;
            // Each of the four kinds has its fixed number after Jaws: +0 lower, +1 lower with
            // teeth, +2 upper, +3 upper with teeth.
            m_workflow.Find({Bone, Jaws + 2 * upper + teeth})->SetMaxilla(upper);
            if (first) xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
        });
    }
    std::map<int, MeshPtr> GetBones() const { return BonesOf(m_workflow.Take().front()); }
    /// Seeds belong to the design. A bone that is there follows them in the background, and the two are one step.
    /// `waits`: the user does, too.
    void Follow(xBoneSegmentationWidget& tool, bool waits = false) {
        const BoneDesign design = m_workflow.Take().front();
        const std::vector<BoneSeed> seeds = tool.GetSeeds();
        // A pending edit can go, because its seeds aren't in the design yet: the tool still has
        // them, and the next edit works with all of them.
        m_edit.Drop();
        if (seeds == design.seeds) return;
        // Without a bone there is nothing to edit. Fewer seeds than before, say 4 instead of 5,
        // mean that some were taken back, and then the bones stay as they are.
        if (GetBones().empty() || seeds.size() < design.seeds.size()) return Keep({KeepSeeds(seeds)});
        // The seeds can't be empty here: an empty list is either equal to the design's or shorter,
        // and both cases have returned above.
        Edit(tool, {}, waits);
    }
    /// The one that the user has selected, or else the one that he painted at.
    int FindPainted(const std::map<int, MeshPtr>& bones, const ml::vec3f& place) const {
        for (const auto& [number, bone] : bones)
            if (xDocument::GetInstance()->GetSelection().Contains(m_workflow.Find({Bone, number}))) return number;
        // Goes by the distance to the nearest point of each surface. A mesh without one counts as
        // farthest. The map mustn't be empty, which Edit makes sure of.
        return std::ranges::min_element(bones, {},
                                        [&](const auto& bone) {
                                            const auto near = bone.second->polygon_tree()->closest(place);
                                            return near ? distance(near.point, place)
                                                        : std::numeric_limits<float>::max();
                                        })
            ->first;
    }
    /// `freed`: marks nothing, and isn't kept.
    void Edit(const xBoneSegmentationWidget& tool, const std::vector<BoneSeed>& freed, bool waits = false) {
        const std::vector<BoneSeed> seeds = tool.GetSeeds();
        const std::map<int, MeshPtr> bones = GetBones();
        if (bones.empty()) return;
        // The last seed decides which bone is meant, and freed places come before kept seeds.
        const int number = FindPainted(bones, (freed.empty() ? seeds : freed).back().place);
        const MeshPtr bone = bones.at(number);
        // The edit sees both kinds of seeds, but take stores just the first.
        std::vector<BoneSeed> all = seeds;
        all.insert(all.end(), freed.begin(), freed.end());
        // Everything is captured by value, since the job may run while the user paints on. The
        // copied MeshPtr keeps the mesh alive meanwhile.
        const auto edit = [=, ct = GetVisibleCt(m_form), window = tool.GetWindow(), reach = tool.GetReach()](Job& job) {
            return EditBone(ct, window, *bone, all, reach, job);
        };
        const auto take = [this, seeds, number](Result<xPolyDataPtr> edited) {
            if (!edited) m_form.ShowInfo(QString::fromStdString(edited.error().text));
            // If the edit fails, the seeds are kept all the same and the bone stays unchanged.
            // Follow then finds nothing new and doesn't repeat the failed edit.
            Keep({edited ? TakeEdited(number, MeshPtr(std::move(*edited)), seeds) : KeepSeeds(seeds)});
        };
        waits ? take(RunWithProgress(tr("Bone Brushing"), edit)) : m_edit.Ask(edit, take);
    }
    void Keep(const std::vector<Act<BoneDesign>>& acts) {
        auto* const tool = FindStepTool<xBoneSegmentationWidget>();
        // The tool's own undo entry goes, as the change below already covers the stroke. Otherwise
        // the user would have to undo it twice.
        if (tool) xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(tool), false);
        Succeeded(m_workflow.Change(tr("Bone Brushing"), acts), tr("Bone Segmentation"));
    }

    Reconstruction<BoneDesign>& m_workflow;
    TMainForm& m_form;
    CtFinder* m_finder = nullptr;
    // The one edit in the background. It is dropped before a segmentation, before a found jaw is
    // taken and whenever Follow looks at the seeds.
    Preview m_edit;
};

}  // namespace

void RegisterBonePanels() {
    WorkflowPanels::Register(
        "BoneSegmentation", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
            return new BonePanel(dynamic_cast<Reconstruction<BoneDesign>&>(workflow), form, parent);
        });
    // The first bone is the one that is modeled, and the rest go along as the others. Both lists
    // come from FindBones, so they agree on which is first.
    RegisterToolPage("BoneModeling", {.object = [](const xReconstruction& workflow, int jaw) -> xVisualObject* {
                                          const auto bones = FindBones(workflow, jaw);
                                          return bones.empty() ? nullptr : bones.front();
                                      },
                                      .panel = MakeBonePanel,
                                      .pieces = &Bone,
                                      .others =
                                          [](const xReconstruction& workflow, int jaw) {
                                              auto bones = FindBones(workflow, jaw);
                                              if (!bones.empty()) bones.erase(bones.begin());
                                              return bones;
                                          }});
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Bone, QObject::tr("Bone Surface")}}, QObject::tr("The bones are in the plan."));
    });
}
