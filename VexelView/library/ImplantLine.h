#pragma once

#include <optional>

#include "VexelView/items/CatalogueRecords.h"
#include "stllib/collection/records.h"

class STLLibraryManager;
namespace stllib {
class STLLibraryCollection;
}

namespace library {

/// One size of an implant line, as its body will stand in the bone. Catalogues round such measures.
struct LineSize {
    stllib::STLImplant Implant;
    double Diameter = 0, Length = 0;    ///< millimetres, below the platform
    std::optional<TSleeveInfo> Sleeve;  ///< that the catalogue gives it, when its sizes are known
};
/// The sizes that have a body. `guidedOnly` leaves out those without a sleeve, when any has one.
std::vector<LineSize> SizesOfLine(STLLibraryManager& manager, const stllib::STLLibraryCollection& all,
                                  const QString& manufacturer, const QString& model, bool guidedOnly);

/// The abutment of that angle that the catalogue fits to an implant; with a choice the one with the usual collar.
std::optional<stllib::STLAbutment> AbutmentOfAngle(const stllib::STLLibraryCollection& all,
                                                   const stllib::STLImplant& implant, int angle);

}  // namespace library
