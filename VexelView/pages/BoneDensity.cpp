/*
 * Lays density sectors around an implant and gets statistics or tables from them. Around sets the
 * sectors up from the settings and the implant's place, and both Measure and Export build on it.
 * Measure remembers its last result for each implant, while Export sets up new sectors for every
 * table.
 */
#include "VexelView/pages/BoneDensity.h"

#include <QDir>
#include <QFileInfo>

#include "VexelView/core/TRawData.h"
#include "VexelView/measure/xMeasurementsTool.h"
#include "VexelView/pages/TBoneDensityDialog.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

bool BoneDensity::IsShown() const {
    const auto* const measuring = dynamic_cast<const xMeasurementsTool*>(m_form.Tools.MeasurementsTool());
    return measuring && measuring->IsBoneDensityShown();
}

TDensitySectors BoneDensity::Around(const TImplant& implant) const {
    const TRawData& volume = *m_form.Volume();
    TDensitySectors sectors(volume);
    sectors.InitArray(ReadIntegerSetting("BoneDensity", "sectorSizeZ", 20),
                      ReadIntegerSetting("BoneDensity", "sectorSizeR", 5),
                      ReadIntegerSetting("BoneDensity", "sectorSizeA", 36));
    VolumePoint bottom, top;
    implant.GetRotatePoints(bottom, top, false);
    const VolumeVector way = top - bottom;
    // The sectors are centred halfway between the implant's two ends and reach over its whole
    // length. Their radius is half the diameter, turned from millimetres into volume units: 2 mm
    // for an implant of 4.
    sectors.Set3DPosition(bottom + way * 0.5, views::Unit(way), implant.Pose().Up, views::Length(way),
                          volume.ConvertScalar_mm_3D({implant.Diameter() / 2}).units);
    return sectors;
}

IxBoneDensity::Statistic BoneDensity::Measure(const TImplant& implant) {
    const double thickness = ReadFloatSetting("BoneDensity", "thickness", 2);
    // A new implant gets an empty entry here, whose diameter of 0 can't match a real one, so the
    // first call measures. Later calls measure again only after a change of pose, diameter or
    // thickness.
    Known& known = m_known[&implant];
    if (known.Pose != implant.Pose() || known.Diameter != implant.Diameter() || known.Thickness != thickness) {
        TDensitySectors sectors = Around(implant);
        sectors.UpdateAllSectors();
        const TDensitySectors::Statistic found = sectors.GetBoneDensityStatistic();
        known = {implant.Pose(), implant.Diameter(), thickness, {found.Mean, found.Deviation}};
    }
    return known.Found;
}

void BoneDensity::ShowDialog() {
    TBoneDensityDialog(m_form, *this).exec();
}

Status BoneDensity::Export(const QString& file) const {
    const QFileInfo chosen(file);
    // The first table that can't be written ends the export; those written before it stay.
    for (const TObject3D* const item : m_form.Item3DCollection->AllItems()) {
        const auto* const implant = dynamic_cast<const TImplant*>(item);
        if (!implant || implant->IsDeleted()) continue;
        const QString name = chosen.baseName() + "_" + implant->GetName() + ".csv";
        if (const Status written = Around(*implant).ExportBoneDensity(chosen.dir().filePath(name)); !written)
            return written;
    }
    return {};
}
