/*
 * Sets up two views for marking places in pairs, one with a copy of the object and one with the
 * other object, and moves the object in the end. OnStarted lays out the views and then has the
 * derived tool choose the other object. GetMarks brings both sets of marks into the world, and
 * MoveObject applies a matrix made from them as a single undo step. The destructor takes the copy
 * out of its view and restores the layout.
 */
#include "VexelCAD/tools/registration/MatchingWidget.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/views/xViewLayout.h"

using ml::vec3f;

MatchingWidget::MatchingWidget(xMeshLabel* object)
    : xMeshEditWidget(object), m_stand(object, -1, true, RenderInView), m_pairs(this) {
    m_stand.SetVisibility(true, false);
    m_stand.SetOpacity(1, false);
    m_parts.Add(m_stand, m_pairs);
}

MatchingWidget::~MatchingWidget() {
    m_stand.UndoRender();
    m_layout.Restore();
    if (xScene* const scene = xDocumentContext::Get().scene) scene->SceneReset(1, TViewMode::View3D);
}

void MatchingWidget::OnStarted() {
    ShowTwoViews();
    ChooseOther();
}

void MatchingWidget::ShowTwoViews() {
    // The copy leaves the view it is drawn in before its view mode changes.
    m_stand.UndoRender();
    m_stand.SetViewMode(TViewMode::Registration3D);
    m_layout.Apply(TViewLayout(IsUnderPanel() ? xViewLayouts::RegistrationAtPanel : xViewLayouts::Registration),
                   {{TViewMode::Registration3D, TViewMode::View3D}});
}

void MatchingWidget::ShowOneView() {
    // Before the layout is restored, since that takes away the view the copy is drawn in.
    m_stand.UndoRender();
    m_layout.Restore();
}

xViewWidget* MatchingWidget::GetStandView() const {
    const auto* const all = dynamic_cast<const xViewLayout*>(xDocument::GetViewLayout().get());
    return all ? all->GetViewWidget(TViewMode::Registration3D) : nullptr;
}

void MatchingWidget::ShowOnly(const xVisualObject* shown) {
    // The old looks go before new ones are taken, so no object is borrowed twice at a time.
    m_looks.clear();
    for (const auto& object : m_document->GetVisualObjects())
        m_looks.push_back(std::make_unique<BorrowedLook>(object.get(), [shown](xVisualObject& one) {
            // Compared by address; with a null `shown` every object is hidden.
            if (&one != shown) return HideObject(one);
            one.SetVisibility(true, false);
            one.SetOpacity(1, false);
        }));
}

MatchingWidget::Marks MatchingWidget::GetMarks(const xMeshLabel& other) const {
    Marks marks;
    for (std::size_t i = 0; i < m_pairs.Count(); ++i) {
        // Right holds the marks on the object and Left those on the other one; the same index
        // makes a pair.
        marks.From.push_back(ToWorld(m_pairs.Get(PointPairs::Right)[i]));
        // Kept in the other object's own frame, so `other` has to be the one that was marked.
        const vec3f& own = m_pairs.Get(PointPairs::Left)[i];
        other.GetTransform()->TransformPoint(own.data(), marks.To.emplace_back().data());
    }
    return marks;
}

void MatchingWidget::MoveObject(vtkMatrix4x4* move) {
    xUndoManager& history = *xDocument::GetUndoManager();
    // Lives to the end of the method, so both entries below belong to one step.
    const xUndoStep step(&history, GetLabel());
    history.Add(m_object,
                std::make_unique<xVisualObjectNumberUndo>(m_object, xVisualObjectNumberUndo::Property::Matched, 1));
    // Added before the matrix is applied, so that undo gets the old transform.
    history.Add(m_object, std::make_unique<xVisualObjectTransformUndo>(m_object));
    m_object->AppendMatrix(move, TMatrixAppendMode::After);
}
