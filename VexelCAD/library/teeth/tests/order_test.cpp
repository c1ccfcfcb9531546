/*
 * Tests two things that are read from a whole arch: which tooth numbers were swapped, and which
 * way the bite faces. For the first, each case pairs numbers with places of phantom teeth, and the
 * scan, the places and their axes all go through one transform, so the answer must not depend on
 * how the patient lies.
 */
#include <gtest/gtest.h>

#include <vtkNew.h>
#include <vtkTransform.h>

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothOrder.h"
#include "VexelCAD/library/volume/tests/arch.h"

TEST(ToothOrder, TellsExchangedTeethHoweverThePatientLies) {
    const phantom::Head head;
    // The number numbers[i] is given the place of the tooth traced[i]. With 35, 37 traced on 37,
    // 35 each number sits on the other's tooth, so both are expected back.
    const struct {
        std::vector<int> numbers, traced;  ///< and the teeth around which their lines run
        std::vector<int> exchanged;
    } cases[] = {
        {{35, 37}, {35, 37}, {}},
        {{35, 37}, {37, 35}, {35, 37}},
        {{45, 44}, {44, 45}, {44, 45}},
        {{31, 32}, {31, 32}, {}},
        {{31, 32}, {32, 31}, {31, 32}},
        {{37, 47}, {37, 47}, {}},
        {{37, 47}, {47, 37}, {37, 47}},
        {{37, 35, 34, 33, 41, 43, 45}, {37, 35, 34, 33, 41, 43, 45}, {}},
        {{37, 35, 34, 33, 41, 43, 45}, {37, 35, 43, 33, 41, 34, 45}, {34, 43}},
        {{16, 17}, {16, 17}, {}},
        {{16, 17}, {17, 16}, {16, 17}},
        {{25, 27}, {27, 25}, {25, 27}},
        {{11, 21}, {11, 21}, {}},
        {{11, 21}, {21, 11}, {11, 21}},
    };
    for (const phantom::Jaw jaw : {phantom::Jaw::Lower, phantom::Jaw::Upper})
        for (const double degrees : {0., 100., 180.}) {
            // VTK puts each further step before the earlier ones, so points are turned about the
            // origin first and shifted afterwards.
            vtkNew<vtkTransform> lying;
            lying->Translate(30, -200, 10);
            lying->RotateWXYZ(degrees, 1, 2, 3);
            const xPolyDataPtr scan = MakeArch(head, {.jaw = jaw, .triangles = 15'000});
            scan->TransformPoints(lying, false);
            for (const auto& [numbers, traced, exchanged] : cases) {
                // A case keeps to one jaw, so its first number tells which scan has its teeth.
                if (teeth::IsUpper(numbers.front()) != (jaw == phantom::Jaw::Upper)) continue;
                std::vector<teeth::ToothPlace> places;
                ml::vec3d up;
                for (std::size_t i = 0; i < numbers.size(); ++i)
                    for (const phantom::ToothTruth& tooth : head.Truth().teeth)
                        if (tooth.fdi == traced[i]) {
                            places.push_back({numbers[i], {}});
                            // A place is a point and takes the shift too, while the axis below is
                            // a direction and may only be turned.
                            lying->TransformPoint(tooth.cervix.data(), places.back().place.data());
                            up += ml::vec3d(lying->TransformDoubleVector(tooth.axis.data()));
                        }
                // A traced number that the phantom doesn't have would add no place and shift the
                // rest against their numbers.
                ASSERT_EQ(places.size(), numbers.size());
                std::vector<int> found = FindExchangedTeeth(scan.get(), places, up);
                // The expected lists ascend, whatever order the teeth are found in.
                std::ranges::sort(found);
                EXPECT_EQ(found, exchanged) << numbers[0] << " on " << traced[0] << ", turned by " << degrees;
            }
        }
}

TEST(BiteDirection, StaysWhereTheTeethOfOneSideAreLost) {
    phantom::HeadOptions options;
    // Leaves the lower left side without any tooth behind 34 while the right one keeps its molars.
    // A unit direction passes when it leans by less than .05 radians, just under 3 degrees.
    options.missing = {18, 28, 38, 48, 24, 35, 36, 37};
    const xPolyDataPtr scan = MakeArch(phantom::Head(options), {.jaw = phantom::Jaw::Lower, .triangles = 30'000});
    EXPECT_GT(teeth::FindBiteDirection(scan.get(), {0, 0, 1}).z, std::cos(0.05));
}
