/*
 * Tells which materials an abutment can be made of, from a table of known names and, where that
 * fails, from words in the implant's texts. The constructor fills the rows, Find serves the
 * lookups by name, and GetOffered builds on GetPredefinedMaterial and the coating column.
 */
#include "VexelCAD/io/implants/xAbutmentMaterials.h"

#include <QRegularExpression>

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"

namespace {

QString Plain(const QString& name) {
    // Applied to the table and to lookups alike, so "Ti Base" and "tibase" are the same key.
    return name.toLower().remove(' ');
}

bool HasWord(const QString& text, const char* word) {
    // The word must stand between spaces, underscores or the ends of the text, so "ti" isn't found
    // in "multi". It is put in as a pattern, and the brackets keep its alternatives together.
    return QRegularExpression(QString("(^|[\\s_]+)(%1)($|[\\s_]+)").arg(word),
                              QRegularExpression::CaseInsensitiveOption)
        .match(text)
        .hasMatch();
}

}  // namespace

xAbutmentMaterials::xAbutmentMaterials(const QStringList& folders) {
    for (const QStringList& row : ReadCatalogueTable("abutment_materials/abutment_materials.xcsv", folders)) {
        if (row.size() < 3) continue;
        const QString material = Plain(row[1]);
        // If a name occurs twice, its first row stays. A material that isn't recognized is kept as
        // None, with its coating.
        m_rows.try_emplace(Plain(row[0]), Row{material == "titanium"   ? TAbutmentMaterial::Titanium
                                              : material == "zirconia" ? TAbutmentMaterial::Zirconia
                                                                       : TAbutmentMaterial::None,
                                              Plain(row[2]) == "true"});
    }
}

const xAbutmentMaterials::Row* xAbutmentMaterials::Find(const QString& name) const {
    const auto row = m_rows.find(Plain(name));
    return row == m_rows.end() ? nullptr : &row->second;
}

TAbutmentMaterial xAbutmentMaterials::GetMaterial(const QString& name) const {
    const Row* const row = Find(name);
    return row ? row->material : TAbutmentMaterial::None;
}

// Empty means that the table doesn't have the name, which differs from a known name without
// coating.
std::optional<bool> xAbutmentMaterials::IsCoatingAvailable(const QString& name) const {
    const Row* const row = Find(name);
    return row ? std::optional(row->coating) : std::nullopt;
}

TAbutmentMaterial xAbutmentMaterials::GetPredefinedMaterial(const xImplantLibraryEntry& implant) const {
    // The table is asked for each text before words are guessed from, so a later text that it
    // knows beats an earlier "ti".
    for (const QString& name : implant.displayInformations)
        if (const auto known = GetMaterial(name); known != TAbutmentMaterial::None) return known;
    for (const QString& name : implant.displayInformations) {
        if (HasWord(name, "ti|ti[\\s_]*base")) return TAbutmentMaterial::Titanium;
        if (HasWord(name, "zr")) return TAbutmentMaterial::Zirconia;
    }
    return TAbutmentMaterial::None;
}

std::vector<TAbutmentMaterial> xAbutmentMaterials::GetOffered(const xImplantLibraryEntry& implant) const {
    const TAbutmentMaterial usual = GetPredefinedMaterial(implant);
    if (usual == TAbutmentMaterial::Zirconia) return {usual};
    if (usual != TAbutmentMaterial::Titanium) return {};
    // The first text that the table knows decides on the coating, even if a later one would allow
    // it. Titanium recognized just by a word is offered uncoated.
    for (const QString& name : implant.displayInformations)
        if (const auto coating = IsCoatingAvailable(name)) {
            if (*coating) return {usual, TAbutmentMaterial::CoatedTitanium};
            break;
        }
    return {usual};
}

QString GetAbutmentMaterialText(TAbutmentMaterial material) {
    switch (material) {
        case TAbutmentMaterial::Titanium:
            return "Titanium";
        case TAbutmentMaterial::CoatedTitanium:
            return "Titanium With Nitride Coating";
        case TAbutmentMaterial::Zirconia:
            return "Zirconia";
        default:
            return "N/A";
    }
}
