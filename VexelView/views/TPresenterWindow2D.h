#pragma once

#include <memory>

#include "VexelView/views/TPresenterWindow.h"

class TImplantLayoutSlider;

/// Gives each view of a grid of cross-sections its place around the main one. Without one they lie parallel.
class CrossSectionPath {
public:
    virtual ~CrossSectionPath() = default;
    /// The plane of the section that lies `offset` volume units along the path from the place nearest to `origin`.
    virtual ViewPlane GetCrossImageVectors(const VolumePoint& origin, double offset) const = 0;
    /// How far along the path the place nearest to `origin` lies, and how long the path is. Length 0: no path.
    struct Place {
        double Position = 0, Length = 0;
    };
    virtual Place GetPlace(const VolumePoint& origin) const = 0;
};

/// The window of the slice views, and of a grid of cross-sections when the user asks for them.
class TPresenterWindow2D : public TPresenterWindow {
    Q_OBJECT

public:
    using TPresenterWindow::TPresenterWindow;

    bool CreatePresenterWindow(TImageType type, TRawData* volume) override;

    // The grid.
    /// 1 to 30 views; false otherwise, and then nothing changes.
    bool CreateCrossSection(int columns, int rows);
    void ClearCrossSections();
    /// Null: parallel planes.
    void SetCrossSectionFunction(std::shared_ptr<const CrossSectionPath> path);
    void SetSpacing(double spacing) override;  ///< volume units between neighbours
    double GetSpacing() const { return m_spacing; }
    void UpdateCrossSections();
    /// Stands the sections upright on the path again and turns them: `tilt` about their horizontal axis, `turn` about
    /// their vertical one, or about `axis` when there is one.
    void RotateCPRCrossSections(double tilt, double turn, const VolumeVector* axis = nullptr);

    // The plane of all views.
    void SetWidgetOrigin(const VolumePoint& origin) override;
    void SetWidgetPosition3D(const VolumePoint& origin, const VolumeVector& normal, const VolumeVector& viewUp,
                             const VolumeVector& tangent) override;
    void RotateWidget(double angle, const VolumeVector& axis) override;
    void PanToCenterPosition3D() override;
    void SetZoomToFitTarget() override;
    void DrawWidget(int mode) override;
    void ShowRotation(int degrees) override;

    // Window, level and slab of all views.
    Contrast GetWindowWL() const override;
    void SetWindowWL(Contrast contrast) override;
    void SetThickness(double thickness);
    void SetFilterMode(TFilterMode mode, double thickness = 0);

    // For the slice slider, in millimetres.
    double GetSlicePosition(const xViewWidgetBase* view) const;
    double GetSourceDataSize(const xViewWidgetBase* view) const;
    /// Index of the voxel slice.
    int GetSliceNumber(const xViewWidgetBase* view) const;

    void SaveBookmark(int id) override;
    void LoadBookmark(int id) override;
    void DeleteBookmark(int id) override;
    void DeleteAllBookmarks() override;
    void SaveBookmarksToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    void LoadBookmarksFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

protected:
    /// The panorama's window gives its own.
    virtual xViewWidgetBase* CreateView(TImageType type);

private:
    CrossSectionPath::Place PlaceOnPath(const xViewWidgetBase* view) const;
    void UpdateImplantLayoutSlider();
    ViewPlane PlaneOf(int index) const;
    int GetBookmarkIndex(int id) const;

    TRawData* m_volume = nullptr;
    std::shared_ptr<const CrossSectionPath> m_path;
    ViewPlane m_plane;  // of the main view
    double m_spacing = 1;
    QColor m_baseColor = Qt::red;
    QPointer<TImplantLayoutSlider> m_slider;
    QList<TPresenterWindowState> m_bookmarks;
};
