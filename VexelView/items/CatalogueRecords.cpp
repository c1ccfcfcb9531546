/*
 * Compares sleeve records, fills in their missing outer sizes and reads letters and measures out
 * of catalogue texts.
 */
#include "VexelView/items/CatalogueRecords.h"

#include <QRegularExpression>
#include <QStringList>
#include <algorithm>
#include <cmath>

#include "VexelView/items/ItemMesh.h"

// Lengths and angles count as equal within 0.00001, so rounding doesn't make two sleeves of one.
// Meshes and the selling code are left out of the comparison.
bool IsEqualSleeve(const TSleeveInfo& a, const TSleeveInfo& b) {
    const auto same = [](float x, float y) { return std::abs(x - y) < 1e-5f; };
    return a.name == b.name && a.manufacturer == b.manufacturer && a.model == b.model &&
           a.stlFileGuid == b.stlFileGuid && a.stlNegativeFileGuid == b.stlNegativeFileGuid &&
           a.drillSizes == b.drillSizes && a.implantSleeve == b.implantSleeve && a.cylinderShape == b.cylinderShape &&
           a.shape == b.shape && a.connectionIndex == b.connectionIndex && same(a.dExternal, b.dExternal) &&
           same(a.dInternal, b.dInternal) && same(a.dHexagon, b.dHexagon) && same(a.lSleeve, b.lSleeve) &&
           same(a.lLip, b.lLip) && same(a.lCut, b.lCut) && same(a.reductionSystemSize, b.reductionSystemSize) &&
           same(a.rotationAll, b.rotationAll) && same(a.rotationCut, b.rotationCut) &&
           (same(a.distanceFromImplant, b.distanceFromImplant) || !a.drillSizes.empty());
}

// Sizes above zero stay as the record gives them. The sleeve's axis is taken as z: its length is
// the extent there, its diameter the larger one of x and y.
void TSleeveInfo::Measure() {
    if (!mesh) return;
    const ml::box3f& box = mesh->Bounds();
    if (dExternal <= 0) dExternal = std::max(box.max.x - box.min.x, box.max.y - box.min.y);
    if (lSleeve <= 0) lSleeve = box.max.z - box.min.z;
}

std::string extractPrefix(const std::string& name) {
    static const QRegularExpression letters(QStringLiteral(R"(^\s*([^\d\s]+)\s*\d)"));
    return letters.match(QString::fromStdString(name)).captured(1).toStdString();
}

bool getDiameterAndLength(const std::string& text, double& diameter, double& length) {
    static const QRegularExpression words(QStringLiteral("[A-Za-z]."));
    QString sizes = QString::fromStdString(text);
    sizes = sizes.left(sizes.indexOf("mm") < 0 ? sizes.size() : sizes.indexOf("mm"));
    // The "x" has to become "-" first, as the next step removes each letter with the character
    // after it. "4,1x10mm" becomes "4,1x10", "4,1-10", then "4.1-10": 4.1 and 10.
    sizes.replace("x", "-", Qt::CaseInsensitive).remove(words).replace(',', '.');
    const QStringList parts = sizes.split('-', Qt::SkipEmptyParts);
    const bool both = parts.size() == 2;
    diameter = both ? parts[0].toDouble() : 0;
    length = both ? parts[1].toDouble() : 0;
    return both;
}
