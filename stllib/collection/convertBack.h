#pragma once

#include "stllib/catalogue/STLCatalogue.h"
#include "stllib/collection/records.h"

/// Records of the library as records of a catalogue.
namespace stllib::impl {

ssc::stlapi::STLManufacturer convertToApi(const STLManufacturer& in);
ssc::stlapi::STLExtendedData convertToApi(const STLExtendedData& in);
ssc::stlapi::STLImplant convertToApi(const STLImplant& in);
ssc::stlapi::STLAbutment convertToApi(const STLAbutment& in);
ssc::stlapi::STLPin convertToApi(const STLPin& in);
ssc::stlapi::STLSleeve convertToApi(const STLSleeve& in);
ssc::stlapi::STLImplantModel convertToApiModel(const STLImplantModel& in);
ssc::stlapi::STLBaseData convertToApiModel(const STLAbutmentModel& in);
/// `modelType` is 1 for an implant's and 0 for a pin's.
ssc::stlapi::STLExtrusion convertToApiExtrusion(const STLExtrusion& in, int modelType);

}  // namespace stllib::impl
