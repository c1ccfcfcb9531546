/*
 * Turns an object type into a fixed English word, using one switch and no translation.
 */
#include "VexelView/scene/ObjectTypes.h"

QString TypeToString(TObjectType type) {
    switch (type) {
        case _ANNOTATION_OBJECT:
            return "Annotation";
        case _DISTANCE_OBJECT:
            return "Distance";
        case _ANGLE_OBJECT:
            return "Angle";
        case _ROI_OBJECT:
            return "ROI";
        case _NERVE_OBJECT:
            return "Nerve";
        case _IMPLANT_OBJECT:
            return "Implant";
        case _LEFT_NERVE_OBJECT:
            return "Left Nerve";
        case _RIGHT_NERVE_OBJECT:
            return "Right Nerve";
        case _TOOTH_MARKER_OBJECT:
            return "Tooth marker";
        case _TEETH_MODEL_OBJECT:
            return "Teeth Model";
        case _PROSTHESIS_OBJECT:
            return "Prosthesis";
        case _PIN_OBJECT:
            return "Pin";
        case _TOOTH_OBJECT:
            return "Tooth";
        case _STL_OBJECT:
            return "STL";
        // Types without a case of their own, such as the panoramic curve and the sculpting object,
        // share this word, so the text can't be used to tell types apart or to find a type again.
        default:
            return "Object";
    }
}
