// Bookmarks of the views, and what else of the views a project keeps.
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/Arrangement.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"

/// The control of the cross-sections while it is in use on a curve that is long enough to cut.
static TDentalCoordinate* DentalControl(const TMainForm& form) {
    // The cast gives null for a missing object as well as for one of another class, so the single
    // test below covers both.
    auto* const control =
        qobject_cast<TDentalCoordinate*>(form.Control3DCollection->GetObject3D(_DENTAL_COORDINATE_OBJECT));
    const TObject3D* const curve = form.GetCurrentCPR();
    return control && control->IsEnabled() && curve && curve->GetPointCount() >= 2 ? control : nullptr;
}

// A name that isn't found gives the size of the list, not -1; callers have to compare with
// m_bookmarks.size(). If a name occurs twice, the first one counts.
int TLayoutManager::GetBookmarkIndex(const QString& name) const {
    const auto found = std::find_if(m_bookmarks.begin(), m_bookmarks.end(),
                                    [&name](const TLayoutManagerState& state) { return state.stateId == name; });
    return int(found - m_bookmarks.begin());
}

// The number under which the windows file their part of a bookmark, or -1. It differs from the
// position: once the first of the bookmarks 0, 1 and 2 is deleted, number 1 stands at position 0.
int TLayoutManager::GetBookmarkIndexID(const QString& name) const {
    const int index = GetBookmarkIndex(name);
    return index < m_bookmarks.size() ? m_bookmarks[index].indexId : -1;
}

// Takes a position in the list, not a number; outside the list the answer is a null string.
QString TLayoutManager::GetBookmarkID(int position) const {
    return position >= 0 && position < m_bookmarks.size() ? m_bookmarks[position].stateId : QString();
}

// Returns false only if the user refuses to overwrite, and then nothing has changed. The manager
// keeps the arrangement and the state of the curve, while each visible window keeps its own part
// under the shared number.
bool TLayoutManager::SaveBookmark(const QString& name, const xViewWidgetBase* view) {
    TLayoutManagerState state;
    state.indexId = GetBookmarkIndexID(name);
    if (state.indexId >= 0) {
        if (!m_form.Ask(TMainForm::tr("Overwrite"), TMainForm::tr("Do you want to overwrite the existing bookmark?")))
            return false;
        // The number was read before this, so the new bookmark takes it over and the counter stays
        // where it is. The entry itself moves to the end of the list.
        DeleteBookmark(name);
    } else {
        state.indexId = m_bookmarkNameCounter++;
    }
    for (TPresenterWindow* const window : m_windows) {
        if (window->isVisible()) window->SaveBookmark(state.indexId);
    }
    state.stateId = name;
    state.layoutType = m_layoutType;
    state.desktopType = m_desktopView;
    state.bookmarkType = 1;
    // Without a usable control the angle and the turn keep the defaults of a fresh state.
    if (const TDentalCoordinate* const control = DentalControl(m_form)) {
        if (const xViewWidgetBase* const panorama = FindImageWidget(TImageType::CPR))
            state.origin = panorama->GetWidgetOrigin();
        state.cprAngle = control->GetCrossAngle();
        state.turn = control->GetViewUpRotation();
    }
    // Comes after the panorama on purpose: the view that the caller names wins over it as the
    // source of the origin.
    if (view) state.origin = view->GetWidgetOrigin();
    m_bookmarks.append(state);
    return true;
}

// Returns false for an unknown name. The arrangement has to come back before the windows read
// their parts, because only visible windows are asked. Nothing here calls Draw; that is left to
// the caller.
bool TLayoutManager::LoadBookmark(const QString& name) {
    const int index = GetBookmarkIndex(name);
    if (index == m_bookmarks.size()) return false;
    // A copy, which stays valid whatever the changes of layout and view below do to the list.
    const TLayoutManagerState state = m_bookmarks[index];
    if (state.layoutType != m_layoutType) SetLayoutType(state.layoutType, false);
    // Compared only now, so a view that the change of layout may have brought along is replaced by
    // the saved one.
    if (state.desktopType != m_desktopView) SetDesktopView(state.desktopType, false);
    for (TPresenterWindow* const window : m_windows) {
        if (window->isVisible()) window->LoadBookmark(state.indexId);
    }
    if (TDentalCoordinate* const control = DentalControl(m_form)) {
        control->SetCrossAngle(state.cprAngle);
        control->ResetViewUpRotation(state.turn);
        control->SetCenter(state.origin, FindImageWidget(TImageType::CPR));
    }
    return true;
}

void TLayoutManager::DeleteBookmark(const QString& name) {
    const int index = GetBookmarkIndex(name);
    if (index == m_bookmarks.size()) return;
    const int id = m_bookmarks.takeAt(index).indexId;
    // Hidden windows are told too, since the bookmark may have been saved in an arrangement that
    // showed them.
    for (TPresenterWindow* const window : m_windows) window->DeleteBookmark(id);
}

// The counter isn't reset, so later bookmarks don't reuse the numbers of the deleted ones.
void TLayoutManager::DeleteAllBookmarks() {
    m_bookmarks.clear();
    for (TPresenterWindow* const window : m_windows) window->DeleteAllBookmarks();
}

// Only the name changes. The number stays, so what the windows have filed under it still belongs
// to the bookmark. Returns the position, or -1 if `from` is unknown.
int TLayoutManager::ChangeBookmarkStateID(const QString& from, const QString& to) {
    const int index = GetBookmarkIndex(from);
    if (index == m_bookmarks.size()) return -1;
    m_bookmarks[index].stateId = to;
    m_form.UpperToolbar->GenerateMeasurementMenu();
    return index;
}

// The project.

static QString Record(const QString& prefix, const char* kind, int index) {
    // With the prefix "P::LAYOUT::", the kind "BOOKMARK_" and the index 0 this gives
    // "P::LAYOUT::BOOKMARK_0::". Saving and loading both build their keys here and so stay in
    // step.
    return prefix + kind + QString::number(index) + "::";
}

void TLayoutManager::SaveBookmarksToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    const QString layout = prefix + "LAYOUT::", windows = prefix + "WINDOWS::";
    int saved = 0;
    for (const TLayoutManagerState& state : m_bookmarks) {
        const TObject3D* const item = m_form.Item2DCollection->GetItem(state.stateId);
        // `saved` counts only what is written, so the records have no gaps: of three bookmarks
        // with the middle one deleted, the records 0 and 1 are written and the count is 2. The
        // loader stops at the first missing record and relies on this.
        if (!item || !item->IsDeleted()) state.SaveToXML(document, Record(layout, "BOOKMARK_", saved++));
    }
    document.SetData(layout + "BOOKMARKS_COUNT", saved);
    document.SetData(windows + "WINDOWS_COUNT", int(m_windows.size()));
    for (int i = 0; i < int(m_windows.size()); ++i)
        m_windows[i]->SaveBookmarksToXML(document, Record(windows, "WINDOW_", i));
}

// Adds to the bookmarks that are there; it doesn't clear the list first.
void TLayoutManager::LoadBookmarksFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    const QString layout = prefix + "LAYOUT::", windows = prefix + "WINDOWS::";
    int count = 0;
    document.GetData(layout + "BOOKMARKS_COUNT", count);
    TLayoutManagerState state;
    for (int i = 0; i < count; ++i) {
        const QString record = Record(layout, "BOOKMARK_", i);
        if (!document.TagExists(record + "INDEXID")) break;  // the count isn't to be trusted
        state.LoadFromXML(document, record);
        m_bookmarks.append(state);
        // Numbers are never given twice, also where one was deleted before the project was saved.
        m_bookmarkNameCounter = std::max(m_bookmarkNameCounter, state.indexId + 1);
    }
    count = 0;
    document.GetData(windows + "WINDOWS_COUNT", count);
    // More than five windows in the project mean that it was saved with those of the second joint.
    // They have to exist before the loop, which reads no further than m_windows reaches.
    if (count > JointAxialWindow) CreateTMJWindows();
    for (int i = 0; i < std::min<int>(count, m_windows.size()); ++i)
        m_windows[i]->LoadBookmarksFromXML(document, Record(windows, "WINDOW_", i));
}

void TLayoutManager::SaveUserMatrixToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    document.SetVector(prefix, userMatrix.data(), 16);
    document.SetVector(prefix + "Actor", registrationMatrix.data(), 16);
    document.SetVector(prefix + "STLOffset", registrationTranslation.data(), 3);
}

void TLayoutManager::LoadUserMatrixFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    const auto read = [&](const QString& key, auto& values) {
        // Reads into a copy and takes it over only on success, which is 0. A key that can't be
        // read leaves its old value, and the other two are still read.
        auto found = values;
        if (document.GetVector(key, found.data(), int(found.size())) == 0) values = found;
    };
    read(prefix, userMatrix);
    read(prefix + "Actor", registrationMatrix);
    read(prefix + "STLOffset", registrationTranslation);
}

// The contrast of the axial window stands for all: LoadWLFromXML hands this one pair to every
// window that isn't 3D-like.
void TLayoutManager::SaveWLToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    const auto contrast = Slices(AxialWindow)->GetWindowWL();
    document.SetData(prefix + "WINDOW_WIDTH", contrast.Width);
    document.SetData(prefix + "WINDOW_LEVEL", contrast.Level);
}

void TLayoutManager::LoadWLFromXML(const QString& fileName, const QString& prefix) {
    const auto document = xVarororAzerudiDocument::LoadAuto(fileName);
    IxPresenterWindow::Contrast contrast{};
    // Width and level count only together; if either can't be read, no window is changed.
    if (!document || document->GetData(prefix + "WINDOW_WIDTH", contrast.Width) != 0 ||
        document->GetData(prefix + "WINDOW_LEVEL", contrast.Level) != 0)
        return;
    for (TPresenterWindow* const window : m_windows) {
        if (!Is3DLike(window->GetImageType())) window->SetWindowWL(contrast);
    }
}

void TLayoutManager::SaveFilterToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    for (int i = 0; i < int(m_windows.size()); ++i)
        m_windows[i]->SaveFilterToXML(document, Record(prefix, "WIDGET_", i));
}

// Goes by the windows that exist now. Filters of the second joint are read only if its windows
// were created before, as LoadBookmarksFromXML does for a project that has them.
void TLayoutManager::LoadFilterFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    for (int i = 0; i < int(m_windows.size()); ++i)
        m_windows[i]->LoadFilterFromXML(document, Record(prefix, "WIDGET_", i));
}
