/*
 * Loads production centres and their materials from JSON and looks materials up by the ids of
 * both. LoadDatabase takes the first folder that has the file, builds each centre with its sorted
 * materials and then sorts the centres. Until it has run the list is empty, and each further run
 * starts again from nothing.
 */
#include "VexelCAD/catalogues/xProductionCenterDatabase.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>

namespace {

using Limit = TProductionCenterMaterial::Limit;

void ReadLimit(const QJsonObject& values, const char* name, Limit& limit) {
    const QJsonArray range = values[QString(name) + "Range"].toArray();
    // A range that isn't a pair leaves the limits that the material starts with.
    if (range.size() == 2) {
        limit.least = static_cast<float>(range[0].toDouble());
        limit.most = static_cast<float>(range[1].toDouble());
    }
    // The range has to be read first, as the default is brought into it: 0.2 in a range of 0 to
    // 0.1 becomes 0.1. Without a stored default the present one is used and fitted in the same
    // way.
    limit.usual = limit.Clamped(static_cast<float>(values[QString(name) + "Default"].toDouble(limit.usual)));
}

TProductionCenterMaterial ReadMaterial(const QJsonObject& from, const xProductionCenterDatabase::Center& center) {
    TProductionCenterMaterial material;
    material.ProductionCenterId = center.Id;
    material.ProductionCenterName = center.DisplayString;
    material.MaterialId = from["id"].toInt(-1);
    material.MaterialName = from["name"].toString();
    material.MaterialType = from["materialType"].toString();
    // Colours come as a single value, a list or both. The single one goes first and is therefore
    // the one selected below.
    if (const QString color = from["color"].toString(); !color.isEmpty()) material.MaterialColors << color;
    for (const auto& color : from["colors"].toArray()) material.MaterialColors << color.toString();
    if (!material.MaterialColors.isEmpty()) material.SelectedMaterialColor = 0;
    const QJsonObject gap = from["gap"].toObject(), border = from["border"].toObject();
    ReadLimit(gap, "cementAreaOffset", material.Gap);
    ReadLimit(gap, "sealingAreaOffset", material.NoCementGapOffset);
    ReadLimit(border, "horizontal", material.Horizontal);
    ReadLimit(border, "angle", material.Angle);
    ReadLimit(border, "angled", material.Angled);
    ReadLimit(border, "vertical", material.Vertical);
    ReadLimit(from["minimalThickness"].toObject(), "minimalThickness", material.MinimalThickness);
    for (const auto& design : from["reconstructionDesigns"].toArray())
        material.AllowedReconstructionDesigns.push_back(static_cast<int>(design.toDouble(-1)));
    return material;
}

bool IsBefore(const QString& a, const QString& b) {
    return QString::compare(a, b, Qt::CaseInsensitive) < 0;
}

}  // namespace

Status xProductionCenterDatabase::LoadDatabase(const QStringList& folders) {
    // Emptied before anything can fail, so after a failure there are no centres, not the earlier
    // ones.
    m_centers.clear();
    for (const QString& folder : folders) {
        QFile file(folder + "/productionCenterMaterials.json");
        // Just a missing file leads on to the next folder. One that can't be read or is damaged
        // ends the search with a failure, and folders after the first file found aren't looked at.
        if (!file.exists()) continue;
        if (!file.open(QFile::ReadOnly))
            return Fail(Failure::Kind::Io, file.fileName().toStdString() + " can't be read.");
        const QJsonDocument document = QJsonDocument::fromJson(file.readAll());
        if (!document.isArray()) return Fail(Failure::Kind::BadFile, file.fileName().toStdString() + " is damaged.");
        for (const auto& one : document.array()) {
            const QJsonObject from = one.toObject();
            Center center{from["id"].toInt(-1), from["displayString"].toString(), {}};
            // Materials that don't count as chosen after reading are dropped, while their centre
            // stays, even with none left.
            for (const auto& material : from["materials"].toArray())
                if (auto read = ReadMaterial(material.toObject(), center); read.IsChosen())
                    center.Materials.push_back(std::move(read));
            // Names that differ just in case are equal here and keep their order from the file.
            std::ranges::stable_sort(center.Materials, IsBefore, &TProductionCenterMaterial::MaterialName);
            m_centers.push_back(std::move(center));
        }
        std::ranges::stable_sort(m_centers, IsBefore, &Center::DisplayString);
        return {};
    }
    // No file in any folder is no failure; the list is simply empty.
    return {};
}

const TProductionCenterMaterial* xProductionCenterDatabase::GetProductionCenterMaterial(int center,
                                                                                        int material) const {
    // With repeated ids the first match in sorted order is returned. The pointer leads into the
    // list, so it holds until the next LoadDatabase.
    for (const Center& one : m_centers)
        for (const TProductionCenterMaterial& made : one.Materials)
            if (one.Id == center && made.MaterialId == material) return &made;
    return nullptr;
}
