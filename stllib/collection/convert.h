#pragma once

#include "stllib/catalogue/STLCatalogue.h"
#include "stllib/collection/records.h"

namespace stllib {

class STLLibraryCollection;

namespace impl {

Ids toInterfaceIdVector(const QList<std::int64_t>& ids);

/// The one place where a catalogue record becomes a record of the library. None is refused: what can't be read stays as
/// it was by default.
struct TypeConverter {
    static STLManufacturer convertManufacturer(const ssc::stlapi::STLManufacturer& in);
    static STLImplantModel convertImplantModel(const ssc::stlapi::STLImplantModel& in);
    static STLAbutmentModel convertAbutmentModel(const ssc::stlapi::STLBaseData& in);
    static STLPinModel convertPinModel(const ssc::stlapi::STLBaseData& in);
    static STLImplant convertImplant(const ssc::stlapi::STLImplant& in);
    static STLPin convertPin(const ssc::stlapi::STLPin& in);
    static STLAbutment convertAbutment(const ssc::stlapi::STLAbutment& in);
    static STLScanAbutment convertScanAbutment(const ssc::stlapi::STLExtendedData& in);
    static STLSecondaryAbutment convertSecondaryAbutment(const ssc::stlapi::STLExtendedData& in);
    static STLSecondaryScanAbutment convertSecondaryScanAbutment(const ssc::stlapi::STLExtendedData& in);
    static STLExtrusion convertExtrusion(const ssc::stlapi::STLExtrusion& in);
    static STLSleeve convertSleeve(const ssc::stlapi::STLSleeve& in);

    /// Replaces the content of the collection, which needs new indexes then. Sleeves are grouped by manufacturer and
    /// kind, pins by manufacturer.
    static void populateLibraryFromCatalogue(STLLibraryCollection& out, const ssc::stlapi::STLCatalogue& in);
};

}  // namespace impl
}  // namespace stllib
