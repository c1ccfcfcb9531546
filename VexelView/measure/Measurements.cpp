/*
 * Gives the three kinds of 2-D measurement what sets them apart: the text of the label, the status
 * line, menu commands and, for notes, storage of the text. Distance and angle compute their text
 * from the points passed in, while a note's text comes from a dialog and also determines its name
 * and bookmark. Commands and XML steps not handled here go to TItem2D.
 */
#include "VexelView/measure/Measurements.h"

#include <QCoreApplication>

#include "VexelView/core/TRawData.h"
#include "VexelView/measure/TAnnotationsDialog.h"
#include "VexelView/views/TInfo.h"
#include "VexelView/views/ViewPlane.h"

/// Shows what the mouse does with a measurement; modes without a text leave the status line alone.
static void ShowStatus(PlannerHost& host, Object3DMode mode, const char* moving, const char* onPoint,
                       const char* drawing) {
    const char* const text = mode == _IDLE_MODE        ? "Idle"
                             : mode == _MOVE_MODE      ? moving
                             : mode == _POINT_MODE     ? onPoint
                             : mode == _MOVE_INFO_MODE ? "Moving Info"
                             : mode == _INFO_MODE      ? "Click to move the Info position"
                             : mode == _DRAW_END_MODE  ? drawing
                                                       : nullptr;
    if (text) host.ShowInfo(QCoreApplication::translate("QObject", text));
}

// Distance.

MmLength TDistance::Length(const std::vector<VolumePoint>& points) const {
    // The points are in volume units, which the volume converts to millimetres; without a volume
    // or a second point there is no length to convert.
    const TRawData* const volume = Host().Volume();
    if (!volume || points.size() < 2) return {};
    return volume->ConvertScalar3D_mm({views::Length(points[1] - points[0])});
}

QString TDistance::TextFor(const std::vector<VolumePoint>& points) const {
    return QStringLiteral("%1 mm").arg(Length(points).mm, 3, 'f', 1);
}

void TDistance::UpdateStatusInfo(Object3DMode mode) {
    // ShowStatus has no text for the two graph modes and leaves the line alone, so these messages
    // stay.
    if (mode == _GRAPH_MODE) Host().ShowInfo(tr("Object over graph"));
    if (mode == _GRAPH_POINT_MODE) Host().ShowInfo(tr("Object over movable graph point"));
    ShowStatus(Host(), mode, "Moving distance", "Click to move the Point",
               "Click to define the End Point of the distance measurement.");
}

QList<ContextCommand> TDistance::SetupPopup(IxPlannerView* view) const {
    QList<ContextCommand> commands = TItem2D::SetupPopup(view);
    // The graph is offered only once the item belongs to a type of view, and not in 3D.
    if (ViewType() && *ViewType() != TImageType::View3D)
        commands << ContextCommand{"showhugraph", tr("Show HU Graph?"), true, m_graph};
    return commands;
}

TObject3D::PopupResult TDistance::popupTriggered(const QString& command) {
    if (command != "showhugraph") return TItem2D::popupTriggered(command);
    m_graph = !m_graph;
    Host().Draw();
    return PopupResult::Nothing;
}

// Angle.

double TAngle::Degrees(const std::vector<VolumePoint>& points) {
    if (points.size() < 3) return 0;
    // Both sides start at the vertex, the second point. For sides (1, 0, 0) and (0, 1, 0) the
    // cross product has length 1 and the dot product is 0, which gives 90 degrees. A side without
    // length gives 0.
    const VolumeVector a = points[0] - points[1], b = points[2] - points[1];
    // Exact near 0 and 180 degrees too, where the cosine hardly changes.
    return std::atan2(views::Length(views::Cross(a, b)), views::Dot(a, b)) * 180 / M_PI;
}

QString TAngle::TextFor(const std::vector<VolumePoint>& points) const {
    return QStringLiteral("%1°").arg(Degrees(points), 0, 'f', 1);
}

void TAngle::UpdateStatusInfo(Object3DMode mode) {
    ShowStatus(Host(), mode, "Moving Point", "Click to move angle point", "Click to define the Side of the angle.");
}

// Annotation.

QString TAnnotations::GetAnnotationNameFromText(const QString& text) {
    // Only the first line counts: "Implant near nerve" becomes "Implant_near", and "a/b c" becomes
    // "a_b_c" because the slash isn't fit for a file name.
    const QStringList words = text.section('\n', 0, 0).split(' ');
    QString name = words.mid(0, 2).join('_');
    for (QChar& c : name) {
        if (QStringLiteral("<>:\"|?*\\/").contains(c) || c < ' ') c = '_';
    }
    return name;
}

// An unchanged name returns before the loop, where its own bookmark would count as taken.
// Otherwise underscores are added until the name is free. The bookmark is renamed before SetName,
// since GetName must still give the old name for it.
void TAnnotations::SetAnnotation(const QString& text) {
    Label().SetText(text);
    QString name = GetAnnotationNameFromText(text);
    if (name.isEmpty()) name = "Annotation";
    if (name == GetName()) return;
    while (Host().HasBookmark(name)) name += '_';
    Host().RenameBookmark(GetName(), name);
    SetName(name);
    Host().OnChangeItemCount();
}

// SetAnnotation runs through the signal while exec is still open, so on return the new text is
// already in place. Cancelling emits nothing and leaves the note as it was. A note still being
// drawn starts with an empty field.
bool TAnnotations::AskText(QWidget* parent) {
    TAnnotationsDialog dialog(parent);
    if (GetMode() != _DRAW_MODE) dialog.setText(Label().GetText(0));
    connect(&dialog, &TAnnotationsDialog::returnValue, this, &TAnnotations::SetAnnotation);
    return dialog.exec() == QDialog::Accepted;
}

void TAnnotations::UpdateStatusInfo(Object3DMode mode) {
    ShowStatus(Host(), mode, "Moving annotation", "Click to move annotation point",
               "Click to define the End of the annotation arrow.");
}

TObject3D::PopupResult TAnnotations::popupTriggered(const QString& command) {
    if (command != "editannotation") return TItem2D::popupTriggered(command);
    // The state has to be saved before the dialog opens, because accepting it changes the note at
    // once. After a cancel it is dropped and no undo step is recorded.
    const auto before = SaveUndoState(0);
    if (AskText(nullptr)) RecordChange(tr("Edit Annotation"), *before);
    Host().Draw();
    return PopupResult::Nothing;
}

Status TAnnotations::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status saved = TItem2D::SaveToXML(document, prefix); !saved) return saved;
    document.SetData(prefix + "ANNOTATION_TEXT", Label().GetText(0));
    return {};
}

Status TAnnotations::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    if (const Status loaded = TItem2D::LoadFromXML(document, prefix); !loaded) return loaded;
    QString text;
    document.GetData(prefix + "ANNOTATION_TEXT", text);
    // Sets the label alone, not through SetAnnotation, so loading doesn't rename the note or its
    // bookmark.
    Label().SetText(text);
    return {};
}
