#include "VexelCAD/tools/bones/xToothSegmentationWidget.h"

#include "VexelCAD/views/x2DViewWidget.h"

xToothSegmentationWidget::xToothSegmentationWidget() : xWidget(false) {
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

bool xToothSegmentationWidget::OnMouseLeftBeginDrag(int, int, TModifierKeys keys, xViewWidget* view) {
    m_pressed = !m_tooth.isEmpty() && keys == TModifierKeys::None && dynamic_cast<x2DViewWidget*>(view);
    return m_pressed;
}

bool xToothSegmentationWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (!std::exchange(m_pressed, false)) return false;
    const auto* const slice = dynamic_cast<x2DViewWidget*>(view);
    if (slice && Clicked) Clicked(slice->ToWorld(slice->PickedWorldPoint(x, y)));
    return true;
}

bool xToothSegmentationWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if ((key != Qt::Key_Left && key != Qt::Key_Right) || !Step) return false;
    Step(key == Qt::Key_Right ? 1 : -1);
    return true;
}
