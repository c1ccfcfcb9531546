#pragma once

#include <QScrollArea>

#include "VexelView/reporteditor/PageCanvas.h"

/// Shows one page of the report at a time, as large as the user likes it.
class TPageTemplate : public QScrollArea {
    Q_OBJECT

public:
    explicit TPageTemplate(Report& report, QWidget* parent = nullptr);

    PageCanvas& Canvas() const { return *m_canvas; }
    /// Percent of the size at which the whole page is seen.
    void SetZoom(double percent);
    double Zoom() const { return m_zoom; }
    /// After the paper changed.
    void Fit();

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    Report& m_report;
    PageCanvas* m_canvas;
    double m_zoom = 100;
};
