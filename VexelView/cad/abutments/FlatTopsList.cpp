/*
 * Keeps the list of planes in the panel and the handles in the view in line with the planes of the
 * plan. Events from both are dispatched and end in Set, which passes a changed plan on as a step
 * of undo, or in Choose, which changes no plan. Show then fills list and handles anew from the
 * plan. Which plane is chosen and which are hidden is held per study outside the object, so it
 * outlasts the panel.
 */
#include "VexelView/cad/abutments/FlatTopsList.h"

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelView/cad/abutments/AbutmentParams.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/settings/xIni.h"

using abutments::FlatTop;

namespace {

/// An undo makes the panel anew, and the user goes on where he was.
OfStudy<int> chosenPlane(-1);
// Held by value, not by index, so removing one plane doesn't shift the others. A plane that is
// moved no longer equals its entry and is shown again.
OfStudy<std::vector<FlatTop>> hiddenPlanes;

}  // namespace

FlatTopsList::FlatTopsList(xCrownBridgeAbutmentsParams& params, Access access)
    : m_params(params),
      m_access(std::move(access)),
      m_withList(ReadIntegerSetting("Custom", "FLAT_TOPS_SELECTION_ON", 0) == 1) {
    const auto bind = [this](params::Button& button, std::function<void()> act) {
        button.InvokeCallback = [this, act = std::move(act)] { dispatch(act); };
    };
    m_params.FlatTop.ChangedCallback = [this](bool on, bool) {
        dispatch([this, on] {
            abutments::Plan plan = m_access.plan();
            plan.params.FlatTop = on;
            m_access.change(QObject::tr("Flat Top"), plan);
        });
    };
    bind(m_params.Add, [this] { Add(); });
    // Show brings the chosen plane to -1 once the list is empty.
    bind(m_params.RemoveAll, [this] { Set(QObject::tr("Remove All Planes"), {}); });
    bind(m_params.RedrawSelectedFlatTop, [this] {
        m_params.SetRedrawSelectedFlatTopState(!m_params.RedrawSelectedFlatTop.State);
        Show(FindStepTool<xShrinkingAbutmentsWidget>());
    });
    m_params.FlatTops.RowVisibilityControls = m_params.FlatTops.RowRemoveControls = true;
    m_params.FlatTops.VisibleIconPath = "visibility_a";
    m_params.FlatTops.HiddenIconPath = "visibility_b";
    m_params.FlatTops.RemoveIconPath = "ik_removeSelected";
    m_params.FlatTops.ChangedCallback = [this](int row, int) { dispatch([this, row] { Choose(row); }); };
    m_params.FlatTops.VisibilityToggleCallback = [this](int row) {
        dispatch([this, row] {
            const std::vector<FlatTop> planes = m_access.plan().flatTops;
            if (row < 0 || row >= static_cast<int>(planes.size())) return;
            // Erasing nothing means that the plane was visible, so now it is hidden; otherwise the
            // erasing has already made it visible.
            if (std::erase(*hiddenPlanes, planes[row]) == 0) hiddenPlanes->push_back(planes[row]);
            Choose(row);
        });
    };
    m_params.FlatTops.RemoveCallback = [this](int row) { dispatch([this, row] { Remove(row); }); };
}

void FlatTopsList::Add() {
    std::vector<FlatTop> planes = m_access.plan().flatTops;
    // Moved back along its normal until no plane equals it: with planes at heights 5 and 4.5
    // facing up, a start at 5 ends at 4.
    FlatTop top = m_access.start();
    constexpr float Apart = 0.5f;  // so that both can be seen
    while (std::ranges::count(planes, top)) top.origin -= top.normal * Apart;
    // The new plane is chosen before Set, because the change leads to Show, which marks the chosen
    // one.
    planes.push_back(top);
    *chosenPlane = static_cast<int>(planes.size()) - 1;
    Set(QObject::tr("Flat Plane"), std::move(planes));
}

void FlatTopsList::Set(const QString& what, std::vector<FlatTop> planes) {
    abutments::Plan plan = m_access.plan();
    plan.flatTops = std::move(planes);
    m_access.change(what, plan);
}

void FlatTopsList::Remove(int plane) {
    std::vector<FlatTop> planes = m_access.plan().flatTops;
    if (plane < 0 || plane >= static_cast<int>(planes.size())) return;
    planes.erase(planes.begin() + plane);
    // Redrawing ends, since after the removal the chosen index may stand for another plane. The
    // index itself is left to Show: of 3 planes with the last chosen and removed, it goes from 2
    // to 1.
    m_params.SetRedrawSelectedFlatTopState(false);
    Set(QObject::tr("Remove Plane"), std::move(planes));
}

void FlatTopsList::Choose(int plane) {
    *chosenPlane = plane;
    Show(FindStepTool<xShrinkingAbutmentsWidget>());
}

void FlatTopsList::Show(xShrinkingAbutmentsWidget* tool) {
    if (!tool) return;
    const abutments::Plan plan = m_access.plan();
    // Switched off, the planes stay in the plan but count as none here, so they are back when the
    // switch is on again.
    const int count = plan.params.FlatTop ? static_cast<int>(plan.flatTops.size()) : 0;
    // Anything out of range becomes the last plane, or -1 when there is none.
    if (*chosenPlane < 0 || *chosenPlane >= count) *chosenPlane = count - 1;
    // One entry for each plane of the plan, even while they are switched off, so the rows below
    // stay within it.
    std::vector<bool> hidden;
    for (const FlatTop& plane : plan.flatTops) hidden.push_back(std::ranges::count(*hiddenPlanes, plane) > 0);
    ShowHandles(*tool, plan, hidden);

    m_params.SetRemoveAllEnable(count > 0);
    m_params.SetFlatTopsVisible(m_withList && count > 0);
    m_params.SetRedrawSelectedFlatTopVisible(m_withList && count > 0);
    m_params.SetRedrawSelectedFlatTopEnable(*chosenPlane >= 0);
    std::vector<int> rows(count);
    std::vector<QString> names;
    std::vector<bool> shown;
    for (int i = 0; i < count; ++i) {
        rows[i] = i;
        names.push_back(QObject::tr("Flat Top") + ' ' + QString::number(i + 1));
        shown.push_back(!hidden[i]);
    }
    m_params.SetFlatTopsItems(rows, names);
    // Visibility and selection are set as plain fields, so the single notice at the end has to
    // come after them.
    m_params.FlatTops.ItemVisibility = shown;
    m_params.FlatTops.Selected = *chosenPlane;
    m_params.NotifyFlatTopsAllChanged();
}

void FlatTopsList::ShowHandles(xShrinkingAbutmentsWidget& tool, const abutments::Plan& plan,
                               const std::vector<bool>& hidden) {
    FlatTopHandles& handles = tool.GetPlanes();
    handles.SetPlanes(plan.params.FlatTop ? plan.flatTops : std::vector<FlatTop>(), plan.direction, hidden);
    if (plan.params.Shape == TAbutmentShape::Angular)
        handles.SetRotation(abutments::Sample(plan.profile.controls.back()), plan.params.ShapeRotation);
    const bool redraws = m_params.RedrawSelectedFlatTop.State;
    // -1 means that no plane is being redrawn.
    handles.SetRedrawn(redraws ? *chosenPlane : -1);
    // The name of the undo step depends on the mode at the time of Show; the button that toggles
    // the mode calls Show, which sets this anew.
    handles.Changed = [this, redraws](const std::vector<FlatTop>& planes) {
        dispatch([=, this] { Set(redraws ? QObject::tr("Redraw Flat Plane") : QObject::tr("Flat Plane"), planes); });
    };
    handles.Removed = [this](int plane) { dispatch([this, plane] { Remove(plane); }); };
    // A negative index is ignored, so the list keeps its chosen plane.
    handles.Chosen = [this](int plane) {
        if (plane >= 0) dispatch([this, plane] { Choose(plane); });
    };
    handles.Turned = [this](float degrees) {
        dispatch([this, degrees] {
            abutments::Plan turned = m_access.plan();
            turned.params.ShapeRotation = degrees;
            m_access.change(QObject::tr("Shape Rotation"), turned);
        });
    };
}
