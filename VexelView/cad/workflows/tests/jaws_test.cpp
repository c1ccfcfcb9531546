/*
 * Checks that a set of new scans is sorted into jaws and set upright without losing its bite. The
 * scans share one skewed transform, and TellJawsApart then changes their types and transforms in
 * place. Comparing where the same point of each scan lands shows whether they were moved together.
 */
#include <gtest/gtest.h>

#include <vtkTransform.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/cad/workflows/TellJawsApart.h"
#include "VexelView/window/tests/openwindow.h"
#include "ai/runtime/Library.h"

TEST(NewScans, StayInTheirBiteWhenOneShowsNoTeeth) {
    if (const auto library = ai::runtime::Library::Get(); !library) GTEST_SKIP() << library.error().text;
    const Program program;
    const phantom::Head dentate;
    phantom::HeadOptions options;
    options.edentulous = true;
    const phantom::Head toothless(options);
    vtkNew<vtkTransform> turned;
    turned->RotateWXYZ(130, 0.36, 0.48, 0.8);
    std::vector<NewScan> scans;
    const auto add = [&](const phantom::Head& head, phantom::Jaw jaw, TCADObjectType type) {
        xFileUtils::ImportedMesh read;
        read.content.mesh = MakeArch(head, {.jaw = jaw, .triangles = 60'000});
        const auto scan = ScanImport::Object(read, type, {});
        scan->SetTransform(turned);
        scans.push_back({scan, type != TCADObjectType::Generic, true});
    };
    // The toothless upper jaw comes without a type and has to be found out beside the lower jaw,
    // whose type is given. The third scan is marked as no jaw, so it must stay Generic and yet
    // move along.
    add(toothless, phantom::Jaw::Upper, TCADObjectType::Generic);
    add(dentate, phantom::Jaw::Lower, ScanImport::LowerJaw);
    add(dentate, phantom::Jaw::Upper, TCADObjectType::Generic);
    scans.back().isJaw = false;
    ASSERT_TRUE(TellJawsApart(scans, true, nullptr));
    EXPECT_EQ(scans[0].label->GetType(), ScanImport::UpperJaw);
    EXPECT_EQ(scans[2].label->GetType(), TCADObjectType::Generic);
    const auto stood = [](const NewScan& scan, double z) {
        return ml::vec3d(scan.label->GetTransform()->TransformPoint(3, 20, z));
    };
    for (const NewScan& scan : scans) {
        EXPECT_LT(ml::distance(stood(scan, 0), stood(scans[1], 0)), 1e-6) << "it lost its bite";
        // A unit step along the scan's own z must rise by over 0.99, which allows a tilt of about
        // 8 degrees.
        EXPECT_GT(stood(scan, 1).z - stood(scan, 0).z, 0.99) << "it doesn't stand upright";
    }
}
