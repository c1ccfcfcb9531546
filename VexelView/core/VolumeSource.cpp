/*
 * Builds the volume settings from integer keys and hands the window and bone reads the struct's
 * own initial values, so that these defaults stand in the header alone.
 */
#include "VexelView/core/VolumeSource.h"

#include "foundation/settings/xIni.h"

VolumeSettings VolumeSettings::Read() {
    const VolumeSettings standard;
    VolumeSettings settings;
    settings.BoneHU = ReadIntegerSetting({}, "BoneHU", standard.BoneHU);
    settings.OverrideDefaultWL = ReadIntegerSetting({}, "Override_DefaultWL", standard.OverrideDefaultWL);
    settings.DefaultWW = ReadIntegerSetting({}, "DefaultWW", standard.DefaultWW);
    settings.DefaultWL = ReadIntegerSetting({}, "DefaultWL", standard.DefaultWL);
    // Just 1 switches this on; the next flag takes anything but 0.
    settings.IgnoreXYPatientCoords = ReadIntegerSetting({}, "Ignore_XY_PatientCoords", 0) == 1;
    settings.OpenedFromProject = ReadIntegerSetting({}, "Opened_From_Project", 0) != 0;
    return settings;
}
