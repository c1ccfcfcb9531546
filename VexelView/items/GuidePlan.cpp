/*
 * Turns the implants, pins and scan of a plan into a compact JSON text and later tells by name
 * what no longer agrees with it. Now reads the live plan into entries; Describe writes them out,
 * and Changes reads them back and pairs them with a fresh list by kind and place, not by name.
 * What finds no partner becomes the list of changes, which marks guides as outdated and makes
 * MayLeave ask. Numbers are compared by their position in the lists, so the order in which they
 * are pushed is part of the stored format.
 */
#include "VexelView/items/GuidePlan.h"

#include <QCoreApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <cmath>
#include <limits>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"

namespace {

/// What rounding may change, in millimetres, and in directions of length 1.
constexpr double MostShift = 0.005, MostTurn = 2e-4;

struct Entry {
    // The numbers 0, 1 and 2 go into the stored text as "kind", so a new order here would misread
    // the texts that guides already keep.
    enum Kind { Left, Held, Scan };  ///< left out of the guide, held by it, or what it lies on
    QString Name;
    Kind What = Left;
    std::vector<double> Directions, Lengths;
    bool InOtherJaw = false;

    bool IsLike(const Entry& other) const {
        const auto same = [](const std::vector<double>& a, const std::vector<double>& b, double most) {
            // Lists of different lengths are unlike, so one more number pushed in Describe would
            // make texts with the shorter lists differ.
            return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                              [most](double x, double y) { return std::abs(x - y) <= most; });
        };
        return same(Directions, other.Directions, MostTurn) && same(Lengths, other.Lengths, MostShift);
    }
};

Entry Placed(const TItem3D& item, const TRawData& volume) {
    Entry entry;
    entry.Name = item.GetDisplayText();
    const ItemPose& pose = item.Pose();
    // Axis has to come first: Changes reads its z from Directions[2] to tell the jaw.
    for (const VolumeVector& direction : {pose.Axis, pose.Up})
        entry.Directions.insert(entry.Directions.end(), direction.v, direction.v + 3);
    const MmPoint at = volume.Convert3D_mm(pose.Position);
    entry.Lengths.assign(at.v, at.v + 3);
    return entry;
}

Entry Describe(const TPin& pin, const TRawData& volume) {
    Entry entry = Placed(pin, volume);
    entry.What = pin.IsVisible() ? Entry::Held : Entry::Left;
    const TSleeveInfo& sleeve = pin.SleeveInfo();
    for (const float size : {sleeve.dExternal, sleeve.dInternal, sleeve.dHexagon, sleeve.lSleeve, sleeve.lLip,
                             sleeve.lCut, sleeve.distanceFromImplant, sleeve.rotationAll, sleeve.rotationCut})
        entry.Lengths.push_back(size);
    // The index shares the limit of 0.005 with the lengths; whole numbers pass it only when they
    // are equal.
    entry.Lengths.push_back(sleeve.connectionIndex);
    const auto* const implant = dynamic_cast<const TImplant*>(&pin);
    entry.Lengths.push_back(implant ? implant->Diameter() : pin.GetPinInfo().diameter);
    entry.Lengths.push_back(implant ? implant->Length() : pin.GetPinInfo().length);
    return entry;
}

std::vector<Entry> Now(const TItem3DCollection& plan, std::optional<bool> upper) {
    std::vector<Entry> entries;
    const auto others = upper ? guideplan::InOtherJaw(plan, *upper) : std::set<const TPin*>();
    const TRawData* const volume = plan.Host().Volume();
    for (const TObject3D* const item : plan.AllItems()) {
        const auto* const pin = dynamic_cast<const TPin*>(item);
        if (!volume || !pin || pin->IsDeleted() || !pin->GetPolyObjectVTK()) continue;
        if (pin->GetSubType() != _STL_OBJECT) {
            entries.push_back(Describe(*pin, *volume));
            entries.back().InOtherJaw = others.count(pin);
            // Items of the other jaw count as left out even when they are shown.
            if (entries.back().InOtherJaw) entries.back().What = Entry::Left;
        } else {
            entries.push_back(Placed(*pin, *volume));
            entries.back().What = Entry::Scan;
        }
    }
    return entries;
}

QJsonArray ToJson(const std::vector<double>& values) {
    QJsonArray array;
    for (const double value : values) array.append(value);
    return array;
}
std::vector<double> FromJson(const QJsonValue& array) {
    std::vector<double> values;
    for (const QJsonValue& value : array.toArray()) values.push_back(value.toDouble());
    return values;
}

QString Text(const char* text) {
    return QCoreApplication::translate("GuidePlan", text);
}

QString Outdated(const TImplant& guide, const QStringList& changes) {
    // Both places are filled by one call of arg, so a %2 in the guide's name stays as it is.
    return Text("%1 is outdated. Changed since it was made: %2").arg(guide.GetDisplayText(), changes.join(", "));
}

}  // namespace

std::set<const TPin*> guideplan::InOtherJaw(const TItem3DCollection& plan, bool upper) {
    constexpr double none = std::numeric_limits<double>::infinity();
    double lowestAbove = none, highestBelow = -none;
    std::set<const TPin*> others;
    std::vector<const TPin*> pins;
    for (const TObject3D* const item : plan.AllItems()) {
        const auto* const pin = dynamic_cast<const TPin*>(item);
        if (!pin || pin->IsDeleted() || !pin->GetPolyObjectVTK() || pin->GetSubType() == _STL_OBJECT) continue;
        if (pin->GetType() != _IMPLANT_OBJECT) {
            pins.push_back(pin);
            continue;
        }
        // An implant whose axis has a negative z counts as upper. Of the upper ones the lowest
        // height is kept, of the lower ones the highest. Pins wait until both are known.
        const bool isUpper = pin->Pose().Axis.v[2] < 0;
        const double height = pin->Pose().Position.v[2];
        isUpper ? lowestAbove = std::min(lowestAbove, height) : highestBelow = std::max(highestBelow, height);
        if (isUpper != upper) others.insert(pin);
    }
    // With upper implants at 40 and 44 and lower ones at 10 and 16 the middle is (40 + 16) / 2 =
    // 28; for the upper jaw a pin at 20 then stands in the other one. When a jaw has no implants
    // an infinity remains, the middle isn't finite, and no pin is put aside.
    const double middle = (lowestAbove + highestBelow) / 2;
    for (const TPin* const pin : pins)
        if (std::isfinite(middle) && (pin->Pose().Position.v[2] > middle) != upper) others.insert(pin);
    return others;
}

QString guideplan::Describe(const TItem3DCollection& plan, const TImplant* scan, std::optional<bool> upper) {
    QJsonArray list;
    for (const Entry& entry : Now(plan, upper)) {
        // A scan is written when its name is that of the given one. Pins that were left out are
        // written too, so that Changes can recognise them later.
        if (entry.What == Entry::Scan && !(scan && scan->GetDisplayText() == entry.Name)) continue;
        list.append(QJsonObject{{"name", entry.Name},
                                {"kind", entry.What},
                                {"directions", ToJson(entry.Directions)},
                                {"lengths", ToJson(entry.Lengths)}});
    }
    return QString::fromUtf8(QJsonDocument(list).toJson(QJsonDocument::Compact));
}

QStringList guideplan::Changes(const QString& made, const TItem3DCollection& plan) {
    QStringList changed;
    if (made.isEmpty()) return changed;
    std::vector<Entry> before;
    double up = 0;
    for (const QJsonValue& value : QJsonDocument::fromJson(made.toUtf8()).array()) {
        before.push_back({value["name"].toString(), Entry::Kind(value["kind"].toInt()), FromJson(value["directions"]),
                          FromJson(value["lengths"])});
        const Entry& entry = before.back();
        // Sums the z of the held axes. Two implants at -0.95 and -0.9 with a pin at 0.1 give
        // -1.75, so the jaw is the upper one; level pins alone stay near 0, and both jaws are
        // compared.
        if (entry.What == Entry::Held && entry.Directions.size() > 2) up += entry.Directions[2];
    }
    constexpr double Upright = 0.3;  // pins alone don't tell the jaw
    std::vector<Entry> now = Now(plan, std::abs(up) > Upright ? std::optional(up < 0) : std::nullopt);
    QStringList leftOut;
    for (const Entry& then : before) {
        // Items may get other names, so it is their place that counts.
        const auto same = std::find_if(now.begin(), now.end(), [&](const Entry& entry) {
            // Held and left out match each other here, so showing or hiding an item that stays in
            // its place is no change.
            return (entry.What == Entry::Scan) == (then.What == Entry::Scan) && entry.IsLike(then);
        });
        if (same != now.end()) {
            // A partner is used up, so two entries that are alike need two items.
            now.erase(same);
        } else if (then.What == Entry::Left) {
            // The name is kept so that the item's new place isn't taken for an addition below.
            leftOut << then.Name;
        } else if (then.What == Entry::Held || std::any_of(now.begin(), now.end(), [&](const Entry& entry) {
                       return entry.What == Entry::Scan && entry.Name == then.Name;
                   })) {
            changed << then.Name;  // a scan that was taken away leaves the guide as good as it was
        }
    }
    // What remains has no counterpart in the text. A held item that moved turns up both above and
    // here, which is why duplicates are removed.
    for (const Entry& entry : now)
        if (entry.What != Entry::Scan && !entry.InOtherJaw && !leftOut.contains(entry.Name)) changed << entry.Name;
    changed.removeDuplicates();
    return changed;
}

QStringList guideplan::Changes(const TImplant& guide) {
    const auto* const plan = dynamic_cast<const TItem3DCollection*>(guide.Host().Items3D());
    return plan ? Changes(guide.GetGuidePlan(), *plan) : QStringList();
}

QStringList guideplan::MadeOn(const TImplant& scan) {
    QStringList guides;
    const auto* const plan = scan.Host().Items3D();
    for (const TObject3D* const item : plan ? plan->AllItems() : QList<TObject3D*>()) {
        const auto* const guide = dynamic_cast<const TImplant*>(item);
        if (!guide || guide->IsDeleted()) continue;
        for (const QJsonValue& entry : QJsonDocument::fromJson(guide->GetGuidePlan().toUtf8()).array())
            if (entry["kind"].toInt() == Entry::Scan && entry["name"].toString() == scan.GetDisplayText())
                guides << guide->GetDisplayText();
    }
    return guides;
}

QStringList guideplan::MarkOutdated(const TObject3DCollection& plan) {
    QStringList lines;
    for (TObject3D* const item : plan.AllItems()) {
        auto* const guide = dynamic_cast<TImplant*>(item);
        if (!guide || guide->IsDeleted() || guide->GetGuidePlan().isEmpty()) continue;
        // The reset comes before the check, so that a mark from an earlier one doesn't outlast its
        // reason.
        guide->ResetCollisionColors();
        const QStringList changes = Changes(*guide);
        if (changes.isEmpty()) continue;
        guide->AddCollision(_GUIDE_OUTDATED);
        lines << Outdated(*guide, changes);
    }
    return lines;
}

bool guideplan::MayLeave(PlannerHost& host, const std::vector<const TImplant*>& objects) {
    QStringList lines;
    // Objects without a plan text yield no changes, so plain implants may be passed as well. With
    // no lines the question is skipped.
    for (const TImplant* const object : objects)
        if (const QStringList changes = Changes(*object); !changes.isEmpty()) lines << Outdated(*object, changes);
    return lines.isEmpty() ||
           host.AskCautiously(Text("Warning"),
                              lines.join('\n') + "\n\n" +
                                  Text("Implants placed with it would not stand where the plan has them. "
                                       "Go on with the outdated guide?"));
}

bool guideplan::MayLeave(PlannerHost& host) {
    std::vector<const TImplant*> shown;
    // Without a plan nothing is gathered, and the answer is yes without asking.
    if (host.Items3D())
        for (const TObject3D* const item : host.Items3D()->AllItems()) {
            const auto* const object = dynamic_cast<const TImplant*>(item);
            if (object && !object->IsDeleted() && object->IsVisible()) shown.push_back(object);
        }
    return MayLeave(host, shown);
}
