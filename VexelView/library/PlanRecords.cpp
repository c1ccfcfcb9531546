/*
 * Turns records of the parts library into the info structures of the plan, meshes included. Load
 * takes the STL from the manager and, for implants and pins, has it moved to its middle. Implants,
 * pins and the parts on an implant fail with an error when their mesh cannot be had; sleeves and
 * models come back without one. plannedMesh and nameOf go the other way, from a TImplantInfo back
 * to the library.
 */
#include "VexelView/library/PlanRecords.h"

#include <QColor>
#include <QFile>

#include "VexelView/items/ItemMesh.h"
#include "foundation/paths/Paths.h"
#include "stllib/manager/STLLibraryManager.h"
#include "stllib/store/stl.h"

namespace library {

namespace {

// The hash is the one that the manager gives with the STL, so for a centred mesh it still belongs
// to the data before the shift; plannedMesh asks for the STL by it.
struct Loaded {
    ItemMeshPtr mesh;
    std::string sha256;
};

/// Implants and pins turn about their middle; the library counts from the platform.
Result<ItemMeshPtr> Centred(const QByteArray& stl) {
    auto triangles = stllib::readStl(stl);
    if (!triangles) return tl::unexpected(triangles.error());
    const QList<float> box = stllib::stlBoundingBox(*triangles);
    // Only the third axis shifts: a body from -10 to 2 has its middle at -4 and then runs from -6
    // to 6.
    const float middle = (box[4] + box[5]) / 2;
    for (stllib::StlTriangle& triangle : *triangles)
        for (stllib::StlPoint& point : triangle) point[2] -= middle;
    // ItemMesh is made from STL bytes, so the shifted triangles are written out again first.
    return ItemMesh::FromStl(stllib::writeStl(*triangles));
}

Result<Loaded> Load(STLLibraryManager& manager, const stllib::STLExtendedData& item, bool centred = false) {
    const auto taken = manager.takeMesh(item.uuid);
    if (!taken) return tl::unexpected(taken.error());
    const auto mesh = centred ? Centred(taken->stl) : ItemMesh::FromStl(taken->stl);
    if (!mesh) return tl::unexpected(mesh.error());
    return Loaded{*mesh, taken->sha256.toStdString()};
}

// plannedMesh and nameOf parse an implant's text back into a QUuid.
std::string Guid(const QUuid& uuid) {
    return uuid.toString(QUuid::WithoutBraces).toStdString();
}

Result<TAbutmentInfo> PartInfo(STLLibraryManager& manager, const stllib::STLExtendedData& item, const QString& maker) {
    // Not centred: these parts keep the library's own origin.
    const auto loaded = Load(manager, item);
    if (!loaded) return tl::unexpected(loaded.error());
    TAbutmentInfo info;
    info.manufacturerName = maker.toStdString();
    info.name = item.name.toStdString();
    info.guid = info.fileName = Guid(item.uuid);
    info.sellingCode = item.sellingCode.toStdString();
    info.color = item.color;
    info.connectionHeight = item.connectorHeight;
    info.mesh = loaded->mesh;
    return info;
}

/// The clinic's own color, out of lines such as "maker;line;implant;4.0-10;255,128,0;". An empty field fits all
/// implants; the line with the most others counts.
std::optional<int> OwnColor(const TImplantInfo& info) {
    QFile file(HOMEDIR + "/implantcolor.txt");
    if (!file.open(QFile::ReadOnly | QFile::Text)) return {};
    std::optional<int> color;
    // Starting from -1 lets a line that names nothing, with a count of 0, still win over no line
    // at all.
    for (int best = -1; !file.atEnd();) {
        const QStringList fields = QString::fromUtf8(file.readLine()).split(';');
        // The example line has six fields, as its last semicolon leaves an empty one; without it
        // the line is skipped.
        if (fields.size() < 6) continue;
        // Of "4.0-10" only the 4.0 counts, within a small tolerance; the length is not compared.
        const bool fits[]{fields[0] == QString::fromStdString(info.manufacturerName),
                          fields[1] == QString::fromStdString(info.modelName),
                          fields[2] == QString::fromStdString(info.entryName),
                          std::abs(fields[3].section('-', 0, 0).toDouble() - info.diameter) < 1e-5};
        int named = 0;
        bool all = true;
        for (int i = 0; i < 4; ++i) {
            if (fields[i].isEmpty()) continue;
            ++named;
            all &= fits[i];
        }
        const QStringList parts = fields[4].split(',');
        // Needs more named fields than the best so far, so of equal lines the first one counts.
        if (!all || named <= best || parts.size() < 3) continue;
        const QColor own(parts[0].toInt(), parts[1].toInt(), parts[2].toInt());
        // Parts outside 0 to 255 make the color invalid; the line is then passed over and best
        // stays, so a less exact line can still count.
        if (own.isValid()) best = named, color = int(own.rgb());
    }
    return color;
}

}  // namespace

Result<TImplantInfo> implantInfo(STLLibraryManager& manager, const stllib::ImplantTree& tree, const QString& name) {
    const stllib::STLImplant& implant = tree.implant;
    const auto loaded = Load(manager, implant, true);
    // Keeps the kind of the error but replaces its text.
    if (!loaded)
        return Fail(loaded.error().kind,
                    "Unable to resolve STL payload for the selected implant. Please re-import the "
                    "local library and try again.");
    TImplantInfo info;
    info.name = name.toStdString();
    info.manufacturerName = tree.manufacturer.name.toStdString();
    info.modelName = tree.model.name.toStdString();
    info.entryName = implant.name.toStdString();
    info.guid = info.fileName = Guid(implant.uuid);
    info.fileSha = loaded->sha256;
    info.sellingCode = implant.sellingCode.toStdString();
    info.connectorHeight = implant.connectorHeight;
    info.connectionSides = implant.connectionSides;
    info.nonSymmetric = implant.nonSymmetric;
    info.diameter = implant.diameter;
    info.length = implant.length;
    // Falls back on the name when either measure is missing. Has to come before OwnColor, which
    // compares the diameter.
    if (info.diameter <= 0 || info.length <= 0) getDiameterAndLength(info.entryName, info.diameter, info.length);
    info.color = OwnColor(info).value_or(implant.color);
    info.mesh = loaded->mesh;
    return info;
}

Result<TItem3DCollection::PartInfos> partInfos(STLLibraryManager& manager, const stllib::ImplantChoice& choice) {
    TItem3DCollection::PartInfos parts;
    Status status;
    // One maker for all parts: the abutment's, or the implant's when there is no abutment.
    const QString maker = choice.abutment ? choice.abutment->manufacturer.name : choice.implant.manufacturer.name;
    const auto add = [&](TObjectType type, const stllib::STLExtendedData* item) {
        // After the first failure the remaining parts are skipped, so the error returned is the
        // first one.
        if (!item || !status) return;
        auto info = PartInfo(manager, *item, maker);
        if (info)
            parts[type] = std::move(*info);
        else
            status = tl::unexpected(info.error());
    };
    const auto at = [](const auto& part) { return part ? &*part : nullptr; };
    add(_ABUTMENT_OBJECT, choice.abutment ? &choice.abutment->abutment : nullptr);
    add(_PRIMARY_SCAN_ABUTMENT_OBJECT, at(choice.scanAbutment));
    add(_SECONDARY_ABUTMENT_OBJECT, at(choice.secondaryAbutment));
    add(_SECONDARY_SCAN_ABUTMENT_OBJECT, at(choice.secondaryScanAbutment));
    // Checked before the abutment's entry is used below, which is then sure to be filled.
    if (!status) return tl::unexpected(status.error());
    if (choice.abutment) {
        TAbutmentInfo& abutment = parts[_ABUTMENT_OBJECT];
        abutment.modelName = choice.abutment->model.name.toStdString();
        abutment.angle = choice.abutment->abutment.angle;
        abutment.rotationZ = choice.abutment->abutment.rotationZ;
    }
    return parts;
}

Result<TPinInfo> pinInfo(STLLibraryManager& manager, const stllib::STLPin& pin) {
    const auto loaded = Load(manager, pin, true);
    if (!loaded) return tl::unexpected(loaded.error());
    TPinInfo info;
    info.name = info.model = pin.name.toStdString();
    info.stlFile = info.fileName = Guid(pin.uuid);
    // A color of 0 leaves the default of TPinInfo.
    if (pin.color != 0) info.color = pin.color;
    info.diameter = pin.diameter;
    info.length = pin.length;
    info.mesh = loaded->mesh;
    return info;
}

TSleeveInfo sleeveInfo(STLLibraryManager& manager, const stllib::STLSleeve& sleeve) {
    TSleeveInfo info;
    info.name = (sleeve.originalName.isEmpty() ? sleeve.name : sleeve.originalName).toStdString();
    info.manufacturer = sleeve.manufacturerName.toStdString();
    info.model = sleeve.modelName.toStdString();
    info.sellingCode = sleeve.sellingCode.toStdString();
    info.implantSleeve = sleeve.isGuideSleeve;
    info.dExternal = sleeve.externalDiameter;
    info.dInternal = sleeve.internalDiameter;
    info.dHexagon = sleeve.lipDiameter;
    info.lSleeve = sleeve.sleeveLength;
    info.lLip = sleeve.lipHeight;
    info.lCut = sleeve.cutSize;
    info.distanceFromImplant = info.originalDistanceFromImplant = sleeve.height;
    info.reductionSystemSize = sleeve.reductionSystem;
    info.cylinderShape = sleeve.cylinderHexagon;
    info.customSupport = sleeve.customSleeveSupport;
    info.rotationAll = sleeve.rotationAll;
    info.rotationCut = sleeve.rotationCut;
    info.drillSizes = sleeve.drillLengthSizes.toStdString();
    // A null id gives an empty string instead of a row of zeros.
    info.stlFileGuid = sleeve.uuid.isNull() ? std::string() : Guid(sleeve.uuid);
    info.stlNegativeFileGuid = sleeve.stlNegativeFileGuid.toStdString();
    info.lockDistance = sleeve.lockSleeveDistance;
    // A missing mesh is no error here; the sizes from the record are still returned.
    if (const auto loaded = Load(manager, sleeve)) info.mesh = loaded->mesh;
    // Runs once the record's sizes and the mesh are in place; SizesOfLine asks HasSizes only after
    // it.
    info.Measure();
    if (const auto taken = manager.takeMesh(QUuid::fromString(sleeve.stlNegativeFileGuid)))
        info.negativeMesh = ItemMesh::FromStl(taken->stl).value_or(nullptr);
    return info;
}

TModelInfo modelInfo(const stllib::STLExtrusion& analog) {
    TModelInfo info;
    info.name = (analog.referenceName.isEmpty() ? analog.name : analog.referenceName).toStdString();
    info.supportLength = analog.supportLength;
    info.d1 = analog.d1;
    info.d2 = analog.d2;
    info.l1 = analog.l1;
    info.l2 = analog.l2;
    info.supportR = analog.supportRadius;
    info.cutSize = analog.cutSize;
    info.bottomExtrusionR = analog.bottomRadius;
    info.baseLength = analog.baseLength;
    info.rotationCut = analog.rotationCut;
    info.stlFileGuid = analog.uuid.isNull() ? std::string() : Guid(analog.uuid);
    return info;
}

TModelInfo modelInfo(STLLibraryManager& manager, const stllib::STLExtrusion& analog) {
    TModelInfo info = modelInfo(analog);
    // A failed load leaves the measures from the record usable.
    if (const auto loaded = Load(manager, analog)) info.mesh = loaded->mesh;
    return info;
}

ItemMeshPtr plannedMesh(STLLibraryManager& manager, const TImplantInfo& info) {
    const auto stl =
        manager.planMesh(QUuid::fromString(QString::fromStdString(info.guid)), QString::fromStdString(info.fileSha));
    // Centred as in implantInfo, so that both meshes of an implant have the same origin. When no
    // STL is found the default Result holds a null pointer, so each way of failing ends in null.
    const auto mesh = stl ? Centred(stl->stl) : Result<ItemMeshPtr>();
    return mesh ? *mesh : nullptr;
}

// Gives the id together with the three names that implantInfo stored.
stllib::ImplantName nameOf(const TImplantInfo& info) {
    return {QUuid::fromString(QString::fromStdString(info.guid)), QString::fromStdString(info.manufacturerName),
            QString::fromStdString(info.modelName), QString::fromStdString(info.entryName)};
}

}  // namespace library
