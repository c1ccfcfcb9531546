/*
 * Turns the view of space towards a jaw, a tooth or the front, and gathers the scans and
 * directions needed for it. What the view was last turned to is kept in properties of the view,
 * which IsNew compares and updates, so that LookAtJaw and TurnsTo act once for each target.
 * LookFromFront clears the jaw's property, and the next LookAtJaw decides afresh. Without a view,
 * the camera functions do nothing and the queries return zero or false.
 */
#include "VexelView/cad/workflows/JawView.h"

#include <vtkBoundingBox.h>

#include <algorithm>
#include <optional>

#include "VexelCAD/document/drawing/xCameraInterface.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/views/xViewWidget.h"

static xViewWidget* Space() {
    return dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
}

/// Whether the view hasn't been turned to this yet. It dies with the view: the next one looks elsewhere.
static bool IsNew(xViewWidget& view, const char* key, const QString& target) {
    // Asking also records the target, so a second call with the same one gives false.
    const bool isNew = view.property(key).toString() != target;
    view.setProperty(key, target);
    return isNew;
}
static const char* const Jaw = "lookedAtJaw";

int JawOf(int tooth) {
    return teeth::IsUpper(tooth) ? xDocument::Maxilla : xDocument::Mandible;
}

void ShowOneJaw(const xReconstruction& workflow, int jaw) {
    // Has to come first: it shows the step's objects, of which the loop then hides those of other
    // jaws.
    workflow.WizardShow();
    for (const auto& design : workflow.Take())
        for (const auto& [part, mesh] : design->meshes)
            if (design->jaw != jaw)
                if (xMeshLabel* const object = workflow.Find(part, design->jaw)) object->SetVisibility(false, false);
}

std::array<std::shared_ptr<xPolyData>, 2> ScansOfJaws(const xReconstruction& workflow, const Role& own,
                                                      const Role& other) {
    std::array<std::shared_ptr<xPolyData>, 2> scans;
    for (const auto& design : workflow.Take()) {
        // Also the index into the result: 0 is the lower jaw, 1 the upper.
        const bool upper = design->jaw == xDocument::Maxilla;
        if (const auto found = design->meshes.find({own, 0}); found != design->meshes.end())
            scans[upper] = found->second;
        // The opposing scan only fills an empty place, while a design's own scan above replaces
        // what is there. So a jaw's own scan wins, whatever the order of the designs.
        if (const auto found = design->meshes.find({other, 0}); found != design->meshes.end() && !scans[!upper])
            scans[!upper] = found->second;
    }
    return scans;
}

/// How the camera sees the jaw from its teeth's side, the front teeth as in a chart.
struct Onto {
    ml::vec3d direction, up;
};

/// Empty for scans that lie as the patient does. Those from a laboratory may lie any way.
static std::optional<Onto> FindTurned(const xReconstruction& workflow, int jaw) {
    constexpr double Aligned = 0.7;  // the cosine
    const bool upper = jaw == xDocument::Maxilla;
    const auto scan = ScansOfJaws(workflow, Roles::Model, Roles::Model)[upper];
    if (!scan) return {};
    const ml::vec3d border = xModelBuilder::FindUp(scan.get());
    // A lower jaw lies as usual when `border` points along +z, an upper one along -z. 0.7 allows
    // about 45 degrees: a lower scan with z = 0.8 keeps the standard views, one with z = 0.3 goes
    // on. A vector shorter than 0.5 isn't taken as a direction.
    if (length(border) < 0.5 || border.z * (upper ? -1 : 1) > Aligned) return {};
    const std::vector<ml::vec3d> arch = FindArch(scan.get(), border);
    if (arch.empty()) return {};
    // `front` runs from the midpoint between the arch's two ends to its middle, and so towards the
    // front teeth.
    const ml::vec3d out = FindBiteDirection(scan.get(), border),
                    front = arch[arch.size() / 2] - (arch.front() + arch.back()) / 2.;
    // Taking away the part along `out`, which must have length one, makes the up vector square to
    // the direction of view. The sign puts the front teeth at the top for an upper jaw and at the
    // bottom for a lower one.
    return Onto{-out, normalized(front - out * dot(front, out)) * (upper ? 1. : -1.)};
}

void LookAtJaw(int jaw) {
    const auto* const active = dynamic_cast<xReconstruction*>(xDocument::GetInstance()->GetActiveReconstruction());
    const QString now = QStringLiteral("%1 %2 %3")
                            .arg(active ? active->GetHash() : 0)
                            .arg(active ? active->GetCurrent().GetWizardStep() : 0)
                            .arg(jaw);
    xViewWidget* const view = Space();
    // The target is recorded even if the camera then stays as it is, so the same step doesn't turn
    // the view later.
    if (!view || !IsNew(*view, Jaw, now)) return;
    const bool upper = jaw == xDocument::Maxilla;
    const auto own = active ? FindTurned(active->GetCurrent(), jaw) : std::nullopt;
    const ml::vec3d onto = own ? own->direction : ml::vec3d(0, 0, upper ? 1 : -1);
    const double atLeast = own ? 0.5 : 0.1;  // from the front, teeth hide each other
    // The cosine between the present and the wanted direction: 0.1 accepts a view up to about 84
    // degrees off, 0.5 one up to 60.
    if (dot(ml::vec3d(view->GetCamera()->GetDirectionOfProjection()), onto) >= atLeast) return;
    if (!own) return view->SetViewOrientation(upper ? TViewOrientation::Bottom : TViewOrientation::Top);
    TCameraParams camera = view->GetCameraParams();
    // Focal point and distance are kept, so the camera swings around what it looks at. With the
    // focal point at the origin, a distance of 100 and the direction (0, 0, -1), it stands at (0,
    // 0, 100).
    const ml::vec3d position = ml::vec3d(view->GetCamera()->GetFocalPoint()) - onto * camera.distance;
    std::copy_n(position.data(), 3, camera.position);
    std::copy_n(onto.data(), 3, camera.direction);
    std::copy_n(own->up.data(), 3, camera.viewUp);
    view->UpdateCamera(camera, false, true);
}

void LookFromFront(double aside) {
    xViewWidget* const view = Space();
    if (!view) return;
    view->setProperty(Jaw, {});
    view->SetViewOrientation(TViewOrientation::Front);
    // Follows the standard orientation, from which the angle is counted.
    view->GetCamera()->Azimuth(aside);
    xDocument::GetDocumentState()->SceneRefresh();
}

ml::vec3f TowardsViewer() {
    const xViewWidget* const view = Space();
    return view ? -ml::vec3f(ml::vec3d(view->GetCamera()->GetDirectionOfProjection())) : ml::vec3f();
}

void LookAt(std::span<const ml::vec3f> points, double around) {
    xViewWidget* const view = Space();
    if (!view || points.empty()) return;
    vtkBoundingBox box;
    for (const ml::vec3f& p : points) box.AddPoint(ml::vec3d(p).data());
    // Grows the box on each side: a single point with `around` 9 becomes a cube of 18 mm.
    box.Inflate(around);
    double bounds[6];
    box.GetBounds(bounds);
    view->OnResetView(bounds);
}

bool TurnsTo(int tooth) {
    xViewWidget* const view = Space();
    return view && IsNew(*view, "lookedAtTooth", QString::number(tooth));
}
