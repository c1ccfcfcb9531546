/*
 * Draws an arrow with a tooth label for each die, and turns the die's way out when the arrow is
 * dragged. SetDies stores the dies and draws them; a press looks for an arrow under the mouse,
 * moves change that die's direction and redraw everything, and the release hands the direction to
 * Turned. In between, m_held is an index into m_dies. Mouse events that concern no arrow go to the
 * base class.
 */
#include "VexelCAD/tools/models/xStumpDiesWidget.h"

#include <vtkAppendPolyData.h>
#include <vtkConeSource.h>
#include <vtkProperty.h>

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

namespace {

/// Above the margin, in mm: where the arrow begins, its head, and its end, which the mouse drags.
constexpr double Begin = 7, Head = 11, End = 14;

}  // namespace

xStumpDiesWidget::xStumpDiesWidget(xMeshLabel*) : xWidget(false) {
    // Seen along its way, an arrow would get hardly any light.
    m_actors.Add(m_arrows, xColor(0.22f, 0.87f, 0.13f))->GetProperty()->SetAmbient(0.6);
    m_parts.Add(m_actors, m_labels, m_clips);
}

void xStumpDiesWidget::SetDies(std::vector<Die> dies) {
    m_dies = std::move(dies);
    // The index belongs to the old list and could point past the end of the new one.
    m_held.reset();
    Draw();
}

void xStumpDiesWidget::Draw() {
    vtkNew<vtkAppendPolyData> arrows;
    std::vector<ToolLabels::Label> labels;
    for (const Die& die : m_dies) {
        vtkNew<vtkPolyData> shaft;
        shapes::SetTube(shaft, {ml::vec3f(die.middle + die.out * Begin), ml::vec3f(die.middle + die.out * Head)}, false,
                        0.3);
        vtkNew<vtkConeSource> head;
        // A cone source is centred at half its height: 12.5 mm up, with a height of 3, it spans 11
        // to 14 and so meets the shaft's end.
        const vec3d middle = die.middle + die.out * ((Head + End) / 2);
        head->SetCenter(middle.x, middle.y, middle.z);
        head->SetDirection(die.out.x, die.out.y, die.out.z);
        head->SetHeight(End - Head);
        head->SetRadius(0.9);
        head->SetResolution(32);
        // The output is handed on as plain data, not as a pipeline connection, so the cone must be
        // computed first.
        head->Update();
        arrows->AddInputData(shaft);
        arrows->AddInputData(head->GetOutput());
        labels.push_back({ToothText(die.tooth), die.middle + die.out * (End + 1)});
    }
    shapes::Join(m_arrows, arrows);
    m_labels.Show(labels);
    xDocument::GetDocumentState()->SceneRefresh();
}

// The first arrow within reach wins, not the nearest. Reach is 10 pixels times the pixel ratio, so
// 20 at a ratio of 2.
std::optional<std::size_t> xStumpDiesWidget::Find(int x, int y, const xViewWidget* view) const {
    for (std::size_t i = 0; i < m_dies.size(); ++i) {
        const auto at = [&](double above) { return view->WorldToDisplay(m_dies[i].middle + m_dies[i].out * above); };
        if (DisplayDistance(at(Begin), at(End), x, y) < 10 * view->GetPixelRatio()) return i;
    }
    return {};
}

bool xStumpDiesWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_held = view->IsViewMode3D() ? Find(x, y, view) : std::nullopt;
    m_moved = false;
    return m_held || xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
}

/// The arrow's end stays as far from the margin, on the side from which it is looked at.
bool xStumpDiesWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!m_held) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    Die& die = m_dies[*m_held];
    const vec3d sight = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    vec3d aside = view->DisplayToWorld(x, y, &die.middle) - die.middle;
    aside -= sight * dot(aside, sight);
    const double far = std::min(length(aside) / End, 1.);
    // Far is the sine of the angle between the arrow and the line of sight. With the mouse 7 mm
    // aside it is 0.5, which leaves 0.866 towards the viewer: a tilt of 30 degrees. From 14 mm on
    // it stays 1, which keeps the root real and lays the arrow flat across the view. At 0 there is
    // no side to normalize, and the arrow points straight at the viewer.
    die.out = normalized((length(aside) > 0 ? normalized(aside) * far : vec3d()) - sight * std::sqrt(1 - far * far));
    m_moved = true;
    Draw();
    return true;
}

bool xStumpDiesWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_held) return xWidget::OnMouseLeftEndDrag(x, y, keys, view);
    // Copied and released first, because Turned may lead the owner to call SetDies, which replaces
    // the list. A click without a move reports nothing.
    const Die turned = m_dies[*std::exchange(m_held, std::nullopt)];
    if (m_moved && Turned) Turned(turned.tooth, turned.out);
    return true;
}
