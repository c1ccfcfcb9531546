/*
 * Puts transform handles around one object and ties them to the panel's switch and buttons. Mouse
 * moves go to the handles first; after ChooseByHovering, those they leave unused may pick another
 * object and start the tool anew for it. The tool ends by Escape or when one of its objects is
 * removed, which it recognises by the ids stored at the start.
 */
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/views/xViewWidget.h"

xTransformSelectionWidget::xTransformSelectionWidget(xVisualObject* handled, std::vector<xVisualObject*> objects,
                                                     bool undo)
    : xWidget(undo), m_objects(std::move(objects)), m_handles(handled) {
    // Ids are kept beside the pointers so that a removal can be matched without reading an object
    // that may be gone.
    for (const xVisualObject* const object : m_objects) m_ids.push_back(object->GetId());
    m_handles.SetOriginTranslationOptions(7);
    m_handles.SetScaleOptions(15);
    m_parts.Add(m_handles);
    m_params.ReOrientateWidget.ChangedCallback = [this](bool on, bool) { m_handles.SetReOrientate(on); };
    Bind(m_params.ResetPivot, [this] { m_handles.ResetPivot(); });
    Bind(m_params.ResetRotation, [this] { m_handles.ResetRotation(); });
    SetHint(
        QObject::tr("Rings turn, cones move, and balls scale the object; with Shift along one axis. Click a handle "
                    "to enter a value."));
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xTransformSelectionWidget::~xTransformSelectionWidget() {
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
}

void xTransformSelectionWidget::KeepSize() {
    m_handles.SetScaleOptions(0);
    SetHint(QObject::tr("Rings turn and cones move the object. Click a handle to enter a value."));
}

void xTransformSelectionWidget::ChooseByHovering(std::vector<int> objects) {
    m_others = std::move(objects);
    // Started along with m_others, since OnMouseMove reads the elapsed time once that list is
    // filled, and a QElapsedTimer that was not started has no defined value.
    m_away.start();
    KeepSize();
    // Comes after KeepSize, which sets a hint of its own.
    SetHint(
        QObject::tr("Rings turn and cones move the object. Click a handle to enter a value. To place another object, "
                    "go there with the mouse."));
}

bool xTransformSelectionWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    constexpr int HoverDelay = 500;  // ms
    const bool used = xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    if (used) m_away.start();
    // The wait counts from the last move the handles used: 400 ms after it a move is ignored, at
    // 501 ms it picks. This keeps a brief slip off a handle from changing the object.
    if (used || m_others.empty() || !view->IsViewMode3D() || m_away.elapsed() <= HoverDelay) return used;
    xPicker picker;
    std::vector<int> ids;
    for (const int id : m_others)
        if (xVisualObject* const object = m_document->GetVisualObjectById(id); object && !object->GetLocked()) {
            picker.Add(object);
            // Runs parallel to the picker's entries, because skipped objects shift the indices: of
            // 4, 7 and 9 with 7 locked, a pick of 1 means 9.
            ids.push_back(id);
        }
    const int found = picker.Pick(x, y, view);
    if (found < 0 || std::ranges::find(m_ids, ids[found]) != m_ids.end()) return false;
    // Holds copies of the id and the layer and not `this`, so it does not need this tool to exist
    // when it runs.
    dispatch([id = ids[found], layer = m_toolLayer] {
        auto parameters = std::make_unique<xObject>();
        parameters->SetProperty("MeshLabel", id);
        parameters->SetProperty("UnarrangedOnly", true);
        xDocument::GetInputMode()->SetTool(Kind, std::move(parameters), layer, true, nullptr, true);
    });
    return false;
}

bool xTransformSelectionWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if (key != Qt::Key_Escape) return false;
    Finish();
    return true;
}

void xTransformSelectionWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    if (event != TVisualObjectEvent::Removed || std::ranges::find(m_ids, id) == m_ids.end()) return;
    // Emptied before Finish, so callbacks that go through m_objects find no dead pointers; the
    // actors for picking are dropped for the same reason.
    m_objects.clear();
    m_handles.SetExternalMeshPickingProps({});
    Finish();
}
