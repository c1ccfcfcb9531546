#pragma once

#include <array>

/// What an object is in the design. Projects store the numbers.
enum class TCADObjectType : int {
    Model = 0,
    ModelAntagonist = 1,
    Crown = 2,
    Generic = 13,
    Guide = 27,
    GuideCreated = 29,
    ProsthesisGuide = 31,
    ProsthesisGuideCreated = 32,
    FaceScan = 93,
    Picture = 127,
    FrontPicture = 184,
    TopPicture = 185,
    LeftPicture = 186,
    RightPicture = 187,
    FaceScan2 = 189,
};

inline bool IsPicture(TCADObjectType type) {
    return type == TCADObjectType::Picture ||
           (type >= TCADObjectType::FrontPicture && type <= TCADObjectType::RightPicture);
}

struct ObjectTypeInfo {
    /// Untranslated; null for a type that nobody sees.
    const char* name;
    std::array<unsigned char, 3> color;
};

/// Numbers outside the catalogue have no name and the colour of unspecified objects.
const ObjectTypeInfo& GetObjectTypeInfo(TCADObjectType type);
/// The catalogue holds the types from 0 up to here.
int GetNumberOfObjectTypes();
