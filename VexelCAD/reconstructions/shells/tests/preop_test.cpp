/*
 * Runs both pre-op workflows on scans of a phantom head whose true teeth are known, and compares
 * the results with that truth. The PreOp bench registers the workflows, adds the wanted one, marks
 * the teeth in the segmentation and goes the first steps; the tests then drive the wizard on with
 * Go and read designs with Jaw. Jaw reads whatever reconstruction is current, so what it returns
 * depends on how far Go has got.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/thimbles/Preparation.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/shells/EggShellPreOp.h"
#include "VexelCAD/reconstructions/shells/PreOpSteps.h"
#include "VexelCAD/reconstructions/shells/ThimblePreOp.h"

using namespace CrownWorkflow;

namespace {

class PreOp {
public:
    // Leaves the wizard three steps after the marks were set. In the thimble workflow three more
    // lead to the abutments.
    PreOp(const WorkflowTable& table, const std::map<int, Tooth>& teeth) {
        m_document.Create({});
        EggShellPreOp::Register();
        ThimblePreOp::Register();
        const auto scan = [&](phantom::Jaw jaw) { return MeshPtr(MakeArch(head, {.jaw = jaw, .triangles = 120'000})); };
        // Entries are told apart by the address of their table, which is why both workflows are
        // registered first. The table passed in must be one of theirs, or work stays null and the
        // next line fails.
        for (const WorkflowEntry& entry : Workflows::GetAll())
            if (entry.table == &table)
                work = Workflows::Add(entry, {"whole", teeth, scan(phantom::Jaw::Lower), scan(phantom::Jaw::Upper)})
                           .value();
        auto& segmentation = dynamic_cast<Reconstruction<SegmentationDesign>&>(work->GetCurrent());
        for (const SegmentationDesign& design : segmentation.Take()) {
            std::vector<ToothMark> marks;
            // Numbers below 30 are upper teeth. For the upper jaw 14 gives true == true, for the
            // lower one 35 gives false == false, and both are kept.
            for (const phantom::ToothTruth& tooth : head.Truth().teeth)
                if ((tooth.fdi < 30) == (design.jaw == xDocument::Maxilla)) {
                    // The true tip of the crown, the height of the crown above the cervix along
                    // the axis. The mark goes to the closest point of the scan, as the triangles
                    // needn't pass through the tip itself.
                    const ml::vec3d top =
                        ml::vec3d(tooth.cervix.data()) + ml::vec3d(tooth.axis.data()) * tooth.crownHeight;
                    const auto scan = design.Mesh(Roles::Model)->polygon_tree();
                    marks.push_back({tooth.fdi, scan->closest(ml::vec3f(top)).point, 0});
                }
            EXPECT_TRUE(segmentation.Change("Marks", {SegmentationWorkflow::SetMarks(design.jaw, marks)}));
        }
        for (int step = 0; step < 3; ++step) Go();
    }
    // Throws instead of noting a failure, because later steps would work on meshes that were never
    // made. The title is read first, to name the step that failed.
    void Go(int choice = 0) {
        const std::string from = work->Title().toStdString();
        const Status went = work->WizardNext(choice);
        if (!went) throw std::runtime_error(from + ": " + went.error().text);
    }
    // Returns a copy, which stays valid when the wizard moves on. While a guest is open it is the
    // guest's design, and the cast throws if that isn't a CrownDesign.
    CrownDesign Jaw(int jaw) const {
        return dynamic_cast<Reconstruction<CrownDesign>&>(work->GetCurrent()).TakeJaw(jaw);
    }

    const phantom::Head head;
    xReconstruction* work = nullptr;

private:
    xDocument m_document{"", "", ""};
};

// A missing body ends the test, as the checks below would dereference it. Failed checks let it go
// on to the other teeth.
void CheckBody(xPolyData* body, const std::string& name) {
    if (!body) throw std::runtime_error("There is no " + name);
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body)) << name;
    EXPECT_EQ(body->GetNumberOfRegions(), 1) << name;
}

/// How far points of a surface are from another one, the nearest and the median.
std::pair<double, double> Distances(xPolyData* from, xPolyData* to) {
    // The surface needs at least one point. With an even number the median is the upper of the two
    // middle values, so the third of four.
    std::vector<double> all;
    for (const ml::vec3f& p : from->Points()) all.push_back(std::sqrt(to->polygon_tree()->closest(p).distance2));
    std::ranges::sort(all);
    return {all.front(), all[all.size() / 2]};
}

}  // namespace

TEST(EggShellPreOp, KeepsTheShapeOfTheTeethAndGoesOverThemOncePrepared) {
    // One pontic comes in a gap, the other in the place of a tooth.
    constexpr Tooth pontic{Tooth::Type::Pontic};
    PreOp bench(EggShellPreOp::Table(),
                {{14, {}}, {15, pontic}, {16, {}}, {31, {}}, {33, {}}, {35, {}}, {36, pontic}, {37, {}}});
    for (int step = 0; step < 3; ++step) bench.Go();
    bench.Go(0);  // with connectors
    bench.Go();
    const auto teeth = bench.head.Truth().teeth;
    for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
        const CrownDesign design = bench.Jaw(jaw);
        for (const int tooth : design.Crowned()) {
            SCOPED_TRACE(tooth);
            // A bridge is one body, kept under its first tooth: for 16 this gives the shell of 14.
            // The insides stay separate for each tooth, so Bottom is asked for by the tooth
            // itself.
            xPolyData* const shell = design.Mesh(Finished, design.BodyOf(tooth));
            CheckBody(shell, "shell");
            EXPECT_NEAR(crowns::FindThinnestWall(shell, design.Mesh(Bottom, tooth), {}, 0.5f).thickness, 0.5, 0.03);
            const xMarginLine& neck = design.margins.at(tooth);
            const phantom::ToothTruth& truth = *std::ranges::find(teeth, tooth, &phantom::ToothTruth::fdi);
            // The cosine is about 0.974, and a larger dot product of the two unit vectors means a
            // smaller angle than 13 degrees.
            constexpr double Lean = 13 * M_PI / 180;  // also of those in a bridge
            EXPECT_GT(dot(ml::vec3d(neck.direction), ml::vec3d(truth.axis.data())), std::cos(Lean));
            // The cross product with the axis leaves the distance from the axis line, so a neck
            // that sits higher or lower on the tooth isn't counted as an error.
            const ml::vec3d beside = ml::crest::middle_of(neck.points) - ml::vec3d(truth.cervix.data());
            EXPECT_LT(length(cross(beside, ml::vec3d(truth.axis.data()))), 1);
            // A round neck as wide as the tooth would measure about 3.14 widths. The limit of 2.5
            // leaves room for other forms but catches a margin that has shrunk to a part of the
            // neck.
            EXPECT_GT(ml::crest::closed_length(neck.points), 2.5 * truth.width);
            // Grinds the natural tooth here, independently of the workflow, to see whether the
            // finished inside goes over such a stump along the direction of insertion.
            const auto stump = thimbles::PrepareTooth(design.Mesh(Natural, tooth), neck.points, neck.direction,
                                                      {.ShrinkValue = 0.8f, .BottomRadius = 0.1f});
            ASSERT_TRUE(stump) << stump.error().text;
            constexpr float Edge = 0.1f;  // it stands on the shoulder
            EXPECT_LT(crowns::FindObstacle(design.Mesh(Bottom, tooth), stump->get(), neck.direction).depth, Edge);
        }
    }
    // Tests that the pontics are joined to both neighbours: 37 must belong to the body of 35, and
    // 16 to that of 14.
    for (const auto& [jaw, first] : {std::pair(xDocument::Mandible, 35), {xDocument::Maxilla, 14}}) {
        const CrownDesign bridge = bench.Jaw(jaw);
        EXPECT_EQ(bridge.BodyOf(first + 2), first) << bridge.remarks.toStdString();
    }
}

TEST(ThimblePreOp, TakesOffWhatWasAskedForAndPutsCrownsOverIt) {
    PreOp bench(ThimblePreOp::Table(), {{13, {}}, {31, {}}, {33, {}}, {37, {}}});
    // Ends at the abutments, where Shrink has just run with the usual parameters.
    for (int step = 0; step < 3; ++step) bench.Go();
    const auto teeth = bench.head.Truth().teeth;
    for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
        const CrownDesign design = bench.Jaw(jaw);
        for (const int tooth : design.Crowned()) {
            const xMarginLine& neck = design.margins.at(tooth);
            const auto truth = std::ranges::find(teeth, tooth, &phantom::ToothTruth::fdi);
            EXPECT_GT(dot(ml::vec3d(neck.direction), ml::vec3d(truth->axis.data())), std::cos(13 * M_PI / 180))
                << tooth;
            // Only what lies above the neck is ground, so the rest of the crown would distort the
            // distances.
            const auto crown = thimbles::AboveNeck(design.Mesh(Crown, tooth), neck.points, neck.direction);
            const auto [nearest, median] = Distances(crown.get(), design.Mesh(Prepared, tooth));
            // The usual preparation takes off 0.8, and 0.75 allows for a little less. The median
            // is used because the two surfaces come together towards the margin.
            EXPECT_GE(median, 0.75) << tooth;
            EXPECT_LT(median, 2) << tooth;
        }
    }
    // Runs MakeThimble and arrives at step 5, from which the crowns, the shells and the model
    // branch off.
    bench.Go();
    // Each round opens a guest, finishes its crowns and goes back to step 5, where the next way
    // can be chosen.
    for (const int way : {0, 1}) {
        SCOPED_TRACE(way ? "shells" : "crowns");
        bench.Go(way);
        bench.Go();  // from the insides
        bench.Go();  // from the placement
        // The number of the first way can differ between the two guests, so it is looked up.
        bench.Go(bench.work->Ways().begin()->first);
        const CrownDesign design = bench.Jaw(xDocument::Mandible);
        for (const int tooth : design.Crowned()) CheckBody(design.Mesh(Whole, tooth), std::to_string(tooth));
        while (bench.work->GetWizardStep() != 5) ASSERT_TRUE(bench.work->WizardBack());
    }
    // The model branch, followed to its end, which includes PutOnModel.
    bench.Go(2);
    while (!bench.work->Ways().empty()) bench.Go();
    const CrownDesign printed = bench.Jaw(xDocument::Mandible);
    // A single region shows that the stumps of 31, 33 and 37 have all grown together with the
    // model.
    CheckBody(printed.Mesh(ThimblePreOp::PrintedModel), "model");
}
