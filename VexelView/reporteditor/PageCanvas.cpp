/*
 * Shows one page of a report and lets the mouse edit it. A press decides what is held: an item or
 * its edge, a part of a measure, or a picture to pan. Moves act on that and the release lets go.
 * With a tool chosen, clicks collect the points of a new measure instead, which joins the objects
 * of its image once complete. Places are converted to page units first, and reaches given in
 * screen pixels are divided by the scale. Edits end in OnChange, which repaints and tells the
 * listeners.
 */
#include "VexelView/reporteditor/PageCanvas.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <algorithm>

#include "VexelView/reporteditor/TAnnotationsDlg.h"
#include "foundation/widgets/xError.h"

PageCanvas::PageCanvas(Report& report, QWidget* parent) : QWidget(parent), m_report(report) {
    setObjectName("pageCanvas");
    // Moves without a pressed button are needed too, for the cursor and for the loose end of a
    // measure.
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus);
    SetScale(m_scale);
}

void PageCanvas::ShowPage(int page) {
    // The report needs at least one page, or the upper limit would be -1, below the lower one.
    m_page = std::clamp(page, 0, int(m_report.Pages.size()) - 1);
    Forget();
    emit PagesChanged();
}

void PageCanvas::SetScale(double scale) {
    m_scale = scale;
    setFixedSize((m_report.PageSize * scale).toSize());
    update();
}

void PageCanvas::SetLayoutMode(bool on) {
    m_layout = on;
    SetTool(_BASE_OBJECT);
}

void PageCanvas::SetTool(TObjectType tool) {
    // Choosing any tool, even the same one, abandons a measure that is half drawn.
    m_measured = nullptr;
    m_tool = tool;
    setCursor(tool == _BASE_OBJECT ? Qt::ArrowCursor : Qt::CrossCursor);
    update();
}

// To be called when pages or items may be gone: the held cells are plain pointers into them. The
// selection is a weak pointer and expires by itself. The scale is set again because it also fits
// the widget to the page size.
void PageCanvas::Forget() {
    m_page = std::min(m_page, int(m_report.Pages.size()) - 1);
    m_grip = {}, m_part = {}, m_pan = nullptr;
    SetTool(_BASE_OBJECT);
    SetScale(m_scale);
}

void PageCanvas::OnChange() {
    update();
    emit Changed();
}

// Drawing.

void PageCanvas::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    // From here on everything is in page units, so a line one screen pixel wide needs a width of 1
    // / m_scale.
    painter.scale(m_scale, m_scale);
    m_report.Paint(painter, m_page, m_layout ? PageContext::Use::Layout : PageContext::Use::Screen);
    // The unfinished measure isn't among the objects of its image yet, so it is painted here,
    // clipped to its cell.
    if (m_measured) {
        painter.save();
        painter.setClipRect(m_measured->Rect);
        m_measure.Paint(painter, m_measured->ToPage(), m_measured->Image->PixelSize, m_report.Look, false);
        painter.restore();
    }
    const double pixel = 1 / m_scale;
    if (m_layout) {
        // Dots stand on grid lines, but at least 8 screen pixels apart. With a grid of 10 and a
        // scale of 0.3, 8 pixels are 26.7 units, so every third line is used, 30 units or 9 pixels
        // apart.
        const double step = m_report.Look.Grid() * std::max(1., std::ceil(8 * pixel / m_report.Look.Grid()));
        QVector<QPointF> dots;
        for (double y = step; y < m_report.PageSize.height(); y += step)
            for (double x = step; x < m_report.PageSize.width(); x += step) dots << QPointF(x, y);
        painter.setPen(QPen(QColor(120, 140, 165, 110), pixel));
        painter.drawPoints(dots.constData(), dots.size());
    }
    if (const auto item = m_selected.lock()) {
        painter.setBrush(Qt::NoBrush);
        painter.setPen(QPen(QColor(41, 130, 214), 2 * pixel));
        painter.drawRect(item->Rect);
        painter.setBrush(Qt::white);
        const QRectF& rect = item->Rect;
        const QPointF middle = rect.center(), half(3.5 * pixel, 3.5 * pixel);
        // Eight handles of 7 by 7 screen pixels: the corners and the middles of the sides, without
        // the centre.
        for (const double x : {rect.left(), middle.x(), rect.right()})
            for (const double y : {rect.top(), middle.y(), rect.bottom()})
                if (QPointF(x, y) != middle) painter.drawRect(QRectF(QPointF(x, y) - half, QPointF(x, y) + half));
    }
}

// What is under the mouse.

PageCanvas::Grip PageCanvas::GripAt(const QPointF& place) const {
    const double reach = 6 / m_scale;
    const auto& items = Page().Items;
    // Backwards, so that the later of two overlapping items is found.
    for (auto item = items.rbegin(); item != items.rend(); ++item) {
        const QRectF& rect = (*item)->Rect;
        // The margin lets an edge be gripped from just outside: 6 pixels are 20 units at a scale
        // of 0.3.
        if (!rect.adjusted(-reach, -reach, reach, reach).contains(place)) continue;
        // Near a corner two bits are set, such as Left and Top, and both edges move. Away from all
        // edges the item is held as a whole.
        const int edges = (std::abs(place.x() - rect.left()) < reach ? Left : 0) |
                          (std::abs(place.y() - rect.top()) < reach ? Top : 0) |
                          (std::abs(place.x() - rect.right()) < reach ? Right : 0) |
                          (std::abs(place.y() - rect.bottom()) < reach ? Bottom : 0);
        return {*item, edges ? edges : int(Whole)};
    }
    return {};
}

ImageCell* PageCanvas::CellAt(const QPointF& place) const {
    const auto& items = Page().Items;
    for (auto item = items.rbegin(); item != items.rend(); ++item) {
        if (!(*item)->Rect.contains(place)) continue;
        for (ImageCell* const cell : (*item)->Cells())
            if (cell->Rect.contains(place)) return cell;
        // The frontmost item hides those behind it even where it has no cell.
        return nullptr;
    }
    return nullptr;
}

PageCanvas::ObjectPart PageCanvas::PartAt(const QPointF& place) const {
    // In layout mode measures can't be gripped, so that a press always reaches the item.
    ImageCell* const cell = m_layout ? nullptr : CellAt(place);
    if (!cell || !cell->Image || !cell->ShowObjects || !m_report.Look.ShowObjects) return {};
    const auto& objects = cell->Image->Objects;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        const int part = objects[i].MouseOnMe(place, cell->ToPage(), cell->Image->PixelSize, m_report.Look);
        if (part != TPageItemObject::Nothing) return {cell, int(i), part};
    }
    return {};
}

// A cell in the stack pans together with all the stack cells of m_report.Cells(); any other cell
// pans alone.
std::vector<ImageCell*> PageCanvas::GroupOf(ImageCell& cell) const {
    if (!cell.InStack) return {&cell};
    std::vector<ImageCell*> cells = m_report.Cells();
    std::erase_if(cells, [](const ImageCell* one) { return !one->InStack; });
    return cells;
}

void PageCanvas::ShowCursor(const QPointF& place) {
    if (PartAt(place).Cell) return setCursor(Qt::PointingHandCursor);
    const int edges = GripAt(place).Edges;
    const bool level = edges & (Left | Right), upright = edges & (Top | Bottom);
    // Top left and bottom right share one diagonal: Left and Top are then both set or both
    // missing. If just one of them is set, it is the other diagonal.
    setCursor(edges == Nothing                                        ? Qt::ArrowCursor
              : edges == Whole                                        ? Qt::OpenHandCursor
              : level && upright && !(edges & Left) == !(edges & Top) ? Qt::SizeFDiagCursor
              : level && upright                                      ? Qt::SizeBDiagCursor
              : level                                                 ? Qt::SizeHorCursor
                                                                      : Qt::SizeVerCursor);
}

// The mouse.

void PageCanvas::mousePressEvent(QMouseEvent* event) {
    const QPointF place = ToPage(event->pos());
    m_press = place;
    if (event->button() == Qt::MiddleButton) {
        m_pan = CellAt(place);
        if (m_pan) setCursor(Qt::ClosedHandCursor);
        return;
    }
    if (event->button() != Qt::LeftButton) return;
    // A chosen tool takes the left click before items and parts can be gripped.
    if (m_tool != _BASE_OBJECT) return Measure(place);
    m_part = PartAt(place);
    if (m_part.Cell) return;
    m_grip = GripAt(place);
    // A press on empty paper clears the selection, as the grip is then empty.
    m_selected = m_grip.Item;
    if (m_grip.Item) m_start = m_grip.Item->Rect;
    if (m_grip.Edges == Whole) setCursor(Qt::ClosedHandCursor);
    update();
}

void PageCanvas::mouseMoveEvent(QMouseEvent* event) {
    const QPointF place = ToPage(event->pos());
    const auto pixelOf = [&](const ImageCell& cell) { return cell.ToPage().inverted().map(place); };
    if (m_measured) {
        // The last point is the loose end and follows the mouse until the next click fixes it.
        m_measure.Points.back() = pixelOf(*m_measured);
        return update();
    }
    if (m_tool != _BASE_OBJECT) return;
    if (m_pan) {
        for (ImageCell* const cell : GroupOf(*m_pan)) cell->Pan(place - m_press);
        // Each pan adds only the way since the last event, so the starting point moves along.
        // MoveItem does the opposite and always counts from the press.
        m_press = place;
        return OnChange();
    }
    if (m_part.Cell) {
        m_part.Cell->Image->Objects[std::size_t(m_part.Object)].Move(m_part.Part, pixelOf(*m_part.Cell));
        return OnChange();
    }
    if (m_grip.Item) return MoveItem(place);
    // While a button is down the cursor keeps the shape that the press gave it.
    if (!event->buttons()) ShowCursor(place);
}

void PageCanvas::MoveItem(const QPointF& place) {
    constexpr double least = 50;
    const double grid = m_report.Look.Grid();
    const QSizeF page = m_report.PageSize;
    // Snapping starts from the rectangle at the press, so rounding doesn't add up: on a grid of
    // 10, 100 moved by 17 gives 120, by 14 gives 110.
    const auto snapped = [grid](double at) { return std::round(at / grid) * grid; };
    const QPointF moved = place - m_press;
    // A trembling click mustn't shift the item. Once it has moved, small distances count again, so
    // that it can be dragged back.
    if (QPointF(moved * m_scale).manhattanLength() < 3 && m_grip.Item->Rect == m_start) return;
    QRectF rect = m_start;
    if (m_grip.Edges == Whole) {
        // For an item larger than the page the upper limit would be negative, which clamp doesn't
        // allow; it then stays at 0.
        rect.moveTo(std::clamp(snapped(rect.left() + moved.x()), 0., std::max(0., page.width() - rect.width())),
                    std::clamp(snapped(rect.top() + moved.y()), 0., std::max(0., page.height() - rect.height())));
    } else {
        // Clamping follows snapping, so a limit wins over the grid: with the right edge at 305 the
        // left one stops at 255.
        if (m_grip.Edges & Left) rect.setLeft(std::clamp(snapped(rect.left() + moved.x()), 0., rect.right() - least));
        if (m_grip.Edges & Top) rect.setTop(std::clamp(snapped(rect.top() + moved.y()), 0., rect.bottom() - least));
        if (m_grip.Edges & Right)
            rect.setRight(std::clamp(snapped(rect.right() + moved.x()), rect.left() + least, page.width()));
        if (m_grip.Edges & Bottom)
            rect.setBottom(std::clamp(snapped(rect.bottom() + moved.y()), rect.top() + least, page.height()));
    }
    if (rect == m_grip.Item->Rect) return;
    m_grip.Item->Rect = rect;
    if (auto* const grids = dynamic_cast<TCrossSection*>(m_grip.Item.get())) grids->LayOut();
    OnChange();
}

void PageCanvas::mouseReleaseEvent(QMouseEvent* event) {
    const QPointF place = ToPage(event->pos());
    if (event->button() == Qt::RightButton) {
        if (m_tool != _BASE_OBJECT) return SetTool(_BASE_OBJECT);
        return ShowMenu(event->pos(), event->globalPos());
    }
    // A measure can be drawn in one go too.
    if (m_measured && QPointF((place - m_press) * m_scale).manhattanLength() > 12) return Measure(place);
    if (m_tool != _BASE_OBJECT) return;
    m_grip = {}, m_part = {}, m_pan = nullptr;
    ShowCursor(place);
}

void PageCanvas::mouseDoubleClickEvent(QMouseEvent* event) {
    const auto item = GripAt(ToPage(event->pos())).Item;
    if (item && m_tool == _BASE_OBJECT) emit Opened(item.get());
}

void PageCanvas::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape && m_tool != _BASE_OBJECT) return SetTool(_BASE_OBJECT);
    if (event->key() == Qt::Key_Delete)
        if (const auto item = m_selected.lock()) return Remove(item);
    QWidget::keyPressEvent(event);
}

void PageCanvas::Remove(const std::shared_ptr<TPageItem>& item) {
    m_report.RemoveItem(m_page, *item);
    Forget();
    OnChange();
}

// Measures.

void PageCanvas::Measure(const QPointF& place) {
    // After the first point the measure stays in its cell, even if a later click lands outside.
    ImageCell* const cell = m_measured ? m_measured : CellAt(place);
    if (!cell || !cell->Image) return;
    // A note needs no lengths, so it works on images without a scale.
    if (!cell->Image->HasScale() && m_tool != _ANNOTATION_OBJECT) {
        SetTool(_BASE_OBJECT);
        xError::ShowError(tr("This image has no scale, so nothing can be measured in it."), tr("Report Editor"), false,
                          this);
        return;
    }
    const QPointF pixel = cell->ToPage().inverted().map(place);
    m_press = place;
    if (!m_measured) {
        // Otherwise the finished measure would be hidden in a cell or report that doesn't show
        // objects.
        cell->ShowObjects = m_report.Look.ShowObjects = true;
        m_measured = cell;
        m_measure = {};
        m_measure.Type = m_tool;
        // The first point is fixed, the second is the loose end. With three points to set, the
        // second click appends another loose end and the third ends the measure.
        m_measure.Points = {pixel, pixel};
        // Points are in image pixels, so 8 page units are divided by the units per pixel: at 4
        // units the text goes 2 pixels lower.
        m_measure.Info = pixel + QPointF(0, 8 / cell->ToPage().m11());
        return update();
    }
    m_measure.Points.back() = pixel;
    if (m_measure.Points.size() < m_measure.AllPoints()) {
        m_measure.Points.push_back(pixel);
        return update();
    }
    EndMeasure();
}

void PageCanvas::EndMeasure() {
    // The text goes below the middle of the line: points (10, 20) and (30, 20) at 4 units per
    // pixel put it at (20, 22).
    if (m_measure.Type == _DISTANCE_OBJECT)
        m_measure.Info =
            (m_measure.Points[0] + m_measure.Points[1]) / 2 + QPointF(0, 8 / m_measured->ToPage().m11());
    if (m_measure.Type == _ANNOTATION_OBJECT) {
        TAnnotationsDlg dialog(window());
        // Nothing has been stored yet, so a cancelled dialog leaves no trace.
        if (dialog.exec() != QDialog::Accepted) return SetTool(_BASE_OBJECT);
        m_measure.InfoText = dialog.resultText;
    }
    // This has to come before SetTool, which clears m_measured. The emptied m_measure is reset at
    // the next first point.
    m_measured->Image->Objects.push_back(std::move(m_measure));
    SetTool(_BASE_OBJECT);
    OnChange();
}

// Pictures from the list.

void PageCanvas::Drop(const QPoint& at, const std::vector<TListItem*>& images) {
    if (images.empty() || m_layout) return;
    const QPointF place = ToPage(at);
    const auto item = GripAt(place).Item;
    auto* const grid = dynamic_cast<TCrossSection*>(item.get());
    ImageCell* const cell = CellAt(place);
    // Several images need a grid, either the one under the mouse or a new one where there is no
    // cell.
    if (images.size() > 1 && cell && !grid) {
        xError::ShowError(tr("Cannot drop more than one image into this target. Please select only one image."),
                          tr("Error"), false, this);
        return;
    }
    if (images.size() > 1) {
        DropSections(place, grid, images);
    } else if (cell) {
        cell->Show(*images.front());
        // Without a scale there is no true size to show, so the picture is fitted to the cell.
        if (!images.front()->HasScale()) cell->SetFitZoom(true);
        m_selected = item;
    } else {
        m_report.PlaceImage(m_page, *images.front(), place);
        m_selected = Page().Items.back();
    }
    emit PagesChanged();
    OnChange();
}

// Fills the given grid, or a new one if it is null, and continues on new pages if the images don't
// fit and the user agrees.
void PageCanvas::DropSections(const QPointF& place, TCrossSection* grid, const std::vector<TListItem*>& images) {
    // A new grid holds them in their true size, as many as there is room for.
    const TListItem& first = *images.front();
    const double width = std::clamp(first.Picture.width() * first.PixelSize * 10, 200., 900.);
    const double height = std::clamp(first.Picture.height() * first.PixelSize * 10, 200., 900.);
    const QSizeF page = m_report.PageSize;
    // On a page 2100 wide, images of 500 give (2100 - 200) / 500 = 3 columns, but never more
    // columns than images.
    const int count = int(images.size()), columns = std::clamp(int((page.width() - 200) / width), 1, count);
    // Dropped near the bottom, the grid moves up so that one row fits above the margin of 100.
    const double top = std::min(place.y(), page.height() - 100 - height);
    // As many rows as fit below `top`, but no more than needed: 7 images in 3 columns need 3. If
    // only 2 fit, there are 6 places and `more` becomes true.
    const int rows = std::clamp(int((page.height() - 100 - top) / height), 1, (count + columns - 1) / columns);

    const bool more = count > (grid ? int(grid->Cells().size()) : rows * columns);
    // Asked before anything is added, so a refusal leaves the page as it was.
    if (more && xError::ShowError(tr("Selection too large to fit one page. New page(s) will be created."),
                                  tr("Information"), true, this) != 0)
        return;
    if (!grid) {
        grid = static_cast<TCrossSection*>(m_report.AddItem(m_page, PageItemType::CrossSection));
        // Centred on the page: 3 columns of 500 on a width of 2100 start at 300.
        grid->Rect = {(page.width() - columns * width) / 2, top, columns * width, rows * height};
        grid->SetGrid(rows, columns);
    }
    m_report.FillSections(m_page, *grid, images, more);
}
