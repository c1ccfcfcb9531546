/*
 * Builds the wizard pages on which a provisional bridge over implants gets its margins, spacers,
 * pillars, bar cuts, waxup volume and exports, and registers them under the names of their steps.
 * A panel fills its controls from the design, and a changed control dispatches a workflow change,
 * after which the panel may read the design again. Provisional data is read through the base
 * xReconstruction, because the crown interface hands out plain CrownDesign values. The pillar that
 * was copied last is shared between the context menus of the view and those of the panel.
 */
#include "VexelView/cad/provisionals/ProvisionalPanels.h"

#include <QApplication>
#include <QFileInfo>
#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/crowns/ConstructionInfo.h"
#include "VexelCAD/reconstructions/provisionals/Placing.h"
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelCAD/tools/barparts/xBarLocatorMarginLinesWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/AskForThickness.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/crowns/ExportCrowns.h"
#include "VexelView/cad/crowns/RegisterCrownPanel.h"
#include "VexelView/cad/crowns/ShapePanels.h"
#include "VexelView/cad/crowns/ToothOptionsMenu.h"
#include "VexelView/cad/provisionals/PostParams.h"
#include "VexelView/cad/waxups/ScrewsPanel.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"

using namespace ProvisionalWorkflow;

namespace {

/// The circles around the screws on which everything stands.
class MarginsPanel : public CrownPanel {
public:
    // The controls get their callbacks first, then Follow fills them from the first tooth and
    // starts the tool for clicks.
    MarginsPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
        for (auto* const number : {&m_params.Diameter, &m_params.VerticalOffset})
            number->ChangedCallback = [this](float, float) {
                // Tooth and sizes are captured at the moment of the edit, so choosing another
                // tooth before the dispatched call runs cannot redirect the change.
                dispatch([this, tooth = Tooth(), radius = m_params.Diameter.Value / 2,
                          height = m_params.VerticalOffset.Value] {
                    Change(tr("Margin Line"), {SetMargin(tooth, {radius, height})});
                });
            };
        AddControls(m_params);
        auto* const hint =
            new QLabel(tr("A click on an abutment, or on the gum, leads the margin through that place."));
        hint->setWordWrap(true);
        m_items->addWidget(hint);
        Follow();
        m_items->addStretch();
        ShowTeeth();
    }
    ~MarginsPanel() override { EndStepTool<xBarLocatorMarginLinesWidget>(); }

private:
    // A tooth counts as done as soon as the design has a circle for it.
    bool IsDone(const CrownDesign& design, int tooth) const override { return FindMargin(design, tooth).has_value(); }
    void OnToothChosen() override { Follow(); }
    // Loads the circle of the chosen tooth into the controls and points the click tool at its
    // seat. Without a circle, both stay as they were.
    void Follow() {
        const CrownDesign design = Design();
        const auto margin = FindMargin(design, Tooth());
        if (!margin) return;
        m_params.SetDiameterEmit(2 * margin->radius, false);
        m_params.SetVerticalOffsetEmit(margin->height, false);
        LetClick(design);
    }
    /// A click on an abutment, or on the gum, leads the circle through that place.
    void LetClick(const CrownDesign& design) {
        xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
        auto* tool = FindStepTool<xBarLocatorMarginLinesWidget>();
        // One tool serves the teeth in turn: it is started when none is found and gets a new seat
        // below for the chosen tooth.
        if (!tool) tool = StartStepTool<xBarLocatorMarginLinesWidget>(scan);
        if (!tool || !scan) return;  // the scan may have been deleted
        std::vector<vtkActor*> bodies{scan->GetActor()};
        // Abutment and implant can be absent; then only the bodies that exist are handed over
        // along with the scan.
        for (const Role& role : {Abutment, Roles::Implant})
            if (const xMeshLabel* const body = Find(role)) bodies.push_back(body->GetActor());
        std::vector<std::vector<ml::vec3f>> done;
        for (const auto& [tooth, line] : design.margins) done.push_back(line.points);
        const abutments::Seat seat = SeatOf(design, Tooth());
        // In this frame the platform is the origin and the axis of the seat is z, so a place
        // splits into a distance from the axis and a height.
        const abutments::Frame frame(seat.platform, seat.axis);
        tool->SetLocator(frame, std::move(bodies), done);
        // The tooth is fixed when the tool is set up, and the click is converted at once; only the
        // change itself waits for the dispatch. A click at (3, 4, 1) in the frame gives a radius
        // of 5 and a height of 1.
        tool->Defined = [=, this, tooth = Tooth()](const ml::vec3f& on) {
            dispatch([=, this, place = frame.In(on)] {
                const MarginCircle circle{static_cast<float>(std::hypot(place.x, place.y)),
                                          static_cast<float>(place.z)};
                // If the change fails, the same tooth stays chosen.
                if (!Change(tr("Margin Line"), {SetMargin(tooth, circle)})) return;
                const std::vector<int> row = Design().Crowned();
                // Leads on to the next higher tooth number, and from the last back to the first:
                // with 14, 15 and 16, 14 is followed by 15, and 16 by 14. The search relies on an
                // ascending row.
                const auto after = std::ranges::upper_bound(row, tooth);
                const int next = after == row.end() ? row.front() : *after;
                // With a single crowned tooth the next one is the tooth itself, so its controls
                // are refreshed directly instead of choosing it anew.
                next == tooth ? Follow() : Choose(next);
            });
        };
    }

    xILProvisionalMarginParams m_params;
};

// The base interface gives pointers to the full designs, which the cast turns into provisional
// ones, so the workflow has to be a provisional one. A jaw without a design yields a default
// design.
ProvisionalDesign Take(const xReconstruction& workflow, int jaw) {
    for (const auto& design : workflow.Take())
        if (design->jaw == jaw) return static_cast<const ProvisionalDesign&>(*design);
    return {};
}

// The first star reaches the optional, the second the pillar in it. It is filled by Copy Pillar.
OfStudy<std::optional<TPillarTubeParams>> copiedPillar;

/// One pillar gets the sizes of another.
void AddPillarEntries(QMenu& menu, const CrownReconstruction& workflow, int tooth) {
    const ProvisionalPosts posts = Take(workflow, JawOf(tooth)).posts;
    const auto post = posts.find(tooth);
    if (post == posts.end()) return;
    // The lambda takes its own copy of the pillar, since posts is gone when the entry is clicked.
    QObject::connect(menu.addAction(QObject::tr("Copy Pillar")), &QAction::triggered, qApp,
                     [pillar = post->second.pillar] { *copiedPillar = pillar; });
    // Paste is offered only after something has been copied.
    if (!*copiedPillar) return;
    // The entry captures the tooth and not the workflow, which is handed in as found when the
    // entry is used.
    const auto act = [tooth](CrownReconstruction& found, TMainForm& form) {
        const auto paste = [&found, tooth] {
            const QString what = QObject::tr("Update Pillar");
            // The tooth becomes the active one only if the paste succeeded.
            if (Succeeded(found.Change(what, {SetPillar(**copiedPillar, tooth)}), what)) found.SetActiveTooth(tooth);
        };
        if (TWorkflowPage* const page = TWorkflowPage::FindOpen(form))
            page->GoBackTo(found.GetWizardStep(), paste, {});  // its panel shows the new sizes
    };
    AddCrownEntry(menu, QObject::tr("Paste Pillar"), workflow.GetId(), act);
}

// Finds the tooth whose abutment, pillar or implant is the clicked object, by comparing pointers.
// It returns at the first match, so the entries are added once.
void AddPillarEntries(QMenu& menu, const xVisualObject& object) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const CrownReconstruction* const workflow = FindCrownWorkflow(known->GetId());
        // Only a workflow that stands at the pillar step offers the entries. The name has to match
        // the one in RegisterProvisionalPanels, and it also keeps other crown workflows away from
        // the cast in Take.
        if (!workflow || workflow->Panel() != QString("ProvisionalPillars")) continue;
        for (const CrownDesign& design : workflow->Take())
            for (const int tooth : design.Crowned())
                for (const Role& role : {Abutment, Pillar, Roles::Implant})
                    if (workflow->Find({role, tooth}) == &object) return AddPillarEntries(menu, *workflow, tooth);
    }
}

/// Without screws.
class PlainPanel : public CrownPanel {
public:
    PlainPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) { m_items->addStretch(); }

private:
    // This page asks nothing of a single tooth, so no tooth is ever shown as open.
    bool IsDone(const CrownDesign&, int) const override { return true; }
};

/// Sizes what stands on the implants, above the controls that Base has.
template <class Base, bool HasSpacers, bool HasPillars>
class PostsPanel : public Base {
public:
    // The flags choose at compile time which group is built. A changed number sends the whole set
    // of sizes for the chosen tooth, while Apply To All leaves out the tooth.
    PostsPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent) : Base(workflow, parent) {
        if constexpr (HasPillars) {
            for (auto* const number : {&m_pillar.Offset, &m_pillar.Height, &m_pillar.InnerDiameter,
                                       &m_pillar.OuterDiameter, &m_pillar.TopRoundness})
                number->ChangedCallback = [this](float, float) { Apply(SetPillar(m_pillar.Get(), this->Tooth())); };
            m_pillar.ApplyToAll.InvokeCallback = [this] { Apply(SetPillar(m_pillar.Get())); };
            Put(QObject::tr("Pillar Setup"), m_pillar);
            this->OfferToothEntries([this](QMenu& menu) { AddPillarEntries(menu, this->m_workflow, this->Tooth()); });
        }
        if constexpr (HasSpacers) {
            for (auto* const number :
                 {&m_spacer.Height, &m_spacer.TopDiameter, &m_spacer.TopRoundness, &m_spacer.BottomOffset,
                  &m_spacer.BottomIntDiameter, &m_spacer.BottomExtDiameter})
                number->ChangedCallback = [this, number](float, float) {
                    // Must come before Get, so that the stored spacer already has the corrected
                    // diameter. An edit of the flange pulls the wall along; after an edit of
                    // another number the flange gives way.
                    m_spacer.KeepOrder(number == &m_spacer.BottomExtDiameter);
                    Apply(SetSpacer(m_spacer.Get(), this->Tooth()));
                };
            m_spacer.ApplyToAll.InvokeCallback = [this] { Apply(SetSpacer(m_spacer.Get())); };
            Put(QObject::tr("Spacer Setup"), m_spacer);
        }
        // Only the page without screws has the button for spacer files.
        if constexpr (std::is_same_v<Base, PlainPanel>) {
            QToolButton* const save = page::Button(this->m_items, "btnExportSpacers", QObject::tr("Export STL"));
            // Queued, so that the export begins after the click has been handled.
            QObject::connect(
                save, &QToolButton::clicked, this, [this, &form] { Export(form); }, Qt::QueuedConnection);
        }
        // While Base is being constructed, virtual calls do not reach OnToothChosen of this class,
        // so the first tooth is shown here.
        ShowPost();
        this->ShowTeeth();
    }

private:
    /// Above the controls of the base.
    void Put(const QString& title, QObject& params) {
        // Looks for the first controls or free space in the column; what comes before it stays on
        // top. If there is neither, place ends up at the end.
        int place = 0;
        while (place < this->m_items->count() &&
               !dynamic_cast<TActiveToolWidget*>(this->m_items->itemAt(place)->widget()) &&
               !this->m_items->itemAt(place)->spacerItem())
            ++place;
        page::Section(this->m_items, "lblPost", title);
        this->AddControls(params);
        // Title and controls were appended as the last two items. The first turn moves the
        // controls to place, the second puts the title at the same index and so above them: row,
        // base, title, controls becomes row, title, controls, base.
        for (int i = 0; i < 2; ++i) this->m_items->insertItem(place, this->m_items->takeAt(this->m_items->count() - 1));
    }
    void Apply(const Act<CrownDesign>& act) {
        this->dispatch([this, act] {
            // Afterwards the controls are filled from the design again, so they show what is
            // stored even if the change did not go through.
            this->Change(HasSpacers ? QObject::tr("Spacer Setup") : QObject::tr("Update Pillar"), {act});
            ShowPost();
        });
    }
    void OnToothChosen() override {
        // The base goes first with its own reaction to the new tooth, then the sizes follow.
        Base::OnToothChosen();
        ShowPost();
    }
    void ShowPost() {
        for (const auto& design : static_cast<const xReconstruction&>(this->m_workflow).Take()) {
            const ProvisionalPosts& posts = static_cast<const ProvisionalDesign&>(*design).posts;
            const auto post = posts.find(this->Tooth());
            // The post is in the design of one jaw, so the others are passed over. A tooth without
            // a post leaves the controls unchanged.
            if (post == posts.end()) continue;
            m_pillar.Show(post->second.pillar);
            m_spacer.Show(post->second.spacer);
        }
    }
    // Collects one STL for each crowned tooth that has a spacer. Teeth without one do not stop the
    // export; they are named in the message passed along.
    void Export(TMainForm& form) {
        std::vector<ExportPart> parts;
        std::vector<int> missing;
        for (const CrownDesign& design : this->m_workflow.Take())
            for (const int tooth : design.Crowned())
                if (const MeshPtr spacer = design.Shared(Spacer, tooth))
                    parts.push_back(ExportPart::Stl(ToothText(tooth), spacer));
                else
                    missing.push_back(tooth);
        ExportParts(this->m_workflow, parts, form,
                    missing.empty() ? QString() : QObject::tr("Without a spacer: %1").arg(TeethName(missing)));
    }

    xILProvisionalPillarSetupParams m_pillar;
    xILProvisionalSpacerSetupParams m_spacer;
};

/// Where wax and gum cut the bar, on the way on.
class CutPanel : public PlainPanel {
public:
    CutPanel(CrownReconstruction& workflow, QWidget* parent) : PlainPanel(workflow, parent) {
        // The values are set before the callbacks are attached, so filling the page cannot cause a
        // change of the design.
        const ProvisionalDesign design = Take(workflow, Jaw());
        m_params.SetCutPillarsEmit(design.cutPillars, false);
        m_params.SetCutOcclusalEmit(design.cutOcclusal, false);
        m_params.SetOcclusalOffsetEmit(design.cutOcclusalOffset, false);
        m_params.SetOcclusalOffsetEnable(design.cutOcclusal);
        const auto changed = [this](auto, auto) {
            // The offset only matters while the bar is cut with the waxup, so it follows that
            // switch at once, before the dispatched change.
            m_params.SetOcclusalOffsetEnable(m_params.CutOcclusal.Value);
            dispatch([this, choice = CutChoice{m_params.CutPillars.Value, m_params.CutOcclusal.Value,
                                               m_params.OcclusalOffset.Value}] {
                Change(tr("Cut Options"), {SetCut(choice)});
            });
        };
        m_params.CutPillars.ChangedCallback = changed;
        m_params.CutOcclusal.ChangedCallback = changed;
        m_params.OcclusalOffset.ChangedCallback = changed;
        QWidget* const controls = AddControls(m_params);
        // PlainPanel has already added the stretch, and AddControls appends after it. With title,
        // stretch and controls the count is 3, so the controls move to index 1 and the stretch
        // ends up last.
        m_items->insertWidget(m_items->count() - 2, controls);  // above the free space
        ShowTeeth();
    }

private:
    xILCutOptionsParams m_params;
};

/// The wax is trimmed, and becomes one closed body, which is trimmed further.
class VolumePanel : public QWidget, public qv::enable_dispatch_t {
public:
    // The page works on one jaw at a time, starting with the first. The workflow has to have at
    // least one design, as the front of the list is taken.
    VolumePanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent), m_workflow(workflow), m_column(new QVBoxLayout(this)) {
        m_column->setContentsMargins(0, 0, 0, 0);
        std::vector<int> jaws;
        for (const CrownDesign& one : workflow.Take()) jaws.push_back(one.jaw);
        m_jaw = jaws.front();
        const auto choose = [this](int jaw) {
            dispatch([this, jaw] {
                m_jaw = jaw;
                Follow();
            });
        };
        m_column->addWidget(m_jaws = new JawButtons(jaws, choose, this));
        const auto design = workflow.xReconstruction::Take().front();
        m_params.SetTubeThicknessEmit(static_cast<const ProvisionalDesign&>(*design).tubeThickness, false);
        m_params.TubeThickness.ChangedCallback = [this](float now, float) {
            dispatch([this, now] { (void)m_workflow.Change(tr("Tube Thickness"), {SetTubeThickness(now)}); });
        };
        m_params.GenerateWaxupVolume.InvokeCallback = [this] {
            // The thickness is read when the dispatched call runs, so it is the value the control
            // has by then.
            dispatch([this] { Make(tr("Create Waxup Volume"), m_params.TubeThickness.Value); });
        };
        m_params.DeleteWaxupVolume.InvokeCallback = [this] {
            dispatch([this] { Make(tr("Delete Waxup Volume"), {}); });
        };
        m_column->addWidget(m_controls = new TActiveToolWidget(&m_params, this));
        // Evaluated whenever the actions are needed, so that it goes by the jaw chosen at that
        // time, represented by its first restored tooth.
        const auto find = [this, &form] {
            return GetTeethReviewActions(m_workflow, m_workflow.TakeJaw(m_jaw).Restored().front(), form);
        };
        m_column->addWidget(new ReviewActions(m_workflow, find, this));
        Follow();
    }
    // The controls look at m_params, a member that is destroyed before QWidget deletes its
    // children, so they have to go first.
    ~VolumePanel() override { delete m_controls; }

private:
    // A thickness makes the volume, an empty one removes it. The edit panel is closed before the
    // change because it works on the wax or volume that the change affects; Follow then opens one
    // for the body that is there now.
    void Make(const QString& what, std::optional<float> thickness) {
        EndEdit();
        Succeeded(m_workflow.Change(what, {MakeVolume(thickness)}), what);
        Follow();
    }
    void EndEdit() {
        // The pointer is null after the first call, so Make and the Follow it ends with can both
        // call this without deleting twice.
        delete std::exchange(m_edit, nullptr);
        xDocument::GetInputMode()->ResetTools(false);
    }
    // Brings the page in line with m_jaw. With a volume, the wax is hidden, the volume is edited
    // and Delete is offered; without one, the wax is shown and edited and Generate is offered. If
    // there is neither, no edit panel opens.
    void Follow() {
        EndEdit();
        m_jaws->Check(m_jaw);
        ShowOneJaw(m_workflow, m_jaw);
        LookAtJaw(m_jaw);
        xMeshLabel *const volume = m_workflow.Find({Volume, 0}, m_jaw), *const wax = m_workflow.Find(
                                                                            {WaxupWorkflow::Waxup, 0}, m_jaw);
        m_params.SetGenerateWaxupVolumeVisible(!volume);
        m_params.SetDeleteWaxupVolumeVisible(volume);
        if (wax) wax->SetVisibility(!volume, true);
        if (xMeshLabel* const shaped = volume ? volume : wax)
            m_column->addWidget(m_edit = MakeEditPanel(*shaped, this), 1);
    }

    CrownReconstruction& m_workflow;
    QVBoxLayout* m_column;
    JawButtons* m_jaws;
    int m_jaw;  ///< whose wax is worked on
    xILProvisionalWaxupVolumeParams m_params;
    QWidget *m_controls, *m_edit = nullptr;
};

/// The bar as wax and gum have cut it, with what milling partners read beside it.
void ExportBar(const CrownReconstruction& workflow, TMainForm& form) {
    std::vector<ExportPart> parts;
    QStringList missing;
    for (const CrownDesign& jaw : workflow.Take()) {
        const ProvisionalDesign design = Take(workflow, jaw.jaw);
        const MeshPtr bar = design.Shared(Bar);
        // A jaw without a bar is reported by its teeth and does not hold up the other one.
        if (!bar) {
            missing << TeethName(design.Restored());
            continue;
        }
        const QString name = TeethName(design.Restored()) + "_bar";
        parts.push_back(ExportPart::Stl(name, bar));
        // The writer runs later, so it holds its own copy of the design. The STL name in the info
        // comes from the path it is given: only the last suffix is replaced, so a.b.xml refers to
        // a.b.stl.
        parts.push_back({'_' + name + ".xml", [design](const QString& path) {
                             const QString file = QFileInfo(path).completeBaseName() + ".stl";
                             return WriteFile(path, MakeBarInfo(design, file));
                         }});
    }
    ExportParts(workflow, parts, form,
                missing.isEmpty() ? QString() : QObject::tr("Without a bar: %1").arg(missing.join(", ")));
}

/// The bridge, and the bar in it.
class BridgePanel : public FinishPanel {
public:
    BridgePanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent) : FinishPanel(workflow, form, parent) {
        // Looked up once, when the page is built: without a bar there is no button.
        if (!workflow.Find({Bar, 0})) return;
        auto* const save = Named(new QToolButton, "btnExportBar");
        save->setText(tr("Export Bar"));
        save->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        PutAboveTools(save);
        connect(
            save, &QToolButton::clicked, this, [this, &form] { ExportBar(m_workflow, form); }, Qt::QueuedConnection);
    }
};

QWidget* MakeBlockoutPanel(xReconstruction& workflow, TMainForm&, QWidget* parent) {
    using Surface = BlockoutPanel::Surface;
    const auto get = [&workflow](int jaw) { return Take(workflow, jaw).blockout; };
    // Turns a request for one jaw into an act that can run on any design of the workflow. Designs
    // of another jaw return an empty status and stay unchanged. Make computes the blockout;
    // otherwise the parameters are stored, and the second argument says whether the surface is to
    // be deleted.
    const auto set = [](int jaw, const TBlockoutParams& params, Surface surface) {
        return Workflow<CrownDesign>::Any([=](CrownDesign& design, Job& job) -> Status {
            if (design.jaw != jaw) return {};
            const auto act = surface == Surface::Make ? ProvisionalWorkflow::MakeBlockout(params)
                                                      : SetBlockout(params, surface == Surface::Delete);
            return act(design, job);
        });
    };
    return new BlockoutPanel(workflow, {get, set, BlockoutPanel::Thickness()}, parent);
}

}  // namespace

// Ties the panels to the step names under which they are looked up. A name changed here has to
// change in the steps as well, and ProvisionalPillars also in AddPillarEntries.
void RegisterProvisionalPanels() {
    OfferObjectEntries(AddPillarEntries);
    RegisterCrownPanel<MarginsPanel>("ProvisionalMargins");
    // The flags stand for spacers and pillars, in this order. The pages for spacer slots and
    // pillars use ScrewsPanel as their base and so have its controls too.
    RegisterCrownPanel<PostsPanel<PlainPanel, true, false>>("ProvisionalSpacers");
    RegisterCrownPanel<PostsPanel<ScrewsPanel, true, false>>("ProvisionalSpacerSlots");
    RegisterCrownPanel<PostsPanel<ScrewsPanel, false, true>>("ProvisionalPillars");
    RegisterCrownPanel<CutPanel>("ProvisionalCut");
    RegisterCrownPanel<VolumePanel>("ProvisionalVolume");
    RegisterCrownPanel<BridgePanel>("ProvisionalFinish");
    WorkflowPanels::RegisterExport(Table().element, Bridge, [](xReconstruction& workflow, TMainForm& form) {
        // The cast to a reference throws if the workflow is not a crown reconstruction, so this
        // export may only be registered for an element whose workflows are.
        ExportCrowns(dynamic_cast<CrownReconstruction&>(workflow), form, ConstructionFormat::ProductionMetadata);
    });
    WorkflowPanels::Register("ProvisionalBlockout", MakeBlockoutPanel);
    WorkflowPanels::RegisterQuestion(Table().element, AskForThickness(Modelation, Bar));
    // The tool page edits the volume of the jaw; when the lookup gives null, there is nothing to
    // edit and the text tells what has to be done first.
    RegisterToolPage("ProvisionalModelation", {.object =
                                                   [](const xReconstruction& workflow, int jaw) {
                                                       return workflow.Find({Volume, 0}, jaw);
                                                   },
                                               .nothing = QObject::tr("Waxup volume has to be created first."),
                                               .panel = MakeEditPanel});
}
