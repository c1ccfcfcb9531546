/*
 * Closes the holes whose borders are selected, as often as the user asks while the tool is open.
 * Detection preselects borders, Fill marks their points for the mesh edit, and the destructor
 * joins the undo steps of the fills into one.
 */
#include "VexelCAD/tools/repair/xFillHolesWidget.h"

#include "VexelCAD/document/observers/xUndoManager.h"

xFillHolesWidget::xFillHolesWidget(xMeshLabel* object) : xBorderEditWidget(object) {
    m_remembered.Keep(m_params.FillType, "Fill_Mode");
    m_params.SetFillEnable(false);
    SetHint(QObject::tr("Click borders to choose the holes; green ones are filled."));
    Bind(m_params.Fill, [this] { Fill(); });
}

xFillHolesWidget::~xFillHolesWidget() {
    const auto& history = xDocument::GetUndoManager();
    if (!history || !m_filled) return;
    // The steps of single holes were for the work in the tool.
    history->MergeActiveTool(this);
    // The position counts from one, so the merged step is at last - 1.
    if (const std::size_t last = history->GetCurrentUndoStack(); last > 0) {
        xUndoStack& all = *history->GetList()[last - 1];
        all.SetDescription(QObject::tr("Fill Holes"));
        all.SetUndoEvent(TUndoEvent::Refresh);
    }
}

TWidgetParams xFillHolesWidget::GetParams() {
    TWidgetParams all = xBorderEditWidget::GetParams();
    all.push_back({"Append", &m_params, false, false});
    return all;
}

void xFillHolesWidget::OnDetected() {
    // A single border is most likely where the scan ends, unless the object is nearly closed.
    constexpr double Outer = 30;
    // With lengths 45, 12 and 8 the first border stays unselected; with 20, 12 and 8 all three are
    // selected.
    for (int i = 0; i < GetNumberOfBorders(); ++i) m_selection->Select(i, i > 0 || m_borders[i].length < Outer);
}

void xFillHolesWidget::Fill() {
    const auto mode = static_cast<TFillMode>(m_params.FillType.Selected);
    std::vector<char> marked(m_object->GetMesh()->GetNumberOfPoints(), 0);
    for (const Border& border : SelectedBorders())
        for (const long long p : border.points) marked[p] = 1;
    // A later fill that fails must not erase an earlier success, or the destructor would leave the
    // steps unmerged.
    m_filled |=
        Edit([&](xPolyData& mesh, Job& job) { return SewAndFillRims(&mesh, std::move(marked), mode, ToOwn(1), job); });
}
