/*
 * Holds the editing, menu, export and project code that curves share, working on the input points
 * alone. Sampling is left to the virtual CreateSpline, which SetPoints calls itself;
 * InsertPoint3D, SetPoint and ProjectInputPoints don't, so their caller has to. Results such as
 * length and export come from GetSpline, which may be null, and most edits mark the curve as
 * modified.
 */
#include "VexelView/panorama/TCurve3D.h"

#include <algorithm>

#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/TCurveSource.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/ViewPlane.h"
#include "foundation/files/WriteFile.h"

TCurve3D::TCurve3D(PlannerHost& host) : TObject3D(host) {
    SetType(_CURVE_3D_OBJECT);
    SetMaxPoints(MaxInputPoints);
}

bool TCurve3D::AppendPoint(double x, double y, IxPlannerView* view) {
    // The qualified call bypasses a subclass's override, whereas AddPoint below calls the virtual
    // AppendPoint and so reaches it.
    return TCurve3D::AppendPoint(view->DisplayToWorld(x, y));
}

bool TCurve3D::AppendPoint(const VolumePoint& point) {
    SetModified(true);
    return TObject3D::AddPoint(point);
}

bool TCurve3D::AddPoint(const VolumePoint& point, IxPlannerView*) {
    return AppendPoint(point);
}

bool TCurve3D::InsertPoint3D(const VolumePoint& point, int index) {
    if (GetPointCount() >= MaxInputPoints) {
        Host().ReportError(tr("Too many points in polygon."));
        return false;
    }
    // The index must lie between 0 and GetPointCount(); the upper end appends.
    Points().insert(Points().begin() + index, point);
    SetModified(true);
    return true;
}

void TCurve3D::DeletePoint(int index) {
    if (index < 0 || index >= GetPointCount()) return;
    Points().erase(Points().begin() + index);
    SetModified(true);
}

void TCurve3D::ClearPoints() {
    Points().clear();
    SetModified(true);
    PointsChanged();
}

void TCurve3D::SetPoint(int index, const VolumePoint& point) {
    Points()[std::size_t(index)] = point;
    SetModified(true);
}

void TCurve3D::SetPoints(std::vector<VolumePoint> points) {
    // The number of points isn't limited here, so the caller cuts the list to MaxInputPoints
    // first, as CreateCPRFormPoints does.
    Points() = std::move(points);
    SetModified(true);
    CreateSpline();
    PointsChanged();
}

void TCurve3D::MoveInputPoint(int index, double x0, double y0, double x1, double y1, IxPlannerView* view) {
    // The point moves by the difference of the two positions and doesn't jump to the second, so
    // one grabbed slightly off its centre keeps that distance from the cursor.
    SetPoint(index, GetPoint(index) + (view->DisplayToWorld(x1, y1) - view->DisplayToWorld(x0, y0)));
}

void TCurve3D::ProjectInputPoints(const IxPlannerView& view) {
    const ViewPlane plane{view.GetWidgetOrigin(), view.GetWidgetNormal()};
    for (VolumePoint& point : Points()) point = plane.Project(point);
}

MmLength TCurve3D::GetLength() const {
    const TCurveSource* const curve = GetSpline();
    // The spline's length is in volume units, and the volume is needed to convert it to
    // millimetres.
    if (!curve || !Host().Volume()) return {};
    return Host().Volume()->ConvertScalar3D_mm({curve->GetSimpleSplineLength()});
}

void TCurve3D::SetEnabled(bool on) {
    // The state is read before the base changes it, so that EndDraw runs when the curve goes from
    // on to off, but not when it was off already.
    const bool was = IsEnabled();
    TObject3D::SetEnabled(on);
    if (on) {
        StartDraw();
    } else if (was) {
        EndDraw();
    }
}

void TCurve3D::LayoutChanged() {
    SetLayoutType(Host().GetLayoutType());
    // Owners found for the former layout are dropped before the windows are looked up again.
    DeleteOwners();
    for (const TImageType type : {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal, TImageType::CPR}) {
        AddOwner(Host().FindPresenterWindow(type, false));
    }
}

void TCurve3D::EndDraw() {
    TObject3D::EndDraw();
    // The base version is called on purpose: this class's own SetEnabled would enter EndDraw a
    // second time while the curve is still enabled.
    TObject3D::SetEnabled(false);
    if (IsValid() && Host().Items3D()) Host().Items3D()->ClearMode();
}

void TCurve3D::UpadteInfoText() {
    if (Info) Info->SetText(QStringLiteral("%1 %2 points").arg(GetName()).arg(GetPointCount()));
}

// The context menu.

QList<ContextCommand> TCurve3D::SetupPopup(IxPlannerView* view) const {
    QList<ContextCommand> commands = TObject3D::SetupPopup(view);
    const auto atPoint = [](const ContextCommand& c) { return c.Command == "deletepoint"; };
    const auto found = std::find_if(commands.begin(), commands.end(), atPoint);
    // Any such entry from the base is taken out first, so the command appears once, and only when
    // a point is current.
    if (found != commands.end()) commands.erase(found);
    if (CurrentPoint >= 0) commands.prepend({"deletepoint", tr("Delete Point")});
    return commands;
}

TObject3D::PopupResult TCurve3D::popupTriggered(const QString& command) {
    if (command == "deletepoint") {
        // The step is a named object, made before the point goes and alive until the block ends,
        // so the deletion falls within it.
        const PlanStep step(*this, tr("Delete Point"));
        DeletePoint(CurrentPoint);
        return PopupResult::Nothing;
    }
    if (command == "export_curve") {
        ExportPoints(tr("Export curve"));
        return PopupResult::Nothing;
    }
    return TObject3D::popupTriggered(command);
}

void TCurve3D::ExportPoints(const QString& title) const {
    const QString path = Host().ChooseSaveFile(title, GetName() + ".txt", tr("Text files") + " (*.txt)");
    if (path.isEmpty()) return;
    if (const Status saved = SavePointsToTxt(path); !saved)
        Host().ReportError(QString::fromStdString(saved.error().text));
}

Status TCurve3D::SavePointsToTxt(const QString& path) const {
    const TCurveSource* const curve = GetSpline();
    // Without a curve or volume an empty list is passed. The file then says 0 points, and the loop
    // that dereferences the volume doesn't run.
    return SavePointsToTxt(path, curve && Host().Volume() ? curve->Points() : std::vector<VolumePoint>());
}

Status TCurve3D::SavePointsToTxt(const QString& path, const std::vector<VolumePoint>& points) const {
    QString text = QStringLiteral("Number of Points %1\r\n").arg(points.size());
    for (const VolumePoint& point : points) {
        const MmPoint p = StudyPlace::Of(*Host().Volume()).ToFiles(Host().Volume()->Convert3D_mm(point));
        // Each coordinate has one decimal and is padded to six characters, so 12.34 is written as
        // 12.3 after two spaces.
        text += QStringLiteral("%1 %2 %3\r\n").arg(p.v[0], 6, 'f', 1).arg(p.v[1], 6, 'f', 1).arg(p.v[2], 6, 'f', 1);
    }
    return WriteFile(path, text.toLatin1());
}

// The project.

Status TCurve3D::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const auto saved = TObject3D::SaveToXML(document, prefix); !saved) return saved;
    for (int i = 0; i < GetPointCount(); ++i) {
        document.SetVector(prefix + QStringLiteral("POINT_%1::").arg(i), GetPoint(i).v, 3);
    }
    return {};
}

/// A point far away would make a curve of billions of samples.
static bool IsInReach(const VolumePoint& point, const TRawData* volume) {
    if (!volume) return true;
    const auto size = volume->Get3DDims();
    // A volume of 400 x 400 x 300 allows places from -1600 to 1600 on each axis. A NaN fails the
    // comparison and is refused as well.
    const double reach = 4 * std::max({size[0], size[1], size[2]});
    return std::ranges::all_of(point.v, [reach](double place) { return std::abs(place) <= reach; });
}

Status TCurve3D::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    int count = GetPointCount();
    document.GetData(prefix + "SHAPE_POINTS", count);
    // This comes before the vector is allocated, since a negative count would turn into a huge
    // size. 500 passes, 501 fails.
    if (count < 0 || count > MaxInputPoints) {
        return Fail(Failure::Kind::BadFile, "A curve claims to have " + std::to_string(count) + " points.");
    }
    std::vector<VolumePoint> points(count);
    for (int i = 0; i < count; ++i) {
        if (document.GetVector(prefix + QStringLiteral("POINT_%1::").arg(i), points[i].v, 3) != 0 ||
            !IsInReach(points[i], Host().Volume())) {
            // The message counts from one, and a point out of reach is reported the same way as
            // one that can't be read.
            return Fail(Failure::Kind::BadFile, "Point " + std::to_string(i + 1) + " of a curve is missing.");
        }
    }
    if (const auto loaded = TObject3D::LoadFromXML(document, prefix); !loaded) return loaded;
    // The old points are replaced only after the document's points and the base have loaded, so a
    // failure keeps them. SetPoints isn't used, as it would mark the curve modified, sample it and
    // call the hook.
    Points() = std::move(points);
    SetModified(false);
    return {};
}
