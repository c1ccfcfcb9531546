/*
 * Keeps in each surface's own record which designs were begun on it, and uses that when the
 * surface is looked up or deleted. Remember appends the surface's present place and mesh sum under
 * the design's number, as JSON text in Record.Designs. Find reads the latest of these entries back
 * and turns it into sources with a position and two directions. Delete names the designs in its
 * question, and changes the plan only after the locks are checked and the questions answered.
 */
#include "VexelView/items/DesignedOn.h"

#include <QCoreApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/MeshSum.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scene/PlanStep.h"

namespace {

/// Where the mesh's own origin and two points beside it lie in the patient.
QJsonArray PlaceOf(const TPolyObjectVTK& body, const TRawData& volume) {
    constexpr double aside = 50;  // mm, about the size of a jaw
    QJsonArray place;
    // Gives nine numbers, three for each point, in the order that Find relies on: the origin at 0,
    // the point along x at 3, the one along y at 6.
    for (const ml::vec3d& point : {ml::vec3d(0, 0, 0), ml::vec3d(aside, 0, 0), ml::vec3d(0, aside, 0)})
        for (const double value : volume.Convert3D_mm(body.At(point)).v) place.append(value);
    return place;
}

// Without a body or a volume the entry is empty, and Find passes over it because its place doesn't
// have nine numbers.
QJsonObject Describe(const TSurface& scan) {
    const TPolyObjectVTK* const body = scan.GetPolyObjectVTK();
    const TRawData* const volume = scan.Host().Volume();
    if (!body || !volume) return {};
    return {{"place", PlaceOf(*body, *volume)}, {"mesh", MeshSum(body->SharedMesh())}};
}

// Text that holds no JSON object gives an empty one, so a surface without designs needs no special
// case.
QJsonObject DesignsOf(const TSurface& scan) {
    return QJsonDocument::fromJson(scan.Record.Designs.toUtf8()).object();
}

QString Text(const char* text) {
    return QCoreApplication::translate("DesignedOn", text);
}

}  // namespace

// Earlier entries stay in "as" and the newest goes last, while the name is replaced. The text
// looks like {"7":{"as":[{"mesh":…,"place":[…]}],"name":…}}.
void designedon::Remember(TSurface& scan, unsigned long long design, const QString& name) {
    QJsonObject designs = DesignsOf(scan);
    const QString number = QString::number(design);
    QJsonArray known = designs[number].toObject()["as"].toArray();
    known.append(Describe(scan));
    designs[number] = QJsonObject{{"name", name}, {"as", known}};
    scan.Record.Designs = QString::fromUtf8(QJsonDocument(designs).toJson(QJsonDocument::Compact));
}

plan::Sources designedon::Find(const TObject3DCollection& plan, unsigned long long design) {
    plan::Sources made;
    for (const TObject3D* const item : plan.AllItems()) {
        const auto* const scan = dynamic_cast<const TSurface*>(item);
        if (!scan || scan->IsDeleted()) continue;
        const QJsonValue last = DesignsOf(*scan)[QString::number(design)].toObject()["as"].toArray().last();
        const QJsonArray place = last["place"].toArray();
        if (place.size() != 9) continue;
        const auto at = [&](int i) {
            return ml::vec3d(place[i].toDouble(), place[i + 1].toDouble(), place[i + 2].toDouble());
        };
        // Only directions are kept, so the distance between the points drops out. From 10,20,30,
        // 60,20,30, 10,70,30 the middle is (10,20,30), up is (1,0,0), the second direction
        // (0,1,0), and their cross product gives the axis (0,0,1).
        const ml::vec3d middle = at(0), up = normalized(at(3) - middle), axis = cross(up, normalized(at(6) - middle));
        made.of.push_back(
            {scan->Id(),
             scan->GetDisplayText(),
             true,
             plan::Place | plan::Shape,
             {{axis.x, axis.y, axis.z, up.x, up.y, up.z}, {middle.x, middle.y, middle.z}, last["mesh"].toString()}});
    }
    return made;
}

// Asks once for all surfaces together. Several of them can carry the same guide or design, hence
// the removal of duplicates before the names are listed.
static bool MayDelete(const QList<const TSurface*>& surfaces) {
    if (surfaces.isEmpty()) return true;
    QStringList names, guides, designs;
    for (const TSurface* const surface : surfaces) {
        names << surface->GetDisplayText();
        guides << sources::MadeOn(*surface);
        for (const QJsonValue& design : DesignsOf(*surface)) designs << design["name"].toString();
    }
    QString question = Text("Do you want to delete %1?").arg(names.join(", "));
    for (QStringList* const made : {&guides, &designs}) made->removeDuplicates();
    if (!guides.isEmpty()) question += "\n\n" + Text("Made on it: %1").arg(guides.join(", "));
    if (!designs.isEmpty()) question += "\n\n" + Text("Begun on it: %1").arg(designs.join(", "));
    return surfaces.front()->Host().Ask(Text("Delete"), question);
}

// Implants count as well, being pins. Other kinds don't hold up a deletion when they are disabled.
static bool HoldsLocked(const QList<TObject3D*>& objects) {
    return std::any_of(objects.begin(), objects.end(), [](const TObject3D* object) {
        return dynamic_cast<const TPin*>(object) && !object->IsEnabled();
    });
}

/// Undo doesn't bring panoramic curves back.
static bool MayDeleteCurves(const QList<TObject3D*>& objects) {
    // Each curve gets its own question, and the first refusal ends the asking. Other objects pass
    // without one.
    return std::all_of(objects.begin(), objects.end(), [](const TObject3D* object) {
        const QString question = Text("Do you want to delete %1?").arg(object->GetDisplayText());
        return object->GetType() != _CPR_CURVE_OBJECT || object->Host().Ask(Text("Delete"), question);
    });
}

// Deletes all the objects or none: one locked pin or one refused question returns false with the
// plan untouched.
bool designedon::Delete(const QList<TObject3D*>& objects) {
    if (objects.isEmpty()) return false;
    PlannerHost& host = objects.front()->Host();
    if (HoldsLocked(objects)) return host.ReportError(Text("Locked objects can not be deleted!")), false;
    QList<const TSurface*> surfaces;
    QList<TObject3D*> kept;  // by the list of undo
    for (TObject3D* const object : objects) {
        if (const auto* const surface = dynamic_cast<const TSurface*>(object)) surfaces << surface;
        // A nerve that isn't valid is still deleted, but doesn't enter the undo step.
        const bool isNerve = dynamic_cast<const TNerve*>(object) && object->IsValid();
        if (isNerve || dynamic_cast<const TSurface*>(object) || dynamic_cast<const TPin*>(object)) kept << object;
    }
    if (!MayDeleteCurves(objects) || !MayDelete(surfaces)) return false;
    // Lives until the function returns, so the deletions below happen while the step is open. When
    // nothing is to be kept, as with curves alone, no step is made.
    std::optional<PlanStep> step;
    if (!kept.isEmpty()) step.emplace(host, kept, Text("Delete"));
    for (const TObject3D* const object : objects)
        for (TObject3DCollection* const items : {host.Items3D(), host.Items2D()})
            if (items) items->DeleteItem(object);
    return true;
}
