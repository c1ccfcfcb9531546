/*
 * Connects the tools for telescopic bars, overdentures and bar attachments with the workflow's
 * pages. Each start function reads the jaw's design, fills the tool from it and hangs callbacks on
 * the tool; these write the user's changes back into the design. Changes to telescopic bars go
 * through Reshape, and where the bar's own body is the tool's object, StartAgain then opens the
 * tool on the new body. The index of the bar being shaped is shared by the pages for direction and
 * shape. RegisterBarPartPanels has to run before the pages can be opened by name.
 */
#include "VexelView/cad/barparts/BarPartPanels.h"

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/reconstructions/bars/Overdenture.h"
#include "VexelCAD/reconstructions/bars/TelescopicSteps.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/barparts/TelescopicTools.h"
#include "VexelCAD/tools/barparts/xBarLocatorMarginLinesWidget.h"
#include "VexelCAD/tools/barparts/xOverdentureDirectionWidget.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelView/cad/barparts/BarPartsPanel.h"
#include "VexelView/cad/barparts/PlacingPanel.h"
#include "VexelView/cad/crowns/RegisterCrownPanel.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "foundation/widgets/Succeeded.h"

namespace {

/// Changes the plan of the jaw's telescopic bar, and the bar with it.
void Reshape(xReconstruction& workflow, int jaw, const QString& what,
             const std::function<void(TelescopicShape&)>& change) {
    // Works on a copy, which then goes to the workflow as a whole. A failure is told to the user
    // but not to the caller, which goes on either way.
    TelescopicShape plan = BarWorkflow::TakeJaw(workflow, jaw).telescopic;
    change(plan);
    Succeeded(BarWorkflow::Change(workflow, jaw, what, TelescopicBar::SetShape(plan)), what);
}

/// The tool works on the body that was made, not on the one before.
template <class Tool>
void StartAgain(xReconstruction& workflow, int jaw, void (*start)(xReconstruction&, int jaw, xToolBase&)) {
    // The start function fills the new tool from the plan as it is now; when no tool opens,
    // nothing is set up.
    if (auto* const tool = StartStepTool<Tool>(workflow.Find({BarRoles::Bar, 0}, jaw))) start(workflow, jaw, *tool);
}

void StartMarginLine(xReconstruction& workflow, int jaw, xToolBase& started) {
    // The cast is unchecked: pages that use this function have to name a tool derived from
    // MarginLinesTool.
    auto& tool = static_cast<MarginLinesTool&>(started);
    constexpr double Around = 5;
    const TelescopicShape shape = BarWorkflow::TakeJaw(workflow, jaw).telescopic;
    MarginLinesTool::Lines lines;
    std::vector<ml::vec3f> all;
    // One line for each bar, in the order of the bars, since the drawn lines go back to SetMargins
    // as a whole. All their points together decide what the view shows.
    for (std::size_t bar = 0; bar < shape.Count(); ++bar) {
        lines.push_back(shape.At(bar).margin);
        all.insert(all.end(), lines.back().begin(), lines.back().end());
    }
    LookAt(all, Around);
    tool.SetLines(lines);
    tool.Drawn = [&workflow, jaw](const MarginLinesTool::Lines& drawn) {
        Reshape(workflow, jaw, QObject::tr("Margin Line"), [&](TelescopicShape& own) { own.SetMargins(drawn); });
    };
}

/// While the bars are there already.
void StartManagedMargins(xReconstruction& workflow, int jaw, xToolBase& started) {
    auto& tool = static_cast<xSplitBarMarginLineWidget&>(started);
    tool.EditOnly();
    // Reads the lines from the plan again, so what was drawn but not kept is dropped.
    tool.Discarded = [&workflow, &tool, jaw] { StartMarginLine(workflow, jaw, tool); };
    StartMarginLine(workflow, jaw, tool);
}

/// Which one of several bars is shaped.
OfStudy<std::size_t> shaped;

// Brings the index back into range after it was counted up or bars were removed: with 3 bars, 3
// becomes 0. The divisor is at least 1, as a remainder by zero is undefined. The bar is returned
// as a copy, so changing it doesn't change the plan.
OneBar Shaped(const TelescopicShape& shape) {
    *shaped %= std::max<std::size_t>(1, shape.Count());
    return shape.At(*shaped);
}

void StartInsertDirection(xReconstruction& workflow, int jaw, xToolBase& started) {
    using Tool = xTelescopicBarInsertDirectionWidget;
    auto& tool = static_cast<Tool&>(started);
    const BarDesign design = BarWorkflow::TakeJaw(workflow, jaw);
    const OneBar plan = Shaped(design.telescopic);
    // One denture goes over all telescopic bars. Split bars have ways of their own.
    const std::size_t together = design.isSplit ? 1 : design.telescopic.Count();
    tool.SetDirection(ml::vec3d(plan.axis));
    tool.Params().SetHeightEmit(plan.params.Height, false);
    // A top normal of zero length means that the top follows the insert direction; any other
    // length gives the top a plane of its own.
    tool.Params().SetFollowInsertDirEmit(length(plan.topNormal) == 0, false);
    tool.Params().SetEditNextBarVisible(design.isSplit && design.telescopic.Count() > 1);
    tool.Params().EditNextBar.InvokeCallback = [&workflow, &tool, jaw] {
        tool.dispatch([&workflow, jaw] {
            // May run past the last bar, as Shaped wraps it when the tool starts again. The work
            // is dispatched because starting again replaces the tool whose button is being
            // handled.
            ++*shaped;
            StartAgain<Tool>(workflow, jaw, StartInsertDirection);
        });
    };
    const auto reshape = [&workflow, &tool, jaw, together](const ml::vec3f& axis, const ml::vec3f& top) {
        // Height is read when the change is asked for, not when the dispatched work runs. Callers
        // that alter it have to do so before they call reshape.
        tool.dispatch([=, &workflow, height = tool.Params().Height.Value] {
            Reshape(workflow, jaw, QObject::tr("Insert Direction"), [&](TelescopicShape& shape) {
                for (std::size_t i = 0; i < together; ++i) {
                    // Starts at the shaped bar and wraps around: with 3 bars that share a
                    // direction and index 1, the order is 1, 2, 0. For split bars the loop runs
                    // once, for the shaped bar.
                    OneBar& bar = shape.At((*shaped + i) % shape.Count());
                    bar.axis = normalized(axis);
                    bar.params.Height = height;
                    bar.topNormal = top;
                    // Comes after axis, height and normal, because the top is found from the bar
                    // that holds them.
                    bar.top = bars::FindTop(bar);
                    // The curves were made for the former direction and height. Once they are
                    // empty, new ones are derived from the plan.
                    bar.curves.clear();
                }
            });
            StartAgain<Tool>(workflow, jaw, StartInsertDirection);
        });
    };
    // Turning the direction or changing the height keeps the top's own normal.
    const auto change = [&tool, reshape, top = plan.topNormal] { reshape(ml::vec3f(tool.GetDirection()), top); };
    if (length(plan.topNormal) > 0) {
        constexpr float Beyond = 2;
        float radius = 0;
        // The disc reaches 2 beyond the margin point farthest from the top's middle: if that one
        // is 6.5 away, the radius becomes 8.5.
        for (const ml::vec3f& p : plan.margin) radius = std::max(radius, distance(p, bars::FindTop(plan)));
        tool.Top().SetPlanes({{bars::FindTop(plan), plan.topNormal, radius + Beyond, 0}}, plan.axis, {});
    }
    tool.Top().Changed = [&tool, reshape, plan](const std::vector<abutments::FlatTop>& planes) {
        // Moving the plane along the axis changes the height by the same amount: from a height of
        // 4, a plane moved up by 0.5 gives 4.5, within the parameter's limits. Sideways movement
        // adds nothing, as the product counts only the part along the axis.
        const float higher = dot(planes.front().origin - bars::FindTop(plan), plan.axis);
        const auto& height = tool.Params().Height;
        tool.Params().SetHeightEmit(std::clamp(plan.params.Height + higher, height.Min, height.Max), false);
        reshape(plan.axis, planes.front().normal);
    };
    tool.Params().FollowInsertDir.ChangedCallback = [reshape, axis = plan.axis](bool follows, bool) {
        // Switching to a top of its own begins with the axis as its normal, so it lies as before
        // until the user tilts it.
        reshape(axis, follows ? ml::vec3f() : axis);
    };
    tool.Params().TopFromView.InvokeCallback = [&tool, reshape, axis = plan.axis] {
        // The tool's direction serves here to read the view. It becomes the top's normal, while
        // the bar keeps its axis; the restarted tool then shows the planned direction again.
        tool.SetInsertDirectionFromView();
        reshape(axis, normalized(ml::vec3f(tool.GetDirection())));
    };
    tool.Dragged = change;
    tool.Params().FromView.InvokeCallback = [&tool, change] {
        tool.SetInsertDirectionFromView();
        change();
    };
    tool.Params().Height.ChangedCallback = [change](float, float) { change(); };
}

void ShowBar(xTelescopicBarWidget& tool, const TelescopicShape& shape) {
    const OneBar plan = Shaped(shape);
    tool.Params().Show(plan.params);
    tool.Params().SetShrinkValueEmit(plan.shrink, false);
    // A plan without curves gets starting ones derived from its parameters. If that fails, the
    // parameters are shown but no rings are set.
    const auto curves = plan.curves.empty() ? bars::StartCurves(plan) : Result<abutments::Rings>(plan.curves);
    if (!curves) return;
    tool.SetRings(*curves, plan.axis, 1, curves->size() - 1);  // the margin has its own step
}

/// The first curve that the user has moved: the others follow it.
abutments::Rings Follow(const bars::TelescopicPlan& plan, abutments::Rings curves) {
    const auto before = plan.curves.empty() ? bars::StartCurves(plan) : Result<abutments::Rings>(plan.curves);
    // Rings with different numbers of points can't be compared one by one, so the curves are then
    // returned as they came.
    if (!before || before->front().size() != curves.front().size()) return curves;
    // Index of the first ring that differs from the plan: if the third of 4 was dragged, it is 2,
    // and KeepTaper adjusts the curves from that one. When none differs, the number of rings is
    // passed on.
    const auto moved = std::ranges::mismatch(*before, curves).in1 - before->begin();
    bars::KeepTaper(plan, curves, static_cast<std::size_t>(moved));
    return curves;
}

void StartTelescopicBar(xReconstruction& workflow, int jaw, xToolBase& started) {
    using Tool = xTelescopicBarWidget;
    auto& tool = static_cast<Tool&>(started);
    const BarDesign design = BarWorkflow::TakeJaw(workflow, jaw);
    // A reference into the local design. The callbacks below that name it capture a copy, so they
    // can outlive this function.
    const TelescopicShape& shape = design.telescopic;
    tool.Params().SetEditNextBarVisible(shape.Count() > 1);
    tool.Params().SetShrinkValueVisible(design.isSplit);
    tool.FollowLine();
    ShowBar(tool, shape);
    // The tool keeps its object and just shows the next bar's values and rings, so it needn't
    // start again.
    tool.Params().EditNextBar.InvokeCallback = [&tool, shape] {
        ++*shaped;
        ShowBar(tool, shape);
    };
    // Gives a preview while the user drags: the body is made from a copy of the plan and nothing
    // is stored. The index is read at each call, so the preview follows a switch to another bar.
    // Null when no body can be made.
    tool.Follow = [shape](const abutments::Rings& curves) -> xPolyDataPtr {
        bars::TelescopicPlan plan = shape.At(*shaped);
        plan.curves = Follow(plan, curves);
        auto body = bars::MakeTelescopicBar(plan, nullptr);
        return body ? std::move(*body) : nullptr;
    };
    tool.Keep = [&workflow, jaw](const abutments::Rings& curves) {
        // Follow runs again on the plan as it stands, so the stored curves have the same taper as
        // the preview.
        Reshape(workflow, jaw, QObject::tr("Telescopic Bar"),
                [&](TelescopicShape& own) { own.At(*shaped).curves = Follow(own.At(*shaped), curves); });
        StartAgain<Tool>(workflow, jaw, StartTelescopicBar);
    };
    tool.Params().Apply.InvokeCallback = [&workflow, &tool, jaw] {
        tool.dispatch([&workflow, &tool, jaw] {
            Reshape(workflow, jaw, QObject::tr("Telescopic Bar"), [&](TelescopicShape& plan) {
                OneBar& bar = plan.At(*shaped);
                // The present parameters are passed in as the base for those that the tool gives
                // back. Clearing the curves below then lets the new values shape the bar, in place
                // of rings that the user moved before.
                bar.params = tool.Params().Get(bar.params);
                bar.shrink = tool.Params().ShrinkValue.Value;
                bar.curves.clear();
            });
            StartAgain<Tool>(workflow, jaw, StartTelescopicBar);
        });
    };
}

void StartDirection(xReconstruction& workflow, int jaw, xToolBase& started) {
    auto& tool = static_cast<xOverdentureDirectionWidget&>(started);
    // The workflow holds designs for several jaws; the one for this jaw sets the direction. A
    // blockout direction of zero length means that none was chosen, and the design's up direction
    // is shown.
    for (const auto& design : workflow.Take()) {
        const auto& own = static_cast<const OverdentureDesign&>(*design);
        const ml::vec3d& chosen = own.blockout.UndercutDir;
        if (own.jaw == jaw) tool.SetDirection(length(chosen) > 0 ? chosen : own.up);
    }
    tool.Dragged = [&workflow, &tool, jaw] {
        // The direction is copied when the drag is reported, so the later work doesn't depend on
        // the tool.
        tool.dispatch([&workflow, jaw, direction = tool.GetDirection()] {
            const auto turn = Workflow<OverdentureDesign>::Any([=](OverdentureDesign& design, Job&) -> Status {
                // Designs of other jaws pass through unchanged and still count as a success.
                if (design.jaw == jaw) design.blockout.UndercutDir = direction;
                return {};
            });
            const QString what = QObject::tr("Overdenture Direction");
            Succeeded(workflow.Change(what, {turn}), what);
        });
    };
}

}  // namespace

void RegisterBarPartPanels() {
    RegisterMeshTool<xTelescopicBarMarginLineWidget>();
    RegisterMeshTool<xTelescopicBarInsertDirectionWidget>();
    RegisterMeshTool<xTelescopicBarWidget>();
    // Makes a page's object finder from a role. It is asked with the workflow and jaw of the
    // moment, so a page gets the present body and not one known at registration.
    const auto find = [](const Role& role) {
        return [role](const xReconstruction& workflow, int jaw) -> xVisualObject* {
            return workflow.Find({role, 0}, jaw);
        };
    };
    const QString nothing = QObject::tr("There is no bar any more.");
    RegisterToolPage("TelescopicBarMarginLine", {.tool = xTelescopicBarMarginLineWidget::Kind,
                                                 .object = find(Roles::Model),
                                                 .nothing = QObject::tr("There is no scan of the jaw any more."),
                                                 .started = StartMarginLine});
    RegisterMeshTool<xSplitBarMarginLineWidget>();
    // Two pages share one tool and differ in how it starts: the first draws the lines, the second
    // edits those of bars that exist and can discard the changes.
    for (const auto& [panel, start] :
         {std::pair("SplitBarMargins", &StartMarginLine), {"ManagedBarMargins", &StartManagedMargins}})
        RegisterToolPage(panel, {.tool = xSplitBarMarginLineWidget::Kind,
                                 .object = find(Roles::Model),
                                 .nothing = QObject::tr("There is no scan of the jaw any more."),
                                 .started = start});
    RegisterMeshTool<xOverdentureDirectionWidget>();
    RegisterToolPage("OverdentureDirection", {.tool = xOverdentureDirectionWidget::Kind,
                                              .object = find(Roles::Model),
                                              .nothing = QObject::tr("There is no scan of the jaw any more."),
                                              .started = StartDirection});
    // This page and the next one work on the bar's body instead of the scan, so they need a bar
    // that was made before and tell the user when there is none.
    RegisterToolPage("TelescopicBarInsertDirection", {.tool = xTelescopicBarInsertDirectionWidget::Kind,
                                                      .object = find(BarRoles::Bar),
                                                      .nothing = nothing,
                                                      .started = StartInsertDirection});
    RegisterToolPage("TelescopicBarShape", {.tool = xTelescopicBarWidget::Kind,
                                            .object = find(BarRoles::Bar),
                                            .nothing = nothing,
                                            .started = StartTelescopicBar});
    RegisterMeshTool<xBarLocatorsWidget>();
    RegisterMeshTool<xBarScrewSeatsWidget>();
    RegisterMeshTool<xBarLocatorMarginLinesWidget>();
    RegisterCrownPanel<BarAttachmentsPanel>("BarAttachments");
    // One panel class serves both pages; the kind passed here tells it which parts it places.
    RegisterCrownPanel<PlacingPanel>("BarLocators", BarPart::Kind::Locator);
    RegisterCrownPanel<PlacingPanel>("BarScrewSeats", BarPart::Kind::Screw);
    RegisterCrownPanel<BarSlotsPanel>("BarSlots");
    RegisterCrownPanel<BarSeatsPanel>("BarParametricScrewSeats");
    RegisterCrownPanel<LocatorMarginsPanel>("BarLocatorMarginLines");
    RegisterCrownPanel<BarSpacersPanel>("BarSpacers");
}
