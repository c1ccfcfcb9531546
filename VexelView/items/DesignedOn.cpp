#include "VexelView/items/DesignedOn.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/GuidePlan.h"
#include "VexelView/items/TItem3DCollection.h"

namespace {

/// The same for a mesh that was saved and read again, which numbers its points anew.
QString SumOf(const ItemMesh& mesh) {
    const auto points = mesh.Points();
    QCryptographicHash sum(QCryptographicHash::Sha256);
    for (const ml::triangle_ids& triangle : mesh.Triangles()) {
        float corners[9], *next = corners;
        for (const auto id : triangle)
            for (const float value : {points[id].x, points[id].y, points[id].z}) *next++ = value + 0.f;  // no -0
        sum.addData(reinterpret_cast<const char*>(corners), sizeof corners);
    }
    return QString::fromLatin1(sum.result().toHex());
}

/// Where the mesh's own origin and two points beside it lie in the patient.
QJsonArray PlaceOf(const TPolyObjectVTK& body, const TRawData& volume) {
    constexpr double aside = 50;  // mm, about the size of a jaw
    QJsonArray place;
    for (const ml::vec3d& point : {ml::vec3d(0, 0, 0), ml::vec3d(aside, 0, 0), ml::vec3d(0, aside, 0)})
        for (const double value : volume.Convert3D_mm(body.At(point)).v) place.append(value);
    return place;
}

QJsonObject Describe(const TImplant& scan) {
    const TPolyObjectVTK* const body = scan.GetPolyObjectVTK();
    const TRawData* const volume = scan.Host().Volume();
    if (!body || !volume) return {};
    return {{"place", PlaceOf(*body, *volume)}, {"mesh", SumOf(body->Mesh())}};
}

bool IsSame(const QJsonValue& a, const QJsonValue& b) {
    constexpr double rounding = 0.01;  // mm
    const QJsonArray one = a["place"].toArray(), other = b["place"].toArray();
    return a["mesh"] == b["mesh"] &&
           std::equal(one.begin(), one.end(), other.begin(), other.end(), [](const QJsonValue& x, const QJsonValue& y) {
               return std::abs(x.toDouble() - y.toDouble()) < rounding;
           });
}

QJsonObject DesignsOf(const TImplant& scan) {
    return QJsonDocument::fromJson(scan.GetDesigns().toUtf8()).object();
}

QString Text(const char* text) {
    return QCoreApplication::translate("DesignedOn", text);
}

}  // namespace

void designedon::Remember(TImplant& scan, unsigned long long design, const QString& name) {
    QJsonObject designs = DesignsOf(scan);
    const QString number = QString::number(design);
    QJsonArray known = designs[number].toObject()["as"].toArray();
    known.append(Describe(scan));
    designs[number] = QJsonObject{{"name", name}, {"as", known}};
    scan.SetDesigns(QString::fromUtf8(QJsonDocument(designs).toJson(QJsonDocument::Compact)));
}

std::vector<TImplant*> designedon::FindMoved(const TObject3DCollection& plan, unsigned long long design) {
    std::vector<TImplant*> moved;
    for (TObject3D* const item : plan.AllItems()) {
        auto* const scan = dynamic_cast<TImplant*>(item);
        if (!scan || scan->IsDeleted()) continue;
        const QJsonArray known = DesignsOf(*scan)[QString::number(design)].toObject()["as"].toArray();
        if (known.isEmpty()) continue;
        const QJsonObject now = Describe(*scan);
        if (std::none_of(known.begin(), known.end(), [&](const QJsonValue& then) { return IsSame(then, now); }))
            moved.push_back(scan);
    }
    return moved;
}

bool designedon::MayDelete(const TImplant& surface) {
    QStringList designs;
    for (const QJsonValue& design : DesignsOf(surface)) designs << design["name"].toString();
    QString question = Text("Do you want to delete %1?").arg(surface.GetDisplayText());
    for (const auto& [text, names] :
         {std::pair(Text("Made on it: %1"), guideplan::MadeOn(surface)), {Text("Begun on it: %1"), designs}})
        if (!names.isEmpty()) question += "\n\n" + text.arg(names.join(", "));
    return surface.Host().Ask(Text("Delete"), question);
}
