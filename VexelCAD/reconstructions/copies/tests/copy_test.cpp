/*
 * Walks the whole way over a bridge with made-up scans whose true implant poses are known.
 * OldBridge makes a jaw, a bridge and a scan of that bridge with scan bodies, of which the jaw and
 * the last one are moved away from where they belong. The fixture adds them as a case, steps on
 * with Next and stands in for the user's clicks with Register. As the bridge is never moved, the
 * implants that are found can be compared directly with the true ones. At the end the new
 * prosthesis has to be closed and yet open along each screw.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/bars/Overdenture.h"
#include "VexelCAD/reconstructions/copies/CopyScans.h"
#include "VexelCAD/reconstructions/copies/CopyWorkflow.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

// Half a turn about x, no mirroring: (0, 0, 9) becomes (0, 0, -9). So a click on a hanging scan
// body needs a negative height.
constexpr ToothPose TurnedOver{{1, 0, 0}, {0, -1, 0}, {0, 0, -1}, {}};

/// As its library has it, or with a scan body that is screwed into prostheses from below.
std::shared_ptr<const xImplantLibraryEntry> Implant(bool hangs) {
    // A copy, so that another scan body can be set without changing the library's entry. The
    // meshes have to be loaded first, since the new one is made from the old.
    auto own = std::make_shared<xImplantLibraryEntry>(
        *xImplantsDatabase({"Resources/cad_implant_libraries"}).GetImplantLibraries().at(0).Leaves().front());
    EXPECT_TRUE(own->LoadMeshes());
    // Only the scan body is turned; the implant's pose and its other parts stay.
    if (hangs) own->SetMesh(ImplantPart::Marker, teeth::PlacedTooth(own->Mesh(ImplantPart::Marker).get(), TurnedOver));
    return own;
}

MeshPtr ToMesh(const phantom::Mesh& mesh, double lowest) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : mesh.points) points.emplace_back(p[0], p[1], p[2]);
    // A triangle goes as soon as one corner is at `lowest` or below. The points all stay, even
    // those no longer used, because the triangles refer to them by index.
    for (const auto& t : mesh.triangles)
        if (std::ranges::all_of(t, [&](auto id) { return points[id].z > lowest; }))
            triangles.push_back({t[0], t[1], t[2]});
    return MakeMesh(points, triangles);
}

/// A bridge as it was scanned in the mouth, on implants in a jaw without teeth. Each scan has a place of its own.
struct OldBridge {
    // True poses by tooth number, in the place of the bridge.
    std::map<int, ToothPose> implants;
    MeshPtr jaw, bridge;
    // Far enough from each other and from the bridge that a step which forgets to match would show
    // in the poses.
    const ToothPose jawMoved = teeth::Rotation({0.2, 1, 0.1}, 25, {10, 5, 0}).Moved({8, -15, 4}),
                    markersMoved = teeth::Rotation({1, 0.3, 0}, 160, {0, 0, 0}).Moved({30, 5, -12});

    OldBridge() {
        phantom::HeadOptions options;
        options.edentulous = true;
        options.implants = {46, 43, 33, 36};
        const phantom::Head head(options);
        double lowest = 1e9;
        for (const phantom::ImplantTruth& truth : head.Truth().implants) {
            // x runs along the jaw's flat side of the implant and z along its axis; z cross x
            // gives the y of a right-handed frame.
            const vec3d x(truth.flat.data()), z(truth.axis.data());
            implants[truth.fdi] = {x, cross(z, x), z, vec3d(truth.platform.data())};
            lowest = std::min(lowest, truth.platform[2]);
        }
        jaw = MakeArch(head, {.triangles = 100'000});
        // Starts afresh, so the second head has teeth and no implants, and its scan can serve as
        // the bridge.
        options = {};
        options.missing = {18, 28, 37, 38, 47, 48};
        // Cut 1 above the deepest platform: with platforms at 2 and 3 only what lies above 3
        // stays.
        bridge = ToMesh(phantom::Head(options).Scan({.triangles = 100'000}), lowest + 1);
    }
    MeshPtr Markers(const xImplantLibraryEntry& implant) const {
        // Owns the placed scan bodies while `parts` holds bare pointers to them, so it has to live
        // until the merge is done.
        std::vector<xPolyDataPtr> all;
        for (const auto& [tooth, pose] : implants)
            all.push_back(teeth::PlacedTooth(implant.Mesh(ImplantPart::Marker).get(), pose));
        std::vector<xPolyData*> parts{bridge.get()};
        for (const xPolyDataPtr& one : all) parts.push_back(one.get());
        const xPolyDataPtr merged = MakePolyData();
        xMeshLibrary::MergePolys(parts, merged.get(), true, false);
        // Moved only after merging, so the scan bodies keep their true place relative to the
        // bridge.
        return teeth::PlacedTooth(merged.get(), markersMoved);
    }
};

// Made once and shared, as the scans take long to compute. Tests get it const and can't disturb
// each other by it.
const OldBridge& Old() {
    static const OldBridge old;
    return old;
}

class FromBridge : public testing::Test {
protected:
    void Begin(const xImplantLibraryEntry& implant) {
        m_document.Create({});
        CopyWorkflow::Register();
        const auto& all = Workflows::GetAll();
        // Looked up by the table's address, so the order of registration doesn't matter.
        const auto entry =
            std::ranges::find_if(all, [](const auto& one) { return one.table == &CopyWorkflow::FromBridge(); });
        WorkflowCase material{"old",
                              {{46, {}}, {43, {}}, {33, {}}, {36, {}}},
                              MeshPtr(teeth::PlacedTooth(Old().jaw.get(), Old().jawMoved)),
                              nullptr,
                              Old().bridge};
        // Becomes the JawScan without which this way refuses to begin.
        material.lowerMarkers = Old().Markers(implant);
        const auto begun = Workflows::Add(*entry, material);
        ASSERT_TRUE(begun) << begun.error().text;
        m_work = *begun;
    }
    void Next(int choice = 0) {
        const Status went = m_work->WizardNext(choice);
        ASSERT_TRUE(went) << m_work->Title().toStdString() << ": " << went.error().text;
    }
    /// By a click on each, in a scan that was moved like that.
    void Register(const std::shared_ptr<const xImplantLibraryEntry>& implant, const ToothPose& moved, double height) {
        for (const auto& [tooth, pose] : Old().implants) {
            // The point is given in the implant's frame, 1.5 beside the axis and `height` along
            // it, then taken to the bridge's place by `pose` and to that of the scan by `moved`.
            // The order can't be swapped.
            const Status found = m_work->Change(
                "Scan Bodies",
                {Workflow<Design>::Any(ScanBodies::Find(tooth, implant, moved(pose({-1.5, 0, height})), 1))});
            ASSERT_TRUE(found) << found.error().text;
        }
    }
    void ExpectInPlace() {
        const auto design = m_work->Take().front();
        for (const auto& [tooth, pose] : Old().implants) {
            const xMarkerRegistration* const found = design->implants.Registered(tooth);
            ASSERT_TRUE(found);
            EXPECT_LT(distance(found->GetOrigin(), pose.origin), 0.05) << tooth;
            // A cosine of 0.99999 allows about a quarter of a degree.
            EXPECT_GT(dot(found->GetAxis(), pose.z), 0.99999) << tooth;
        }
    }

    xDocument m_document{"", "", ""};
    xReconstruction* m_work = nullptr;
};

}  // namespace

TEST_F(FromBridge, BecomesANewOneOverABarWithWaysForTheScrews) {
    const auto hanging = Implant(true), standing = Implant(false);
    Begin(*hanging);
    // From MatchingWaxup 0 over 1 and 2 to RegisterMarkers 3. The first of them has already laid
    // the scan with the scan bodies on the bridge, hence no movement in the clicks that follow.
    for (int i = 0; i < 3; ++i) Next();
    Register(hanging, {}, -9);
    ExpectInPlace();
    Next();
    // Choice 1 registers the implants anew. The jaw is still where it was scanned then, so the
    // clicks go through jawMoved, and the scan bodies stand upright in it. Only the next step
    // brings it to the bridge.
    Next(1);
    Register(standing, Old().jawMoved, 9);
    Next();
    ExpectInPlace();
    EXPECT_EQ(m_work->GetWizardStep(), CopyWorkflow::ModelEdit);
    // ModelEdit 6, then 7, 15 and 8, to BarConstruction 9.
    for (int i = 0; i < 4; ++i) Next();
    EXPECT_EQ(m_work->GetWizardStep(), CopyWorkflow::BarConstruction);
    for (int i = 0; i < 2; ++i) Next();
    const auto ways = m_work->Ways();
    // Found by its label, since its number belongs to the bar's own steps.
    const auto over = std::ranges::find_if(ways, [](const auto& way) { return way.second == "Overdenture"; });
    ASSERT_NE(over, ways.end());
    // Agrees to this one question and declines every other, so an unexpected one isn't passed over
    // by a yes.
    xReconstruction::Ask = [](const QString& question) {
        return question.contains("cover");  // the bar, which comes near to the outside
    };
    Next(over->first);
    for (int i = 0; i < 2; ++i) Next();
    const auto made = m_work->GetCurrent().Take().front();
    // The body is stored under one of its teeth, and either of these two will do.
    xPolyData* const body =
        made->Mesh(Overdenture::Body, 36) ? made->Mesh(Overdenture::Body, 36) : made->Mesh(Overdenture::Body, 34);
    ASSERT_TRUE(body);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body));
    // From the platform 30 along the axis nothing may be hit. A body closed over the screw would
    // stop the ray.
    for (const auto& [tooth, pose] : Old().implants)
        EXPECT_FALSE(body->polygon_tree()->first_hit({pose.origin, pose.z}, 0, 30)) << "the screw has no way " << tooth;
}
