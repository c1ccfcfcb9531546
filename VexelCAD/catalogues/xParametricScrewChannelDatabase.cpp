/*
 * Loads screw channels from a catalogue table and finds the one for an implant by its compatible
 * id.
 */
#include "VexelCAD/catalogues/xParametricScrewChannelDatabase.h"

#include "VexelCAD/catalogues/xAnalogsDatabase.h"

xParametricScrewChannelDatabase::xParametricScrewChannelDatabase(const QStringList& folders) {
    for (const QStringList& row : ReadCatalogueTable("implant_params/implant_params.csv", folders)) {
        if (row.size() < 6) continue;
        const auto number = [&](int column) {
            bool isNumber = false;
            // Text that is no number becomes -1, which stands for missing.
            const float value = row[column].toFloat(&isNumber);
            return isNumber ? value : -1;
        };
        // Both lists grow together, so an index into the ids also fits the channels.
        m_ids << row[0];
        m_channels.push_back({number(1), number(2), number(3), number(4), static_cast<int>(number(5))});
    }
}

std::optional<xParametricScrewChannelDatabase::Channel> xParametricScrewChannelDatabase::Find(
    const xImplantLibraryEntry& implant) const {
    const int row = FindCompatibleId(implant, m_ids);
    if (row < 0) return {};
    const Channel& channel = m_channels[row];
    // H isn't checked, so it may be -1 in a result.
    if (channel.D <= 0 || channel.V < 0 || channel.L < 0 || channel.Type < 0) return {};
    return channel;
}
