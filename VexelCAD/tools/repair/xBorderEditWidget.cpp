/*
 * Keeps a list of the open borders of a mesh in step with a selection widget in which the user
 * picks among them. Detection fills both together, first when the tool starts and again when the
 * object reports a change, and then calls the hooks of the derived tool. A border and its curve in
 * the selection share one index, so the two are only ever replaced together.
 */
#include "VexelCAD/tools/repair/xBorderEditWidget.h"

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/cutting/FillRims.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

xBorderEditWidget::xBorderEditWidget(xMeshLabel* object) : xMeshEditWidget(object) {
    object->RegisterLambda(this, [this] {
        // Changes before the first detection are ignored, as there is nothing to renew. Whether
        // the tool has ended is asked only when the dispatched call runs, since it may end in
        // between.
        if (m_selection)
            dispatch([this] {
                if (!m_ended) DetectBoundary();
            });
    });
}

xBorderEditWidget::~xBorderEditWidget() {
    if (IsObjectAlive()) m_object->UnregisterLambda(this);
}

std::vector<xBorderEditWidget::Border> xBorderEditWidget::FindBorders(xPolyData* mesh) const {
    std::vector<Border> borders;
    const auto rims = FindRims(mesh);
    const auto points = mesh->Points();
    for (int i = 0; i < rims.size(); ++i) {
        Border& border = borders.emplace_back();
        border.points.assign(rims[i].begin(), rims[i].end());
        for (const long long p : border.points) border.line.push_back(ToWorld(points[p]));
        // The modulo adds the edge from the last point back to the first: a square with sides of
        // 10 gets 40, not 30.
        for (std::size_t k = 0; k < border.line.size(); ++k)
            border.length += length(border.line[k] - border.line[(k + 1) % border.line.size()]);
    }
    std::ranges::stable_sort(borders, std::greater(), &Border::length);
    return borders;
}

const xBorderEditWidget::Border* xBorderEditWidget::Nearest(const std::vector<Border>& borders, const Border& to) {
    const Border* nearest = nullptr;
    double least = 1e30;
    constexpr std::size_t Samples = 16;
    // About 16 points are compared, however long the border: 100 points give a step of 6 and 17
    // samples, 10 points give a step of 1 and all 10.
    const std::size_t step = std::max<std::size_t>(1, to.line.size() / Samples);
    for (const Border& border : borders) {
        double sum = 0;
        for (std::size_t i = 0; i < to.line.size(); i += step) {
            float best = 1e30f;
            for (const ml::vec3f& p : border.line) best = std::min(best, distance2(p, to.line[i]));
            sum += std::sqrt(best);
        }
        // On a tie the earlier border stays. The result points into `borders` and is valid only as
        // long as that vector is unchanged.
        if (sum >= least) continue;
        least = sum;
        nearest = &border;
    }
    return nearest;
}

void xBorderEditWidget::DetectBoundary() {
    if (!IsObjectAlive()) return;
    // Empties the list first, so that a failed detection leaves no borders of the old mesh. The
    // hooks below run in that case too and may find none.
    SetBorders({});
    std::vector<Border> borders;
    const Status found = RunWithProgress(QObject::tr("Detect Boundary"),
                                         [&](Job&) -> Status {
                                             borders = FindBorders(m_object->GetMesh());
                                             return {};
                                         },
                                         {.cancelable = false});
    if (Succeeded(found, GetLabel())) SetBorders(std::move(borders));
    OnDetected();
    OnSelectionChanged();
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xBorderEditWidget::SetBorders(std::vector<Border> borders) {
    m_parts.Remove(m_selection);
    m_borders = std::move(borders);
    std::vector<CurvePicker::Curve> curves;
    for (const Border& border : m_borders) curves.push_back(border.line);
    m_selection = m_parts.Own(std::make_unique<xCurveSelectionWidget>(m_object, std::move(curves), GetLabel()), true);
    m_selection->SelectionChanged = [this] { OnSelectionChanged(); };
}

void xBorderEditWidget::End() {
    // Must come before Finish: a detection that the tool's own edit has set off may still be
    // waiting, and it would start the selection over.
    m_ended = true;
    Finish();
}

std::vector<xBorderEditWidget::Border> xBorderEditWidget::SelectedBorders() const {
    std::vector<Border> selected;
    for (std::size_t i = 0; i < m_borders.size(); ++i)
        if (m_selection->IsSelected(static_cast<int>(i))) selected.push_back(m_borders[i]);
    return selected;
}

TWidgetParams xBorderEditWidget::GetParams() {
    return m_selection ? m_selection->GetParams() : TWidgetParams();
}
