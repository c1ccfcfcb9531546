#pragma once

#include <QUuid>

#include "stllib/collection/records.h"

namespace stllib {

class STLLibraryCollection;

/// How a plan names the implant that it took from the library.
struct ImplantName {
    QUuid guid;
    QString manufacturer;
    QString model;
    QString size;
};

/// The implants of its line. The names help when the library doesn't know the GUID any more.
std::vector<STLImplant> getSameManufacturerModelInfos(const ImplantName& implant, const STLLibraryCollection* library);
/// Those of its diameter, by length.
std::vector<STLImplant> getSameDiameterInfos(const ImplantName& implant, const STLLibraryCollection* library);

/// The next longer or shorter implant of the same line and diameter, if there is one.
std::optional<STLImplant> getNextImplant(const ImplantName& implant, const STLLibraryCollection* library);
std::optional<STLImplant> getPreviousImplant(const ImplantName& implant, const STLLibraryCollection* library);

/// The sleeve and analog that go with an implant by default.
std::optional<STLSleeve> getImplantSleeveInfo(const STLImplant& implant, const STLLibraryCollection* library);
std::optional<STLExtrusion> getImplantModelInfo(const STLImplant& implant, const STLLibraryCollection* library);

/// What a plan's implant is in today's library: by GUID, else by its names.
std::optional<STLImplant> findImplant(const ImplantName& implant, const STLLibraryCollection& library);

}  // namespace stllib
