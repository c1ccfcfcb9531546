/*
 * Hashes the corner coordinates of the triangles in their order, not the point numbers, and
 * remembers the result for each living mesh.
 */
#include "VexelView/items/MeshSum.h"

#include <QCryptographicHash>
#include <map>

static QString Compute(const ItemMesh& mesh) {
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

QString MeshSum(const ItemMeshPtr& mesh) {
    // Keyed by ownership, not by address: a new mesh at the address of a deleted one can't inherit
    // its sum. Expired entries go whenever a new sum is added.
    static std::map<std::weak_ptr<const ItemMesh>, QString, std::owner_less<>> known;
    QString& sum = known[mesh];
    if (!sum.isEmpty()) return sum;
    const QString computed = sum = Compute(*mesh);
    std::erase_if(known, [](const auto& one) { return one.first.expired(); });
    return computed;
}
