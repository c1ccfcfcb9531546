#pragma once

#include <QString>

/// What the CAD module is being used for. The numbers are stored in projects and decide the names of their files.
enum class TMode : int {
    CAD_UNKNOWN = 0,
    CAD_SURGICAL_GUIDE = 1,
    CAD_TRAY = 2,
    CAD_RECONSTRUCTION = 3,
    CAD_BONE_SEGMENTATION = 4,
    CAD_TOOTH_SEGMENTATION = 5,
    CAD_EDIT_STL = 6,
    CAD_MODEL = 7,
    CAD_CROSS_SECTION_LIBRARY = 8,
    CAD_EDIT_STL_ONLY = 9,
    CAD_CROWN_SEGMENTATION = 10,
    CAD_SANDBOX = 12,
    CAD_ARTICULATOR_LIBRARY = 14,
    CAD_MOVEMENT_MARKER_LIBRARY = 15,
    CAD_GEOMETRIC_PRIMITIVES_LIBRARY = 20,
    CAD_CUSTOM_OBJECTS_LIBRARY = 21,
    CAD_STL_MATCHING = 22,
    CAD_IP_SMILE_DESIGN = 23,
    CAD_IP_TEETH_SETUP = 24,
    CAD_PLUGINS = 25,
    CAD_IP_TESSALY_DECODING = 26,
    CAD_CUSTOM_VIEWS = 27,
    CAD_BONE_GRAFT = 29,
    CAD_BONE_GRID = 30,
    CAD_IP_TESSALY_DECODING_2 = 31,
    CAD_IP_TRY_IN_RX_GUIDE_ONLY = 32,
};

/// The mode's name in settings and logs, such as "CAD_MODEL"; "CAD_UNKNOWN" for one without a name.
QString GetModeName(TMode mode);
