/*
 * Turns clicks, drags and arrow keys in the slices into callbacks, and draws the marks it is
 * given. A press decides whether a mark is held, taken away or a new place is being clicked;
 * m_held and m_pressed carry that to the release, which reports it. Callbacks that aren't set are
 * passed over.
 */
#include "VexelCAD/tools/bones/xToothSegmentationWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/views/x2DViewWidget.h"

static constexpr double Radius = 1.1;  // mm

xToothSegmentationWidget::xToothSegmentationWidget() : xWidget(false), m_balls(Radius, {1, 0, 0}, {0, 1, 0}) {
    m_parts.Add(m_balls);
    m_params.ExportSegmentations.Visible =
        m_document->ReadContextIntegerSetting("Reference_Segmentation_Tools", "Enabled", 0) != 0;
    Bind(m_params.ClearAllPoints, [this] {
        if (Clear) Clear();
    });
    Bind(m_params.ExportSegmentations, [this] {
        if (Export) Export();
    });
    SetTooth({}, false);
}

void xToothSegmentationWidget::SetTooth(const QString& name, bool any) {
    m_tooth = name;
    m_params.SetClearAllPointsEnable(any);
    m_params.SetExportSegmentationsEnable(any);
    SetHint(name.isEmpty() ? QObject::tr("Choose a tooth in the chart that is missing there.")
                           : QObject::tr("Click on the middle of tooth %1 in a slice.").arg(name));
}

void xToothSegmentationWidget::SetMarks(std::vector<Mark> marks) {
    m_marks = std::move(marks);
    // It is an index into the old marks, and could point to another tooth or past the end of the
    // new ones.
    m_held.reset();
    ShowMarks();
}

void xToothSegmentationWidget::ShowMarks() {
    std::vector<SliceBalls::Ball> balls;
    for (const Mark& mark : m_marks) balls.push_back({mark.place, mark.chosen, mark.name});
    m_balls.Show(std::move(balls));
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xToothSegmentationWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const auto* const slice = dynamic_cast<x2DViewWidget*>(view);
    if (!slice || (keys != TModifierKeys::None && keys != TModifierKeys::Alt)) return false;
    const ml::vec3d place = slice->ToWorld(slice->PickedWorldPoint(x, y));
    for (std::size_t i = 0; i < m_marks.size() && !m_held; ++i)
        if (distance(m_marks[i].place, place) < Radius) m_held = i;
    if (m_held && keys == TModifierKeys::Alt) {
        // The number is copied and the hold given up before the callback, which may replace the
        // marks.
        const int tooth = m_marks[*std::exchange(m_held, std::nullopt)].tooth;
        if (Removed) Removed(tooth);
        return true;
    }
    if (m_held) m_from = m_marks[*m_held].place;
    m_pressed = !m_held && !m_tooth.isEmpty() && keys == TModifierKeys::None;
    return m_held || m_pressed;
}

bool xToothSegmentationWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    const auto* const slice = dynamic_cast<x2DViewWidget*>(view);
    if (!m_held || !slice) return false;
    m_marks[*m_held].place = slice->ToWorld(slice->PickedWorldPoint(x, y));
    ShowMarks();
    return true;
}

bool xToothSegmentationWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (const auto held = std::exchange(m_held, std::nullopt)) {
        // A copy, since the callbacks may replace the marks while they run.
        const Mark mark = m_marks[*held];
        constexpr double least = 0.5;  // mm: a click shakes
        // A mark let go 0.8 mm from where it was has moved; at 0.3 mm it was only clicked.
        if (distance(mark.place, m_from) > least && Moved)
            Moved(mark.tooth, mark.place);
        else if (Chosen)
            Chosen(mark.tooth);
        return true;
    }
    if (!std::exchange(m_pressed, false)) return false;
    const auto* const slice = dynamic_cast<x2DViewWidget*>(view);
    // The place is that of the release, not of the press.
    if (slice && Clicked) Clicked(slice->ToWorld(slice->PickedWorldPoint(x, y)));
    return true;
}

bool xToothSegmentationWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if ((key != Qt::Key_Left && key != Qt::Key_Right) || !Step) return false;
    Step(key == Qt::Key_Right ? 1 : -1);
    return true;
}
