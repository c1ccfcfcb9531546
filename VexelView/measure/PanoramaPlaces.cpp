// Measurements on the panorama, whose picture changes with its curve and its height.
#include "VexelView/measure/TItem2D.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/views/TInfo.h"

// Null if there is no panorama window or its main widget is of another class.
static const xViewWidgetCPR* PanoramaOf(const PlannerHost& host) {
    const IxPresenterWindow* const window = host.FindPresenterWindow(TImageType::CPR, true);
    return window ? dynamic_cast<const xViewWidgetCPR*>(window->GetMainWidgetVTK()) : nullptr;
}

static VolumePoint Scene(const PanoramaPoint& point) {
    return VolumePoint::From(point);
}

// Null also for items of other views and while the panorama has no picture yet, so callers need
// only this one check before they convert points.
const xViewWidgetCPR* TItem2D::Panorama() const {
    const xViewWidgetCPR* const view = m_viewType == TImageType::CPR ? PanoramaOf(Host()) : nullptr;
    return view && !view->GetReslicer().GetOutputImage().Empty() ? view : nullptr;
}

// Unique connections make it harmless to call this again for the same view.
void TItem2D::FollowPanorama() {
    const xViewWidgetCPR* const view = m_viewType == TImageType::CPR ? PanoramaOf(Host()) : nullptr;
    if (!view) return;
    connect(view, &xViewWidgetCPR::PictureGoes, this, &TItem2D::KeepPlaces, Qt::UniqueConnection);
    connect(view, &xViewWidgetCPR::PictureCame, this, &TItem2D::FindPlaces, Qt::UniqueConnection);
}

// Converts the points from the panorama's scene to places in the volume, which stay valid when the
// curve changes.
std::vector<VolumePoint> TItem2D::GetPlaces() const {
    const xViewWidgetCPR* const view = Panorama();
    std::vector<VolumePoint> places;
    if (!view) return places;
    for (const VolumePoint& point : TObject3D::Points())
        places.push_back(view->ConvertCPR_3D(PanoramaPoint::From(point)));
    return places;
}

// The way back from GetPlaces: puts the points where the present picture shows these places. It
// does nothing if the number of places doesn't match the points.
void TItem2D::ShowAt(const std::vector<VolumePoint>& places) {
    const xViewWidgetCPR* const view = Panorama();
    if (!view || places.empty() || places.size() != Points().size()) return;
    constexpr double same = 0.1;  // a picture that has only another slab leaves everything exactly where it was
    const VolumePoint first = Points().front();
    for (std::size_t i = 0; i < places.size(); ++i) {
        const VolumePoint now = Scene(view->Convert3D_CPR(places[i]));
        if (views::Length(now - Points()[i]) > same) Points()[i] = now;
    }
    // The label moves by as much as the first point did, which keeps its offset from the
    // measurement.
    Label().SetPosition3D(Label().GetPosition3D() + (Points().front() - first));
}

void TItem2D::KeepPlaces() {
    // Places outlive pictures on which the user changes nothing, so that a curve can go and come back.
    if (Panorama() && (m_places.empty() || Points() != m_shown)) m_places = GetPlaces();
}

void TItem2D::FindPlaces() {
    const xViewWidgetCPR* const view = Panorama();
    if (!view) return;
    // Loaded heights refer to the middle row of the picture they were saved with: with 400 rows
    // now and a saved middle of 180, everything rises by 20. Setting -1 makes this happen once.
    if (m_savedMiddle >= 0) {
        const VolumeVector raised{{0, 0, double(view->GetReslicer().GetOutputImage().Rows / 2 - m_savedMiddle)}};
        for (VolumePoint& point : Points()) point = point + raised;
        Label().SetPosition3D(Label().GetPosition3D() + raised);
        m_savedMiddle = -1;
    }
    ShowAt(m_places);
    // KeepPlaces compares the points with this copy to notice that the user has moved something.
    m_shown = Points();
    UpdateInfo(nullptr);
}
