/*
 * Keeps what a design was made from as JSON and tells later which of it has changed. ToText and
 * FromText are counterparts, and Changes pairs the recorded sources with the present items, then
 * compares the pairs by what the design uses. Left-out sources are paired as well, so that their
 * items don't count as new.
 */
#include "plan/Sources.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>
#include <cmath>

using namespace plan;

namespace {

/// What rounding may change, in millimetres, and in directions of length 1.
constexpr double MostShift = 0.005, MostTurn = 2e-4;

/// Of the entries in projects.
enum EntryKind { Left, Held, Surface, Frame };

QJsonArray ToJson(const auto& values) {
    QJsonArray array;
    for (const double value : values) array.append(value);
    return array;
}

std::vector<double> FromJson(const QJsonValue& array) {
    std::vector<double> values;
    for (const QJsonValue& value : array.toArray()) values.push_back(value.toDouble());
    return values;
}

Source ReadEntry(const QJsonValue& entry) {
    // The numbers of EntryKind are stored in projects, so they must not change; a missing kind
    // reads as Left.
    const int kind = entry["kind"].toInt();
    // Stands in where the entry has no uses, as with designs for all implants: ToText leaves them
    // out there.
    const unsigned usual = kind == Held ? ForGuide : kind == Surface ? Place | Shape : 0;
    return {entry["item"].toString(),
            entry["name"].toString(),
            kind == Surface,
            static_cast<unsigned>(entry["uses"].toInt(int(usual))),
            {FromJson(entry["directions"]), FromJson(entry["lengths"]), entry["mesh"].toString()}};
}

}  // namespace

// Lists of different length are unlike. A mesh sum missing on either side isn't compared, so older
// projects don't look outdated.
bool Seen::IsLike(const Seen& now) const {
    const auto same = [](const std::vector<double>& a, const std::vector<double>& b, double most) {
        return std::ranges::equal(a, b, [most](double x, double y) { return std::abs(x - y) <= most; });
    };
    return same(directions, now.directions, MostTurn) && same(lengths, now.lengths, MostShift) &&
           (mesh == now.mesh || mesh.isEmpty() || now.mesh.isEmpty());
}

QString Sources::ToText() const {
    if (IsEmpty()) return {};
    QJsonArray list;
    for (const Source& one : of) {
        QJsonObject entry{{"name", one.name},
                          {"kind", one.isSurface ? Surface
                                   : one.uses    ? Held
                                                 : Left},
                          {"directions", ToJson(one.seen.directions)},
                          {"lengths", ToJson(one.seen.lengths)},
                          {"item", one.id}};
        if (!one.seen.mesh.isEmpty()) entry["mesh"] = one.seen.mesh;
        if (!all) entry["uses"] = int(one.uses);
        list.append(entry);
    }
    list.append(QJsonObject{{"kind", Frame}, {"directions", ToJson(planTransform)}});
    // The bare array is itself the mark of a design for all, as FromText reads it; other designs
    // are wrapped in an object.
    const QJsonDocument document = all ? QJsonDocument(list) : QJsonDocument(QJsonObject{{"of", list}});
    return QString::fromUtf8(document.toJson(QJsonDocument::Compact));
}

Sources Sources::FromText(const QString& text) {
    Sources sources;
    if (text.isEmpty()) return sources;
    const QJsonDocument document = QJsonDocument::fromJson(text.toUtf8());
    // Unreadable text is no array and has no list, so it gives empty sources.
    sources.all = document.isArray();
    for (const QJsonValue& entry : sources.all ? document.array() : document["of"].toArray()) {
        if (entry["kind"].toInt() != Frame) {
            sources.of.push_back(ReadEntry(entry));
        } else if (const auto values = FromJson(entry["directions"]); values.size() == 16) {
            std::ranges::copy(values, sources.planTransform.begin());
        }
    }
    return sources;
}

QStringList plan::Changes(const Sources& made, const std::vector<Item>& now) {
    std::vector<const Item*> fresh, found(made.of.size());
    for (const Item& item : now) fresh.push_back(&item);
    // One round: a source still without an item takes the first fresh one of its sort that fits.
    // Taken items leave fresh, so none serves two sources.
    const auto match = [&](const auto& is) {
        for (std::size_t i = 0; i < found.size(); ++i) {
            const Source& source = made.of[i];
            if (found[i]) continue;
            const auto item = std::ranges::find_if(
                fresh, [&](const Item* one) { return one->isSurface == source.isSurface && is(source, *one); });
            if (item == fresh.end()) continue;
            found[i] = *item;
            fresh.erase(item);
        }
    };
    const auto isLike = [](const Source& then, const Item& item) {
        // A left-out source has no uses to look by, so it is compared as for a guide.
        return then.seen.IsLike(item.see(then.uses ? then.uses : ForGuide));
    };
    const auto isCalled = [](const Source& then, const Item& item) { return then.name == item.name; };
    // Ids come first as the surest sign; older projects lack them.
    match([](const Source& then, const Item& item) { return !then.id.isEmpty() && then.id == item.id; });
    // Implants are called by their teeth, which get other numbers.
    match([&](const Source& then, const Item& item) {
        return then.isSurface ? isCalled(then, item) : isLike(then, item);
    });
    match([&](const Source& then, const Item& item) {
        return then.isSurface ? isLike(then, item) : isCalled(then, item);
    });

    QStringList changed;
    for (std::size_t i = 0; i < found.size(); ++i) {
        const Source& then = made.of[i];
        // Found sources must still look alike; lost ones count only if Needed, which the usual
        // uses of a surface don't include.
        if (then.uses && (found[i] ? !isLike(then, *found[i]) : (then.uses & Needed) != 0)) changed << then.name;
    }
    // What no source took is new, which matters only to a design for all implants.
    for (const Item* const item : fresh)
        if (made.all && !item->isSurface && !item->isElsewhere) changed << item->name;
    changed.removeDuplicates();
    return changed;
}
