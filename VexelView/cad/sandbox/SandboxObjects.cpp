/*
 * Finds the project's free objects that sandbox tools can work on, lets the user pick among them
 * in a dialog with a preview, and brings in copies of what other reconstructions made. Find is the
 * common source: it filters by a predicate, IsMesh unless another is given, and Choose and
 * ChooseBodies hand its result to Select. Both return ids instead of pointers. The resolution for
 * volumes lives in the settings, where the slider of ChooseBodies writes it and GetResolution
 * reads it back.
 */
#include "VexelView/cad/sandbox/SandboxObjects.h"

#include <QDialog>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

// Whoever gets true may use static_cast to xMeshLabel, as ImportDesigns does; a looser type check
// here would break those casts.
bool sandboxobjects::IsMesh(const xVisualObject& object) {
    constexpr TCADObjectType ReferencePlane{199};
    return dynamic_cast<const xMeshLabel*>(&object) && object.GetType() != ReferencePlane &&
           object.GetMesh()->HasPointsPolys();
}

bool sandboxobjects::CanBeCut(const xVisualObject& object) {
    // 22, 33 and 98 are the types that PlanObjects.cpp gives to copies of implants, pins and
    // nerves.
    constexpr int Kept[]{22, 33, 35, 52, 64, 98, 182};
    return IsMesh(object) && !std::ranges::count(Kept, static_cast<int>(object.GetType()));
}

/// Voxels can only fill a body. Tiny holes close with them.
bool sandboxobjects::IsClosedBody(const xVisualObject& object) {
    constexpr double Tiny = 0.6;  // around a hole, in mm
    const auto* const mesh = dynamic_cast<const xMeshLabel*>(&object);
    if (!mesh || !IsMesh(object)) return false;
    // Measured with the object's transformation applied, since a scaled object has holes of
    // another size than its stored points tell.
    const xPolyDataPtr there = MakePolyData();
    mesh->GetTransformedMesh(there.get());
    std::vector<xPolyDataPtr> holes;
    xMeshLibrary::BoundaryEdges(there.get(), holes);
    // A mesh without holes passes, as all_of is true for an empty list. Edges are added up around
    // each hole: four of 0.1 mm make 0.4, which is below 0.6, while four of 0.2 mm make 0.8, and
    // one such hole is enough to refuse the body.
    return std::ranges::all_of(holes, [](const xPolyDataPtr& hole) {
        double around = 0;
        const auto points = hole->Points();
        const auto line = hole->Lines()[0];
        for (std::size_t i = 0; i + 1 < line.size(); ++i) around += ml::distance(points[line[i]], points[line[i + 1]]);
        return around < Tiny;
    });
}

std::vector<xVisualObject*> sandboxobjects::Find(const Suits& suits) {
    std::vector<xVisualObject*> found;
    for (const auto& object : FreeObjects::Find())
        if (!IsPicture(object->GetType()) && (suits ? suits(*object) : IsMesh(*object))) found.push_back(object.get());
    // true is greater than false, so shown objects come first; the stable sort keeps the order
    // within both groups. Select marks the first rows beforehand and so prefers what the user
    // sees.
    std::ranges::stable_sort(found, std::greater(), &xVisualObject::GetVisibility);
    return found;
}

/// So many of them, or with 0 as many as the user wants. `more` is shown below the list.
static std::vector<const xVisualObject*> Select(const QString& title, const std::vector<const xVisualObject*>& offered,
                                                std::size_t count, TMainForm& form, const QString& task = {},
                                                const std::vector<QWidget*>& more = {}) {
    QDialog dialog(&form);
    dialog.setObjectName("SelectMultipleObjectsWidget");
    dialog.setWindowTitle(title);
    auto* const column = new QVBoxLayout(&dialog);
    if (count == 1 || !task.isEmpty())
        column->addWidget(
            Named(new QLabel(task.isEmpty() ? QObject::tr("Select STL file to edit") : task), "lblObjects"));
    auto* const row = new QHBoxLayout;
    column->addLayout(row, 1);
    auto* const list = Named(new QListWidget, "lstObjects");
    list->setSelectionMode(count == 1 ? QListWidget::SingleSelection : QListWidget::MultiSelection);
    auto* const left = new QVBoxLayout;
    row->addLayout(left, 2);
    left->addWidget(list);
    for (QWidget* const one : more) left->addWidget(one);
    auto* const preview = new ObjectsPreview(&dialog);
    row->addWidget(preview, 3);
    column->addLayout(AnswerButtons(dialog));
    // Row i stands for offered[i]. chosen relies on that, so the list must not be sorted.
    for (const xVisualObject* const object : offered) list->addItem(object->GetDisplayText());
    const auto chosen = [&] {
        std::vector<const xVisualObject*> all;
        for (int i = 0; i < list->count(); ++i)
            if (list->item(i)->isSelected()) all.push_back(offered[static_cast<std::size_t>(i)]);
        return all;
    };
    const auto show = [&] {
        const auto all = chosen();
        preview->Show(all);
        // With a count of 2, OK needs exactly two marked rows; with 0, at least one.
        dialog.findChild<QPushButton*>("okButton")->setEnabled(count ? all.size() == count : !all.empty());
    };
    QObject::connect(list, &QListWidget::itemSelectionChanged, &dialog, show);
    // Needs at least count offered objects, or item returns null; Choose checks that beforehand.
    // With 0 nothing is marked and no signal comes, so the call of show below is what disables OK.
    for (std::size_t i = 0; i < count; ++i) list->item(static_cast<int>(i))->setSelected(true);
    dialog.resize(adjustSz({1000, 600}));
    show();
    const auto dimmed = xBackgroundOverlay::ShowScoped(&form, 0.5);
    return dialog.exec() == QDialog::Accepted ? chosen() : std::vector<const xVisualObject*>();
}

std::vector<int> sandboxobjects::Choose(const QString& title, std::size_t count, TMainForm& form) {
    const auto objects = Find();
    if (objects.size() < count) {
        xError::ShowError(objects.empty() ? QObject::tr("No objects found.")
                                          : QObject::tr("This needs %n object(s).", nullptr, static_cast<int>(count)),
                          title);
        return {};
    }
    std::vector<int> ids;
    for (const xVisualObject* const object : Select(title, {objects.begin(), objects.end()}, count, form))
        ids.push_back(object->GetId());
    return ids;
}

QString sandboxobjects::NothingClosed() {
    return QObject::tr("No closed objects found. To use this tool, an object must be without holes.");
}

constexpr auto ResolutionGroup = "CAD_SANDBOX", ResolutionKey = "Mesh_To_Volume_Quality";
constexpr double Percent = 100;

double sandboxobjects::GetResolution() {
    // A stored value below this falls back to 100 percent and isn't raised to 10: 5 gives 1.0, 10
    // gives 0.1 and 150 gives 1.5.
    constexpr double Least = 10;
    const double kept = ReadFloatSetting(ResolutionGroup, ResolutionKey, Percent);
    return (kept < Least ? Percent : kept) / Percent;
}

std::vector<int> sandboxobjects::ChooseBodies(TMainForm& form) {
    const auto bodies = Find(IsClosedBody);
    if (bodies.empty()) return xError::ShowError(NothingClosed(), QObject::tr("Warning")), std::vector<int>();
    // Has no parent until Select puts it into the dialog's layout. From then on the dialog owns
    // it, so neither it nor the label below may be used once Select has returned.
    auto* const resolution = Named(new TDoubleSpinboxSlider, "sldQuality");
    resolution->setLabel(QObject::tr("Resolution"));
    resolution->setUnit("%");
    resolution->setDecimals(0);
    resolution->setRange(10, 200);
    resolution->setSingleStep(1);
    resolution->setValue(GetResolution() * Percent);
    // Connected after setValue, so that showing the kept value doesn't write it again. Later moves
    // are stored at once, even if the user then cancels.
    QObject::connect(resolution, &TDoubleSpinboxSlider::valueChanged, resolution,
                     [](double value) { WriteFloatSetting(ResolutionGroup, ResolutionKey, value); });
    auto* const warning = Named(new QLabel(QObject::tr("Note: Some surface details may be lost during conversion. An "
                                                       "increased resolution could slow down the editing of larger "
                                                       "converted object.")),
                                "lblWarning");
    warning->setWordWrap(true);
    std::vector<int> chosen;
    for (const xVisualObject* const body :
         Select(QObject::tr("Edit STL As Volume"), {bodies.begin(), bodies.end()}, 0, form,
                QObject::tr("Select closed (without holes) STL file to edit"), {resolution, warning}))
        chosen.push_back(body->GetId());
    return chosen;
}

void sandboxobjects::ImportDesigns(TMainForm& form, xDocument& document) {
    const QString title = QObject::tr("Import From Reconstructions");
    std::vector<const xVisualObject*> made;
    for (const auto& group : document.GetObjectGroups())
        for (const xObjectsSubGroup& part : group->groups)
            for (const xVisualObject* const object : part.objects)
                if (group->reconstruction && !part.hidden && IsMesh(*object)) made.push_back(object);
    if (made.empty()) return (void)xError::ShowError(QObject::tr("No other reconstruction has made an object."), title);
    std::vector<std::shared_ptr<xVisualObject>> copies;
    for (const xVisualObject* const source : Select(title, made, 0, form)) {
        const auto copy = std::make_shared<xMeshLabel>(static_cast<const xMeshLabel*>(source), -1);
        copy->SetObjectEditingFlags(15);
        copy->SetVisibility(true, false);
        copy->SetOpacity(1, false);
        // planobjects::Give follows these ids to the reconstruction that an object comes from and
        // notes its sources in the plan's new surface.
        copy->SetParentIds({source->GetId()});
        copies.push_back(copy);
    }
    ScanImport::Add(document, copies, title);
}

// Looks at all objects of the document, not just the free ones, and takes the number at the end of
// those whose name contains the given one. After "Bar 2" and "Bar 7" comes "Bar 8"; a name without
// digits at its end counts as 0, so a lone "Bar" leads to "Bar 1".
QString sandboxobjects::NextName(const QString& name) {
    static const QRegularExpression digits("(\\d+)$");
    int last = 0;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (object->GetDisplayText().contains(name))
            last = std::max(last, digits.match(object->GetDisplayText()).captured(1).toInt());
    return QString("%1 %2").arg(name).arg(last + 1);
}
