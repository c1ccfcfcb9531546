/*
 * Holds the views of one window in a grid, with toolbars above them, and passes gestures, window
 * changes and filter settings on to each view. Questions about the window as a whole mostly go to
 * the middle view. UpdateToolbar works out from the host's state whether a finish button is due,
 * and SetObjectToolbar exchanges it with the object toolbar. LayOut places views and bars, and
 * runs again whenever the size or the set of bars changes.
 */
#include "VexelView/views/TPresenterWindow.h"

#include <QImage>
#include <QPainter>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/scene/TObject3D.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/TFinishToolbar.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xCInteractorStyle.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/TButton.h"

// LoadFromXML reads the same keys, so a key must change in both or saved states are no longer
// found.
void TPresenterWindowState::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    document.SetData(prefix + "STATEID", StateId);
    document.SetData(prefix + "COLUMNS", Columns);
    document.SetData(prefix + "ROWS", Rows);
}

void TPresenterWindowState::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    document.GetData(prefix + "STATEID", StateId);
    document.GetData(prefix + "COLUMNS", Columns);
    document.GetData(prefix + "ROWS", Rows);
}

TPresenterWindow::TPresenterWindow(ViewHost& host, QWidget* parent) : QWidget(parent), m_host(host) {
    setMouseTracking(true);
}

TPresenterWindow::~TPresenterWindow() {
    // Views still ask their window while they go.
    for (xViewWidgetBase* const view : std::exchange(m_views, {})) delete view;
}

// The views.

xViewWidgetBase* TPresenterWindow::MainWidget() const {
    // The middle one: index 0 of one view, 1 of three, 2 of four.
    return m_views.empty() ? nullptr : m_views[m_views.size() / 2];
}
IxPlannerView* TPresenterWindow::GetMainWidgetVTK() const {
    return MainWidget();
}
IxPlannerView3D* TPresenterWindow::GetMainWidget3D() const {
    // Asks the first view, unlike the methods that go by MainWidget.
    return m_views.empty() ? nullptr : m_views[0]->As3D();
}

IxPlannerView* TPresenterWindow::GetWidgetVTK(int index) const {
    return index >= 0 && index < int(m_views.size()) ? m_views[index] : nullptr;
}

int TPresenterWindow::GetWidgetIndexVTK(const IxPlannerView* view) const {
    for (std::size_t i = 0; i < m_views.size(); ++i) {
        if (m_views[i] == view) return int(i);
    }
    return -1;
}

TImageType TPresenterWindow::GetImageType() const {
    return m_views.empty() ? TImageType::Axial : MainWidget()->GetImageType();
}

// For example, a coronal window shows on desktop 7 but not on 6. Types without a list show on all
// desktops, and a window without views counts as axial.
bool TPresenterWindow::IsVisibleOnDesktop(TDesktopView view) const {
    const auto among = [view](std::initializer_list<int> desks) {
        return std::find(desks.begin(), desks.end(), int(view)) != desks.end();
    };
    switch (GetImageType()) {
        case TImageType::Axial:
            return among({1, 2, 3, 6, 10, 12, 13, 14, 16, 18, 20, 22});
        case TImageType::Coronal:
            return among({1, 2, 3, 7, 20});
        case TImageType::Sagittal:
            return among({1, 2, 3, 8, 20});
        case TImageType::CrossSection:
            return among({9, 10, 11, 12, 13, 15, 16, 17, 18, 23, 24});
        case TImageType::Tangent:
            return among({12, 13, 17, 23, 28});
        default:
            return true;
    }
}

void TPresenterWindow::SetColor(const QColor& color) {
    m_color = color;
    update();
}

// Gestures.

void TPresenterWindow::StartZoomWidget(int x, int y) {
    for (xViewWidgetBase* const view : m_views) {
        view->StartZoom(x, y);
        view->GetInternalInteractor()->SetMotion(xCInteractorStyle::Motion::Zoom);
    }
}

void TPresenterWindow::StartPanWidget(int, int) {
    for (xViewWidgetBase* const view : m_views)
        view->GetInternalInteractor()->SetMotion(xCInteractorStyle::Motion::Pan);
}

void TPresenterWindow::OnMouseInteraction(int dx, int dy) {
    for (xViewWidgetBase* const view : m_views) view->GetInternalInteractor()->OnZoomPanMove(dx, dy);
}

void TPresenterWindow::EndInteraction() {
    for (xViewWidgetBase* const view : m_views) {
        view->GetInternalInteractor()->SetMotion(xCInteractorStyle::Motion::None);
        // A pan ends here too, so EndZoom has to bear a call with no StartZoom before it.
        view->EndZoom();
    }
}

void TPresenterWindow::SetInteractive(bool interactive) {
    for (xViewWidgetBase* const view : m_views) view->SetRenderInteracive(interactive);
}

void TPresenterWindow::ShiftWindowLW(double window, double level) {
    for (xViewWidgetBase* const view : m_views) {
        view->ShiftWindowLW(window, level);
        // A hidden window takes the new values but saves the rendering.
        if (isVisible()) view->Render(1);
    }
}

void TPresenterWindow::ResetWidgetSource() {
    for (xViewWidgetBase* const view : m_views) view->ResetSource();
}

QImage TPresenterWindow::CaptureImage() {
    return m_views.empty() ? QImage() : MainWidget()->CaptureImage();
}

void TPresenterWindow::SaveFilterToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    for (std::size_t i = 0; i < m_views.size(); ++i) {
        // Views are told apart by position alone: the second one writes under "IMAGE_1::" after
        // the prefix, and loading relies on the same order.
        m_views[i]->SaveFilterToXML(document, prefix + QStringLiteral("IMAGE_%1::").arg(i));
    }
}

void TPresenterWindow::LoadFilterFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    for (std::size_t i = 0; i < m_views.size(); ++i) {
        m_views[i]->LoadFilterFromXML(document, prefix + QStringLiteral("IMAGE_%1::").arg(i));
    }
}

// Toolbars and layout.

void TPresenterWindow::CreateToolbars(bool zapper) {
    m_toolbar = m_host.CreateToolbar(this, ViewHost::ToolbarKind::Objects);
    // m_zapper stays null unless it is both asked for and allowed by the setting, which is why its
    // users test it.
    if (zapper && ReadIntegerSetting("MainSettings", "ShowZappers", 1) == 1) {
        m_zapper = m_host.CreateToolbar(this, ViewHost::ToolbarKind::Zapper);
    }
}

// Needs at least one view; UpdateToolbar checks that before it calls.
bool TPresenterWindow::HasSliceToChoose() const {
    // A scout shows the whole depth.
    return MainWidget()->GetFilterMode() != TFilterMode::SCT;
}

void TPresenterWindow::UpdateToolbar() {
    if (m_zapper && MainWidget()) m_zapper->setVisible(HasSliceToChoose());
    UpdateFinishToolbar();
    m_host.UpdateToolbar(this);
}

// Decides for the polygon and the curve in turn. No curve, or a disabled one outside the CPR and
// 3-D windows, takes the curve's button away. An enabled curve brings it up in a CPR window of the
// custom layout and in an axial window of the dental layout. In the remaining cases the button
// stays as it is.
void TPresenterWindow::UpdateFinishToolbar() {
    const TObject3DCollection* const flat = m_host.Items2D();
    SetObjectToolbar(_ROI_OBJECT, flat && flat->GetMode() == _ROI_OBJECT);
    const TObject3D* const curve = m_host.GetCurrentCPR();
    const TImageType type = GetImageType();
    const TLayoutType layout = m_host.GetLayoutType();
    if (!curve) {
        SetObjectToolbar(_CPR_CURVE_OBJECT, false);
    } else if (type == TImageType::CPR || type == TImageType::View3D) {
        if (type == TImageType::CPR && layout == _CPR_CUSTOM_LAYOUT)
            SetObjectToolbar(_CPR_CURVE_OBJECT, curve->IsEnabled());
    } else if (!curve->IsEnabled()) {
        SetObjectToolbar(_CPR_CURVE_OBJECT, false);
    } else if (type == TImageType::Axial && layout == _CPR_DENTAL_LAYOUT) {
        SetObjectToolbar(_CPR_CURVE_OBJECT, true);
    }
}

// Shows or hides the finish button for one type; type 0 removes whichever is there. Hiding a type
// that is not the current one changes nothing, so asking to hide the polygon's button leaves the
// curve's standing.
void TPresenterWindow::SetObjectToolbar(int type, bool show) {
    // UpdateToolbar asks again and again, and the button should not be rebuilt each time.
    if (show && type == m_finishType) return;
    if (type == 0 || (!show && type == m_finishType)) {
        if (m_finish) {
            m_finish->hide();
            // The button's click calls the host, which may lead back here while the click is still
            // being handled, so the deletion waits.
            m_finish->deleteLater();
            m_finish.clear();
        }
        // The toolbar returns only if a finish button had displaced it; one hidden for another
        // reason stays hidden.
        if (std::exchange(m_finishType, 0) != 0 && m_toolbar) m_toolbar->show();
    }
    if (!show || (type != _ROI_OBJECT && type != _CPR_CURVE_OBJECT)) return;
    delete m_finish;
    m_finish = new TFinishToolbar(type == _ROI_OBJECT ? tr("Finish Polygon") : tr("Finish Curve"), this);
    connect(m_finish->finishButton, &QAbstractButton::clicked, this,
            [this, type] { type == _ROI_OBJECT ? m_host.FinishPoly() : m_host.FinishCPRCurve(); });
    if (m_toolbar) m_toolbar->hide();
    m_finishType = type;
    // Placed before it is shown, so that it does not appear in the corner first.
    LayOut();
    m_finish->show();
}

void TPresenterWindow::SetToolbarVisibility(bool showToolbar, bool showZapper) {
    // The zapper never shows without the toolbar.
    if (m_zapper) m_zapper->setVisible(showToolbar && showZapper);
    if (m_toolbar) m_toolbar->setVisible(showToolbar);
    LayOut();
}

void TPresenterWindow::SetCubeIndicatorPosition() {
    for (xViewWidgetBase* const view : m_views) view->SetCubeIndicatorPosition();
}

// Places the bars, then the grid of views. m_columns and m_rows must be at least 1, as the cell
// size is divided by them. The indicators come last because they follow the views' new geometry.
void TPresenterWindow::LayOut() {
    if (m_zapper) {
        // Between the toolbar and the crosshair's handles; the scale and the mouse legend lie below them.
        m_zapper->setGeometry(width() - 36, 40, 30, height() / 2 - 90);
        m_zapper->raise();
    }
    if (m_finish) {
        // Beside the scale in the lower right corner.
        m_finish->move((width() - m_finish->width()) / 2, height() - m_finish->height() - 8);
        m_finish->raise();
    }
    // The frame takes a pixel around each view.
    const int cellWidth = (width() - 2) / m_columns, cellHeight = (height() - 2) / m_rows;
    // Cells fill row by row: with three columns, view 4 lands in column 1 of row 1. What the
    // whole-number division leaves over stays free at the right and the bottom.
    for (std::size_t i = 0; i < m_views.size(); ++i) {
        const int column = int(i) % m_columns, row = int(i) / m_columns;
        // Two pixels between neighbours hold one frame line of each; the last column and row need
        // no gap.
        const int gap = GetCrossSectionCount() > 1 ? 2 : 0;
        m_views[i]->setGeometry(1 + column * cellWidth, 1 + row * cellHeight,
                                cellWidth - (column + 1 < m_columns ? gap : 0),
                                cellHeight - (row + 1 < m_rows ? gap : 0));
    }
    SetCubeIndicatorPosition();
}

void TPresenterWindow::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    LayOut();
}

void TPresenterWindow::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // Colours are dimmed until the mouse is over the window, so entering and leaving have to
    // repaint.
    const auto frame = [&](const QColor& color, const QRect& around) {
        painter.setPen(underMouse() ? color : color.darker(150));
        painter.drawRect(around);
    };
    if (m_views.size() == 1) {
        // drawRect reaches one pixel past the width and height it is given, so the rectangle is
        // shrunk to keep the right and lower lines inside.
        frame(m_color, rect().adjusted(0, 0, -1, -1));
        return;
    }
    for (const xViewWidgetBase* const view : m_views)
        frame(view->GetViewColor(), view->geometry().adjusted(-1, -1, 0, 0));
}

void TPresenterWindow::enterEvent(QEvent*) {
    update();
}
void TPresenterWindow::leaveEvent(QEvent*) {
    update();
}
