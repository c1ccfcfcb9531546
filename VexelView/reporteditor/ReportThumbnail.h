#pragma once

#include <QLabel>
#include <QPointer>
#include <QWidget>

#include "VexelView/reporteditor/pages/TImageList.h"

class QToolButton;

/// A picture of the report's list. The user drags it onto a page.
class ReportThumbnail : public QWidget {
    Q_OBJECT

public:
    /// `count`: of the sections that it stands for; 1 for a picture alone.
    ReportThumbnail(const TListItem& item, int count, QWidget* parent = nullptr);
    const TListItem& Item() const { return m_item; }
    /// It is on a page, which shows this part of its picture.
    void SetShown(bool shown, const QRectF& part);

signals:
    void Dropped(const QPoint& global);
    void Removed();
    void StackAsked();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    QToolButton* Corner(const char* name, const QString& text, const QString& hint);

    const TListItem m_item;  // the list may lose it before the thumbnail goes
    const int m_count;
    bool m_shown = false;
    QRectF m_part;  // pixels of the picture
    QPixmap m_picture;
    QPoint m_press;
    QPointer<QLabel> m_dragged;
    QToolButton *m_remove, *m_more = nullptr;
};
