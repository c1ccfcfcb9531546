/*
 * Turns a mode into a fixed text by a plain switch that keeps no state.
 */
#include "VexelCAD/io/project/TMode.h"

QString GetModeName(TMode mode) {
    switch (mode) {
        case TMode::CAD_SURGICAL_GUIDE:
            return "CAD_SURGICAL_GUIDE";
        case TMode::CAD_TRAY:
            return "CAD_TRAY";
        case TMode::CAD_RECONSTRUCTION:
            return "CAD_RECONSTRUCTION";
        case TMode::CAD_BONE_SEGMENTATION:
            return "CAD_BONE_SEGMENTATION";
        case TMode::CAD_TOOTH_SEGMENTATION:
            return "CAD_TOOTH_SEGMENTATION";
        case TMode::CAD_EDIT_STL:
            return "CAD_EDIT_STL";
        case TMode::CAD_MODEL:
            return "CAD_MODEL";
        case TMode::CAD_EDIT_STL_ONLY:
            return "CAD_EDIT_STL_ONLY";
        case TMode::CAD_CROWN_SEGMENTATION:
            return "CAD_CROWN_SEGMENTATION";
        case TMode::CAD_SANDBOX:
            return "CAD_SANDBOX";
        case TMode::CAD_STL_MATCHING:
            return "CAD_STL_MATCHING";
        case TMode::CAD_IP_SMILE_DESIGN:
            return "CAD_IP_SMILE_DESIGN";
        case TMode::CAD_IP_TEETH_SETUP:
            return "CAD_IP_TEETH_SETUP";
        case TMode::CAD_PLUGINS:
            return "CAD_PLUGINS";
        // Both modes give one name, so a name can't always be turned back into its number: 26 and
        // 31 both read CAD_IP_TESSALY_DECODING.
        case TMode::CAD_IP_TESSALY_DECODING:
        case TMode::CAD_IP_TESSALY_DECODING_2:
            return "CAD_IP_TESSALY_DECODING";
        case TMode::CAD_BONE_GRAFT:
            return "CAD_BONE_GRAFT";
        case TMode::CAD_BONE_GRID:
            return "CAD_BONE_GRID";
        case TMode::CAD_IP_TRY_IN_RX_GUIDE_ONLY:
            return "CAD_IP_TRY_IN_RX_GUIDE_ONLY";
        // Takes the modes without a case above, such as CAD_CUSTOM_VIEWS and the library modes, as
        // well as numbers outside the enum, which a cast can produce. A mode added to the enum
        // gets CAD_UNKNOWN until it has a case here.
        default:
            return "CAD_UNKNOWN";
    }
}
