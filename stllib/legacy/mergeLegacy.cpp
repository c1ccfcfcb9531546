/*
 * Converts sleeves and models between the older records and the collection's, and adds those of an
 * older installation to a collection. mergeLegacySleevesAndModels reads both databases, then
 * AddSleeves and AddExtrusions convert each record, drop names that the collection already had and
 * derive ids from kind and name. Sleeves are also grouped under a parent model for each
 * manufacturer, while extrusions have no parent set.
 */
#include "stllib/legacy/mergeLegacy.h"

#include <QFileInfo>
#include <QSet>

#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/legacy/TModelDb.h"
#include "stllib/legacy/TSleeveDb.h"
#include "stllib/legacy/rounded.h"
#include "stllib/store/merge.h"

namespace stllib::legacy {

// Both names come from the bare model; the full "manufacturer__model" goes to originalName, by
// which AddSleeves compares.
STLSleeve convertSleeve(const TSleeveInfo& in) {
    STLSleeve out;
    out.name = out.modelName = QString::fromStdString(in.model);
    out.originalName = QString::fromStdString(in.originalName);
    out.manufacturerName = QString::fromStdString(in.manufacturer);
    out.sellingCode = QString::fromStdString(in.sellingCode);
    out.type = in.isImplant ? 1 : 0;
    out.isGuideSleeve = in.isImplant;
    out.externalDiameter = Rounded(in.dExternal);
    out.internalDiameter = Rounded(in.dInternal);
    out.lipDiameter = Rounded(in.dHexagon);
    out.sleeveLength = Rounded(in.lSleeve);
    out.lipHeight = Rounded(in.lLip);
    out.cutSize = Rounded(in.lCut);
    out.height = Rounded(in.distanceFromImplant);
    out.reductionSystem = Rounded(in.reductionSystemSize);
    out.cylinderHexagon = in.cylinderShape;
    out.doubleCut = in.doubleCut;
    out.rotationAll = Rounded(in.rotationAll);
    out.rotationCut = Rounded(in.rotationCut);
    out.drillLengthSizes = QString::fromStdString(in.drillSizes);
    // The text is kept beside the parsed UUID because the way back uses it. Text that isn't a GUID
    // gives a null `uuid` but still survives the round trip.
    out.uuidText = QString::fromStdString(in.stlFileGuid);
    out.uuid = QUuid::fromString(out.uuidText);
    out.stlNegativeFileGuid = QString::fromStdString(in.stlNegativeFileGuid);
    out.lockSleeveDistance = in.lockDistance;
    out.customSleeveSupport = in.customSleeveSupport;
    return out;
}

// referencedSleeve, originalDistanceFromImplant and connectionIndex aren't carried over in either
// direction, so they come out as true, -1 and 0. Numbers are passed on as they are, having been
// rounded on the way in if they came from convertSleeve.
TSleeveInfo convertToSleeveInfo(const STLSleeve& in) {
    TSleeveInfo out;
    // A sleeve without an original or model name of its own falls back to `name`, here and for the
    // model below.
    out.originalName = (in.originalName.isEmpty() ? in.name : in.originalName).toStdString();
    out.manufacturer = in.manufacturerName.toStdString();
    out.model = (in.modelName.isEmpty() ? in.name : in.modelName).toStdString();
    out.sellingCode = in.sellingCode.toStdString();
    out.isImplant = in.isGuideSleeve;
    out.dExternal = in.externalDiameter;
    out.dInternal = in.internalDiameter;
    out.dHexagon = in.lipDiameter;
    out.lSleeve = in.sleeveLength;
    out.lLip = in.lipHeight;
    out.lCut = in.cutSize;
    out.distanceFromImplant = in.height;
    out.reductionSystemSize = in.reductionSystem;
    out.cylinderShape = in.cylinderHexagon;
    out.doubleCut = in.doubleCut;
    out.rotationAll = in.rotationAll;
    out.rotationCut = in.rotationCut;
    out.drillSizes = in.drillLengthSizes.toStdString();
    out.stlFileGuid = in.uuidText.toStdString();
    out.stlNegativeFileGuid = in.stlNegativeFileGuid.toStdString();
    out.lockDistance = in.lockSleeveDistance;
    out.customSleeveSupport = in.customSleeveSupport;
    return out;
}

// Sets both names alike, which AddExtrusions relies on when it compares one with the other.
STLExtrusion convertExtrusion(const TModelInfo& in) {
    STLExtrusion out;
    out.name = out.referenceName = QString::fromStdString(in.name);
    out.supportLength = Rounded(in.supportLength);
    out.d1 = Rounded(in.d1);
    out.d2 = Rounded(in.d2);
    out.l1 = Rounded(in.l1);
    out.l2 = Rounded(in.l2);
    out.supportRadius = Rounded(in.supportR);
    out.cutSize = Rounded(in.cutSize);
    out.bottomRadius = Rounded(in.bottomExtrusionR);
    out.baseLength = Rounded(in.baseLength);
    out.rotationCut = Rounded(in.rotationCut);
    out.uuidText = QString::fromStdString(in.stlFileGuid);
    out.uuid = QUuid::fromString(out.uuidText);
    return out;
}

TModelInfo convertToModelInfo(const STLExtrusion& in) {
    // Filled by position, so the order must follow the members of TModelInfo. Most are doubles,
    // and swapping two of them would still compile.
    return {(in.referenceName.isEmpty() ? in.name : in.referenceName).toStdString(),
            in.supportLength,
            in.d1,
            in.d2,
            in.l1,
            in.l2,
            in.supportRadius,
            in.cutSize,
            in.bottomRadius,
            in.baseLength,
            in.rotationCut,
            in.uuidText.toStdString()};
}

namespace {

/// Ids from names, so that they meet no other record's and stay the same.
quint64 IdOf(const char* kind, const QString& name) {
    // The kind is hashed along with the name, so a sleeve and a pin sleeve that are both called
    // "A__B" get different ids.
    return static_cast<quint64>(impl::store::stableHash64(QByteArray(kind) + '\n' + name.toUtf8()));
}

// `models` must be one of the collection's own two lists, as its address decides the kind of the
// parent's id.
void AddSleeves(STLLibraryCollection& out, const SleeveMap& sleeves, std::vector<STLBaseData>& models) {
    QSet<QString> known;
    // Covers sleeves of both kinds, so in the second call a pin sleeve is also dropped if a guide
    // sleeve has its name. Case is folded: "ACME__S1" matches "Acme__s1".
    for (const STLSleeve& sleeve : out.sleeves) known.insert(sleeve.originalName.toCaseFolded());
    for (const auto& [manufacturer, list] : sleeves) {
        STLBaseData model;
        model.name = manufacturer;
        model.id = IdOf(&models == &out.pinSleeveModels ? "pin sleeves" : "sleeves", manufacturer);
        // Remembered to see whether this manufacturer adds anything. If all its sleeves were
        // known, no empty model is left behind.
        const std::size_t before = out.sleeves.size();
        for (const TSleeveInfo& info : list) {
            STLSleeve sleeve = convertSleeve(info);
            if (known.contains(sleeve.originalName.toCaseFolded())) continue;
            sleeve.id = IdOf(info.isImplant ? "sleeve" : "pin sleeve", sleeve.originalName);
            sleeve.pId = model.id;
            out.sleeves.push_back(std::move(sleeve));
        }
        if (out.sleeves.size() > before) models.push_back(model);
    }
}

void AddExtrusions(std::vector<STLExtrusion>& out, const std::vector<TModelInfo>& models, int modelType) {
    QSet<QString> known;
    // Compares only within the given list, so an implant's and a pin's extrusion may share a name;
    // the kind in the id keeps them apart.
    for (const STLExtrusion& extrusion : out) known.insert(extrusion.referenceName.toCaseFolded());
    for (const TModelInfo& model : models) {
        STLExtrusion extrusion = convertExtrusion(model);
        if (known.contains(extrusion.name.toCaseFolded())) continue;
        extrusion.id = IdOf(modelType ? "extrusion" : "pin extrusion", extrusion.name);
        // 1 marks an implant's extrusion and 0 a pin's, the same split that chooses the kind
        // above.
        extrusion.jsonData.insert(QStringLiteral("modelType"), modelType);
        out.push_back(std::move(extrusion));
    }
}

}  // namespace

void mergeLegacySleevesAndModels(STLLibraryCollection& collection, const QString& folder) {
    // Without the folder the collection stays as it is.
    if (!QFileInfo::exists(folder)) return;
    // One folder serves for both arguments: only the records are used here, and no mesh is asked
    // for.
    const TSleeveDb sleeves(folder, folder);
    AddSleeves(collection, sleeves.getImplantSleeves(), collection.implantSleeveModels);
    AddSleeves(collection, sleeves.getPinSleeves(), collection.pinSleeveModels);
    const TModelDb models(folder);
    AddExtrusions(collection.implantExtrusions, models.implantModels, 1);
    AddExtrusions(collection.pinExtrusions, models.pinModels, 0);
}

}  // namespace stllib::legacy
