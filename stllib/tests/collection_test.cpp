/*
 * Tests the library in memory and the queries on it: sorting, filters, binding by name and id,
 * stepping between sizes, reading sizes from names and searching by text. All but the size name
 * test start from SmallLibrary, which builds a catalogue, lets the test change it, converts it,
 * and then builds the indexes and binds the names.
 */
#include <gtest/gtest.h>

#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/collection/convert.h"
#include "stllib/query/ImplantSearch.h"
#include "stllib/query/similarSizes.h"
#include "stllib/query/sizeName.h"

using namespace stllib;
namespace api = ssc::stlapi;

namespace {

template <class Record>
Record New(api::Id id, const QString& name, api::Id parent) {
    Record record;
    record.id = id;
    record.name = name;
    record.pId = parent;
    return record;
}

/// Two makers; the first has a line of implants, the second its abutments.
STLLibraryCollection SmallLibrary(const std::function<void(api::STLCatalogue&)>& change = {}) {
    api::STLCatalogue catalogue;
    catalogue.manufacturers = {{1, "Zeta", {}, {}, 0}, {2, "alpha", {}, {}, 0}};
    catalogue.implantModels.append(New<api::STLImplantModel>(10, "Line", 1));
    api::Id id = 100;
    // The ids 100 to 104 follow this unsorted list: 100 is N4.0x12, 101 is N4.0x8 and 103 is
    // N4.0x10. The tests below count on these numbers.
    for (const char* size : {"N4.0x12", "N4.0x8", "W4.0x10", "N4.0x10", "N4.5x10"}) {
        auto implant = New<api::STLImplant>(id, size, 10);
        // The id fills the last three of twelve digits, so it must have three digits for the UUID
        // to be valid.
        implant.uuid = QStringLiteral("00000000-0000-4000-8000-000000000%1").arg(id++);
        // Only 21 exists; the other two lead nowhere and must not show up among the resolved
        // abutments.
        implant.abutmentIds = {21, 999, -3};
        catalogue.implants.append(implant);
    }
    catalogue.abutmentModels.append(New<api::STLBaseData>(20, "Straight", 2));
    catalogue.abutments.append(New<api::STLAbutment>(21, "4.8x2", 20));
    catalogue.scanAbuts.append(New<api::STLExtendedData>(30, "Scan", 2));
    // Both sleeves have the same name, so the id tells which type was bound: 40 is type 0, 41 is
    // type 1.
    for (const int type : {0, 1}) {
        auto sleeve = New<api::STLSleeve>(40 + type, "S5", 1);
        sleeve.type = type;
        sleeve.original_name = "Zeta__S5";
        catalogue.sleeves.append(sleeve);
    }
    // Runs before the conversion, so what a test adds is indexed and bound like the rest.
    if (change) change(catalogue);
    STLLibraryCollection library;
    impl::TypeConverter::populateLibraryFromCatalogue(library, catalogue);
    library.rebuildIndexes();
    library.rebindReferenceNames();
    return library;
}

QStringList Names(const std::vector<STLImplant>& implants) {
    QStringList names;
    for (const STLImplant& implant : implants) names.append(implant.name);
    return names;
}

}  // namespace

TEST(Collection, SortsSizesByNumberAndMakersWithoutCase) {
    const auto library = SmallLibrary();
    // Compared as text, N4.0x10 would come before N4.0x8, and below Zeta before alpha.
    EXPECT_EQ(Names(library.getImplantsForModel(10)),
              (QStringList{"N4.0x8", "N4.0x10", "N4.0x12", "N4.5x10", "W4.0x10"}));
    const auto makers = library.getManufacturers({});
    ASSERT_EQ(makers.size(), 2u);
    EXPECT_EQ(makers[0].name, "alpha");
    STLLibraryFilter filter;
    // Restricting to an empty list lets no maker through; it doesn't mean that all are welcome.
    filter.restrictToManufacturers = true;
    EXPECT_TRUE(library.getManufacturers(filter).empty());
    filter.manufacturerIds = {1, 2};
    // Zeta has no abutments, so it has nothing left to show once implants are excluded.
    filter.includeImplants = false;
    EXPECT_EQ(library.getManufacturers(filter).size(), 1u);
}

TEST(Collection, BindsSleevesOfTheRightKindByName) {
    const auto library = SmallLibrary([](api::STLCatalogue& catalogue) {
        // Spaces around the name and its case don't matter for the match.
        catalogue.implants[0].jsonData["sleeveString"] = " zeta__s5 ";
        catalogue.implants[0].sleeveIds = {7};
        // The doubled name must give one sleeve and the unknown one none; the first name also
        // becomes the sleeveString.
        catalogue.implants[1].jsonData["sleeveReferenceNames"] = QVariantList{"Zeta__S5", "Zeta__S5", "gone"};
        auto pin = New<api::STLPin>(50, "P", 1);
        pin.jsonData["sleeveString"] = "Zeta__S5";
        catalogue.pins.append(pin);
    });
    // Implants get the sleeve of type 1 and the pin below that of type 0. The bound sleeve goes in
    // front of the ids already there, and 7 stays although no sleeve has it.
    EXPECT_EQ(library.getImplant(100)->sleeveIds, (Ids{41, 7}));
    EXPECT_EQ(library.getImplant(101)->sleeveIds, Ids{41});
    EXPECT_EQ(library.getImplant(101)->sleeveString, "Zeta__S5");
    EXPECT_EQ(library.getPin(50)->defaultSleeveId, std::optional<quint64>(40));
    EXPECT_EQ(library.getImplant(100)->resolvedAbutments.size(), 1u);
}

TEST(Collection, PutsTheAbutmentsThatFitFirst) {
    const auto library = SmallLibrary([](api::STLCatalogue& catalogue) {
        // This maker sorts before alpha but has nothing the implant refers to, so plain sorting
        // would put it first and fail the test.
        catalogue.manufacturers.append({3, "aardvark", {}, {}, 0});
        catalogue.scanAbuts.append(New<api::STLExtendedData>(31, "Other", 3));
    });
    const auto fitting = library.getReferencedAbutmentManufacturerTreeForImplant(100);
    ASSERT_EQ(fitting.size(), 1u);
    // The tree of references leaves out alpha's scan abutment, which the implant doesn't name; the
    // full tree below has it.
    EXPECT_TRUE(fitting[0].scanAbutments.empty());
    const auto all = library.getAbutmentManufacturersTreeForImplantReferencesFirst(100, {});
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(all[0].name, "alpha");
    EXPECT_EQ(all[0].scanAbutments.size(), 1u);
}

TEST(SimilarSizes, StepThroughOneDiameterOfALine) {
    const auto library = SmallLibrary();
    const ImplantName ten{library.getImplant(103)->uuid, {}, {}, "N4.0x10"};
    // The row here is 8, 10 and 12 long at N4.0. N4.0x12 is its end, although N4.5x10 follows in
    // the sorted line.
    EXPECT_EQ(getNextImplant(ten, &library)->name, "N4.0x12");
    EXPECT_EQ(getPreviousImplant(ten, &library)->name, "N4.0x8");
    // The library has forgotten the GUID; the names still lead there.
    const ImplantName twelve{QUuid::createUuid(), "ZETA", "Line", "N4.0x12"};
    EXPECT_FALSE(getNextImplant(twelve, &library));
    EXPECT_EQ(getPreviousImplant(twelve, &library)->name, "N4.0x10");
    EXPECT_EQ(findImplant(twelve, library)->id, 100u);
    EXPECT_FALSE(getNextImplant({{}, "Zeta", "Line", "odd"}, &library));
}

TEST(SizeName, ReadsWhatMakersWrite) {
    const struct {
        const char* name;
        double diameter, length;
        const char* prefix;
    } cases[] = {{"4.0x11.5mm", 4, 11.5, ""}, {"N3,5 X 10", 3.5, 10, "N"}, {"BL 4.1-12 mm", 4.1, 12, "BL"},
                 {"4x10x2", 0, 0, ""},        {"Custom", 0, 0, "Custom"},  {"3.5", 0, 0, ""}};
    // Comma or point, x, X or dash, and spaces are all accepted, and the text before the numbers
    // is the prefix. One number or three make no size and leave everything empty, while a name
    // without numbers is all prefix.
    for (const auto& [name, diameter, length, prefix] : cases) {
        const NamedSize size = parseSizeName(name);
        EXPECT_EQ(size.diameter, diameter) << name;
        EXPECT_EQ(size.length, length) << name;
        EXPECT_EQ(size.prefix, prefix) << name;
    }
}

TEST(ImplantSearch, FindsASizeAsPeopleTypeIt) {
    const auto library = SmallLibrary([](api::STLCatalogue& c) { c.implants[3].sellingCode = "AB-77"; });
    const ImplantSearch search(library);
    const struct {
        const char* text;
        std::size_t found;
    } cases[] = {{"4.0x10", 2},   {"4 10", 2},    {"4,0 x 10 mm", 2}, {"ø4x10", 2}, {"4x1", 3},  {"4.5", 1},
                 {"zeta 4 8", 1}, {"n4.0x10", 1}, {"ab-77", 1},       {"line", 5},  {"5 10", 0}, {"4 10 12", 0}};
    // 4.0x10 finds the N and the W of that size. 4x1 finds three because the length may be half
    // typed, and 1 begins both 10 and 12; the diameter must match whole, so N4.5x10 isn't among
    // them.
    for (const auto& [text, found] : cases) EXPECT_EQ(search.find(text).implants.size(), found) << text;
}
