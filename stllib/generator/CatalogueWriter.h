#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "stllib/catalogue/STLCatalogue.h"
#include "stllib/generator/parts.h"

namespace generic {

/// Gathers the generic catalogue and the meshes that its items need.
class CatalogueWriter {
public:
    CatalogueWriter();
    /// Builds the meshes and writes everything; false when the folder can't be written.
    bool Write(const QString& folder);

private:
    using Id = ssc::stlapi::Id;
    using Build = std::function<Mesh()>;

    void AddSleeves();
    void AddAnalogs();
    void AddAbutments();
    void AddImplants();
    void AddPins();
    /// Its head stops at the sleeve, which no other pin has.
    void AddPin(const QString& name, double diameter, double length, const QString& sleeve);

    /// Fills what all items have. The mesh is built later, with the others.
    void Fill(ssc::stlapi::STLExtendedData& item, const char* kind, const QString& line, const QString& name, Id parent,
              int colour, Build build);

    struct Work {
        ssc::stlapi::Id meshId;
        Build build;
    };
    ssc::stlapi::STLCatalogue m_catalogue;
    std::vector<Work> m_work;
    Id m_lastId = 0;
    // By connection.
    std::vector<ssc::stlapi::IdList> m_abutments{4}, m_scanAbutments{4};
    std::vector<Id> m_analogs;
};

}  // namespace generic
