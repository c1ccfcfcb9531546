/*
 * Stores primitives in a library in a temporary folder, takes them out again and compares the
 * volume of their meshes with the exact formula. Sections turned about an axis are checked in the
 * same way, and two incomplete or impossible sets of sizes must give no mesh at all.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <numbers>

#include "VexelCAD/catalogues/xGeometricPrimitivesDatabase.h"

TEST(Primitives, HaveTheirVolumeAndComeBackFromTheLibrary) {
    using Type = TGeometricPrimitiveType;
    constexpr double pi = std::numbers::pi;
    // One set of sizes serves all the types. With 100 sides, a circle loses less than 0.1 percent
    // of its area, well within the 1 percent allowed below.
    const std::map<QString, float> sizes{
        {"Radius", 5}, {"Width", 4},      {"Height", 10},       {"Sides", 100},      {"Size_X", 2},      {"Size_Y", 4},
        {"Size_Z", 6}, {"Top_Radius", 2}, {"Bottom_Radius", 4}, {"Inner_Radius", 2}, {"Outer_Radius", 3}};
    // The truncated cone has pi * 10 / 3 * (16 + 8 + 4) = pi * 280 / 3. The three sizes are whole
    // axes for the ellipsoid, 4 / 3 * 1 * 2 * 3 = 8, but half axes for the half ellipsoid, 2 / 3 *
    // 2 * 4 * 6 = 32.
    const std::pair<Type, double> cases[] = {{Type::Sphere, pi * 500 / 3},
                                             {Type::Box, 48},
                                             {Type::Cylinder, pi * 250},
                                             {Type::Cone, pi * 250 / 3},
                                             {Type::TruncatedCone, pi * 280 / 3},
                                             {Type::Ellipsoid, pi * 8},
                                             {Type::HalfEllipsoid, pi * 32},
                                             {Type::Torus, pi * pi * 40},
                                             {Type::Tube, pi * 50}};
    QTemporaryDir folder;
    xGeometricPrimitivesDatabase library(folder.path());
    for (const auto& [type, volume] : cases) {
        const QString name = QString::number(static_cast<int>(type));
        ASSERT_TRUE(library.AddPrimitive(name, {type, sizes}));
        const auto kept = library.GetPrimitive(library.GetEntries().back());
        ASSERT_TRUE(kept);
        const xPolyDataPtr mesh = kept->MakeMesh();
        ASSERT_TRUE(mesh) << name.toStdString();
        EXPECT_NEAR(mesh->ComputeVolume(), volume, volume * 0.01) << name.toStdString();
    }
    // A disc beside the axis makes a ring, one over it a ball.
    using Shape = TCrossSectionShape;
    const xParametricCrossSection disc{.shape = Shape::Circle, .minorDiameter = 2};
    // The disc has radius 1 and area pi. Its centre travels 2 * pi * 3 around the axis, which
    // gives 6 * pi * pi; without an offset the ball of radius 1 has 4 * pi / 3.
    for (const auto& [offset, volume] : {std::pair(3.f, 6 * pi * pi), {0.f, 4 * pi / 3}}) {
        const QString name = QString("disc %1").arg(offset);
        const std::map<QString, float> sides{{"Sides", 100}, {"Offset", offset}};
        ASSERT_TRUE(library.AddPrimitive(name, {Type::CustomCrossSection, sides, disc}));
        const auto& all = library.GetEntries();
        const auto kept = std::find_if(all.begin(), all.end(), [&](const auto& one) { return one.name == name; });
        const xPolyDataPtr mesh = library.GetPrimitive(*kept)->MakeMesh();
        ASSERT_TRUE(mesh);
        EXPECT_NEAR(mesh->ComputeVolume(), volume, volume * 0.01);
    }
    xParametricCrossSection beyond = disc;
    beyond.translation = {4, 0};
    EXPECT_FALSE((GeometricPrimitive{Type::CustomCrossSection, {{"Sides", 9}, {"Offset", 1}}, beyond}).MakeMesh());
    // A box without Size_Y and Size_Z gets no mesh instead of a flat one.
    EXPECT_FALSE((GeometricPrimitive{Type::Box, {{"Size_X", 2.f}}}).MakeMesh());
}
