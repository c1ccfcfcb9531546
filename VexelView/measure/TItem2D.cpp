/*
 * Implements what measurements and notes share: the view they belong to, the label, undo and the
 * project file. An item remembers the kind of view rather than a view object, and visibility and
 * redrawing are worked out from that. On the panorama, points are picture positions with separate
 * places in the patient, so transforms, undo states and loading treat both. Label text goes
 * through TextFor, which derived classes can override, and UpdateInfo stores its result. Undo
 * steps are built from complete states taken before and after a change.
 */
#include "VexelView/measure/TItem2D.h"

#include <QCoreApplication>
#include <cmath>

#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/views/TInfo.h"

TItem2D::TItem2D(PlannerHost& host, TObjectType type, int maxPoints) : TObject3D(host) {
    SetType(type);
    SetMaxPoints(maxPoints);
    SetAlwaysOnTop(false);
    auto label = std::make_unique<TInfo>();
    label->SetNumblerOfLines(1);
    label->SetText(tr("(empty)"));
    // Label() casts Info to TInfo without a check, so nothing else may be stored there.
    Info = std::move(label);
}

TItem2D::~TItem2D() = default;

// The view.

IxPresenterWindow* TItem2D::GetOwnerWidget() const {
    return m_viewType ? Host().FindPresenterWindow(*m_viewType, true) : nullptr;
}

void TItem2D::SetOwnerWidget(const IxPlannerView* view) {
    m_viewType = view->GetImageType();
    FollowPanorama();
}

// An item whose first point isn't placed yet has no view type, which equals no view's type, so it
// shows nowhere.
bool TItem2D::IsVisibleOnSender(const IxPlannerView* view) const {
    return TObject3D::IsVisible(nullptr) && view && m_viewType == view->GetImageType();
}

// Without a view the question is just whether the item is switched on. Being always on top skips
// the test of the slice, but not that of the kind of view.
bool TItem2D::IsVisible(const IxPlannerView* view) const {
    if (!view) return TObject3D::IsVisible(nullptr);
    return IsVisibleOnSender(view) && (IsAlwaysOnTop() || CheckSlice(view));
}

bool TItem2D::CheckSlice(const IxPlannerView* view) const {
    // Without this test an item with no points would pass, since std::all_of is true for an empty
    // list.
    if (m_viewType != view->GetImageType() || Points().empty()) return false;
    if (Is3DLike(*m_viewType)) return true;
    if (const auto* const panorama = dynamic_cast<const xViewWidgetCPR*>(view)) {
        // A shorter curve has no place any more for what lay at its end.
        const int columns = panorama->GetReslicer().GetOutputImage().Columns;
        // The first coordinate is the column. On a picture 600 columns wide, points between -5 and
        // 604 still count, so one placed slightly beyond the edge doesn't hide the item.
        return columns > 0 && std::all_of(Points().begin(), Points().end(),
                                          [&](const VolumePoint& p) { return p.v[0] > -5 && p.v[0] < columns + 4; });
    }
    // A tilted slice that only holds the first point would show the others where they aren't.
    return std::all_of(Points().begin(), Points().end(), [view](const VolumePoint& p) {
        // The distance from the slice's plane has to be below one volume unit on either side.
        return std::abs(views::Dot(p - view->GetWidgetOrigin(), view->GetWidgetNormal())) < 1;
    });
}

void TItem2D::DrawOwnerImages(int mode) {
    if (IxPresenterWindow* const window = GetOwnerWidget(); window && window->IsShown()) window->DrawWidget(mode);
}

void TItem2D::SetSelected(bool on) {
    // Setting the same state again would otherwise redraw the view for nothing.
    if (on == IsSelected()) return;
    TObject3D::SetSelected(on);
    DrawOwnerImages(1);
}

void TItem2D::ApplyTransform(const std::array<double, 16>& matrix) {
    if (m_viewType == TImageType::CPR) {
        // The curve has gone ahead, and took them for what lies at their old places now.
        std::swap(Points(), m_places);
        // The matrix applies to places in the patient, not to columns and rows, so the base class
        // gets those places as its points for the length of this call.
        TObject3D::ApplyTransform(matrix);
        std::swap(Points(), m_places);
        return FindPlaces();
    }
    // The label travels as an extra last point, so that it gets the same transform as the
    // measurement. It has to be removed again, or the item would keep a point that nobody drew.
    Points().push_back(Label().GetPosition3D());
    TObject3D::ApplyTransform(matrix);
    Label().SetPosition3D(Points().back());
    Points().pop_back();
}

// The label.

TInfo& TItem2D::Label() const {
    return static_cast<TInfo&>(*Info);
}

void TItem2D::MoveLabel(const VolumePoint& place) {
    Label().SetPosition3D(place);
    m_labelMoved = true;
}

// The base version ignores the points and returns the present text, so UpdateInfo changes nothing
// unless a derived class computes a text.
QString TItem2D::TextFor(const std::vector<VolumePoint>&) const {
    return Label().GetText(0);
}

void TItem2D::UpdateInfo(IxPlannerView*) {
    Label().SetText(TextFor(Points()));
}

std::string TItem2D::GetStdInfoString() const {
    return Label().GetText(0).toStdString();
}

void TItem2D::EndDraw() {
    // The mode is read before the base class ends the drawing. A loaded item saves no bookmark
    // here, but `finish` is emitted for it as well.
    const bool drawn = GetMode() == _DRAW_MODE && !IsLoaded();
    TObject3D::EndDraw();
    if (drawn) Host().SaveBookmark(GetName());
    emit finish(GetType());
}

// Undo.

void TItem2D::StoreState(Item2DState& state) const {
    StoreUndoState(state);
    state.Text = Label().GetText(0);
    state.LabelPlace = Label().GetPosition3D();
    state.LabelMoved = m_labelMoved;
    state.Places = GetPlaces();
}

void TItem2D::RestoreState(const UndoState& state) {
    // A state of another type makes this cast throw. LoadUndoRedoState therefore tests the type
    // first and reports false.
    const auto& saved = dynamic_cast<const Item2DState&>(state);
    RestoreUndoState(saved);
    Label().SetText(saved.Text);
    Label().SetPosition3D(saved.LabelPlace);
    m_labelMoved = saved.LabelMoved;
    // Comes last, so that the saved places in the patient are applied on top of the points the
    // base class has restored.
    ShowAt(saved.Places);
}

std::unique_ptr<UndoState> TItem2D::SaveUndoState(int) {
    auto state = std::make_unique<Item2DState>();
    StoreState(*state);
    return state;
}

bool TItem2D::LoadUndoRedoState(const UndoState& state) {
    const auto* const saved = dynamic_cast<const Item2DState*>(&state);
    if (!saved) return false;
    // The bookmark carries the item's name and has to be renamed while GetName still gives the old
    // one.
    if (saved->Name != GetName()) Host().RenameBookmark(GetName(), saved->Name);
    RestoreState(state);
    Host().OnItemChange(this, false);
    Host().OnChangeItemCount();
    Host().Draw();
    return true;
}

// The change has already been made when this is called. The item goes back to its earlier state
// while the step is opened and forward again before it is closed, so the host meets the old state
// at the start and the new one at the end.
void TItem2D::RecordChange(const QString& name, const UndoState& before) {
    const auto after = SaveUndoState(0);
    RestoreState(before);
    const int step = Host().StartUndoOperation(this, name);
    RestoreState(*after);
    Host().EndUndoOperation(step);
}

void TItem2D::RecordCreation() {
    const auto before = SaveUndoState(0);
    auto& state = static_cast<Item2DState&>(*before);
    // A copy of the present state marked as deleted serves as the state before creation. Undoing
    // the step thus hides the item and keeps its points for redo.
    state.Deleted = true;
    state.Visible = false;
    RecordChange(tr("Add %1").arg(TypeToString()), *before);
}

// The context menu.

QList<ContextCommand> TItem2D::SetupPopup(IxPlannerView* view) const {
    QList<ContextCommand> commands = TObject3D::SetupPopup(view);
    if (m_viewType && *m_viewType != TImageType::View3D)
        commands << ContextCommand{"stayontop", tr("Always on top?"), true, IsAlwaysOnTop()};
    return commands << ContextCommand{"renameobject", tr("Rename")};
}

TObject3D::PopupResult TItem2D::popupTriggered(const QString& command) {
    if (command == "stayontop") {
        SetAlwaysOnTop(!IsAlwaysOnTop());
        SetModified(true);
        Host().Draw();
        return PopupResult::Nothing;
    }
    // This only asks. The caller has to carry out the deletion when it gets DeleteObject.
    if (command == "deleteobject") {
        const QString question = QCoreApplication::translate("QObject", "Do you want to delete ");
        const bool sure = Host().Ask(QCoreApplication::translate("TItem2DCollection", "Delete") + ' ' + TypeToString(),
                                     question + TypeToString() + ' ' + GetName() + '?');
        return sure ? PopupResult::DeleteObject : PopupResult::Nothing;
    }
    if (command != "renameobject") return TObject3D::popupTriggered(command);
    const auto before = SaveUndoState(0);
    const QString name = GetName();
    TObject3D::popupTriggered(command);
    UpdateInfo(nullptr);  // a measurement keeps its value whatever it is called
    // RecordChange takes the new state, label text included, so the text is updated first. If the
    // name is still the same, no empty undo step is made.
    if (GetName() != name) RecordChange(tr("Rename"), *before);
    return PopupResult::Nothing;
}

// The project.

Status TItem2D::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status saved = TObject3D::SaveToXML(document, prefix); !saved) return saved;
    for (int i = 0; i < GetPointCount(); ++i)
        document.SetVector(prefix + QString("POINT_%1::").arg(i), Points()[std::size_t(i)], 3);
    if (m_viewType) document.SetData(prefix + "OWNER", GetStringFromImageType(*m_viewType));
    // The middle row tells a later session how the picture was placed when the rows of the points
    // were written.
    if (const xViewWidgetCPR* const panorama = Panorama())
        document.SetData(prefix + "PANORAMA_MIDDLE", panorama->GetReslicer().GetOutputImage().Rows / 2);
    document.SetData(prefix + "ALWAYS_ON_TOP", int(IsAlwaysOnTop()));
    // Written just for a label the user has moved; on loading, its absence means that the label
    // still finds its own place.
    if (m_labelMoved) document.SetVector(prefix + "LABEL_PLACE::", Label().GetPosition3D().v, 3);
    return {};
}

Status TItem2D::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    if (const Status loaded = TObject3D::LoadFromXML(document, prefix); !loaded) return loaded;
    int count = 0;
    document.GetData(prefix + "SHAPE_POINTS", count);
    // Checked before the loop, so that a damaged count can't ask for more points than the type
    // allows.
    if (count < 1 || count > GetMaxPoints()) {
        return Fail(Failure::Kind::BadFile,
                    QString("%1 can't have %2 points").arg(TypeToString()).arg(count).toStdString());
    }
    // The old points go here, so a failure further down leaves the item partly loaded and not fit
    // for use.
    Points().clear();
    for (int i = 0; i < count; ++i) {
        VolumePoint point;
        const bool read = document.GetVector(prefix + QString("POINT_%1::").arg(i), point, 3) == 0;
        // One infinite or undefined coordinate makes the sum so too, so a single test covers all
        // three.
        if (!read || !std::isfinite(point.v[0] + point.v[1] + point.v[2]))
            return Fail(Failure::Kind::BadFile, "Point " + std::to_string(i) + " is missing");
        Points().push_back(point);
    }
    QString owner;
    bool known = false;
    document.GetData(prefix + "OWNER", owner);
    const TImageType type = GetImageTypeFromString(owner, &known);
    if (!known) return Fail(Failure::Kind::BadFile, "Invalid image type");
    m_viewType = type;
    int onTop = 0;
    document.GetData(prefix + "ALWAYS_ON_TOP", onTop);
    SetAlwaysOnTop(onTop);
    // Default place of the label: the second point of an angle, otherwise the first point. A saved
    // place replaces it, and GetVector returning 0 marks the label as moved.
    VolumePoint place = Points()[GetType() == _ANGLE_OBJECT && count > 1 ? 1 : 0];
    m_labelMoved = document.GetVector(prefix + "LABEL_PLACE::", place, 3) == 0;
    Label().SetPosition3D(place);
    // Reset first, so that a project without this entry doesn't inherit the row from an earlier
    // load.
    m_savedMiddle = -1;
    document.GetData(prefix + "PANORAMA_MIDDLE", m_savedMiddle);
    FollowPanorama();
    FindPlaces();
    // Comes after the points and the view are set, because the text is made from the loaded
    // points.
    UpdateInfo(nullptr);
    return {};
}
