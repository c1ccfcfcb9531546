/*
 * Paints areas on one scan at a time and cuts painted areas out of a mesh. Open chooses the jaw,
 * hides the other objects and puts a new brush on the scan. Keep copies the brush's values into
 * m_areas and reports them, after a stroke, a cleared brush or a switched tooth. A Shift click
 * leads to SwitchTooth, which has FindTeeth label the scan's points first. In the arrays 0 is the
 * lower jaw and 1 the upper.
 */
#include "VexelCAD/tools/articulator/xArticulatorExclusionAreasWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/views/xViewWidget.h"
#include "ai/scans/FindScanTeeth.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

xArticulatorExclusionAreasWidget::xArticulatorExclusionAreasWidget() : xWidget(false) {
    Bind(m_params.Mandible, [this] { Open(0); });
    Bind(m_params.Maxilla, [this] { Open(1); });
    Bind(m_params.Clear, [this] {
        if (m_brush) m_brush->ClearSelection();
        Keep();
    });
    m_params.ToolSize.ChangedCallback = [this](float now, float) {
        // The brush gets half of the slider's value, 2.5 for 5 mm. Open hands it over in the same
        // way, and the two have to agree.
        if (m_brush) m_brush->SetToolSize(now / 2);
    };
    SetHint(
        QObject::tr("Paint what doesn't count when the jaws meet. With Control held the brush wipes. SHIFT + click "
                    "takes a whole tooth, or gives it back."));
}

void xArticulatorExclusionAreasWidget::Begin(const std::array<int, 2>& scans, const Areas& areas) {
    m_scans = scans;
    m_areas = areas;
    Open(0);
}

/// Whatever else is to be seen would cover the teeth.
void xArticulatorExclusionAreasWidget::Open(std::size_t jaw) {
    xMeshLabel* const scan = m_document->GetMeshLabelById(m_scans[jaw]);
    // Leaves before anything is changed, so the jaw that was open stays open when the other has no
    // scan.
    if (!scan) return;
    m_jaw = jaw;
    m_params.SetMandibleState(jaw == 0);
    m_params.SetMaxillaState(jaw == 1);
    // The parts own the brush; the pointer is emptied in the same step, so it doesn't outlive what
    // it points to.
    if (m_brush) m_parts.Remove(std::exchange(m_brush, nullptr));
    // Has to come before the loop: this gives the objects back their looks, among them the scan to
    // be opened, which was hidden while the other jaw was open. The loop takes visible objects
    // only and would miss those still hidden.
    m_hidden.clear();
    for (const auto& object : m_document->GetVisualObjects())
        if (object.get() != scan && object->GetVisibility())
            m_hidden.push_back(std::make_unique<BorrowedLook>(object.get(), HideObject));
    m_brush = m_parts.Own(std::make_unique<xAreaSelectionWidget>(scan, this, TAreaSelectionMode::Brush));
    m_brush->SetToolSize(m_params.ToolSize.Value / 2);
    // Values fit only when there is one for each point. Otherwise, as with no areas or a replaced
    // scan, the brush starts without them.
    if (static_cast<vtkIdType>(m_areas[jaw].size()) == scan->GetMesh()->GetNumberOfPoints())
        m_brush->SetScalars(m_areas[jaw]);
    xDocument::GetDocumentState()->SceneRepaint();
    auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    if (!view) return;
    // The lower teeth are looked at from above, the upper ones from below.
    view->SetViewOrientation(jaw ? TViewOrientation::Bottom : TViewOrientation::Top);
    xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
}

// Makes sure that the open jaw has a label for each point. False means that there are none to use,
// and the caller has to stop.
bool xArticulatorExclusionAreasWidget::FindTeeth(xPolyData& scan) {
    ToothLabels& teeth = m_teeth[m_jaw];
    // The segmentation is slow, so its labels are kept for each jaw and made again only when the
    // number of points differs.
    if (teeth.size() == scan.Points().size()) return true;
    auto found =
        RunWithProgress(QObject::tr("Tooth segmentation..."), [&, upper = m_jaw == 1](Job& job) -> Result<ToothLabels> {
            // First comes a place for each tooth, then these places serve as marks from which the
            // points are labelled. An error in any step ends the job and is passed on.
            const auto places =
                ai::FindScanTeeth({scan.Points(), scan.Triangles()}, upper ? ai::Jaw::Upper : ai::Jaw::Lower,
                                  ai::Models::OfProgram(), job);
            if (!places) return tl::unexpected(places.error());
            const auto separation = ToothSeparation::Make(&scan, job);
            if (!separation) return tl::unexpected(separation.error());
            std::vector<ToothMark> marks;
            for (const auto& [tooth, place] : *places) marks.push_back({tooth, place});
            return separation->Separate(marks, job);
        });
    if (!Succeeded(found, GetLabel())) return false;
    teeth = std::move(*found);
    return true;
}

void xArticulatorExclusionAreasWidget::SwitchTooth(const ml::vec3d& place) {
    const xMeshLabel* const scan = m_document->GetMeshLabelById(m_scans[m_jaw]);
    if (!scan || !m_brush || !FindTeeth(*scan->GetMesh())) return;
    ml::vec3f own;
    // The click is in world coordinates, the points are in the scan's own, so the place is taken
    // back before distances are compared.
    scan->GetInverseTransform()->TransformPoint(ml::vec3f(place).data(), own.data());
    const auto points = scan->GetMesh()->Points();
    const auto nearest = std::ranges::min_element(points, {}, [&](const ml::vec3f& p) { return distance(p, own); });
    const ToothLabels& teeth = m_teeth[m_jaw];
    const std::size_t clicked = nearest - points.begin();
    // Label 0 belongs to no tooth, so a click on the gum changes nothing.
    if (!teeth[clicked]) return;
    std::vector<float> painted = m_brush->GetScalars();
    // Points for which the brush has no value yet count as unpainted, which is 1.
    painted.resize(points.size(), 1);
    // The clicked point decides for the whole tooth: if it is painted, the tooth is wiped, even
    // where only part of it was painted.
    const float value = painted[clicked] < 0 ? 1 : -1;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (teeth[i] == teeth[clicked]) painted[i] = value;
    m_brush->SetScalars(std::move(painted));
    Keep();
}

bool xArticulatorExclusionAreasWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (keys != TModifierKeys::Shift || !view->IsViewMode3D()) return xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    const xMeshLabel* const scan = m_document->GetMeshLabelById(m_scans[m_jaw]);
    ml::vec3d place;
    // SwitchTooth may run the segmentation with its progress display, so it is dispatched instead
    // of being called within the mouse event.
    if (scan && view->Pick(x, y, {scan->GetActor()}, place)) dispatch([this, place] { SwitchTooth(place); });
    // The press is used up even when it misses the scan, so that Shift in the 3D view doesn't
    // begin a stroke of the brush.
    return true;
}

bool xArticulatorExclusionAreasWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const bool used = xWidget::OnMouseLeftEndDrag(x, y, keys, view);
    if (used) Keep();
    return used;
}

void xArticulatorExclusionAreasWidget::Keep() {
    if (!m_brush) return;
    // A selection that isn't valid is stored as an empty list, which stands for nothing painted.
    m_areas[m_jaw] = m_brush->IsSelectionValid() ? m_brush->GetScalars() : std::vector<float>();
    if (Changed) Changed(m_areas);
}

// Returns the given mesh itself when there is nothing to leave out, otherwise a new one, so
// callers may share the result with the scan.
std::shared_ptr<xPolyData> xArticulatorExclusionAreasWidget::WhatCounts(std::shared_ptr<xPolyData> scan,
                                                                        const std::vector<float>& painted) {
    // Areas of a scan that was replaced mean nothing on the new one.
    if (!scan || painted.empty() || static_cast<vtkIdType>(painted.size()) != scan->GetNumberOfPoints()) return scan;
    std::vector<int> counts;
    // Values below 0 are painted: 1, -1, 0 becomes 1, 0, 1, and the points with 1 are extracted.
    for (const float value : painted) counts.push_back(value >= 0);
    xPolyDataPtr left = MakePolyData();
    xMeshLibrary::ExtractMeshFromMask(scan.get(), left.get(), counts.data(), 1);
    return left;
}
