/*
 * Splits a mesh into its connected regions, shows each as a temporary object in place of the
 * original, and removes the selected ones. Starting the tool runs DetectComponents, which fills
 * m_regions and m_pieces and makes a first selection by volume. Clicks then toggle single pieces,
 * while a change of the ratio computes the selection anew. Removal hands region numbers, not list
 * positions, to Remove, which looks them up in m_regions; the mesh must therefore still have the
 * triangles it had at detection.
 */
#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

const xColor hoverColor(57 / 255.f, 223 / 255.f, 32 / 255.f);
const xColor selectedColor(69 / 255.f, 54 / 255.f, 46 / 255.f);
/// A click may move by so many pixels, squared.
constexpr int clickRange = 5;

}  // namespace

xRemoveSmallComponentsWidget::xRemoveSmallComponentsWidget(xVisualObject* object)
    : m_object(object), m_id(object->GetId()), m_hidden(object, [](xVisualObject& own) {
          own.SetVisibility(true, false);
          HideObject(own);
      }) {
    SetHint(QObject::tr("Click pieces to select them; the selected ones are removed."));
    Bind(m_params.Apply, [this] {
        // Without a piece to keep, the object would be left with no triangles. The test also holds
        // for an empty list.
        if (std::all_of(m_pieces.begin(), m_pieces.end(), [](const Piece& piece) { return piece.selected; })) {
            xError::ShowError(QObject::tr("Selecting all components would result in the deletion of the object. Please "
                                          "deselect at least one component."),
                              QObject::tr("Warning"));
            return;
        }
        RemoveComponents();
    });
    m_params.ClearSelection.InvokeCallback = [this] {
        // At ratio 0 no volume of zero or more lies below the limit, so the update deselects
        // clicked pieces as well.
        m_params.SetRemovalRatioEmit(0, false);
        UpdateComponentSelection();
    };
    m_params.RemovalRatio.ChangedCallback = [this](int, int) { UpdateComponentSelection(); };
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xRemoveSmallComponentsWidget::~xRemoveSmallComponentsWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    for (const Piece& piece : m_pieces) piece.label->UndoRender();
}

void xRemoveSmallComponentsWidget::DetectComponents() {
    // The pieces are taken out of the views before their labels are destroyed. The picker was
    // given raw pointers to these labels, so it has to be emptied along with the list.
    for (const Piece& piece : m_pieces) piece.label->UndoRender();
    m_pieces.clear();
    m_picker.Clear();
    m_hovered = -1;
    std::vector<Found> pieces;
    const Status found = RunWithProgress(QObject::tr("Detecting Components"),
                                         [&](Job&) -> Status {
                                             pieces = FindPieces();
                                             return {};
                                         },
                                         {.cancelable = false});
    // A failed detection goes on with an empty list, which leaves the ratio and both buttons
    // disabled.
    if (!Succeeded(found, GetLabel())) pieces.clear();
    for (const auto& [region, mesh] : pieces) {
        auto label = std::make_unique<xMeshLabel>(QString(), m_object->GetType(), -1, mesh.get(), true);
        label->SetTransform(m_object->GetTransform());
        label->SetActorProperties(m_object->GetActorProperties());
        label->SetColor(m_object->GetColor(), false);
        label->SetOpacity(m_object->GetOpacity(), false);
        // What the picker returns is used as an index into m_pieces, so both must be filled in the
        // same order.
        m_picker.Add(label.get());
        // A braced list is evaluated from left to right, so the volume is read before the label is
        // moved away.
        m_pieces.push_back({region, label->ComputeVolume(true).second, false, std::move(label)});
    }
    m_params.SetRemovalRatioEnable(m_pieces.size() > 1);
    UpdateComponentSelection();
    xDocument::GetDocumentState()->SceneRepaint();
}

std::vector<xRemoveSmallComponentsWidget::Found> xRemoveSmallComponentsWidget::FindPieces() {
    xPolyData* const mesh = m_object->GetMesh();
    // One entry for each polygon, to be filled with the number of its region. The array stays
    // after detection because Remove needs it.
    m_regions.assign(mesh->GetNumberOfPolys(), -1);
    std::vector<std::pair<int, float>> regions;
    xMeshLibrary::ExtractMeshRegions(mesh, m_regions.data(), regions, nullptr);
    std::vector<Found> pieces;
    for (const auto& [region, area] : regions) {
        pieces.push_back({region, MakePolyData()});
        xMeshLibrary::ExtractMeshRegion(mesh, m_regions.data(), {region}, pieces.back().mesh.get(), false);
    }
    return pieces;
}

void xRemoveSmallComponentsWidget::UpdateComponentSelection() {
    double largest = 0;
    for (const Piece& piece : m_pieces) largest = std::max(largest, piece.volume);
    for (std::size_t i = 0; i < m_pieces.size(); ++i) {
        // Multiplying both sides avoids a division by a largest volume of zero. At a ratio of 25
        // and a largest volume of 200, a piece of 49 is selected (4900 < 5000) and one of 50
        // isn't. Since the test is strict, the largest piece stays even at 100. Choices made by
        // clicking are overwritten.
        m_pieces[i].selected = m_pieces[i].volume * 100 < largest * m_params.RemovalRatio.Value;
        Paint(i);
    }
    EnableButtons();
    xDocument::GetDocumentState()->SceneRefresh();
}

void xRemoveSmallComponentsWidget::RemoveComponents() {
    std::vector<int> kept, removed;
    // Both lists are built because overrides may need either; the version here uses the kept
    // regions alone.
    for (const Piece& piece : m_pieces) (piece.selected ? removed : kept).push_back(piece.region);
    if (Remove(kept, removed)) Finish();
}

bool xRemoveSmallComponentsWidget::Remove(const std::vector<int>& kept, const std::vector<int>&) {
    // The cast holds only for a mesh object. A derived tool that passes another kind of object to
    // the protected constructor has to override this method.
    return Apply(static_cast<xMeshLabel*>(m_object), [&](xPolyData& mesh, Job&) -> Status {
        xMeshLibrary::ExtractMeshRegion(&mesh, m_regions.data(), kept, &mesh, true);
        return {};
    });
}

void xRemoveSmallComponentsWidget::Paint(std::size_t piece) {
    // Hovering wins over selection, and selection over the object's own colour.
    const xColor& color = static_cast<int>(piece) == m_hovered ? hoverColor
                          : m_pieces[piece].selected           ? selectedColor
                                                               : m_object->GetColor();
    m_pieces[piece].label->SetColor(color, false);
}

void xRemoveSmallComponentsWidget::EnableButtons() {
    const bool any = m_pieces.size() > 1 &&
                     std::any_of(m_pieces.begin(), m_pieces.end(), [](const Piece& piece) { return piece.selected; });
    m_params.SetApplyEnable(any);
    m_params.SetClearSelectionEnable(any);
}

void xRemoveSmallComponentsWidget::Hover(int piece) {
    // Just the piece left and the piece entered change colour, and nothing is redrawn while the
    // pointer stays on the same one. A value of -1 stands for no piece.
    const int before = std::exchange(m_hovered, piece);
    if (before == piece) return;
    if (before >= 0) Paint(before);
    if (piece >= 0) Paint(piece);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xRemoveSmallComponentsWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (m_pieces.size() < 2 || m_dragging) return false;
    Hover(m_picker.Pick(x, y, view));
    return m_hovered >= 0;
}

bool xRemoveSmallComponentsWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (m_pieces.size() > 1) Hover(m_picker.Pick(x, y, view));  // a pen comes without moving first
    m_dragging = true;
    m_pressed = {x, y};
    return false;
}

bool xRemoveSmallComponentsWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget*) {
    m_dragging = false;
    const QPoint moved = QPoint(x, y) - m_pressed;
    // The squared distance tells a click from a drag: a move by (2, 0) gives 4 and still clicks,
    // (2, 1) gives 5 and doesn't.
    if (m_hovered < 0 || QPoint::dotProduct(moved, moved) >= clickRange) return false;
    m_pieces[m_hovered].selected = !m_pieces[m_hovered].selected;
    m_hovered = -1;  // shows at once what the click did
    for (std::size_t i = 0; i < m_pieces.size(); ++i) Paint(i);
    EnableButtons();
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

void xRemoveSmallComponentsWidget::OnLeave(xViewWidget*) {
    Hover(-1);
}

void xRemoveSmallComponentsWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    for (const Piece& piece : m_pieces) piece.label->OnViewWidgetEvent(view, event);
}

void xRemoveSmallComponentsWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    // The number was stored at the start, so the removed object needn't be touched to recognise
    // it.
    if (event == TVisualObjectEvent::Removed && id == m_id) Finish();
}

void xRemoveSmallComponentsWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                                           TVisualObjectProperty property) {
    if (object != m_object) return;
    // The pieces stand in for the object and follow its look. Colour goes through Paint, so that
    // hovered and selected pieces keep their marks.
    for (std::size_t i = 0; i < m_pieces.size(); ++i) {
        if (property == TVisualObjectProperty::Visibility)
            m_pieces[i].label->SetVisibility(m_object->GetVisibility(), false);
        else if (property == TVisualObjectProperty::Opacity)
            m_pieces[i].label->SetOpacity(m_object->GetOpacity(), false);
        else if (property == TVisualObjectProperty::Color)
            Paint(i);
    }
}
