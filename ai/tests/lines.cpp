#include <gtest/gtest.h>

#include "ai/head/CheckTooth.h"
#include "ai/head/FindArch.h"
#include "ai/head/FindCanal.h"
#include "ai/head/FindTeeth.h"
#include "ai/head/FindTooth.h"
#include "ai/head/Lines.h"
#include "testing/phantom/head.h"

namespace {

/// The tissues of the synthetic patient, as sure as a good network is of them.
class FindLines : public testing::Test {
protected:
    static ai::TissueMap Map(const phantom::Head& head, const phantom::Grid& grid) {
        const std::vector<std::uint8_t> labels = head.Labels(grid);
        ai::TissueMap map;
        map.grid = {grid.size, grid.spacing[0], ml::vec3d(grid.At(0, 0, 0).data())};
        map.likely.assign(5, std::vector<std::uint8_t>(labels.size()));
        for (std::size_t i = 0; i < labels.size(); ++i)
            if (const int kind = int(Of(labels[i])); kind > 0) map.likely[kind - 1][i] = 220;
        return map;
    }
    static ai::Tissue Of(int label) {
        using enum ai::Tissue;
        if (label >= 11 && label <= 28) return UpperTeeth;
        if (label >= 31 && label <= 48) return LowerTeeth;
        switch (label) {
            case phantom::UpperBone:
                return UpperJaw;
            case phantom::LowerBone:
                return LowerJaw;
            case phantom::Canal:
                return Canal;
            default:
                return None;
        }
    }
    static double Away(const ml::vec3d& p, const phantom::Line& line) {
        double nearest = 1e9;
        for (const phantom::Point& q : line) nearest = std::min(nearest, ml::length(p - ml::vec3d(q.data())));
        return nearest;
    }
};

TEST_F(FindLines, CanalsThroughGapsAndStraySpots) {
    const phantom::Head head;
    const phantom::Truth& truth = head.Truth();
    // Both sides; only the right one.
    for (const double from : {0., 52.}) {
        phantom::Grid grid{{int(250 - 2 * from), 220, 140}, {.5, .5, .5}, {-from / 2, 45, -12}};
        ai::TissueMap map = Map(head, grid);
        std::vector<std::uint8_t>& canal = map.likely[4];
        for (std::size_t i = 0; i < canal.size(); ++i) {
            const ml::vec3d p = map.grid.Place(i);
            if (p.y > 40 && p.y < 43) canal[i] /= 10;
            if (ml::length(p - ml::vec3d(-38, 30, 0)) < 3) canal[i] = 255;  // a pore, as likely
        }
        for (const bool right : {true, false}) {
            const auto line = FindCanal(map, right ? ai::Side::Right : ai::Side::Left, Job::Silent());
            if (from > 0 && !right) {
                EXPECT_FALSE(line);
                continue;
            }
            ASSERT_TRUE(line) << line.error().text;
            const phantom::Line& centre = (right ? truth.rightCanal : truth.leftCanal).centre;
            for (const ml::vec3d& p : *line)
                EXPECT_LT(Away(p, centre), truth.rightCanal.radius) << right << from << " at " << p.y;
            EXPECT_GT(line->front().y, line->back().y);
            double length = 0;
            for (std::size_t i = 1; i < centre.size(); ++i)
                length += ml::length(ml::vec3d(centre[i].data()) - ml::vec3d(centre[i - 1].data()));
            EXPECT_GT(ai::Length(*line), .85 * length);
        }
    }
}

TEST_F(FindLines, ArchesWithAndWithoutTeeth) {
    const phantom::Grid grid{{120, 110, 90}, {1.2, 1.2, 1.2}, {0, 50, 0}};
    for (const bool edentulous : {false, true}) {
        phantom::HeadOptions options;
        options.edentulous = edentulous;
        const phantom::Head head(options);
        const ai::TissueMap map = Map(head, grid);
        for (const ai::Jaw jaw : {ai::Jaw::Upper, ai::Jaw::Lower}) {
            const auto arch = FindArch(map, jaw);
            ASSERT_TRUE(arch) << edentulous << int(jaw);
            EXPECT_EQ(arch->size(), 7u);
            EXPECT_LT(arch->front().x, arch->back().x);
            phantom::Line flat =
                jaw == ai::Jaw::Upper ? phantom::Head().Truth().upperArch : phantom::Head().Truth().lowerArch;
            for (ml::vec3d p : *arch) {
                for (phantom::Point& q : flat) q[2] = p.z;
                EXPECT_LT(Away(p, flat), edentulous ? 6 : 3) << edentulous << int(jaw) << " at " << p.x;
            }
        }
    }
}

TEST_F(FindLines, TeethByTheirNumbers) {
    const phantom::Grid grid{{200, 160, 140}, {.5, .5, .5}, {0, 30, 0}};
    for (const std::vector<int>& missing : {std::vector{18, 28, 38, 48, 24, 36, 46}, {16, 11, 31, 47}}) {
        phantom::HeadOptions options;
        options.missing = missing;
        const phantom::Head head(options);
        const std::vector<std::uint8_t> truth = head.Labels(grid);
        const ai::TissueMap map = Map(head, grid);
        for (const ai::Jaw jaw : {ai::Jaw::Upper, ai::Jaw::Lower}) {
            const auto& likely =
                map.likely[int(jaw == ai::Jaw::Upper ? ai::Tissue::UpperTeeth : ai::Tissue::LowerTeeth) - 1];
            auto teeth = FindTeeth(map.grid, likely, jaw, Job::Silent());
            ASSERT_TRUE(teeth) << teeth.error().text;
            std::map<int, std::pair<int, int>> right;  // voxels of each tooth, and those that were found
            for (std::size_t i = 0; i < truth.size(); ++i)
                if (likely[i] > 0) ++right[truth[i]].first, right[truth[i]].second += (*teeth)[i] == truth[i];
            for (const auto& [tooth, count] : right)
                EXPECT_GT(count.second, .85 * count.first) << tooth << " with " << missing.size() << " missing";
            for (const auto& [tooth, part] : PartsOf(map.grid, likely, *teeth))
                EXPECT_TRUE(LooksWhole(tooth, part)) << tooth;
            const int canine = jaw == ai::Jaw::Upper ? 13 : 43;  // has swallowed its neighbour
            std::ranges::replace(*teeth, std::uint8_t(canine + 1), std::uint8_t(canine));
            EXPECT_FALSE(LooksWhole(canine, PartsOf(map.grid, likely, *teeth).at(canine)));
        }
    }
}

TEST(CheckTooth, TellsNeighboursByTheirRoots) {
    ai::ToothPart part{{{40, 20, 44}, .5, {}}, {}};  // both together are as large as a strong incisor
    for (std::size_t i = 0; i < part.grid.Count(); ++i) {
        const ml::vec3d p = part.grid.Place(i);
        const bool root = std::hypot(std::abs(p.x - 10) - 3, p.y - 5)<2.5, crown = p.z> 16 && std::abs(p.x - 10) < 4 &&
                          std::abs(p.y - 5) < 2;
        part.likely.push_back(root || crown ? 220 : 0);
    }
    EXPECT_FALSE(LooksWhole(11, part));
    EXPECT_TRUE(LooksWhole(16, part));  // molars have several
}

TEST_F(FindLines, OneToothByAClick) {
    const phantom::Grid grid{{200, 160, 140}, {.5, .5, .5}, {0, 30, 0}};
    phantom::HeadOptions options;
    options.missing = {18, 28, 38, 48, 24, 36, 46};
    const std::vector<std::uint8_t> truth = phantom::Head(options).Labels(grid);
    const ai::TissueMap map = Map(phantom::Head(options), grid);
    for (const bool alone : {false, true})  // nobody has found its neighbours
        for (const int tooth : {17, 13, 21, 26, 37, 35, 31, 41, 43, 47}) {
            const auto& likely = map.likely[int(tooth < 30 ? ai::Tissue::UpperTeeth : ai::Tissue::LowerTeeth) - 1];
            std::vector<std::uint8_t> teeth(truth.size());
            ml::vec3d middle;
            double count = 0, found = 0, wrong = 0;
            for (std::size_t i = 0; i < truth.size(); ++i) {
                if (truth[i] == tooth) middle += map.grid.Place(i), ++count;
                if (!alone && likely[i] > 0 && truth[i] != tooth) teeth[i] = truth[i];
            }
            const Status status = FindTooth(map.grid, likely, tooth, middle / count, teeth);
            ASSERT_TRUE(status) << tooth << status.error().text;
            for (std::size_t i = 0; i < truth.size(); ++i)
                if (teeth[i] == tooth) ++(truth[i] == tooth ? found : wrong);
            EXPECT_GT(found, .9 * count) << tooth << alone;
            EXPECT_LT(wrong, .1 * count) << tooth << alone;
        }
    std::vector<std::uint8_t> teeth(truth.size());
    EXPECT_FALSE(FindTooth(map.grid, map.likely[0], 36, map.grid.Place(3, 3, 3), teeth));
}

}  // namespace
