/*
 * Checks two small helpers: a newly made GUID differs from the one before, and a progress job
 * passes a filter's percentages to a callback in rising order and leaves no observer behind.
 */
#include <gmock/gmock.h>
#include <vtkCommand.h>
#include <vtkTriangleFilter.h>

#include "VexelCAD/library/common/RandomGuid.h"
#include "VexelCAD/library/common/xVTKProgress.h"
#include "VexelCAD/library/tests/shapes.h"

namespace {

TEST(RandomGuid, DiffersFromTheOneBefore) {
    const std::string first = xUtil::GenerateRandomGUID();
    EXPECT_NE(first, xUtil::GenerateRandomGUID());
    EXPECT_THAT(first, testing::MatchesRegex("[a-z0-9]{8}-[a-z0-9]{4}-[a-z0-9]{4}-[a-z0-9]{4}-[a-z0-9]{13}"));
}

TEST(VtkProgress, ReportsWhatTheFilterDoes) {
    const xPolyDataPtr ball = MakeBall(60);
    vtkNew<vtkTriangleFilter> filter;
    filter->SetInputData(ball.get());
    std::vector<int> percents;
    {
        // The inner block ends the job's life, so the last check sees the filter after the job's
        // destructor has run.
        xVTKProgress job(filter);
        job.SetProgressCallback([&](int percent) { percents.push_back(percent); });
        job.Execute();
    }
    EXPECT_FALSE(percents.empty());
    EXPECT_TRUE(std::is_sorted(percents.begin(), percents.end()));
    EXPECT_FALSE(filter->HasObserver(vtkCommand::ProgressEvent));
}

}  // namespace
