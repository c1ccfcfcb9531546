#pragma once

#include <QWidget>
#include <memory>
#include <vector>

#include "VexelView/reporteditor/pages/Report.h"

class QMenu;

/// A page on the screen. The mouse arranges what is on it: items are moved and sized, pictures moved within them with
/// the middle button, measures made and changed.
class PageCanvas : public QWidget {
    Q_OBJECT

public:
    explicit PageCanvas(Report& report, QWidget* parent = nullptr);

    int CurrentPage() const { return m_page; }
    void ShowPage(int page);
    /// Pixels for a tenth of a millimetre.
    void SetScale(double scale);
    double Scale() const { return m_scale; }
    /// Shows places instead of what is in them.
    void SetLayoutMode(bool on);
    bool IsLayoutMode() const { return m_layout; }
    /// The mouse makes a note, a distance or an angle next. _BASE_OBJECT: it arranges the page.
    void SetTool(TObjectType tool);
    TObjectType Tool() const { return m_tool; }
    /// The report has other pages or items than before.
    void Forget();
    /// At a place of this widget.
    void Drop(const QPoint& place, const std::vector<TListItem*>& images);

signals:
    void Changed();
    void PagesChanged();
    void Opened(TPageItem* item);  ///< by a double click

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    enum Edge { Nothing = 0, Left = 1, Top = 2, Right = 4, Bottom = 8, Whole = 15 };
    struct Grip {
        std::shared_ptr<TPageItem> Item;
        int Edges = Nothing;
    };
    struct ObjectPart {
        ImageCell* Cell = nullptr;
        int Object = -1, Part = TPageItemObject::Nothing;
    };

    QPointF ToPage(const QPoint& place) const { return QPointF(place) / m_scale; }
    TPageData& Page() const { return m_report.Pages[std::size_t(m_page)]; }
    Grip GripAt(const QPointF& place) const;
    ImageCell* CellAt(const QPointF& place) const;
    ObjectPart PartAt(const QPointF& place) const;
    void ShowCursor(const QPointF& place);
    void MoveItem(const QPointF& place);
    void Measure(const QPointF& place);
    void EndMeasure();
    void DropSections(const QPointF& place, TCrossSection* grid, const std::vector<TListItem*>& images);
    void ShowMenu(const QPoint& place, const QPoint& global);
    void AddImageEntries(QMenu& menu, ImageCell& cell);
    void AddGridEntries(QMenu& menu, TCrossSection& grid);
    /// Sections are zoomed and moved together.
    std::vector<ImageCell*> GroupOf(ImageCell& cell) const;
    void Remove(const std::shared_ptr<TPageItem>& item);
    void OnChange();

    Report& m_report;
    int m_page = 0;
    double m_scale = 0.25;
    bool m_layout = false;
    TObjectType m_tool = _BASE_OBJECT;
    std::weak_ptr<TPageItem> m_selected;
    Grip m_grip;
    QRectF m_start;
    QPointF m_press;
    ObjectPart m_part;  // that the mouse drags
    ImageCell* m_measured = nullptr;
    TPageItemObject m_measure;  // that is being made there; its last point follows the mouse
    ImageCell* m_pan = nullptr;
};
