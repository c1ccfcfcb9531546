/*
 * Derives stable UUIDs from names and fills them in where a catalogue has none that can be read.
 * Existing valid ones are left alone.
 */
#include "stllib/store/identity.h"

namespace stllib {

using namespace ssc::stlapi;

QUuid assetUuid(const QString& kind, const QString& manufacturer, const QString& line, const QString& name) {
    // This value and the order of the parts below must stay, or plans would no longer find items
    // by UUID.
    static const QUuid space("{4e0d6a3c-0f5b-5c1e-9a57-6d3b8f1f2a90}");
    // Case is ignored for the manufacturer only: "Acme" and "ACME" agree, while the lines "Pro"
    // and "PRO" differ.
    const QStringList parts = {kind, manufacturer.trimmed().toCaseFolded(), line.trimmed(), name.trimmed()};
    return QUuid::createUuidV5(space, parts.join('\n'));
}

void completeUuids(STLCatalogue& catalogue) {
    QHash<Id, QString> manufacturerNames;
    for (const auto& manufacturer : catalogue.manufacturers) manufacturerNames[manufacturer.id] = manufacturer.name;
    QHash<Id, STLBaseData> models;
    const auto complete = [&](const char* kind, auto& items) {
        for (STLExtendedData& item : items) {
            if (!QUuid::fromString(item.uuid.trimmed()).isNull()) continue;
            const STLBaseData line = models.value(item.pId);
            // The parent of an item is either a model, whose own parent is the manufacturer, or
            // the manufacturer himself.
            const QString manufacturer = manufacturerNames.value(models.contains(item.pId) ? line.pId : item.pId);
            item.uuid = assetUuid(kind, manufacturer, line.name, item.name).toString(QUuid::WithoutBraces);
        }
    };
    for (const auto& model : catalogue.implantModels) models[model.id] = model;
    complete("implant", catalogue.implants);
    // Cleared between the kinds, because an abutment's parent id might otherwise hit an implant
    // model with the same number.
    models.clear();
    for (const auto& model : catalogue.abutmentModels) models[model.id] = model;
    complete("abutment", catalogue.abutments);
    models.clear();
    complete("scan abutment", catalogue.scanAbuts);
    complete("secondary abutment", catalogue.secAbuts);
    complete("secondary scan abutment", catalogue.secScanAbuts);
    complete("sleeve", catalogue.sleeves);
    complete("extrusion", catalogue.extrusions);
    complete("pin", catalogue.pins);
}

}  // namespace stllib
