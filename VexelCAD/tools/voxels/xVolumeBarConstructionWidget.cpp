#include "VexelCAD/tools/voxels/xVolumeBarConstructionWidget.h"

#include <QRegularExpression>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/AddMeshes.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double radius = 1.5;

std::vector<xMeshLabel*> GetVisibleBars() {
    std::vector<xMeshLabel*> bars;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (auto* const bar = dynamic_cast<xMeshLabel*>(object.get());
            bar && bar->GetVisibility() && bar->GetType() == xVolumeBarConstructionWidget::BarType)
            bars.push_back(bar);
    return bars;
}

}  // namespace

xVolumeBarConstructionWidget::xVolumeBarConstructionWidget()
    : m_surface(QString(), TCADObjectType::Generic, -1, 0), m_curve(&m_surface, this) {
    m_preview.Add(m_shape, xColor(0.85f, 0.85f, 0.85f, 0.7f));
    m_parts.Add(m_preview, m_curve);
    m_remembered.Keep(m_params.ContactType, "ContactType");
    m_remembered.Keep(m_params.RoundedEnd, "RoundedEnd");
    m_remembered.Keep(m_params.SubtractVisibleObjects, "BooleanWithVisibleObjects");
    m_remembered.Keep(m_params.BarCenterOffset, "BarCenterOffset");
    UpdateSurface();
    m_curve.CurveChanged = [this] { Update(); };

    m_params.ClearLastPoint.InvokeCallback = [this] {
        std::vector<vec3d> points = m_curve.GetControlPoints();
        if (points.empty()) return;
        points.pop_back();
        m_curve.Edit(std::move(points), false);
    };
    m_params.ClearAllPoints.InvokeCallback = [this] { m_curve.Edit({}, false); };
    m_params.CloseBar.ChangedCallback = [this](bool closed, bool) {
        if (m_curve.GetClosed() != closed) m_curve.Edit(m_curve.GetControlPoints(), closed);
    };
    m_params.ContactType.ChangedCallback = [this](int, int) { Update(); };
    m_params.BarCenterOffset.ChangedCallback = [this](float, float) { Update(); };
    m_params.SmoothSplineStrength.ChangedCallback = [this](int, int) { Update(); };
    m_params.CreateBar.InvokeCallback = [this] { CreateBar(); };
    m_params.MergeAllVisible.InvokeCallback = [this] { MergeBars(); };
    m_params.MergeBarWithVolume.InvokeCallback = [this] { MergeBarsWithVolumes(); };
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    Update();
}

xVolumeBarConstructionWidget::~xVolumeBarConstructionWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
}

void xVolumeBarConstructionWidget::UpdateSurface() {
    std::vector<xPolyDataPtr> meshes;
    std::vector<vtkPolyData*> all;
    for (const auto& object : m_document->GetVisualObjects()) {
        if (!object->GetVisibility() || !object->GetMesh()->HasPointsPolys()) continue;
        object->GetTransformedMesh(meshes.emplace_back(MakePolyData()).get());
        all.push_back(meshes.back().get());
    }
    const auto merged = MakePolyData();
    if (!all.empty()) ml::vtk::poly::concat(all, merged.get(), false);
    m_surface.UpdateMesh(merged.get(), false);
}

BarLine xVolumeBarConstructionWidget::GetLine() const {
    const int contact = m_params.ContactType.Selected;
    const BarLine line{m_curve.GetPath(false), m_curve.GetClosed()};
    if (line.points.size() < 2) return {};
    // What follows the surface would follow its bumps too.
    constexpr int Even = 6;
    const double height = contact == Center ? m_params.BarCenterOffset.Value : contact == Tangent ? radius : 0;
    return LiftLine(line, m_surface, height, Even + (contact == Free ? 0 : m_params.SmoothSplineStrength.Value));
}

void xVolumeBarConstructionWidget::Update() {
    const BarLine line = GetLine();
    shapes::SetTube(m_shape, line.points, line.closed, radius);
    const int contact = m_params.ContactType.Selected;
    const std::size_t points = m_curve.GetControlPoints().size(), bars = GetVisibleBars().size();
    m_params.SetCloseBarEmit(m_curve.GetClosed(), false);
    m_params.SetRoundedEndEnable(!m_curve.GetClosed());
    m_params.SetBarCenterOffsetVisible(contact == Center);
    m_params.SetSmoothSplineStrengthVisible(contact != Free);
    m_params.SetClearLastPointEnable(points > 0);
    m_params.SetClearAllPointsEnable(points > 0);
    m_params.SetCreateBarEnable(points > 1);
    m_params.SetMergeAllVisibleEnable(bars > 1);
    m_params.SetMergeBarWithVolumeEnable(bars > 0);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xVolumeBarConstructionWidget::AddBar(xPolyData* mesh, const QString& name) {
    int last = 0;
    const QRegularExpression number("(\\d+)$");
    for (const auto& object : m_document->GetVisualObjects())
        if (object->GetType() == BarType && object->GetName().contains(name))
            last = std::max(last, number.match(object->GetName()).captured(1).toInt());
    const auto bar = std::make_shared<xMeshLabel>(name + " " + QString::number(last + 1), BarType,
                                                  m_document->GetFirstAvailableObjectId(), mesh);
    constexpr short Editing = 5;
    bar->SetObjectEditingFlags(Editing);
    m_document->AddVisualObject(bar, true);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xVolumeBarConstructionWidget::CreateBar() {
    const BarLine line = GetLine();
    std::vector<xPolyDataPtr> others;
    if (m_params.SubtractVisibleObjects.Value)
        for (const auto& object : m_document->GetVisualObjects())
            if (object->GetVisibility() && object->GetMesh()->HasPointsPolys())
                object->GetTransformedMesh(others.emplace_back(MakePolyData()).get());
    xPolyDataPtr bar;
    const Status made = RunWithProgress(QObject::tr("Volume Bar Conversion"), [&](Job& job) -> Status {
        bar = MakeBar(line, radius, m_params.RoundedEnd.Value);
        for (const auto& other : others)
            if (const Status cut = xMeshLibrary::Combine(bar.get(), other.get(), BooleanDifference, job); !cut)
                return cut;
        if (bar->HasPointsPolys()) return {};
        return Fail(Failure::Kind::NoResult, QObject::tr("Nothing remains of the bar.").toStdString());
    });
    if (!Succeeded(made, QObject::tr("Custom Bar Error"))) return;
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Create Bar"));
    m_curve.Edit({}, false);
    AddBar(bar.get(), "Bar");
}

void xVolumeBarConstructionWidget::MergeBars() {
    const auto merged = MakePolyData();
    std::vector<xPolyDataPtr> meshes;
    std::vector<xPolyData*> all;
    for (const xMeshLabel* const bar : GetVisibleBars()) {
        all.push_back(meshes.emplace_back(MakePolyData()).get());
        bar->GetTransformedMesh(all.back());
    }
    const Status done = RunWithProgress(QObject::tr("Merging All Visible Bars"), [&](Job& job) -> Status {
        const auto one = UniteAll(all, job);
        if (!one && one.error().kind == Failure::Kind::Cancelled) return Cancelled();
        if (!one) return Fail(Failure::Kind::NoResult, QObject::tr("Failed to merge all visible bars!").toStdString());
        merged->ShallowCopy(one->get());
        return {};
    });
    if (Succeeded(done, QObject::tr("Custom Bar Error"))) AddBar(merged.get(), "Merged Bar");
}

void xVolumeBarConstructionWidget::MergeBarsWithVolumes() {
    const std::vector<xVolumeLabel*> labels = GetSelectedVolumes();
    const std::vector<xMeshLabel*> bars = GetVisibleBars();
    if (labels.empty()) {
        xError::ShowError(QObject::tr("To use this tool, please select an object first."), QObject::tr("Warning"));
        return;
    }
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Merge Bars To Volume"));
    if (!MergeIntoVolumes(labels, bars, QObject::tr("Merging Bars With Volume"))) return;
    m_document->DeleteVisualObjects({bars.begin(), bars.end()}, true);
}

bool xVolumeBarConstructionWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys,
                                               xViewWidget* view) {
    if (std::exchange(m_stale, false)) UpdateSurface();
    return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
}

void xVolumeBarConstructionWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) {
    m_stale = true;
    Update();
}

void xVolumeBarConstructionWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*,
                                                           TVisualObjectProperty property) {
    if (property != TVisualObjectProperty::Visibility && property != TVisualObjectProperty::Mesh) return;
    m_stale = true;
    Update();
}
