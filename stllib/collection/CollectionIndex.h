/*
 * Provides the lookup tables that spare the collection a search through its lists. They hold
 * positions and not pointers, so they stay right when the collection is moved, but go stale once a
 * list is reordered or loses a record. Tables by parent give several positions for one key; those
 * by id, UUID or name give one.
 */
#pragma once

#include <QHash>
#include <QString>
#include <QUuid>
#include <cstddef>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace stllib {

// Equal keys must have equal hashes. QStringLowerEqual takes "Generic" and "GENERIC" for the same
// key, so the text is lowered before it is hashed. Change the two together.
struct QStringLowerHash {
    std::size_t operator()(const QString& text) const noexcept { return qHash(text.toLower()); }
};
struct QStringLowerEqual {
    bool operator()(const QString& a, const QString& b) const noexcept {
        return a.compare(b, Qt::CaseInsensitive) == 0;
    }
};
struct QUuidHash {
    std::size_t operator()(const QUuid& uuid) const noexcept { return qHash(uuid); }
};

/// From ids, UUIDs, names and parents to positions in the collection's lists.
struct CollectionIndex {
    using Positions = std::vector<std::size_t>;
    using ById = std::unordered_map<quint64, std::size_t>;
    using ByParent = std::unordered_map<quint64, Positions>;
    using ByName = std::unordered_map<QString, std::size_t, QStringLowerHash, QStringLowerEqual>;
    using ByUuid = std::unordered_map<QUuid, std::size_t, QUuidHash>;

    ById manufacturerById;
    ByName manufacturerByName;
    ById implantModelById;
    // The key is the id of the manufacturer, not of a model.
    ByParent implantModelsByManufacturer;
    ById implantById;
    ByUuid implantByUuid;
    ByParent implantsByModel;
    ById abutmentModelById;
    ByParent abutmentModelsByManufacturer;
    ById abutmentById;
    ByParent abutmentsByModel;
    ById scanAbutmentById, secondaryAbutmentById, secondaryScanAbutmentById;
    ById sleeveById;
    ByName sleeveByName;
    /// By the name that implants and pins refer to, without blanks around it; several sleeves may share one.
    std::unordered_map<QString, Positions, QStringLowerHash, QStringLowerEqual> sleevesByReference;
    ByParent sleevesByModel;
    ById implantExtrusionById;
    ByName implantExtrusionByName;
    ById pinExtrusionById;
    ByName pinExtrusionByName;
    ById pinModelById;
    ByParent pinModelsByManufacturer;
    ById pinById;
    ByUuid pinByUuid;
    ByParent pinsByModel;
    // These sets tell only whether an id is in them; its position has to come from
    // manufacturerById.
    std::unordered_set<quint64> implantManufacturerIds;
    std::unordered_set<quint64> abutmentManufacturerIds;
};

}  // namespace stllib
