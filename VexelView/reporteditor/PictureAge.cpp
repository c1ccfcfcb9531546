/*
 * Finds out which report pictures no longer match the plan, and renews or marks them. Describe
 * writes the CT's block means and the bodies' places as JSON text, which each picture keeps as its
 * Plan. Follow makes that text once for the present state and has Compare set it against each
 * differing Plan. A changed CT only gives a message; changed bodies lead to new outlines where
 * capture::TakeAnew can draw them, and otherwise to a message with their names.
 */
#include "VexelView/reporteditor/PictureAge.h"

#include <QCoreApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>
#include <cmath>
#include <map>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/reporteditor/ReportCapture.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/window/TMainForm.h"

namespace {

// Free functions have no tr() of their own, so the context is named here.
QString Text(const char* text) {
    return QCoreApplication::translate("TListItem", text);
}

/// Hundredths are enough to tell them apart, and a stack has many pictures.
double Rounded(double value) {
    return std::round(value * 100) / 100;
}

/// A few of its points, in the patient's millimetres.
void AddPlaces(const TPolyObjectVTK* body, const TRawData& volume, QJsonArray& places) {
    if (!body || body->Mesh().Points().empty()) return;
    const auto& points = body->Mesh().Points();
    // With 900 points these are 0, 300 and 600; with a single point all three are 0, so the index
    // stays in range. A turn about one of the points still shows on the others.
    for (const std::size_t i : {std::size_t(0), points.size() / 3, points.size() * 2 / 3}) {
        const MmPoint place = volume.Convert3D_mm(body->At({points[i].x, points[i].y, points[i].z}));
        for (const double value : place.v) places.append(Rounded(value));
    }
    places.append(double(points.size()));
}

// The checks are not exclusive: one object can add several bodies, always in this order, so that
// two arrays can be compared value by value. A part that is added or removed changes the length.
QJsonArray PlacesOf(const TObject3D& item, const TRawData& volume) {
    QJsonArray places;
    if (const auto* const nerve = dynamic_cast<const TNerve*>(&item)) AddPlaces(nerve->GetPolyObject(), volume, places);
    if (const auto* const body = dynamic_cast<const TItem3D*>(&item))
        AddPlaces(body->GetPolyObjectVTK(), volume, places);
    if (const auto* const pin = dynamic_cast<const TPin*>(&item)) AddPlaces(pin->GetSleevePolyObject(), volume, places);
    if (const auto* const implant = dynamic_cast<const TImplant*>(&item))
        for (const TObjectType part : {_ABUTMENT_OBJECT, _SECONDARY_ABUTMENT_OBJECT})
            AddPlaces(implant->GetPartPolyObject(part), volume, places);
    return places;
}

/// Means of small blocks: filters hardly change them.
QJsonArray Blocks(const TRawData& volume) {
    constexpr int Side = 6, Size = 3;
    const auto& dims = volume.GetRawDims();
    QJsonArray means{dims[0], dims[1], dims[2]};
    // Below 18 voxels on a side only the dimensions are kept, and IsSameCt then decides by them
    // alone.
    if (*std::ranges::min_element(dims) < Side * Size) return means;
    for (int block = 0; block < Side * Side * Side; ++block) {
        // Block 45 is at {3, 1, 1}: 45 % 6, 45 / 6 % 6 and 45 / 36.
        const int at[3] = {block % Side, block / Side % Side, block / Side / Side};
        int sum = 0;
        for (int i = 0; i < Size * Size * Size; ++i) {
            const int shift[3] = {i % Size, i / Size % Size, i / Size / Size};
            int voxel[3];
            // Spreads the blocks from edge to edge: with 512 voxels the last one starts at 5 * 509
            // / 5 = 509 and ends at 511.
            for (int axis = 0; axis < 3; ++axis)
                voxel[axis] = at[axis] * (dims[axis] - Size) / (Side - 1) + shift[axis];
            sum += volume.GetPixelValue(voxel[0], voxel[1], voxel[2]);
        }
        means.append(sum / (Size * Size * Size));
    }
    return means;
}

// The dimensions must be equal, and the block means may differ in sum by a tenth of their spread
// about the mean. If the 216 blocks lie 200 from the mean on average, a difference of 20 on
// average still passes. A missing description counts as another CT.
bool IsSameCt(const QJsonArray& a, const QJsonArray& b) {
    constexpr int Dims = 3;
    constexpr double Most = 0.1;
    if (a.size() != b.size() || a.size() < Dims) return false;
    for (int i = 0; i < Dims; ++i)
        if (a[i] != b[i]) return false;
    double mean = 0, spread = 0, difference = 0;
    for (int i = Dims; i < a.size(); ++i) mean += a[i].toDouble() / (a.size() - Dims);
    for (int i = Dims; i < a.size(); ++i) {
        spread += std::abs(a[i].toDouble() - mean);
        difference += std::abs(a[i].toDouble() - b[i].toDouble());
    }
    return difference <= Most * spread;
}

constexpr double MostShift = 0.03;  // mm, by rounding

// Goes by places alone, so a renamed item is still the same one. Arrays of different length are
// never alike.
bool IsLike(const QJsonValue& a, const QJsonValue& b) {
    const QJsonArray first = a["at"].toArray(), second = b["at"].toArray();
    return std::equal(first.begin(), first.end(), second.begin(), second.end(),
                      [](const auto& x, const auto& y) { return std::abs(x.toDouble() - y.toDouble()) <= MostShift; });
}

struct Changes {
    bool OfCt = false;
    bool Hides = false;  ///< something that was seen is there, but hidden now
    QStringList Items;   ///< moved, changed, gone or new
};

// The first pass finds what is gone or moved, the second what is new or moved. A moved item turns
// up in both, hence the removal of duplicates. Items that were hidden in the state being walked
// through are passed over.
Changes Compare(const QString& before, const QString& now) {
    const QJsonObject then = QJsonDocument::fromJson(before.toUtf8()).object(),
                      today = QJsonDocument::fromJson(now.toUtf8()).object();
    Changes changes;
    changes.OfCt = !IsSameCt(then["ct"].toArray(), today["ct"].toArray());
    const auto find = [](const QJsonObject& plan, const QJsonValue& item) {
        for (const QJsonValue& other : plan["items"].toArray())
            if (IsLike(item, other)) return other;
        return QJsonValue();
    };
    const auto compare = [&](const QJsonObject& from, const QJsonObject& to) {
        for (const QJsonValue& item : from["items"].toArray()) {
            if (!item["seen"].toBool()) continue;
            const QJsonValue same = find(to, item);
            // Without a match `find` gives a null value, which is no object. The address tells
            // which pass this is, as only the first one may set Hides.
            if (!same.isObject())
                changes.Items << item["name"].toString();
            else if (&from == &then)
                changes.Hides |= !same["seen"].toBool();
        }
    };
    compare(then, today);
    compare(today, then);
    changes.Items.removeDuplicates();
    return changes;
}

}  // namespace

// Needs a loaded volume. QJsonObject sorts its keys, so an unchanged plan gives the same text and
// Follow can compare strings first.
QString pictureage::Describe(const TMainForm& form) {
    const TRawData& volume = *form.Volume();
    QJsonArray items;
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        const QJsonArray places = item->IsDeleted() ? QJsonArray() : PlacesOf(*item, volume);
        if (!places.isEmpty())
            items.append(QJsonObject{{"name", item->GetDisplayText()}, {"seen", item->IsVisible()}, {"at", places}});
    }
    return QString::fromUtf8(
        QJsonDocument(QJsonObject{{"ct", Blocks(volume)}, {"items", items}}).toJson(QJsonDocument::Compact));
}

bool pictureage::Follow(const TMainForm& form, TImageList& images) {
    const QString now = Describe(form);
    std::map<QString, Changes> known;  // the pictures of a stack have the same
    bool changed = false;
    for (const auto& image : images.Items()) {
        // The old message is taken off first and compared at the end, so that the same message set
        // again does not count as a change.
        const QString before = std::exchange(image->Outdated, {});
        if (!image->Plan.isEmpty() && image->Plan != now) {
            if (!known.count(image->Plan)) known[image->Plan] = Compare(image->Plan, now);
            const Changes& changes = known[image->Plan];
            if (changes.OfCt) {
                image->Outdated = Text("Outdated: the CT was changed");
            } else if (!changes.Items.isEmpty() && image->ShowsPlan()) {
                // When something seen then is hidden now, the picture is not drawn anew but only
                // marked. TakeAnew leaves the picture as it was when it returns false.
                if (!changes.Hides && capture::TakeAnew(form, *image)) {
                    // From now on the picture belongs to the present state, and the next call
                    // passes it by.
                    image->Plan = now;
                    changed = true;
                } else {
                    image->Outdated = Text("Outdated. Changed since: %1").arg(changes.Items.join(", "));
                }
            }
        }
        changed |= image->Outdated != before;
    }
    return changed;
}
