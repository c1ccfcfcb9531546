/*
 * Runs one matching session, from the marks that the user sets to the place in the plan. Marks on
 * the scan and on the target are kept in two lists and belong together by their index. The fits
 * hand their result to Show, which moves a preview object and leaves the plan's own surfaces
 * alone; Place reads the preview's pose back as the start of the next fine fit. Apply writes that
 * pose into the plan. The constructor changes the form's click handler, visibility and scene, and
 * the destructor puts them back, so the session must not outlive the form.
 */
#include "VexelView/scans/ScanMatching.h"

#include <vtkCamera.h>

#include <QCoreApplication>

#include "VexelCAD/library/curves/registration/move.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scans/PlacedScan.h"
#include "VexelView/scans/ScanView.h"
#include "VexelView/scans/xMarkerVTK.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/jobs/RunWithProgress.h"

using ml::vec3d;
using scanfit::Matrix;

/// The markers of a prosthesis go with it into projects, so that it can be matched by them again.
static QString Write(const std::vector<ml::matching::Spot>& markers) {
    // Four numbers per marker, in the order that ReadMarkers expects: a marker at (1.5, 2, 3) with
    // peak 900 becomes "1.5 2 3 900". No markers give an empty text.
    QStringList numbers;
    for (const auto& [place, peak] : markers)
        for (const double value : {place.x, place.y, place.z, peak}) numbers << QString::number(value, 'g', 9);
    return numbers.join(' ');
}

static std::vector<ml::matching::Spot> ReadMarkers(const QString& text) {
    const QStringList numbers = text.split(' ', Qt::SkipEmptyParts);
    const auto value = [&](int i) { return numbers[i].toDouble(); };
    std::vector<ml::matching::Spot> markers;
    // An incomplete group at the end is dropped: six numbers yield one marker, as the second would
    // need eight.
    for (int i = 0; i + 3 < numbers.size(); i += 4)
        markers.push_back({{value(i), value(i + 1), value(i + 2)}, value(i + 3)});
    return markers;
}

// Filled by position, so the order must follow the fields of Scan. The null is Replaces: the
// object is moved, not exchanged. One without a FileOrigin counts as centred on the file's zero
// point.
ScanMatching::Scan ScanMatching::Scan::Of(TSurface& object) {
    return {{object.GetPolyObjectVTK()->SharedMesh(), object.Record.FileOrigin.value_or(MmPoint())},
            object.Pose(),
            object.GetName(),
            &object,
            nullptr,
            ReadMarkers(object.Record.Markers)};
}

// IsModified is read before the preview is added, so that the destructor knows how the plan stood
// before this session. Both click callbacks hold `this`, which is why the object can't be copied.
ScanMatching::ScanMatching(TMainForm& form, Scan scan, double diameter, std::function<void()> changed)
    : m_form(form),
      m_scan(std::move(scan)),
      m_diameter(diameter),
      m_changed(std::move(changed)),
      m_wasModified(form.Item3DCollection->IsModified()) {
    m_view = std::make_unique<ScanView>(form, m_scan.Surface.Mesh, QColor(195, 196, 198));
    m_view->Marked = [this](const vec3d& mm) { AddScanMarker(mm); };
    form.PointMatching = [this](int x, int y, xViewWidgetBase* view) { AddCtMarker(x, y, view); };

    auto shown = std::make_unique<PlacedScan>(form, m_scan.Surface.Mesh, QColor(255, 140, 60));
    m_shown = shown.get();
    // The collection owns the preview from here on. m_shown was taken before the move and is a
    // QPointer, so it turns null if the object is deleted.
    form.Item3DCollection->AddObject(std::move(shown));
    m_shown->SetPose(m_scan.Pose);
    // A new scan stays hidden until a fit succeeds; an object of the plan has a place worth
    // showing from the start.
    m_shown->SetVisible(m_scan.Known);
    ShowTarget();
}

ScanMatching::~ScanMatching() {
    // First of all, so that no click reaches this object while it is being taken down.
    m_form.PointMatching = nullptr;
    TObject3DCollection& items = *m_form.Item3DCollection;
    for (const auto& marker : m_ct) items.DeleteItem(marker, true);
    items.DeleteItem(m_shown, true);
    // ShowTarget switched just the drawn bodies and left the objects' own flags alone; setting
    // each flag to itself brings the bodies back in line.
    for (TSurface* const object : planmesh::All(m_form)) object->SetVisible(object->IsVisible());
    m_form.LayoutManager->GetPresenter3D()->SetVolumeVisibility(true);
    // Makes LookAtTarget take its CT branch, which gives the user the camera from before.
    m_scan.Onto = nullptr;
    LookAtTarget();
    // Helpers came and went without changing the plan, so a plan that was unmodified is marked so
    // again. Apply sets m_wasModified to prevent this.
    if (!m_wasModified) items.SetModified(false);
    m_view.reset();
    m_form.ShowInfo({});  // which told how to mark
    m_form.Draw();
}

// Null means the CT. The marks on the scan survive the change, since the scan is the same; those
// on the old target go one by one through DeleteLastMarker, which keeps m_order right. Choosing
// the same target again keeps everything.
void ScanMatching::SetOnto(TSurface* target) {
    if (target == m_scan.Onto) return;
    while (!m_ct.empty()) DeleteLastMarker(Side::Ct);
    m_scan.Onto = target;
    // What was found on the one before says nothing about this one.
    m_placed = false;
    m_shown->SetPose(m_scan.Pose);
    m_shown->SetVisible(m_scan.Known);
    ShowTarget();
}

/// What the scan is matched to, and nothing that could lie before it.
void ScanMatching::ShowTarget() {
    m_form.LayoutManager->GetPresenter3D()->SetVolumeVisibility(!m_scan.Onto);
    for (TSurface* const object : planmesh::All(m_form)) {
        // On a scan, just that scan shows, even if the user had hidden it. On the CT, what the
        // user has visible shows, except the object being matched again, for which the preview
        // stands in.
        const bool shown = m_scan.Onto ? object == m_scan.Onto : object != m_scan.Known && object->IsVisible();
        object->GetPolyObjectVTK()->SetVisibility(shown);
    }
    m_shown->SetColor(m_scan.Onto ? QColor(70, 160, 235) : QColor(255, 140, 60));  // unlike what it is matched to
    LookAtTarget();
    m_form.SetIsSceneChanged();
    m_form.Draw();
}

/// Another scan fills its view as the one beside it does.
void ScanMatching::LookAtTarget() {
    m_form.LayoutManager->Get3DWindow()->Widget3D()->MoveCamera([this](vtkCamera& camera) {
        if (!m_scan.Onto) {
            // Restores once and then forgets, so that a later call on the CT doesn't undo how the
            // user has turned the view since.
            if (m_before) camera.DeepCopy(m_before);
            m_before = nullptr;
            return;
        }
        // Saved only when leaving the CT. Going from one scan to another keeps the first camera,
        // which is the one to return to.
        if (!m_before) {
            m_before = vtkSmartPointer<vtkCamera>::New();
            m_before->DeepCopy(&camera);
        }
        const TPolyObjectVTK& body = *m_scan.Onto->GetPolyObjectVTK();
        const ml::box3f& box = body.Mesh().Bounds();
        const VolumePoint middle = body.At(vec3d(box.center()));
        const double radius = 0.5 * length(vec3d(box.max - box.min)) * body.UnitsPerMm();
        const VolumeVector from = VolumeVector::From(camera.GetDirectionOfProjection());
        // The view angle is the full one in degrees, so dividing by 360 gives half of it in
        // radians. A sphere around the body touches the edges of the view at radius / sin(half):
        // at 30 degrees and radius 40, about 155 away.
        const double far = radius / std::sin(camera.GetViewAngle() * M_PI / 360);
        camera.SetFocalPoint(middle.v);
        camera.SetPosition((middle - from * far).v);
        // Serves parallel projection, where the distance has no effect on the size.
        camera.SetParallelScale(radius);
    });
}

// Markers.

void ScanMatching::AddCtMarker(int x, int y, xViewWidgetBase* view) {
    std::optional<VolumePoint> place;
    // Three sources, by view: the surface of the target scan where the ray hits it, the volume
    // drawn in the view, or the point on the slice. A ray that misses the target leaves `place`
    // empty and doesn't fall through to the volume, so no mark is set.
    if (m_scan.Onto && Is3DLike(view->GetImageType())) {
        VolumePoint eye;
        VolumeVector ray;
        view->GetWorldPointRay(x, y, m_scan.Onto->GetOrigin(), eye, ray);
        const double way = m_scan.Onto->GetPolyObjectVTK()->HitDistance(eye, ray);
        if (way != HUGE_VAL) place = eye + ray * way;
    } else if (const xVolumeVTK* const volume = view->GetViewVolume()) {
        place = volume->Pick(x, y);
    } else if (!Is3DLike(view->GetImageType())) {
        place = view->DisplayToWorld(x, y);
    }
    if (!place) return;
    auto marker = std::make_unique<xMarkerVTK>(m_form, *place, int(m_ct.size()) + 1);
    marker->SetOuterSphereRadius(m_diameter / 2);
    // Taken before the marker moves into the collection, which owns it afterwards. Its number,
    // counted from 1, is the same as that of its partner on the scan.
    m_ct.emplace_back(marker.get());
    m_order.push_back(Side::Ct);
    m_form.Item3DCollection->AddObject(std::move(marker));
    m_form.Draw();
    m_changed();
}

// The counterpart of AddCtMarker. The position in m_own decides which CT mark this one is paired
// with, so marks have to be set in the same order on both sides.
void ScanMatching::AddScanMarker(const vec3d& mm) {
    m_own.push_back(mm);
    m_order.push_back(Side::Scan);
    m_view->Mark(mm, int(m_own.size()), m_diameter / 2);
    m_changed();
}

void ScanMatching::DeleteLastMarker(Side side) {
    if (MarkerCount(side) == 0) return;
    // Finds the last entry of this side from behind; base() points one past it, hence the -1. With
    // Ct, Scan, Ct, Scan and side Ct, the third entry goes. The check above is needed, since a
    // search that finds nothing would give a position before the beginning.
    m_order.erase(std::find(m_order.rbegin(), m_order.rend(), side).base() - 1);
    if (side == Side::Scan) {
        m_own.pop_back();
        m_view->RemoveLastMarker();
    } else {
        m_form.Item3DCollection->DeleteItem(m_ct.back(), true);
        m_ct.pop_back();
        m_form.Draw();
    }
    m_changed();
}

// Undoes marks in the order they were set, across both sides; does nothing when there are none.
void ScanMatching::DeleteLastMarker() {
    if (!m_order.empty()) DeleteLastMarker(m_order.back());
}

// Marks set later take the new size from m_diameter; the ones already there are resized here, on
// both sides.
void ScanMatching::SetMatchingDiameter(double mm) {
    m_diameter = mm;
    for (const auto& marker : m_ct) {
        if (marker) marker->SetOuterSphereRadius(mm / 2);
    }
    m_view->SetRadius(mm / 2);
    m_form.Draw();
}

// Fits. Matrices lead from the mesh's own millimetres to the patient's.

Matrix ScanMatching::Place() const {
    // The columns are up, third, axis and position, so the mesh's x runs along up and its z along
    // the axis. Position sits in elements 3, 7 and 11 and is converted to millimetres. Read from
    // the preview, so a fine fit goes on from where the last fit left the scan.
    const ItemPose& pose = m_shown->Pose();
    const VolumeVector up = pose.Up, third = pose.Third(), axis = pose.Axis;
    const MmPoint at = m_form.Volume()->Convert3D_mm(pose.Position);
    return {up.v[0], third.v[0], axis.v[0], at.v[0], up.v[1], third.v[1], axis.v[1], at.v[1],
            up.v[2], third.v[2], axis.v[2], at.v[2], 0,       0,          0,         1};
}

Result<scanfit::Fit> ScanMatching::Show(const Result<scanfit::Fit>& fit) {
    // Leaving before anything is touched is what keeps the preview in its old place after a
    // failure.
    if (!fit) return tl::unexpected(fit.error());
    const Matrix& place = fit->Move;
    // The reverse of Place: the same columns are picked out again and the position goes back from
    // millimetres to the volume. The two must change together.
    m_shown->SetPose(ItemPose::From(m_form.Volume()->Convertmm_3D({{place[3], place[7], place[11]}}),
                                    {{place[2], place[6], place[10]}}, {{place[0], place[4], place[8]}}));
    m_shown->SetVisible(true);
    m_placed = true;
    // The slices go to where the user can judge the outline: a tooth that he marked, or the highest one.
    ml::vec3f tooth;
    if (m_own.empty()) {
        const auto points = m_scan.Surface.Mesh->Points();
        const ml::vec3f up(normalized(planmesh::Facing(*m_scan.Surface.Mesh)));
        // Highest means farthest along the direction that the mesh faces, in its own coordinates,
        // so it doesn't depend on how the scan lies in the patient.
        tooth = *std::max_element(points.begin(), points.end(),
                                  [&](const auto& a, const auto& b) { return dot(a, up) < dot(b, up); });
        tooth -= up * 3.f;  // below its tip, where the slices cut the crown
    } else {
        tooth = ml::vec3f(m_own.front());
    }
    if (TCoordinateSystem* const cross = m_form.Control3DCollection->GetActiveWheelControl(nullptr)) {
        // `tooth` is in the mesh's millimetres; the fit takes it to the patient's, and the
        // volume's conversion to where the cross is set.
        const vec3d mm(ml::registration::MovePoint(place, tooth));
        cross->SetCenter(m_form.Volume()->Convertmm_3D({{mm.x, mm.y, mm.z}}), nullptr);
    }
    m_form.SetIsSceneChanged();
    m_form.Draw();
    return fit;
}

Result<scanfit::Fit> ScanMatching::RegisterSTL() {
    std::vector<scanfit::Pair> pairs;
    // Surplus marks on one side are ignored: four on the scan and three in the CT make three
    // pairs. A CT mark that has been deleted elsewhere is skipped with its partner, so the later
    // pairs still belong together.
    for (std::size_t i = 0; i < std::min(m_own.size(), m_ct.size()); ++i) {
        if (m_ct[i]) pairs.push_back({m_own[i], vec3d(m_form.Volume()->Convert3D_mm(m_ct[i]->GetOrigin()).v)});
    }
    return Show(scanfit::FitPoints(pairs));
}

Result<scanfit::Fit> ScanMatching::RegisterSTLBestFit() {
    // Against another scan the marks play no part; its mesh is first brought into patient
    // millimetres, where Place leads as well.
    if (m_scan.Onto) {
        const ItemMesh other = m_scan.Onto->GetPolyObjectVTK()->InPatient(*m_form.Volume());
        return Show(scanfit::FitScan(*m_scan.Surface.Mesh, other, Place()));
    }
    return Show(scanfit::FitSurface(*m_scan.Surface.Mesh, m_own, m_diameter, *m_form.Volume(), Place()));
}

Result<scanfit::Fit> ScanMatching::RegisterSTLAutomatic() {
    return Show(RunWithProgress(QCoreApplication::translate("ScanMatching", "Matching"), [this](Job& job) {
        // The target scan comes first, so a prosthesis's markers count only against the CT. There
        // they are preferred to trying out the surface. None of the three gets the present place
        // as a start.
        if (m_scan.Onto) {
            const ItemMesh other = m_scan.Onto->GetPolyObjectVTK()->InPatient(*m_form.Volume());
            return scanfit::FindScan(*m_scan.Surface.Mesh, other, job);
        }
        if (!m_scan.Markers.empty()) return doublescan::FitMarkers(m_scan.Markers, *m_form.Volume());
        return scanfit::FindSurface(*m_scan.Surface.Mesh, *m_form.Volume(), job);
    }));
}

QString ScanMatching::FindDoubt() const {
    if (m_scan.Onto || !m_scan.Markers.empty()) return {};
    // A trial fit from the present place, without marks. It doesn't go through Show, so nothing
    // moves: just its failure or its Misshape is used. A difference of 0.456 is told as "0.46 mm".
    const auto fit =
        RunWithProgress(QCoreApplication::translate("ScanMatching", "Matching"),
                        [&, place = Place()](Job&) {
                            return scanfit::FitSurface(*m_scan.Surface.Mesh, {}, 0, *m_form.Volume(), place);
                        },
                        {.cancelable = false});
    if (!fit)
        return QCoreApplication::translate("ScanMatching", "The CT shows no teeth like the scan's where it lies now.");
    return fit->Misshape <= scanfit::AlikeWithin(*m_form.Volume())
               ? QString()
               : QCoreApplication::translate("ScanMatching", "The CT shows these teeth %1 mm different on average.")
                     .arg(fit->Misshape, 0, 'f', 2);
}

void ScanMatching::ShowError(bool on, std::function<void()> closed) {
    // Needs another scan to measure against; on the CT, switching it on hides the colours just the
    // same.
    if (on && m_scan.Onto)
        m_view->ShowError(Place(), m_scan.Onto->GetPolyObjectVTK()->InPatient(*m_form.Volume()), std::move(closed));
    else
        m_view->HideError();
}

void ScanMatching::Apply() {
    // The plan does change now, so the destructor must not mark it as unmodified.
    m_wasModified = true;
    m_scan.Pose = m_shown->Pose();
    PutIntoPlan(m_form, m_scan);
}

void ScanMatching::PutIntoPlan(TMainForm& form, const Scan& scan) {
    // An object of the plan just gets the new pose; its mesh, name and record stay.
    if (scan.Known) {
        const PlanStep step(*scan.Known, QCoreApplication::translate("ScanMatching", "Matching"));
        scan.Known->SetPose(scan.Pose);
    } else {
        // The old object goes before the new one is added, so that two of the same name never
        // stand side by side. The step is opened while the old one still exists.
        if (scan.Replaces) {
            const PlanStep step(*scan.Replaces, QCoreApplication::translate("ScanMatching", "Delete Object"));
            form.Item3DCollection->DeleteItem(scan.Replaces);
        }
        const TSurface* const added = planmesh::Add(form, scan.Surface, scan.Pose, scan.Name,
                                                    planmesh::ColorOf(scan.Name), [&scan](TSurface& surface) {
                                                        surface.Record.Markers = Write(scan.Markers);
                                                        surface.Record.Cam5File = scan.Cam5File.toUtf8().toBase64();
                                                    });
        // Works on copies, as `scan` is const. Each one is placed relative to the object just
        // added; if there is none, it keeps the pose it came with.
        for (Scan beside : scan.With) {
            if (added) beside.Pose = LikeThat(*added, beside.Surface.Middle);
            PutIntoPlan(form, beside);
        }
    }
}

ItemPose ScanMatching::LikeThat(const TSurface& reference, const MmPoint& middle) {
    // The reference must have a FileOrigin, since the optional is read without a check.
    const MmPoint before = *reference.Record.FileOrigin;
    ItemPose pose = reference.Pose();
    // Both middles are in the shared file coordinates, so their difference is a place in the
    // reference's own mesh: with middles (10, 0, 0) and (10, 0, -8), the new surface lies 8 mm
    // down the reference's z, however that one was turned. The turn itself is taken over
    // unchanged.
    pose.Position = reference.GetPolyObjectVTK()->At(vec3d(middle.v) - vec3d(before.v));
    return pose;
}
