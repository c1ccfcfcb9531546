#pragma once

#include <QColor>
#include <QList>
#include <QPointer>
#include <QWidget>
#include <vector>

#include "VexelView/scene/PlannerViews.h"
#include "VexelView/views/ViewPlane.h"

class QImage;
class TFinishToolbar;
class TRawData;
class ViewHost;
class xVarororAzerudiDocument;
class xViewWidget3D;
class xViewWidgetBase;

/// A bookmark of a presenter window: its grid of views.
struct TPresenterWindowState {
    int StateId = 0;
    int Columns = 1;
    int Rows = 1;

    void SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    void LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix);
};

/// A cell of the planning window's view area: one view, or a grid of cross-sections that zoom and pan together,
/// inside a coloured frame and with toolbars floating over it.
class TPresenterWindow : public QWidget, public IxPresenterWindow {
    Q_OBJECT

public:
    static constexpr int MaxViews = 30;

    TPresenterWindow(ViewHost& host, QWidget* parent);
    ~TPresenterWindow() override;

    ViewHost& Host() const { return m_host; }
    /// Makes the view and its toolbars. False when there is a view already or the type isn't this window's.
    virtual bool CreatePresenterWindow(TImageType type, TRawData* volume) = 0;

    // The views.
    TImageType GetImageType() const override;
    xViewWidgetBase* MainWidget() const;
    IxPlannerView* GetMainWidgetVTK() const override;
    IxPlannerView3D* GetMainWidget3D() const override;
    IxPlannerView* GetWidgetVTK(int index) const override;
    int GetWidgetIndexVTK(const IxPlannerView* view) const override;
    const std::vector<xViewWidgetBase*>& Views() const { return m_views; }
    int GetCrossSectionCount() const override { return m_columns * m_rows; }
    bool IsCrossSection() const { return GetCrossSectionCount() > 1; }
    bool IsCrossSection(int rows, int columns) const { return rows == m_rows && columns == m_columns; }
    QString GetCrosssectionString() const { return QStringLiteral("%1x%2").arg(m_columns).arg(m_rows); }
    bool IsShown() const override { return isVisible(); }
    bool IsVisibleOnDesktop(TDesktopView view) const;
    QColor GetColor() const { return m_color; }
    void SetColor(const QColor& color);

    // One gesture drives every view of the window. Positions and moves are device pixels.
    void StartZoomWidget(int x, int y);
    void StartPanWidget(int x, int y);
    void OnMouseInteraction(int dx, int dy);
    void EndInteraction();

    void SetInteractive(bool interactive) override;
    void ShiftWindowLW(double window, double level) override;
    virtual void RenderWidget() { DrawWidget(1); }
    void ResetWidgetSource();
    virtual QImage CaptureImage();

    // Bookmarks and filters.
    virtual void SaveBookmark(int) {}
    virtual void LoadBookmark(int) {}
    virtual void DeleteBookmark(int) {}
    virtual void DeleteAllBookmarks() {}
    virtual void SaveBookmarksToXML(xVarororAzerudiDocument&, const QString&) const {}
    virtual void LoadBookmarksFromXML(const xVarororAzerudiDocument&, const QString&) {}
    void SaveFilterToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    void LoadFilterFromXML(const xVarororAzerudiDocument& document, const QString& prefix);

    // Toolbars, where the host makes them.
    virtual void UpdateToolbar();
    void SetToolbarVisibility(bool showToolbar, bool showZapper);
    /// While a polygon (4) or a panoramic curve (9) is drawn, a button to finish it lies over the first view. Type 0
    /// takes it away again.
    void SetObjectToolbar(int type, bool show);
    QWidget* ObjectToolbar() const { return m_toolbar; }
    QWidget* ZapperToolbar() const { return m_zapper; }
    virtual void SetCubeIndicatorPosition();

signals:
    void finishAnnotation();

protected:
    void CreateToolbars(bool zapper);
    virtual bool HasSliceToChoose() const;
    virtual void LayOut();
    void SetGrid(int columns, int rows) { m_columns = columns, m_rows = rows; }
    int Columns() const { return m_columns; }
    int Rows() const { return m_rows; }

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void enterEvent(QEvent* event) override;
    void leaveEvent(QEvent* event) override;

    std::vector<xViewWidgetBase*> m_views;  // row by row; children of the window

private:
    ViewHost& m_host;
    void UpdateFinishToolbar();

    QPointer<QWidget> m_toolbar, m_zapper;
    QPointer<TFinishToolbar> m_finish;
    int m_finishType = 0;
    QColor m_color = Qt::red;
    int m_columns = 1, m_rows = 1;
};
