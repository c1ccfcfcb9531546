/*
 * Checks how the ids in analog libraries are matched against an implant's name and its last two
 * keywords, and that the libraries under Resources serve the generic implants stored beside them.
 * The first test needs no files, while the second reads paths relative to the working directory.
 */
#include <gtest/gtest.h>

#include "VexelCAD/catalogues/xAnalogsDatabase.h"
#include "VexelCAD/catalogues/xParametricScrewChannelDatabase.h"
#include "VexelCAD/io/implants/xImplantsDatabase.h"

TEST(Analogs, FitTheImplantsThatTheyName) {
    xImplantLibraryEntry implant;
    implant.dir = "/libraries/Acme.std";
    implant.keywords = QStringList{"line", "narrow", "3.5"};
    // An id may leave out the first of the last two keywords: "acme.std: * " fits as name and 3.5,
    // but "acme.std:narrow" doesn't, because narrow is then held against 3.5. The text counts, not
    // the number, so 3.50 isn't 3.5.
    const struct {
        const char* id;
        bool fits;
    } cases[] = {{"acme.std:narrow:3.5", true},
                 {"Acme.std:*:3.5", true},
                 {"acme.std: * ", true},
                 {"acmexstd:narrow:3.5", false},
                 {"acme.std:wide:3.5", false},
                 {"acme.std:narrow", false},
                 {"*", false},
                 {"a*:n*:3.50", false}};
    // "none" takes place 0, so a fit has to be reported as 1.
    for (const auto& [id, fits] : cases) EXPECT_EQ(FindCompatibleId(implant, {"none", id}), fits ? 1 : -1) << id;
}

TEST(Analogs, AreThereForEachGenericImplant) {
    const xAnalogsDatabase analogs({"Resources/cad_analog_libraries"});
    const xParametricScrewChannelDatabase channels({"Resources"});
    const xImplantsDatabase implants({"Resources/cad_implant_libraries"});
    ASSERT_FALSE(implants.GetImplantLibraries().empty());
    for (const xImplantLibraryEntry& library : implants.GetImplantLibraries())
        for (const xImplantLibraryEntry* const implant : library.Leaves()) {
            int fitting = 0;
            for (const xAnalogLibrary& one : analogs.GetAnalogLibraries())
                for (const xAnalogLibraryEntry& entry : one.entries) {
                    if (!entry.Find(*implant)) continue;
                    ++fitting;
                    // PutInto changes its argument, so each entry gets a fresh copy of the
                    // implant.
                    xImplantLibraryEntry with = *implant;
                    EXPECT_TRUE(entry.PutInto(with));
                    EXPECT_TRUE(with.Mesh(ImplantPart::Analog));
                    EXPECT_EQ(with.Mesh(ImplantPart::Retention) != nullptr, !entry.retentionFile.isEmpty());
                }
            EXPECT_EQ(fitting, 3);
            EXPECT_TRUE(channels.Find(*implant));
        }
}
