/*
 * Supplies the points that map voxel values to opacity for one radiograph mode. A template file in
 * the local settings wins over the built-in points, which stand in when the file doesn't exist,
 * fails to load or holds no points.
 */
#include "VexelView/panorama/OpacityFunction.h"

#include <QFileInfo>

#include "VexelView/views/VolumeTemplate.h"
#include "foundation/log/tLog.h"
#include "foundation/settings/xIni.h"

/// From soft tissue to enamel, in the values of a calibrated scan.
static std::vector<CPROpacityPoint> Standard(TFilterMode mode) {
    switch (mode) {
        case TFilterMode::TMP1:
            return {{-500, 0}, {0, 0.3}, {600, 0.8}, {1500, 1}};
        case TFilterMode::TMP2:
            return {{250, 0}, {700, 1}};
        case TFilterMode::TMP3:
            return {{900, 0}, {1500, 1}};
        default:
            return {{150, 0}, {400, 0.6}, {1200, 1}};
    }
}

std::vector<CPROpacityPoint> LoadOpacityFunction(TFilterMode mode) {
    // Files are numbered from TMP1, so TMP1 itself reads CPR_Template_0.3dv.
    const int number = int(mode) - int(TFilterMode::TMP1);
    const QString path = LOCAL_SETTINGS_PATH + QStringLiteral("3D_Templates/CPR/CPR_Template_%1.3dv").arg(number);
    if (!QFileInfo::exists(path)) return Standard(mode);
    VolumeTemplate file;
    // Only a file that exists but can't be used is logged; having no template is an ordinary case.
    if (const auto loaded = file.Load(path); !loaded || file.Points.empty()) {
        tLog->writeStringToLog("Error Loading Pano template:" + path);
        return Standard(mode);
    }
    std::vector<CPROpacityPoint> points;
    for (const TVolumeOptionsPoint& p : file.Points) points.push_back({double(p.Intensity), p.Alpha});
    return points;
}
