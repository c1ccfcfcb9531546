/*
 * Takes pictures of the plan from the program's own 3D window: frontal, right, left and occlusal,
 * cropped to what isn't white. ViewsOfPlan borrows that window: it notes layout, camera, scout
 * planes, selection and clipping, changes them for the pictures and puts them back at the end. The
 * pictures all go through `capture`, and Content finds their crop, so the background has to stay
 * white until the last one is taken. Implant positions are returned as fractions of the cropped
 * occlusal picture.
 */
#include <vtkCamera.h>
#include <vtkNew.h>

#include <algorithm>
#include <optional>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/report/PlanPictures.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"

/// Where a picture isn't white.
static QRect Content(const QImage& picture) {
    // Stays a null rectangle when the picture is all white, for which QImage::copy returns the
    // whole picture. Rows are read as QRgb, so the picture needs 32 bits per pixel, which
    // `capture` sees to.
    QRect content;
    for (int y = 0; y < picture.height(); ++y) {
        const auto* const row = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        const auto drawn = [](QRgb pixel) { return (pixel & 0xffffff) != 0xffffff; };
        const auto* const end = row + picture.width();
        const auto* const first = std::find_if(row, end, drawn);
        if (first == end) continue;
        // Needs no lower bound, as it stops at `first` at the latest.
        const auto* last = end - 1;
        while (!drawn(*last)) --last;
        content |= QRect(QPoint(int(first - row), y), QPoint(int(last - row), y));
    }
    return content;
}

PlanViews ViewsOfPlan(TMainForm& form, const std::vector<TImplant*>& implants, int jawSide) {
    TLayoutManager& layout = *form.LayoutManager;
    PlanViews pictures;
    TPresenterWindow3D* const window = layout.Get3DWindow();
    if (!window) return pictures;
    const TDesktopView before = layout.GetDesktopView();
    if (before != _3D_FULLSCREEN_VIEW) layout.SetDesktopView(_3D_FULLSCREEN_VIEW, true);

    xViewWidget3D& view = *window->Widget3D();
    vtkNew<vtkCamera> camera;
    // A copy of the values, since the pictures move the view's own camera.
    camera->DeepCopy(view.GetCamera());
    const int scouts = view.GetScoutMode();
    view.ShowScoutPlanes(0);
    TObject3D* const selected = form.Item3DCollection->CurrentItem();
    form.Item3DCollection->DeSelectAll(true);  // handles
    view.SetBackgroundColor(Qt::white, Qt::white);
    const auto capture = [&] {
        view.ResetCamera(0.78);
        view.Render3DHigh();
        return view.CaptureImage().convertToFormat(QImage::Format_RGB32);
    };
    const auto cropped = [](const QImage& picture) { return picture.copy(Content(picture)); };
    view.SetCoronalView(1, 0);
    pictures.Frontal = cropped(capture());
    view.SetSagittalView(1);
    pictures.Right = cropped(capture());
    view.SetSagittalView(-1);
    pictures.Left = cropped(capture());

    // From above the other jaw would hide the plan.
    xVolumeVTK* const look = view.GetViewVolume();
    const bool wasClipped = look->IsVolumeClipped();
    VolumePoint low, high;
    look->GetClippingPoints(low, high);
    const int side = jawSide == 0 ? -1 : jawSide;
    const auto extent = form.Volume()->Get3DDims();
    VolumePoint below, above{{extent[0], extent[1], extent[2]}};
    const double crowns = form.Volume()->ConvertScalar_mm_3D({7}).units;
    std::optional<double> edge;
    for (const TImplant* const implant : implants) {
        if ((implant->Pose().Axis.v[2] > 0) != (side < 0)) continue;  // the other jaw
        // For side -1 with crowns of 14 units, tops at z 40 and 44 give 54 and 58, and the larger
        // is kept so that neither implant is cut. For side 1 the crowns lie towards smaller z, so
        // the smallest wins.
        const double top = implant->GetTopOfImplantPoint().v[2] - side * crowns;
        edge = side < 0 ? std::max(edge.value_or(top), top) : std::min(edge.value_or(top), top);
    }
    if (edge) (side < 0 ? above : below).v[2] = *edge;
    look->SetClippingPlanes(true, &below, &above);
    view.SetAxialView(side);
    const QImage occlusal = capture();
    const QRect content = Content(occlusal);
    pictures.Occlusal = occlusal.copy(content);
    const QSizeF size = view.DisplaySize();
    // One entry for each implant in the order of `implants`, the other jaw's included, so that
    // indices match.
    for (const TImplant* const implant : implants) {
        const DisplayPoint at = view.WorldToDisplay(implant->GetTopOfImplantPoint());
        // Display y counts from the bottom, picture y from the top, and the two sizes may differ:
        // x 200 of 800 is pixel 400 of 1600.
        const QPointF pixel(at.v[0] * occlusal.width() / size.width(),
                            (size.height() - at.v[1]) * occlusal.height() / size.height());
        pictures.Places.push_back(
            {(pixel.x() - content.x()) / content.width(), (pixel.y() - content.y()) / content.height()});
    }
    look->SetClippingPlanes(wasClipped, &low, &high);

    view.ResetBackgroundColor();
    view.ShowScoutPlanes(scouts);
    if (selected) form.Item3DCollection->SelectItem(selected);
    view.GetCamera()->DeepCopy(camera);
    if (before != _3D_FULLSCREEN_VIEW) layout.SetDesktopView(before, true);
    view.Render(1);
    return pictures;
}
