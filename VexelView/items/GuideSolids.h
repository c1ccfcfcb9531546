#pragma once

#include "VexelView/items/ItemMesh.h"

struct TModelInfo;
struct TSleeveInfo;

/// Bodies for the design of surgical guides and printed models. They stand on an implant's or pin's axis, with z = 0 at
/// its top. Parts that overlap stay closed pieces of their own.
namespace solids {

/// Pieces of the guide at a sleeve.
enum class GuidePart { Whole = 0, Support = 1, Extrusion = 2, Collar = 7, Body = 8 };

struct GuideShape {
    double SupportDiameter = 5;  ///< of the material that holds the sleeve
    double Height = 40;          ///< how far the tool must reach
    double Tolerance = 0.12;     ///< between sleeve and guide
    bool IsPin = true;
};
/// Null when the piece has no extent. Where the library has a mesh of what the guide leaves free, that is the
/// extrusion.
ItemMeshPtr Guide(const TSleeveInfo& sleeve, const GuideShape& shape, GuidePart part);

/// Pieces of the analog in a printed model.
enum class ModelPart { Whole = 0, Analog = 1, TopExtrusion = 2, BottomExtrusion = 3, AnalogExtrusion = 4 };
/// A library's own mesh of it comes whole, whatever the piece.
ItemMeshPtr ModelTool(const TModelInfo& model, double tolerance, bool isPin, ModelPart part);

}  // namespace solids
