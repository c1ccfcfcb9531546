#pragma once

#include <QList>
#include <QString>
#include <array>
#include <vector>

#include "VexelView/scene/ViewTypes.h"
#include "VexelView/window/layout/TLayoutManagerState.h"

class QWidget;
class TMainForm;
class TPresenterWindow;
class TPresenterWindow2D;
class TPresenterWindow3D;
class TRawData;
class xViewWidgetBase;
class xVolumeVTK;

/// The view area of the planning window. It owns the view windows and knows two things that change apart: the layout
/// type, which is the step of the work, and the desktop view, which is the arrangement of the windows. All pages,
/// toolbars and menus change them only here.
class TLayoutManager {
public:
    explicit TLayoutManager(TMainForm& form);
    ~TLayoutManager();
    TLayoutManager(const TLayoutManager&) = delete;

    /// Makes the five windows that every study has, hidden.
    void Init(QWidget* parent, TRawData* volume);

    // The windows. Look-ups give null when there is none.
    /// `anyState`: also a window that the present view hides, and the one that could show this type.
    TPresenterWindow* FindPresenterWindow(TImageType type, bool anyState) const;
    TPresenterWindow3D* Get3DWindow() const;
    xVolumeVTK* GetPresenter3D() const;
    xViewWidgetBase* FindImageWidget(TImageType type) const;
    TPresenterWindow* FindTMJWindow(TImageType type) const;
    TPresenterWindow* GetFullScreenPresenterWindow() const;
    const std::vector<TPresenterWindow*>& Windows() const { return m_windows; }
    void CreateTMJWindows();

    // Desktop views.
    TDesktopView GetDesktopView() const { return m_desktopView; }
    void SetDesktopView(TDesktopView view, bool callDraw = true);
    TDesktopView GetDefaultDesktopView() const;
    /// Shows one window alone, or returns to the view before that.
    void SetFullScreen(TPresenterWindow* window);
    /// The view area has another size.
    void ResizeEvent();
    bool ScoutsShown() const;

    // Layout types.
    TLayoutType GetLayoutType() const { return m_layoutType; }
    TLayoutType GetPreviousLayoutType() const { return m_previousLayoutType; }
    TLayoutType GetDefaultLayoutType() const;
    /// `notifyPages`: the page host shows the page of the new step.
    void SetLayoutType(TLayoutType type, bool callDraw = true, bool notifyPages = true);
    void Set3DLayout() { SetLayoutType(_3D_LAYOUT); }
    void SetMPRLayout() { SetLayoutType(_MPR_LAYOUT); }
    void SetCPRLayout() { SetLayoutType(_CPR_LAYOUT); }
    bool IsMPRLayout() const;
    bool IsCPRLayout() const;
    bool IsAirwaysLayout() const { return m_desktopView == _DRAW_AIRWAYS; }
    /// From step to step, past those without a page.
    void WizardNext() { Step(1); }
    void WizardBack() { Step(-1); }

    // Drawing.
    void Draw();
    void Render(xViewWidgetBase* view);  ///< null: every view that is shown
    void UpdateToolbar();
    void ResetWidgetSource();

    // Zoom, slabs and cross-sections.
    void ResetZoom();
    void SetWidgetZoomToFitClippingPlanes();
    bool GetMipStatus() const;
    bool GetCPRMipStatus() const;
    void ResetMPRFilters();
    bool GetCrossSectionStatus() const;
    void SetCrossSection(TPresenterWindow* window, int columns, int rows);
    void ClearCrossSections();
    /// The grid is remembered for each desktop view.
    void StoreCrossSectionParams(const TPresenterWindow* window);
    void ReStoreCrossSection(TPresenterWindow* window);
    void Set3DSliderVisibility(bool show);
    void SetWizardPanleVisility(bool visible);
    bool GetWizardPanleVisility() const { return m_pagesVisible; }

    // Bookmarks.
    /// False when the user keeps the bookmark that has this name. `view`: where it is taken from, or null.
    bool SaveBookmark(const QString& name, const xViewWidgetBase* view);
    bool LoadBookmark(const QString& name);
    void DeleteBookmark(const QString& name);
    void DeleteAllBookmarks();
    int ChangeBookmarkStateID(const QString& from, const QString& to);  ///< its position, or -1
    int GetBookmarkIndexID(const QString& name) const;                  ///< -1: unknown
    int GetBookmarkIndex(const QString& name) const;                    ///< the count when unknown
    int GetBookmarkCount() const { return m_bookmarks.size(); }
    int GetBookmarkNameCounter() const { return m_bookmarkNameCounter; }
    QString GetBookmarkID(int position) const;
    const QList<TLayoutManagerState>& Bookmarks() const { return m_bookmarks; }

    // The project.
    void SaveBookmarksToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    void LoadBookmarksFromXML(const xVarororAzerudiDocument& document, const QString& prefix);
    void SaveUserMatrixToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    void LoadUserMatrixFromXML(const xVarororAzerudiDocument& document, const QString& prefix);
    void SaveWLToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    void LoadWLFromXML(const QString& fileName, const QString& prefix);
    void SaveFilterToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    void LoadFilterFromXML(const xVarororAzerudiDocument& document, const QString& prefix);

    // Of a matched surface scan, row by row.
    using Matrix = std::array<double, 16>;
    Matrix userMatrix, registrationMatrix;
    std::array<double, 3> registrationTranslation{};

private:
    void ArrangeWindows();
    void AfterDesktopViewChange();
    void AfterArranging();
    void LeaveStep(TLayoutType next);
    void EnterStep();
    void Step(int direction);
    void UpdateZoom(TDesktopView before);
    bool HasCurve() const;
    TPresenterWindow2D* Slices(int window) const;
    template <class Each>
    void ForSlices(Each each) const;  ///< windows that show neither 3-D nor the panorama

    TMainForm& m_form;
    QWidget* m_parent = nullptr;
    TRawData* m_volume = nullptr;
    std::vector<TPresenterWindow*> m_windows;

    TDesktopView m_desktopView = _3D_FULLSCREEN_VIEW;
    TDesktopView m_returnView = _3D_FULLSCREEN_VIEW;  ///< where the end of a full screen leads
    TLayoutType m_layoutType = _NOT_DEFINED_TYPE, m_previousLayoutType = _NOT_DEFINED_TYPE;
    bool m_arranged = false;
    bool m_changing = true;  ///< nothing is drawn before the first layout stands, and while one is switched
    bool m_pagesVisible = true;

    QList<TLayoutManagerState> m_bookmarks;
    int m_bookmarkNameCounter = 0;
};
