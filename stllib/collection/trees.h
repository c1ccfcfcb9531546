#pragma once

#include <unordered_set>

#include "stllib/collection/records.h"

namespace stllib {

/// Which manufacturers a list or tree shows.
struct STLLibraryFilter {
    std::unordered_set<quint64> manufacturerIds;
    bool restrictToManufacturers = false;  ///< to those in the set, also when it is empty
    bool includeImplants = true;
    bool includeAbutments = true;
};

/// Manufacturer, then model, then item. Values: a copy lives on without the collection.
namespace tree {

struct ImplantModel {
    STLImplantModel model;
    std::vector<STLImplant> implants;
};
struct ImplantManufacturer {
    int id = 0;  ///< the low 32 bits of the record's
    QString name;
    STLManufacturer manufacturer;
    std::vector<ImplantModel> models;
};

struct AbutmentModel {
    STLAbutmentModel model;
    std::vector<STLAbutment> abutments;
};
struct AbutmentManufacturer {
    int id = 0;  ///< the low 32 bits of the record's
    QString name;
    STLManufacturer manufacturer;
    std::vector<AbutmentModel> models;
    std::vector<STLScanAbutment> scanAbutments;
};

}  // namespace tree

struct ImplantTree {
    STLManufacturer manufacturer;
    STLImplantModel model;
    STLImplant implant;
};
struct AbutmentTree {
    STLManufacturer manufacturer;
    STLAbutmentModel model;
    STLAbutment abutment;
};

/// A branch without models and scan abutments.
tree::AbutmentManufacturer toTreeManufacturer(const STLManufacturer& manufacturer);

}  // namespace stllib

Q_DECLARE_METATYPE(stllib::tree::AbutmentManufacturer)
Q_DECLARE_METATYPE(stllib::tree::AbutmentModel)
