/*
 * Shows the connected pieces of the visible volumes as coloured meshes and turns a chosen one into
 * a volume object of its own. Detect computes the components and fills m_sources, m_pieces and
 * m_picker together; mouse input then only moves the indexes m_hovered and m_selected, from which
 * GetColor derives the colours. Split copies the selected piece into a new volume, removes it from
 * the old one within one undo step and ends the tool. Changes to the document's objects lead back
 * to Detect, except while Split makes them itself.
 */
#include "VexelCAD/tools/voxels/xVolumeSplitToComponentsWidget.h"

#include "VexelCAD/document/drawing/xColorLUT.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/xError.h"

namespace {

xColor Rgb(int red, int green, int blue) {
    return {static_cast<float>(red) / 255, static_cast<float>(green) / 255, static_cast<float>(blue) / 255};
}

const xColor neutral = Rgb(218, 218, 218), chosen(0, 1, 0), dark = Rgb(69, 54, 46), faded(0.45f, 0.45f, 0.45f);
// Pieces take these colours in turn, across all volumes; piece 10 gets the first one again.
const xColor palette[] = {Rgb(147, 181, 45), Rgb(43, 140, 92), Rgb(131, 204, 29), Rgb(11, 180, 158), Rgb(119, 181, 74),
                          Rgb(15, 237, 152), Rgb(25, 140, 8),  Rgb(28, 219, 213), Rgb(85, 170, 85),  Rgb(8, 140, 127)};

/// Thresholded bone has thousands of specks; those beyond the largest pieces aren't shown.
constexpr int mostPieces = 100;
/// A click may move by so many pixels, squared.
constexpr int clickRange = 5;
/// Around a piece that becomes an object, in mm, so that it can grow.
constexpr double margin = 7.5;

}  // namespace

// A whole object ends up at an opacity of 0.2 at most: 1 becomes 0.2, and 0.3 becomes 0.15.
xVolumeSplitToComponentsWidget::Source::Source(xVolumeLabel* label, std::unique_ptr<VolumeComponents> parts, bool whole)
    : id(label->GetId()), components(std::move(parts)), look(label, [whole](xVisualObject& own) {
          if (!whole) return HideObject(own);
          own.SetColor(neutral, false);
          own.SetOpacity(std::min(0.5 * own.GetOpacity(), 0.2), false);
      }) {}

xVolumeSplitToComponentsWidget::xVolumeSplitToComponentsWidget(std::optional<TCADObjectType> type) : m_type(type) {
    SetHint(QObject::tr("Click a piece, then press Split to make it an object of its own."));
    m_params.Deselect.InvokeCallback = [this] { Select(-1); };
    m_params.Split.InvokeCallback = [this] {
        // The button belongs to the panel that goes with the tool.
        dispatch([this] { Split(); });
    };
    Detect();
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xVolumeSplitToComponentsWidget::~xVolumeSplitToComponentsWidget() {
    // Unregistering comes first, so that nothing Clear changes on the objects can make the
    // handlers dispatch a Detect to a tool that is going away.
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    Clear();
}

void xVolumeSplitToComponentsWidget::Clear() {
    for (const Piece& piece : m_pieces) piece.label->UndoRender();
    m_pieces.clear();
    m_picker.Clear();
    m_sources.clear();
    // Both are indexes into m_pieces and mean nothing once that list is empty.
    m_selected = m_hovered = -1;
}

void xVolumeSplitToComponentsWidget::Detect() {
    // Sources hide their objects while the pieces are shown. They have to go before visibility is
    // tested below, or the objects this tool has hidden itself would be left out.
    Clear();
    std::vector<xVolumeLabel*> labels = GetVolumeLabels(m_type);
    std::erase_if(labels, [](const xVolumeLabel* label) { return !label->GetVisibility(); });
    std::vector<std::unique_ptr<VolumeComponents>> components;
    std::vector<std::vector<xPolyDataPtr>> surfaces(labels.size());
    const Status found = RunWithProgress(
        QObject::tr("Extracting Individual Components"),
        [&](Job&) -> Status {
            for (std::size_t i = 0; i < labels.size(); ++i) {
                const auto& parts = components.emplace_back(std::make_unique<VolumeComponents>(labels[i]->GetVolume()));
                // A volume in one piece has nothing to split, so it gets no surfaces, which later
                // marks it as whole. With 250 components the first 100 get a surface.
                const int count = parts->GetCount() > 1 ? std::min(parts->GetCount(), mostPieces) : 0;
                for (int piece = 0; piece < count; ++piece)
                    xVolumeLibrary::MeshReconstruct(parts->Extract(piece, 0), 0,
                                                    surfaces[i].emplace_back(MakePolyData()).get(),
                                                    xVolumeLibrary::Inside::Above);
            }
            return {};
        },
        {.cancelable = false, .busy = true});
    // Clear has already run, so after a failure the tool stays open without any pieces.
    if (!found) {
        xError::ShowError(QString::fromStdString(found.error().text), GetLabel());
        return;
    }
    for (std::size_t i = 0; i < labels.size(); ++i) {
        // Each volume gets a source, whole ones too, so that i is also the position in m_sources
        // that Piece::source stores.
        m_sources.emplace_back(labels[i], std::move(components[i]), surfaces[i].empty());
        for (std::size_t number = 0; number < surfaces[i].size(); ++number) {
            auto label =
                std::make_unique<xMeshLabel>(QString(), labels[i]->GetType(), -1, surfaces[i][number].get(), true);
            label->SetTransform(labels[i]->GetTransform());
            // The picker gets a raw pointer. It stays good when the unique_ptr moves into
            // m_pieces, and Clear empties both.
            m_picker.Add(label.get());
            m_pieces.push_back({static_cast<int>(i), static_cast<int>(number),
                                palette[m_pieces.size() % std::size(palette)], std::move(label)});
        }
    }
    Select(-1);
    xDocument::GetDocumentState()->SceneRepaint();
}

// The order of the tests is the ranking: selected, then hovered, then the other pieces of the
// hovered volume. Only after these does it matter whether anything is selected. If not, pieces
// show their own colour, dimmed while another volume is hovered; if so, the selected piece's
// volume is neutral or faded and other volumes are dark.
xColor xVolumeSplitToComponentsWidget::GetColor(int number) const {
    const Piece& piece = m_pieces[number];
    const int hoveredSource = m_hovered < 0 ? -1 : m_pieces[m_hovered].source;
    if (number == m_selected) return chosen;
    if (number == m_hovered) return piece.color;
    if (piece.source == hoveredSource) return neutral;
    if (m_selected < 0) {
        constexpr float Dim = 0.3f;
        return hoveredSource < 0 ? piece.color
                                 : xColor(Dim * piece.color.red, Dim * piece.color.green, Dim * piece.color.blue);
    }
    // Pieces of the hovered volume have returned above, so a hovered source here is a different
    // volume, and the selected one steps back.
    if (piece.source == m_pieces[m_selected].source) return hoveredSource < 0 ? neutral : faded;
    return dark;
}

void xVolumeSplitToComponentsWidget::Paint() {
    for (std::size_t i = 0; i < m_pieces.size(); ++i) m_pieces[i].label->SetColor(GetColor(static_cast<int>(i)), false);
    xDocument::GetDocumentState()->SceneRefresh();
}

// Takes an index into m_pieces, or -1 for none, which also turns both buttons off.
void xVolumeSplitToComponentsWidget::Select(int piece) {
    m_selected = piece;
    m_params.SetSplitEnable(piece >= 0);
    m_params.SetDeselectEnable(piece >= 0);
    Paint();
}

void xVolumeSplitToComponentsWidget::Hover(int piece) {
    // Mouse moves come in great numbers, so it repaints only when the hovered piece has changed.
    if (std::exchange(m_hovered, piece) != piece) Paint();
}

bool xVolumeSplitToComponentsWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (m_dragging) return false;
    Hover(m_picker.Pick(x, y, view));
    return m_hovered >= 0;
}

bool xVolumeSplitToComponentsWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    Hover(m_picker.Pick(x, y, view));  // a pen comes without moving first
    m_dragging = true;
    m_pressed = {x, y};
    // The press isn't claimed, so the view can still turn its camera with this drag. Whether it
    // was a click on a piece is settled at the release.
    return false;
}

bool xVolumeSplitToComponentsWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget*) {
    m_dragging = false;
    const QPoint moved = QPoint(x, y) - m_pressed;
    // The squared distance has to stay below 5: a move by (2, 0) gives 4 and is a click, (2, 1)
    // gives 5 and is a drag.
    if (m_hovered < 0 || QPoint::dotProduct(moved, moved) >= clickRange) return false;
    // A click on the selected piece deselects it. Returning true keeps the view from using the
    // same click for itself.
    Select(m_hovered == m_selected ? -1 : m_hovered);
    return true;
}

void xVolumeSplitToComponentsWidget::OnLeave(xViewWidget*) {
    Hover(-1);
}

void xVolumeSplitToComponentsWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    // The piece labels are owned by this tool and not added to the document, so it passes view
    // events on to them.
    for (const Piece& piece : m_pieces) piece.label->OnViewWidgetEvent(view, event);
}

void xVolumeSplitToComponentsWidget::Split() {
    if (m_selected < 0) return;
    const Piece& piece = m_pieces[m_selected];
    const Source& source = *std::next(m_sources.begin(), piece.source);
    xVolumeLabel* const label = GetVolumeLabelById(source.id);
    if (!label) return Finish();
    // Adding the new object and rebuilding the old one raise events. Without this flag they would
    // dispatch a Detect in the middle of the split. It stays set, as the tool finishes below.
    m_splitting = true;
    const auto part =
        std::make_shared<xVolumeLabel>(label->GetName(), label->GetType(), m_document->GetFirstAvailableObjectId());
    // The piece has to be extracted before Remove takes its voxels out of the volume further down.
    part->GetVolume()->ShallowCopy(source.components->Extract(piece.number, margin));
    part->SetTransform(label->GetTransform());
    part->SetObtainedByThreshold(label->GetObtainedByThreshold());
    part->SetObtainedWithAI(label->GetObtainedWithAI());
    part->SetEnableVolumeMask(false);
    part->Set2DFillType(label->Get2DFillType());
    part->SetObjectEditingFlags(label->GetObjectEditingFlags());
    part->SetParentIds(label->GetParentIds());
    part->AppendParentId(label->GetId());
    NameAfter(*part, *label, " " + QObject::tr("Split"));
    // Pieces that are split off one after the other are easy to tell apart.
    const double place = (m_selected + 1.) / (static_cast<double>(m_pieces.size()) + 1);
    part->SetColor(xColor(xColorLUT().GetColor(place).data(), 1), false);
    part->Reconstruct();

    const auto& history = xDocument::GetUndoManager();
    {
        // The step spans this block, so the change to the old volume and the new object belong to
        // one undo entry.
        const xUndoStep step(history.get(), GetLabel());
        auto record = std::make_unique<xVolumeLabelPartModifyUndo>(label);
        // The record must keep the piece's extent before the voxels in it change.
        record->Keep(source.components->GetExtent(piece.number));
        source.components->Remove(piece.number, label->GetVolume());
        if (record->Finish()) history->Add(label, std::move(record));
        label->Reconstruct();
        m_document->AddVisualObject(part, true);
        xSelection selection = m_document->GetSelection();
        selection.Add(part.get());
        m_document->SetSelection(selection, nullptr, true);
    }
    // The references piece and source point into the lists emptied here and mustn't be used after
    // this line.
    Clear();
    xDocument::GetDocumentState()->SceneRepaint();
    Finish();
}

void xVolumeSplitToComponentsWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int) {
    // Objects that come or go change the set of volumes to show; a mere Changed event doesn't.
    if (!m_splitting && event != TVisualObjectEvent::Changed) dispatch([this] { Detect(); });
}

void xVolumeSplitToComponentsWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                                             TVisualObjectProperty property) {
    if (!m_splitting && property == TVisualObjectProperty::Visibility && dynamic_cast<xVolumeLabel*>(object))
        dispatch([this] { Detect(); });
}
