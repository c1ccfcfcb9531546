/*
 * Lets the user put extruded letters on an object, under the mouse or along a drawn curve, and
 * previews them until the text is made. Mouse moves, curve changes and the size parameters end in
 * Update, which rebuilds the contour first and then the letters in m_text, whose mesh the preview
 * shows. SetTarget keeps m_target and the extrusion's object in step, and -1 stands for no object.
 * CreateText then gives the letters to the callback, to Write for the mesh that the tool was
 * started for, or to the document as an object of their own.
 */
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"

#include <vtkProperty.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/tools/voxels/PickSurface.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;

namespace {

constexpr TCADObjectType textType{44};
const xColor engraved(1, 0, 0), embossed(0, 1, 0);

}  // namespace

// Pages start it again after each text, which the user may want to undo.
xVolumeAddTextWidget::xVolumeAddTextWidget(const xMeshLabel* object)
    : xWidget(false), m_object(object ? object->GetId() : -1) {
    m_parts.Add(m_preview);
    m_remembered.Keep(m_params.Size, "Size");
    m_remembered.Keep(m_params.Depth, "Depth");
    m_remembered.Keep(m_params.Spacing, "Spacing");
    m_remembered.Keep(m_params.Engrave, "Engrave");
    m_remembered.Keep(m_params.AlongCurve, "AlongCurve");
    m_preview.Add(m_text.GetMesh(), engraved);
    m_params.Text.ChangedCallback = [this](const QString& text, const QString&) {
        m_text.Text = text;
        Update();
    };
    // Hidden until OfferObject shows it. Write also asks for its visibility, so a value that the
    // user can't see has no effect there.
    m_params.SetGenerateTextVisible(false);
    for (params::Number<float>* const number : {&m_params.Size, &m_params.Depth, &m_params.Spacing})
        number->ChangedCallback = [this](float, float) { Update(); };
    m_params.Engrave.ChangedCallback = [this](bool, bool) { Update(); };
    m_params.AlongCurve.ChangedCallback = [this](bool, bool) { UpdateMode(); };
    // m_curve is also null when no selected, unlocked object was found for it, so that case gives
    // the same message as a curve with too few points.
    m_params.CreateText.InvokeCallback = [this] {
        if (!m_curve || m_curve->GetControlPoints().size() < 2)
            xError::ShowError(QObject::tr("Curve has to be defined with at least two points first!"),
                              QObject::tr("Generate Text Error"));
        else if (CreateText())
            Finish();
    };
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    UpdateMode();
}

xVolumeAddTextWidget::~xVolumeAddTextWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
}

// Sets m_text directly, past m_params.Text and its callback, and so has to call Update itself.
void xVolumeAddTextWidget::SetText(const QString& text) {
    m_params.SetTextVisible(false);
    m_text.Text = text;
    Update();
}

void xVolumeAddTextWidget::OfferObject() {
    m_params.SetGenerateTextVisible(true);
    m_remembered.Keep(m_params.GenerateText, "GenerateText");
}

PlacedText xVolumeAddTextWidget::GetPlaced() const {
    PlacedText placed{m_text.Text,
                      m_params.Size.Value,
                      m_params.Depth.Value,
                      m_params.Spacing.Value,
                      m_params.Engrave.Value,
                      m_anchor,
                      m_direction,
                      m_up,
                      {}};
    // An empty curve means that the text stands at the anchor; MakeLetters chooses the kind of
    // contour by this.
    if (m_curve) placed.curve = m_curve->GetPath(false);
    return placed;
}

// The values are set without their callbacks, so the preview is built once, by SetText, and not
// for each value. The anchor, the directions and the curve of the other text aren't taken over.
void xVolumeAddTextWidget::SetLike(const PlacedText& text) {
    m_params.SetSizeEmit(text.size, false);
    m_params.SetDepthEmit(text.depth, false);
    m_params.SetSpacingEmit(text.spacing, false);
    m_params.SetEngraveEmit(text.engraved, false);
    SetText(text.text);
}

// Goes through the same steps as Update, contour before letters, but without a tool. The result is
// a deep copy because the extrusion that made the mesh ends with this function.
xPolyDataPtr xVolumeAddTextWidget::MakeLetters(const PlacedText& text, const xVisualObject& object) {
    xTextExtrusion made;
    made.Text = text.text;
    made.Size = text.size;
    made.Depth = text.depth;
    made.Spacing = text.spacing;
    made.SetVisualObject(&object);
    text.curve.empty() ? made.UpdateContour(text.anchor, text.up) : made.UpdateContour(text.curve);
    made.Update(text.anchor, text.direction);
    xPolyDataPtr letters = MakePolyData();
    letters->DeepCopy(made.GetMesh());
    return letters;
}

void xVolumeAddTextWidget::SetTarget(const xVisualObject* object) {
    m_target = object ? object->GetId() : -1;
    m_text.SetVisualObject(object);
}

void xVolumeAddTextWidget::Update() {
    m_text.Size = m_params.Size.Value;
    m_text.Depth = m_params.Depth.Value;
    m_text.Spacing = m_params.Spacing.Value;
    // A curve takes precedence over the anchor, which keeps its last place from the mouse.
    if (m_curve)
        m_text.UpdateContour(m_curve->GetPath(false));
    else if (m_target >= 0)
        m_text.UpdateContour(m_anchor, m_up);
    // Without a target the extrusion isn't run and the preview is hidden, as it is when the
    // letters can't be made.
    const bool made = m_target >= 0 && m_text.Update(m_anchor, m_direction);
    const xColor& color = m_params.Engrave.Value ? engraved : embossed;
    m_preview.Get(0)->GetProperty()->SetColor(color.red, color.green, color.blue);
    m_preview.SetVisibility(made);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xVolumeAddTextWidget::UpdateMode() {
    SetHint(m_params.AlongCurve.Value ? QObject::tr("Type the text, draw a curve on the object, then create the text.")
                                      : QObject::tr("Type the text, then click where it goes."));
    m_params.SetCreateTextEnable(m_params.AlongCurve.Value);
    // The undo records held for this tool go before the curve that they may refer to.
    if (m_curve) xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
    // The curve holds a pointer to m_surface, so it is removed before the surface is. The exchange
    // has already cleared m_curve when that happens.
    m_parts.Remove(std::exchange(m_curve, nullptr));
    m_surface.reset();
    SetTarget(nullptr);
    if (m_params.AlongCurve.Value) {
        // The curve lies on the first selected object.
        for (const auto& object : m_document->GetVisualObjects()) {
            if (!m_document->GetSelection().Contains(object.get()) || object->GetLocked()) continue;
            SetTarget(object.get());
            // The curve gets a label of its own, with the mesh and place of the object but the id
            // -1, and it isn't added to the document.
            m_surface = std::make_unique<xMeshLabel>(QString(), object->GetType(), -1, object->GetMesh());
            m_surface->SetTransform(object->GetTransform());
            m_curve = m_parts.Own(std::make_unique<xCurveOnSurfaceWidget>(m_surface.get(), this));
            m_curve->CurveChanged = [this] { Update(); };
            break;
        }
    }
    Update();
    xDocument::GetDocumentState()->SceneRepaint();
}

// On true the caller finishes the tool. False means either that nothing could be made or that
// Write has been put off and will call Finish itself.
bool xVolumeAddTextWidget::CreateText() {
    const bool engrave = m_params.Engrave.Value;
    if (!m_text.GetMesh()->HasPointsPolys()) {
        xError::ShowError(QObject::tr("The text doesn't fit onto the object here."), GetLabel());
        return false;
    }
    if (m_create) {
        m_create(m_text.Text, m_text.GetMesh(), engrave, m_params.GenerateText.Value, m_target);
        return true;
    }
    // Both must agree: a tool started for one mesh but aimed at another object makes separate
    // letters, as below.
    if (m_object >= 0 && m_object == m_target) {
        // The letters are copied because m_text can be rebuilt before the dispatched call runs;
        // the shared pointer keeps the copy alive until then.
        const std::shared_ptr<xPolyData> letters = MakePolyData();
        xMeshLibrary::CopyMesh(m_text.GetMesh(), letters.get(), false, false);
        // The mouse button must be free before the progress window opens.
        dispatch([this, letters, engrave] { Write(letters, engrave); });
        return false;
    }
    const auto label =
        std::make_shared<xMeshLabel>(m_text.Text, textType, m_document->GetFirstAvailableObjectId(), m_text.GetMesh());
    label->SetColor(engrave ? engraved : embossed, false);
    label->SetRepresentation(TRepresentation::Flat, false);  // letters have sharp edges
    const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel());
    m_document->AddVisualObject(label, true);
    return true;
}

void xVolumeAddTextWidget::Write(const std::shared_ptr<xPolyData>& letters, bool engrave) {
    // Looked up again by its id, since the object may have been removed after the call was put
    // off.
    xMeshLabel* const object = m_document->GetMeshLabelById(m_object);
    if (!object) return;
    // Made while the letters still lie in the world. The transform below moves them into the
    // object's own frame, where they are combined with its mesh.
    std::shared_ptr<xMeshLabel> kept;
    if (m_params.GenerateText.Visible && m_params.GenerateText.Value)
        kept = std::make_shared<xMeshLabel>(QObject::tr("Text") + ' ' + m_text.Text, textType,
                                            m_document->GetFirstAvailableObjectId(), letters.get());
    letters->TransformPoints(object->GetInverseTransform(), false);
    {
        // One undo step holds both the changed mesh and the kept letters, and the block closes it
        // before Finish. If Apply fails, the tool stays open.
        const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel());
        if (!Apply(object, [&](xPolyData& mesh, Job& job) {
                return xMeshLibrary::Combine(&mesh, letters.get(), engrave ? BooleanDifference : BooleanUnion, job);
            }))
            return;
        if (kept) m_document->AddVisualObject(kept, true);
    }
    Finish();
}

bool xVolumeAddTextWidget::Place(int x, int y, xViewWidget* view) {
    const auto place = PickSurface(x, y, view);
    SetTarget(place ? place->object : nullptr);
    if (place) m_anchor = place->point;
    const vec3d up(view->GetCamera()->GetViewUp());
    // The view direction crossed with the view's up points to the right on the screen, so the
    // letters run that way from any side. Looking along (0, 0, -1) with (0, 1, 0) up gives (1, 0,
    // 0).
    m_direction = normalized(cross(vec3d(view->GetCamera()->GetDirectionOfProjection()), up));
    m_up = up;
    Update();
    return place.has_value();
}

bool xVolumeAddTextWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (m_params.AlongCurve.Value) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    return view->IsViewMode3D() && Place(x, y, view);
}

bool xVolumeAddTextWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_params.AlongCurve.Value) return xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    // A drag needs some text and a hit on an object. Otherwise the press is reported as unused.
    m_dragging = !m_text.Text.isEmpty() && OnMouseMove(x, y, x, y, keys, view);
    return m_dragging;
}

bool xVolumeAddTextWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_params.AlongCurve.Value) return xWidget::OnMouseLeftEndDrag(x, y, keys, view);
    // The flag is cleared whatever follows. When the mouse has left the object there is no target,
    // and nothing is made.
    if (!std::exchange(m_dragging, false) || m_target < 0) return false;
    if (CreateText()) Finish();
    return true;
}

bool xVolumeAddTextWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    const auto turned = [&](const params::Number<float>& number) {
        // With a size of 1.5 and a step of 0.1, two wheel steps give 1.7. The setters below run
        // the callbacks, so the preview follows.
        return number.Value + static_cast<float>(steps) * number.Step;
    };
    if (keys == TModifierKeys::Shift)
        m_params.SetSizeEmit(turned(m_params.Size), true);
    else if (keys == TModifierKeys::Control)
        m_params.SetDepthEmit(turned(m_params.Depth), true);
    else if (keys == TModifierKeys::ShiftControl)
        m_params.SetSpacingEmit(turned(m_params.Spacing), true);
    else
        return false;
    return true;
}

void xVolumeAddTextWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    if (event != TVisualObjectEvent::Removed || id != m_target) return;
    // The extrusion must let go of the object before the tool finishes, because the object is on
    // its way out of the document.
    SetTarget(nullptr);
    Finish();
}
