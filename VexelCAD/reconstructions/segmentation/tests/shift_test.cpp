/*
 * Checks the rules by which teeth keep their labels, marks and numbers when the user changes them,
 * and which settings outlive a design. The acts are called directly on designs without a scan, as
 * they don't need one.
 */
#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "foundation/Context.h"
#include "foundation/settings/Settings.h"

using namespace SegmentationWorkflow;

// Cases are written in places, which run the same way in both jaws, so each is tried in either.
// The third crosses the gap from 8 to 6 before it pushes 5 on to 3; the fourth and fifth push a
// tooth out at either end.
TEST(CrownSegmentation, ShiftsTeethThatPushTheirNeighbours) {
    struct Case {
        std::vector<int> places;
        int from, to;
        std::map<int, int> expected;  ///< by place; 0: gone
    };
    for (const auto& [places, from, to, expected] : std::vector<Case>{
             {{5, 6, 8}, 5, 6, {{5, 6}, {6, 7}, {8, 8}}},
             {{5, 6, 8}, 5, 7, {{5, 7}, {6, 8}, {8, 9}}},
             {{5, 9}, 9, 4, {{5, 3}, {9, 4}}},
             {{3, 4, 5}, 5, 2, {{3, 0}, {4, 1}, {5, 2}}},
             {{14, 15, 16}, 14, 15, {{14, 15}, {15, 16}, {16, 0}}},
         })
        for (const int jaw : {xDocument::Maxilla, xDocument::Mandible}) {
            std::vector<int> teeth;
            for (const int place : places) teeth.push_back(ToothAt(place, jaw));
            std::map<int, int> shifted;
            for (const auto& [tooth, now] : ShiftTeeth(teeth, ToothAt(from, jaw), ToothAt(to, jaw)))
                shifted[PlaceOf(tooth)] = now ? PlaceOf(now) : 0;
            EXPECT_EQ(shifted, expected) << from << " to " << to;
        }
}

// Tooth 46 goes: its labels turn to 0 and its mark disappears, while the mark that had number 0
// from the start must stay.
TEST(CrownSegmentation, KeepsWhatWasFoundUnderItsNewNumber) {
    SegmentationDesign design;
    design.jaw = xDocument::Mandible;
    design.teeth = {{45, {}}, {46, {}}};
    design.marks = {{45, {1, 0, 0}, 0}, {46, {2, 0, 0}, 0}, {0, {3, 0, 0}, 1}};
    design.found = ToothLabels{0, 45, 46, 46};
    ASSERT_TRUE(Renumber({{45, 44}, {46, 0}})(design, Job::Silent()));
    EXPECT_EQ(design.Labels(), (ToothLabels{0, 44, 0, 0}));
    EXPECT_EQ(design.marks, (std::vector<ToothMark>{{44, {1, 0, 0}, 0}, {0, {3, 0, 0}, 1}}));
    EXPECT_EQ(design.teeth.size(), 1u);
}

// `kept` shares the answer of `first` and gets it, though it was copied before. `next` has other
// marks and so an answer of its own, which is still unknown.
TEST(CrownSegmentation, GivesALateAnswerToTheMarksItIsFor) {
    SegmentationDesign first;
    first.jaw = xDocument::Mandible;
    ASSERT_TRUE(SetMarks(first.jaw, {{45, {1, 0, 0}, 0}})(first, Job::Silent()));
    const SegmentationDesign kept = first;  // by the history
    SegmentationDesign next = first;
    ASSERT_TRUE(SetMarks(first.jaw, {{45, {1, 0, 0}, 0}, {46, {2, 0, 0}, 0}})(next, Job::Silent()));
    first.found.Give({0, 45});
    EXPECT_EQ(kept.Labels(), (ToothLabels{0, 45}));
    EXPECT_TRUE(next.Labels().empty());
    EXPECT_FALSE(next.found == first.found);
}

// `given` has the gingiva off but may not choose the mode, so the mode of `chosen` must survive
// it. Its colours are remembered all the same.
TEST(CrownSegmentation, RemembersTheModeOnlyWhereItIsChosen) {
    const QTemporaryDir folder;
    ASSERT_TRUE(QFile(folder.filePath("options.ini")).open(QIODevice::WriteOnly));
    Context context;
    context.settings().SetFolder(folder.path() + '/');
    ASSERT_TRUE(context.settings().Open());
    xDocument document{"", "", ""};
    document.SetMode(TMode::CAD_RECONSTRUCTION);
    SegmentationDesign chosen, given, next;
    chosen.gingiva = true;
    Remember(chosen);
    given.choosesMode = false;
    given.scanColors = true;
    Remember(given);
    Recall(next);
    EXPECT_TRUE(next.gingiva);
    EXPECT_TRUE(next.scanColors);
}
