#include <vtkCamera.h>
#include <vtkNew.h>

#include "VexelView/items/TImplant.h"
#include "VexelView/report/PlanPictures.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"

PlanViews ViewsOfPlan(TMainForm& form, const std::vector<TImplant*>& implants, int jawSide) {
    TLayoutManager& layout = *form.LayoutManager;
    PlanViews pictures;
    TPresenterWindow3D* const window = layout.Get3DWindow();
    if (!window) return pictures;
    const TDesktopView before = layout.GetDesktopView();
    if (before != _3D_FULLSCREEN_VIEW) layout.SetDesktopView(_3D_FULLSCREEN_VIEW, true);

    xViewWidget3D& view = *window->Widget3D();
    vtkNew<vtkCamera> camera;
    camera->DeepCopy(view.GetCamera());
    const int scouts = view.GetScoutMode();
    view.ShowScoutPlanes(0);
    view.SetBackgroundColor(Qt::white, Qt::white);
    const auto capture = [&] {
        view.ResetCamera(0.78);
        view.Render3DHigh();
        return view.CaptureImage();
    };
    view.SetCoronalView(1, 0);
    pictures.Frontal = capture();
    view.SetSagittalView(1);
    pictures.Right = capture();
    view.SetSagittalView(-1);
    pictures.Left = capture();
    view.SetAxialView(jawSide == 0 ? -1 : jawSide);
    pictures.Occlusal = capture();
    const QSize size = view.DisplaySize();
    for (const TImplant* const implant : implants) {
        const DisplayPoint at = view.WorldToDisplay(implant->GetTopOfImplantPoint());
        pictures.Places.push_back({at.v[0] / size.width(), 1 - at.v[1] / size.height()});
    }

    view.ResetBackgroundColor();
    view.ShowScoutPlanes(scouts);
    view.GetCamera()->DeepCopy(camera);
    if (before != _3D_FULLSCREEN_VIEW) layout.SetDesktopView(before, true);
    view.Render(1);
    return pictures;
}
