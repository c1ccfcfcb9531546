// What the right mouse button offers on a page.
#include <QInputDialog>
#include <QMenu>

#include "VexelView/reporteditor/PageCanvas.h"

// A click beside the items clears the selection and shows no menu. An object under the mouse, such
// as a measure, gets a menu of its own; otherwise the entries for the picture, the grid and the
// item gather in one menu. exec() returns only when the menu has closed, so the references held by
// the entries are used while this method still runs.
void PageCanvas::ShowMenu(const QPoint& at, const QPoint& global) {
    const QPointF place = ToPage(at);
    const auto item = GripAt(place).Item;
    m_selected = item;
    update();
    if (!item) return;
    QMenu menu(this);
    if (const ObjectPart part = PartAt(place); part.Cell) {
        // The entry keeps the object's index from when the menu opened, so the picture's objects
        // must keep their order until it is chosen.
        menu.addAction(tr("Delete this object?"), this, [this, part] {
            part.Cell->Image->Objects.erase(part.Cell->Image->Objects.begin() + part.Object);
            OnChange();
        });
        menu.exec(global);
        return;
    }
    if (ImageCell* const cell = CellAt(place)) AddImageEntries(menu, *cell);
    if (auto* const grid = dynamic_cast<TCrossSection*>(item.get())) AddGridEntries(menu, *grid);
    if (item->Type == PageItemType::Comment && !m_layout)
        menu.addAction(tr("Edit comment"), this, [this, item] { emit Opened(item.get()); });
    if (!menu.isEmpty()) menu.addSeparator();
    // The entry shares ownership of the item, so it still exists while Remove works on it.
    menu.addAction(tr("Delete item"), this, [this, item] { Remove(item); });
    menu.exec(global);
}

void PageCanvas::AddImageEntries(QMenu& menu, ImageCell& cell) {
    // Runs only when an entry is chosen, after this method has returned. The entries therefore
    // copy this lambda, while the cell itself stays a reference and has to outlive the menu.
    const auto zoom = [this, &cell](double percent) {
        for (ImageCell* const one : GroupOf(cell)) one->SetZoom(percent);
        OnChange();
    };
    for (const int percent : {50, 100, 200, 300})
        menu.addAction(tr("%1% Zoom").arg(percent), this, [=] { zoom(percent); });
    menu.addAction(tr("Custom Zoom"), this, [=, this, &cell] {
        bool ok = false;
        const int percent = QInputDialog::getInt(this, tr("Zoom value"), tr("Please select new value:"),
                                                 qRound(cell.ShownZoom()), 5, 1000, 1, &ok);
        if (ok) zoom(percent);
    });
    menu.addSeparator();
    if (!cell.InStack) {
        QAction* const fit =
            menu.addAction(m_layout ? tr("Fit to template size") : tr("Fit zoom to size"), this, [this, &cell] {
                cell.SetFitZoom(!cell.FitZoom);
                OnChange();
            });
        fit->setCheckable(true);
        fit->setChecked(cell.FitZoom);
    }
    if (m_layout && !cell.InStack) {
        QMenu* const types = menu.addMenu(tr("Select image type"));
        for (const char* const type : {"AXIAL", "SCOUT", "CORONAL", "SAGITTAL", "3D", "CPR", "CROSS_SECTION"}) {
            QAction* const entry = types->addAction(type, this, [this, &cell, type] {
                cell.ContentType = type;
                OnChange();
            });
            entry->setCheckable(true);
            entry->setChecked(cell.ContentType == type);
        }
    }
    // Layout mode shows places rather than pictures, and an empty cell has nothing to show or
    // clear.
    if (m_layout || !cell.Image) return;
    QAction* const objects = menu.addAction(tr("Show objects"), this, [this, &cell] {
        cell.ShowObjects = !cell.ShowObjects;
        OnChange();
    });
    objects->setCheckable(true);
    objects->setChecked(cell.ShowObjects);
    menu.addAction(cell.InStack ? tr("Clear this image only") : tr("Clear content"), this, [this, &cell] {
        cell.Clear();
        OnChange();
    });
}

void PageCanvas::AddGridEntries(QMenu& menu, TCrossSection& grid) {
    if (!m_layout)
        menu.addAction(tr("Clear all contents"), this, [this, &grid] {
            m_report.FillSections(m_page, grid, {}, false);
            emit PagesChanged();
            OnChange();
        });
    // Cancelling changes nothing. The entries copy this lambda too, but `change` is called at
    // once, so it may refer to its caller's locals.
    const auto ask = [this, &grid](const QString& title, const QString& label, int now, auto&& change) {
        bool ok = false;
        const int count = QInputDialog::getInt(this, title, label, now, 1, 20, 1, &ok);
        if (!ok) return;
        change(count);
        OnChange();
    };
    // The other dimension is read when the entry is chosen: 5 entered for a grid of 3 rows and 4
    // columns calls SetGrid(5, 4).
    menu.addAction(tr("Rows"), this, [=, this, &grid] {
        ask(tr("Number of rows"), tr("Enter new number of rows:"), grid.Rows(),
            [&](int rows) { grid.SetGrid(rows, grid.Columns()); });
    });
    menu.addAction(tr("Columns"), this, [=, this, &grid] {
        ask(tr("Number of columns"), tr("Enter new number of columns:"), grid.Columns(),
            [&](int columns) { grid.SetGrid(grid.Rows(), columns); });
    });
}
