/*
 * Manages the measurements and notes of a plan: creates them for a drawing mode, deletes them with
 * undo, and decides which ones go into the project. SetMode adds a new item and hands it to the
 * measurements tool, where the user places its points. When an item emits `finish`, ItemFinish
 * passes it on as the signal for its type. Deleted items are normally just marked, so the code
 * that lists or saves items has to skip them. The counters behind the names are saved with the
 * project.
 */
#include "VexelView/measure/TItem2DCollection.h"

#include <map>

#include "VexelView/measure/Measurements.h"
#include "VexelView/measure/TPolygon.h"
#include "VexelView/measure/xMeasurementsTool.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/ViewHost.h"
#include "foundation/log/tLog.h"

TItem2DCollection::TItem2DCollection(ViewHost& host) : TObject3DCollection(host), m_views(host) {}
TItem2DCollection::~TItem2DCollection() = default;

// Null when there is no such tool, so callers test the result before they use it.
xMeasurementsTool* TItem2DCollection::Tool() const {
    return dynamic_cast<xMeasurementsTool*>(m_views.Tools.MeasurementsTool());
}

void TItem2DCollection::SetMode(int mode) {
    TObject3DCollection::SetMode(mode);
    static const std::map<int, TObjectType> types = {{DrawAnnotation, _ANNOTATION_OBJECT},
                                                     {DrawDistance, _DISTANCE_OBJECT},
                                                     {DrawAngle, _ANGLE_OBJECT},
                                                     {DrawRegion, _ROI_OBJECT},
                                                     {Sculpt, _SCULPTING_OBJECT}};
    if (const auto type = types.find(mode); type != types.end()) {
        // The cast holds because AddObject makes a TItem2D for each of the five types in the
        // table.
        auto* const item = static_cast<TItem2D*>(AddObject(type->second));
        if (!Tool() || !Tool()->SetMode(xMeasurementsTool::TMode::Create, item)) {
            // The tool refused the item, so it is removed by force, which creates no undo step.
            // The base class's SetMode then resets the mode, and the toolbar is updated once,
            // below.
            DeleteItem(item, true);
            TObject3DCollection::SetMode(NoMode);
            Host().ShowInfo(tr("End the measurement that you began first: click the right mouse button."));
        }
    }
    Host().UpdateToolbar();
}

TObject3D* TItem2DCollection::AddObject(TObjectType type, TObjectType subType) {
    tLog->writeStringToLog(QString("TItem2DCollection::AddObject %1, %2").arg(type).arg(subType));
    const auto add = [this](std::unique_ptr<TItem2D> item, const QString& kind, int& counter) {
        // The counter is raised before use, so the first item is number 1. Deleting doesn't lower
        // it: after Distance 1 to 3, the next is Distance 4 even if the third was deleted.
        item->SetName(kind + ' ' + QString::number(++counter));
        connect(item.get(), &TItem2D::finish, this, &TItem2DCollection::ItemFinish);
        return AddObject(std::move(item));
    };
    switch (type) {
        case _ANNOTATION_OBJECT:
            return add(std::make_unique<TAnnotations>(Host()), tr("Annotation"), m_annotations);
        case _DISTANCE_OBJECT:
            return add(std::make_unique<TDistance>(Host()), tr("Distance"), m_distances);
        case _ANGLE_OBJECT:
            return add(std::make_unique<TAngle>(Host()), tr("Angle"), m_angles);
        case _ROI_OBJECT:
            return add(std::make_unique<TPolygon>(Host()), tr("ROI"), m_regions);
        case _SCULPTING_OBJECT: {
            // An outline for sculpting is a tool rather than a measurement, so it gets a fixed
            // name and uses up no number.
            auto outline = std::make_unique<TPolygon>(Host(), type);
            outline->SetName(tr("Sculpting"));
            connect(outline.get(), &TItem2D::finish, this, &TItem2DCollection::ItemFinish);
            return AddObject(std::move(outline));
        }
        default:
            return TObject3DCollection::AddObject(type, subType);
    }
}

void TItem2DCollection::ItemFinish(TObjectType type) {
    if (type == _ANNOTATION_OBJECT) emit finishAnnotation();
    if (type == _DISTANCE_OBJECT) emit finishDistance();
    if (type == _ANGLE_OBJECT) emit finishAngle();
    if (type == _ROI_OBJECT) emit finishPoly();
    if (type == _SCULPTING_OBJECT) emit finishSculpting();
}

// Deletion.

bool TItem2DCollection::DeleteItemIndex(int index, bool force) {
    // An index out of range, or an item of another kind, gives null and is left to the base class.
    auto* const item = index >= 0 && index < GetItemCount() ? dynamic_cast<TItem2D*>(GetItem(index)) : nullptr;
    // Forced deletions, unfinished drawings and sculpting outlines go to the base class without an
    // undo step from here.
    if (!item || force || item->GetMode() == _DRAW_MODE || item->GetType() == _SCULPTING_OBJECT)
        return TObject3DCollection::DeleteItemIndex(index, force);
    if (item->IsDeleted()) return false;
    const int step = Host().StartUndoOperation(item, tr("Delete %1").arg(item->TypeToString()));
    // The item is marked as deleted between the start and the end of the step and stays in the
    // collection, so that undo can bring it back.
    item->DeleteObject();
    item->SetModified(true);
    Host().EndUndoOperation(step);
    return true;
}

void TItem2DCollection::DeleteMeasurements(bool keepAnnotations) {
    // Ends a drawing in progress before the list is made, so that the tool isn't still working on
    // an item that is about to be deleted.
    if (Tool()) Tool()->SetMode(xMeasurementsTool::TMode::FinishLast);
    QList<TObject3D*> going;
    for (TObject3D* const item : AllItems()) {
        if (!item->IsDeleted() && !(keepAnnotations && item->GetType() == _ANNOTATION_OBJECT)) going << item;
    }
    // Without this, clearing an empty plan would leave an undo step that does nothing.
    if (going.isEmpty()) return;
    // The group makes one step of the whole deletion, so a single undo brings back the items
    // together.
    const int step = Host().StartUndoOperation(new ItemGroup(going, *this), tr("Clear Measurements"));
    for (TObject3D* const item : going) {
        item->DeleteObject();
        item->SetModified(true);
    }
    Host().EndUndoOperation(step);
    Host().OnChangeItemCount();
}

// The project.

static bool IsIn3D(const TObject3D& item) {
    const auto* const drawn = dynamic_cast<const TItem2D*>(&item);
    return drawn && !item.IsDeleted() && item.GetType() != _SCULPTING_OBJECT && drawn->ViewType() == TImageType::View3D;
}

// Leaves out deleted items, sculpting outlines, drawings in progress, measurements in the 3D view
// and those on a panorama that has no curve now. Items of other kinds follow the rule of the base
// class.
bool TItem2DCollection::IsSaved(const TObject3D& item) const {
    const auto* const drawn = dynamic_cast<const TItem2D*>(&item);
    if (!drawn) return TObject3DCollection::IsSaved(item);
    // Without a panoramic curve nobody could tell where its measurements lie.
    const bool lost = drawn->ViewType() == TImageType::CPR && !Host().GetCurrentCPR();
    return !item.IsDeleted() && item.GetType() != _SCULPTING_OBJECT && item.GetMode() != _DRAW_MODE && !lost &&
           !IsIn3D(item);
}

Status TItem2DCollection::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) {
    const auto items = AllItems();
    const int in3D = int(std::count_if(items.begin(), items.end(), [](const TObject3D* i) { return IsIn3D(*i); }));
    // Once for each, and not again at every automatic save.
    if (in3D > m_toldOf3D) Host().ShowInfo(tr("3D measurements are not saved in the project."));
    m_toldOf3D = in3D;
    if (const Status saved = TObject3DCollection::SaveToXML(document, prefix); !saved) return saved;
    // Keeps the numbering going after loading: with 5 distances counted, the next one is Distance
    // 6, even if some of them were deleted and not saved.
    document.SetData(prefix + "iAnnotAdded", m_annotations);
    document.SetData(prefix + "iDistanceAdded", m_distances);
    document.SetData(prefix + "iAngleAdded", m_angles);
    document.SetData(prefix + "iPolyAdded", m_regions);
    return {};
}

Status TItem2DCollection::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    // A failure doesn't end the method. The counters are still read and the tool is still rebuilt
    // for the items that are there, and the caller gets the result afterwards.
    const Status loaded = TObject3DCollection::LoadFromXML(document, prefix);
    document.GetData(prefix + "iAnnotAdded", m_annotations);
    document.GetData(prefix + "iDistanceAdded", m_distances);
    document.GetData(prefix + "iAngleAdded", m_angles);
    document.GetData(prefix + "iPolyAdded", m_regions);
    // Has to follow the loading of the items, since the tool rebuilds from what the collection
    // then holds.
    if (Tool()) Tool()->SetMode(xMeasurementsTool::TMode::Rebuild);
    return loaded;
}
