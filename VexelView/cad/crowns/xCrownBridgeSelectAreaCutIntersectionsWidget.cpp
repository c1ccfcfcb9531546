/*
 * Prepares a cut of crowns, either with an area painted on a scan or with a plane, and passes the
 * settings to the Cut callback. Begin() shows the parameters that suit the kind of cut;
 * BeginPlane() first adds the plane controller and then goes through Begin() as well. The area
 * lives in the brush as scalars, with values below zero selected, and TakeArea() gives it out only
 * if it differs from m_before.
 */
#include "VexelView/cad/crowns/xCrownBridgeSelectAreaCutIntersectionsWidget.h"

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"

xCrownBridgeSelectAreaCutIntersectionsWidget::xCrownBridgeSelectAreaCutIntersectionsWidget(xMeshLabel* scan)
    : m_brush(scan, this, TAreaSelectionMode::Brush) {
    m_parts.Add(m_brush);
    // The brush takes half of the size in the panel, so 10 becomes 5. It is set here as well
    // because the callback only hears of later changes.
    m_brush.SetToolSize(m_params.ToolSize.Value / 2);
    m_params.ToolSize.ChangedCallback = [this](float now, float) { m_brush.SetToolSize(now / 2); };
    m_params.FromView.ChangedCallback = [this](bool now, bool) {
        m_brush.SetMode(now ? TAreaSelectionMode::FromView : TAreaSelectionMode::Brush);
    };
    m_params.DefineArea.ChangedCallback = [this](bool, bool) { ShowArea(); };
    // Keeps the number of scalars and sets them all alike: 1 is outside the area, -1 is in it.
    const auto fill = [this](float value) {
        m_brush.SetScalars(std::vector<float>(m_brush.GetScalars().size(), value));
    };
    Bind(m_params.ResetArea, [fill] { fill(1); });
    Bind(m_params.SelectAll, [fill] { fill(-1); });
    Bind(m_params.Cut, [this] {
        // Painting is switched off first, so that the cut isn't handed on while the area is still
        // open for editing.
        m_params.SetDefineAreaEmit(false, true);
        CrownWorkflow::CutParams params{m_params.Offset.Value, m_params.Roundness.Value,
                                        m_params.ProtectCutSurface.Value};
        if (m_plane) params.plane = m_plane->GetPlane();
        if (Cut) Cut(params);
    });
    Bind(m_params.FlipDirection, [this] {
        if (m_plane) m_plane->FlipDirection();
    });
    m_params.SetFlipDirectionVisible(false);
    ShowArea();
}

void xCrownBridgeSelectAreaCutIntersectionsWidget::Begin(TCutIntersections kind, const std::vector<float>& area,
                                                         float offset) {
    m_kind = kind;
    if (!area.empty()) m_brush.SetScalars(area);
    // Read back from the brush and not taken from `area`, which may be empty while the brush has
    // scalars; TakeArea() would otherwise report a change that nobody made.
    m_before = m_brush.GetScalars();
    m_params.SetOffsetEmit(offset, false);
    const bool hasArea = CrownWorkflow::AreaOf(kind), pontic = kind == TCutIntersections::Pontic;
    m_params.SetDefineAreaVisible(hasArea);
    m_params.SetProtectCutSurfaceVisible(kind == TCutIntersections::Approximal ||
                                         kind == TCutIntersections::ApproximalGingiva);
    m_params.SetRoundnessVisible(!pontic);
    if (pontic) m_params.Offset.Min = -1, m_params.Offset.Max = 1;
    ShowArea();
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);  // the title is another one
}

void xCrownBridgeSelectAreaCutIntersectionsWidget::BeginPlane(std::vector<vtkActor*> crowns, const ml::vec3d& up) {
    // m_parts owns the controller and m_plane only points to it. That it isn't null is also what
    // tells the label, the keys and the Cut button that this is a cut with a plane.
    m_plane = m_parts.Own(std::make_unique<xCrownBridgeCutIntersectionsPlaneController>(std::move(crowns), up));
    m_params.SetDefineAreaVisible(false);
    m_params.SetOffsetVisible(false);
    m_params.SetFlipDirectionVisible(true);
    const auto offer = [this] {
        m_params.SetFlipDirectionEnable(m_plane->GetPlane().has_value());
        m_params.SetCutEnable(m_plane->GetPlane().has_value());
    };
    m_plane->Changed = offer;
    // Called once by hand, since Changed reports only what happens from now on and both buttons
    // must start disabled.
    offer();
    SetHint(QObject::tr("Draw a line across the crowns. What lies beyond the plane, where its arrow points, goes."));
    // Has to follow the creation of m_plane, because the title refreshed in Begin() comes from
    // GetLabel(), which checks it.
    Begin(TCutIntersections::Plane, {}, 0);
    xDocument::GetDocumentState()->SceneRepaint();  // the views don't know the plane yet
}

bool xCrownBridgeSelectAreaCutIntersectionsWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys keys,
                                                              xViewWidget* view) {
    if (!m_plane || (key != Qt::Key_Return && key != Qt::Key_Enter))
        return xWidget::OnKeyPress(key, autoRepeat, keys, view);
    // Return does what the Cut button does. Before a plane is drawn the key is still consumed, but
    // nothing is cut.
    if (m_plane->GetPlane()) m_params.Cut.InvokeCallback();
    return true;
}

void xCrownBridgeSelectAreaCutIntersectionsWidget::ShowArea() {
    const bool paints = m_params.DefineArea.Value;
    m_brush.SetVisibility(paints);
    m_params.SetToolSizeVisible(paints);
    m_params.SetFromViewVisible(paints);
    m_params.SetResetAreaVisible(paints);
    m_params.SetSelectAllVisible(paints);
    // The constructor already calls this method, before anyone can have set Painting.
    if (Painting) Painting(paints);
}

std::optional<std::vector<float>> xCrownBridgeSelectAreaCutIntersectionsWidget::TakeArea() {
    const std::vector<float>& now = m_brush.GetScalars();
    if (now == m_before) return std::nullopt;
    // Makes this state the new reference, so a second call without further painting returns
    // nothing.
    m_before = now;
    // An empty vector means that the area changed and nothing is selected now, unlike nullopt,
    // which means no change. Going from {1, -1} to {1, 1} gives the empty vector.
    return std::ranges::any_of(now, [](float value) { return value < 0; }) ? now : std::vector<float>();
}

QString xCrownBridgeSelectAreaCutIntersectionsWidget::GetLabel() const {
    if (m_plane) return QObject::tr("Cut With Plane");
    // Indexed by the number of the kind, so the order must follow TCutIntersections; the entries
    // without a name keep the last one at index 6.
    const char* const names[]{QT_TR_NOOP("Pontic"),      QT_TR_NOOP("Occlusal"), QT_TR_NOOP("Approximal"),
                              QT_TR_NOOP("Interdental"), "",                     "",
                              QT_TR_NOOP("Approximal Gingiva")};
    return QObject::tr("Cut") + ' ' + QObject::tr(names[static_cast<int>(m_kind)]);
}

bool xCrownBridgeSelectAreaCutIntersectionsWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) {
    if (keys != TModifierKeys::Shift) return xWidget::OnMouseWheel(steps, keys, view);
    const auto& size = m_params.ToolSize;
    // Emitting lets the callback resize the brush. Two steps up from 10 give 11, and at 15 the
    // size stays.
    m_params.SetToolSizeEmit(size.Clamped(size.Value + static_cast<float>(steps) * size.Step), true);
    return true;
}
