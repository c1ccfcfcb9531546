#include "VexelView/scene/TObject3D.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>

TObject3D::TObject3D(PlannerHost& host) : m_host(host) {}
TObject3D::~TObject3D() = default;

void TObject3D::Init() {
    Object3DState fresh;
    fresh.DisplayText = m_state.DisplayText;
    fresh.Note = m_state.Note;
    m_state = fresh;
    m_layoutType = _NOT_DEFINED_TYPE;
    m_desktopType = _DEFAULT_DESK;
    m_mode = _IDLE_MODE;
    m_selected = m_interactive = m_drawing = m_modified = m_loaded = false;
    m_alwaysOnTop = m_infoVisible = true;
    m_maxPoints = 0;
    CurrentPoint = -1;
}

QString TObject3D::GetDisplayText() const {
    const QString name = QCoreApplication::translate("TObject3D", m_state.Name.toUtf8().constData());
    return m_state.DisplayText.isEmpty() ? name : m_state.DisplayText + " (" + name + ")";
}

/// Names of objects become names of files and bookmarks.
static QString WithoutFileCharacters(QString text) {
    for (QChar& c : text) {
        if (QStringLiteral(".<>:\"|?!*\\/").contains(c)) c = '_';
    }
    return text;
}

void TObject3D::SetName(const QString& name) {
    m_state.Name = WithoutFileCharacters(name);
}
void TObject3D::SetDisplayText(const QString& text) {
    m_state.DisplayText = WithoutFileCharacters(text);
}

bool TObject3D::IsCADItem(int, int) const {
    return false;
}

void TObject3D::SetColor(const QColor& color) {
    m_state.Color = color;
    if (Info) Info->SetGraphColor(color);
    m_host.SetIsSceneChanged();
}

void TObject3D::SetOriginalColor(const QColor& color) {
    m_state.Color = m_state.OriginalColor = color;
    if (Info) Info->SetGraphColor(color);
}

void TObject3D::ShowColorDialog() {
    const QColor before = GetColor();
    const auto chosen = m_host.ChooseColor(before, [this](const QColor& color) {
        SetColor(color);
        m_host.Draw();
    });
    SetColor(chosen.value_or(before));
    m_host.OnItemChange(this, true);
    m_host.Draw();
}

void TObject3D::SetInteractive(bool on) {
    m_interactive = on;
    for (IxPresenterWindow* window : Owners()) window->SetInteractive(on);
}

bool TObject3D::IsVisible(const IxPlannerView*) const {
    return m_state.Visible;
}
bool TObject3D::IsVisibleOnSender(const IxPlannerView* view) const {
    return IsVisible(view);
}

void TObject3D::StartDraw() {
    m_mode = _DRAW_MODE;
    m_drawing = true;
}
void TObject3D::EndDraw() {
    if (m_drawing) m_host.ShowInfo({});
    m_mode = _IDLE_MODE;
    m_drawing = false;
}

void TObject3D::DeleteObject() {
    m_state.Deleted = true;
    SetVisible(false);
    m_host.OnItemDeleted(this);
}

// What only some kinds of objects do.
void TObject3D::Reset(int) {}
void TObject3D::UpdateInfo(IxPlannerView*) {}
void TObject3D::UpadteInfoText() {}
std::string TObject3D::GetStdInfoString() const {
    return {};
}
void TObject3D::UpdateBoneDensity(IxPlannerView*, bool) {}
void TObject3D::DeletePoint(int) {}
void TObject3D::Move(const VolumeVector&) {}
void TObject3D::SetCenter(const VolumePoint&, IxPlannerView*) {}
std::optional<ObjectFrame> TObject3D::GetFrame() const {
    return std::nullopt;
}

void TObject3D::ApplyTransform(const std::array<double, 16>& m) {
    for (VolumePoint& point : m_state.Points) {
        const VolumePoint old = point;
        for (int row = 0; row < 3; ++row) {
            const double* const r = &m[std::size_t(row) * 4];
            point.v[row] = r[0] * old.v[0] + r[1] * old.v[1] + r[2] * old.v[2] + r[3];
        }
    }
}
bool TObject3D::GetDimensions(double*) const {
    return false;
}
void TObject3D::LayoutChanged() {}
void TObject3D::OnViewWidgetEvent(IxPlannerView*, TViewEvent) {}
void TObject3D::UpdateStatusInfo(Object3DMode) {}

bool TObject3D::AddPoint(const VolumePoint& point, IxPlannerView*) {
    if (GetPointCount() >= m_maxPoints) return false;
    m_state.Points.push_back(point);
    return true;
}

bool TObject3D::MouseOnPoint2D(const DisplayPoint& a, const DisplayPoint& b) {
    return std::abs(a.v[0] - b.v[0]) < 8 && std::abs(a.v[1] - b.v[1]) < 8;
}

void TObject3D::AddOwner(IxPresenterWindow* window) {
    if (window && !IsOwner(window)) m_owners.emplace_back(window);
}

QList<IxPresenterWindow*> TObject3D::Owners() const {
    QList<IxPresenterWindow*> live;
    for (const auto& owner : m_owners) {
        if (owner) live << owner.get();
    }
    return live;
}

bool TObject3D::IsOwner(const IxPresenterWindow* window) const {
    return std::any_of(m_owners.begin(), m_owners.end(),
                       [&](const auto& owner) { return window && owner.get() == window; });
}

void TObject3D::DrawOwnerImages(int mode) {
    for (IxPresenterWindow* window : Owners()) {
        if (window->IsShown()) window->DrawWidget(mode);
    }
}

void TObject3D::UpdateOwnerWidgetFilterImages() {
    for (IxPresenterWindow* window : Owners()) {
        if (window->IsShown() && window->GetImageType() != TImageType::View3D) window->UpdateWidgetFilterImage();
    }
}

void TObject3D::FitOrigin3D() {
    for (IxPresenterWindow* window : Owners()) window->FitOrigin3D();
}

std::unique_ptr<UndoState> TObject3D::SaveUndoState(int) {
    auto state = std::make_unique<Object3DState>();
    StoreUndoState(*state);
    return state;
}

bool TObject3D::LoadUndoRedoState(const UndoState& state) {
    const auto* saved = dynamic_cast<const Object3DState*>(&state);
    if (!saved) return false;
    RestoreUndoState(*saved);
    m_host.OnItemChange(this, false);
    m_host.Draw();
    return true;
}

void TObject3D::RestoreUndoState(const Object3DState& state) {
    m_state = state;
    m_modified = true;
    if (Info) Info->SetGraphColor(m_state.Color);
    m_host.SetIsSceneChanged();
}
