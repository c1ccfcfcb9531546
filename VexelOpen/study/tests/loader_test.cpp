/*
 * Loads studies and saved projects through TLoader while a fake planner takes the calls. The
 * fixture gives the loader a table of functions that note the voxels, sizes and paths they receive
 * and open a window that soon closes itself. Once LoadFiles has returned, the tests compare these
 * notes with the images or the project file they wrote before.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QApplication>
#include <QPointer>
#include <QTimer>
#include <QWidget>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TLoader.h"
#include "VexelOpen/study/TSliceManager.h"
#include "VexelOpen/study/TSubseriesDialog.h"
#include "VexelOpen/study/importDir.h"
#include "VexelOpen/study/tests/fixture.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "testing/kit/screen.h"

namespace {

/// Stands in for the planner and remembers what it was given.
struct Planner {
    // The functions below capture nothing, so they reach the current Planner through this pointer.
    // A second Planner alive at the same time would take over the calls of the first.
    static inline Planner* self;
    // Turns null by itself when the window is destroyed, which is how a test sees that the planner
    // has gone.
    QPointer<QWidget> window;
    QWidget* browser = nullptr;
    std::array<int, 3> dims{};
    std::vector<double> geometry;
    std::array<double, 9> cosines{};
    int firstVoxel = 0, lastVoxel = 0, flags = 0;
    bool browserHidden = false;
    QString dicom, project;

    Planner() {
        self = this;
        entry.xCreate = [](short* voxels, int* dims, double* spacing, double* cosines, double* positions, int, int,
                           char*, PlannerEntry::DataCallback, int flags, QWidget* browser, PlannerEntry::TextCallback,
                           ssc::Client*, STLLibraryManager*, ProjectController*, EProjectSaveMode, ProjectExtraInfo*) {
            std::copy_n(dims, 3, self->dims.begin());
            std::copy_n(cosines, 9, self->cosines.begin());
            // The positions come as all x, then all y, then all z, with dims[2] of each. For 16
            // slices, entries 0, 16 and 32 are thus the place of the first slice.
            self->geometry = {spacing[0],   spacing[1],         spacing[2],
                              positions[0], positions[dims[2]], positions[2 * dims[2]]};
            self->firstVoxel = voxels[0];
            self->flags = flags;
            self->window = new QWidget;
            // Closing must also destroy the window, because the last voxel is read and the pointer
            // cleared only then.
            self->window->setAttribute(Qt::WA_DeleteOnClose);
            self->window->show();
            // The user closes it later; until then its voxels must live.
            const std::size_t last = static_cast<std::size_t>(dims[0]) * dims[1] * dims[2] - 1;
            // Reads through the pointer the loader passed in, long after xCreate has returned. For
            // 24 x 20 x 16 voxels the last index is 7679.
            QObject::connect(self->window, &QObject::destroyed, [=] {
                self->lastVoxel = voxels[last];
                self->browserHidden = browser && !browser->isVisible();
            });
            // The timer fires only while events are handled, so the window closes during the
            // loader's wait and not inside xCreate.
            QTimer::singleShot(50, self->window, &QWidget::close);
            return 1;
        };
        entry.xSetImageData = [](const ushort*, const ushort*, const ushort*, const ushort* dicom,
                                 const ushort* project, const ushort*) {
            self->dicom = QString::fromUtf16(dicom);
            self->project = QString::fromUtf16(project);
            return 1;
        };
        entry.xDestroy = [] { return self->window ? int(self->window->close()) : 1; };
        entry.xGetMainWindow = [] { return self->window.data(); };
    }
    PlannerEntry entry;
};

class Loader : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(database.initDom(home.path())); }
    // Members are destroyed in reverse order: the loader, whose callback hands out planner.entry,
    // goes before the planner, and the database before its folder.
    const QTemporaryDir home, source;
    TDatabase database;
    Planner planner;
    TLoader loader{[this] { return &planner.entry; }, database, {}};
    QWidget browser;
};

TEST_F(Loader, OpensAStudyAndWaitsForThePlanner) {
    fixture::Write(source.path(), fixture::RampVolume());
    ImportRequest import;
    import.sources << source.path();
    const auto report = importDir(database, import);
    ASSERT_TRUE(report);
    LoadRequest request;
    request.studyId = report->studyId;
    request.seriesId = report->seriesId;
    request.files = database.loadImageData(report->studyId, report->seriesId,
                                           home.filePath("Storage/" + report->studyId + "/" + report->seriesId + "/"));
    request.readOnly = true;
    // Without this the browser would count as hidden from the start, and browserHidden would prove
    // nothing.
    browser.show();

    const Status opened = loader.LoadFiles(request, &browser);
    ASSERT_TRUE(opened) << opened.error().text;
    // LoadFiles may return only after the window is gone; the browser, hidden meanwhile, has to be
    // back by then.
    EXPECT_FALSE(planner.window);
    EXPECT_TRUE(planner.browserHidden);
    EXPECT_TRUE(browser.isVisible());
    EXPECT_EQ(planner.dims, (std::array<int, 3>{24, 20, 16}));
    const phantom::Volume truth = fixture::RampVolume();
    const phantom::Point first = truth.grid.At(0, 0, 0);
    const double geometry[] = {0.5, 0.4, 0.3, first[0], first[1], first[2]};
    for (std::size_t i = 0; i < 6; ++i) EXPECT_NEAR(planner.geometry[i], geometry[i], 1e-5);
    EXPECT_EQ(planner.cosines, (std::array<double, 9>{1, 0, 0, 0, 1, 0, 0, 0, 1}));
    EXPECT_EQ(planner.firstVoxel, truth.voxels.front());
    EXPECT_EQ(planner.lastVoxel, truth.voxels.back());
    EXPECT_EQ(planner.flags, 128);
    // By the last one the planner names the study of an autosave.
    EXPECT_THAT(planner.dicom.toStdString(),
                testing::HasSubstr("PATIENT_NAME=Sample^Patient\nPATIENT_ID=QV-0001\nPATIENT_STUDY_ID=" +
                                   report->studyId.toStdString()));
}

// The document describes 3 x 3 x 3 voxels of two bytes each, so the voxel file needs 54 bytes.
// With 53 the load has to fail.
TEST_F(Loader, OpensASavedProjectOnlyWithAllItsVoxels) {
    xVarororAzerudiDocument document;
    for (const char* axis : {"0", "1", "2"}) {
        document.SetData(TagPath("DIM_") + axis, 3);
        document.SetData(TagPath("MM_") + axis, 0.25);
        document.SetData(TagPath("OFFSET_") + axis, -7.5);
    }
    ASSERT_TRUE(document.SaveCXml(source.filePath("plan.pr")));
    QFile voxels(source.filePath("plan.prinfo"));
    ASSERT_TRUE(voxels.open(QIODevice::WriteOnly));
    voxels.write(QByteArray(53, 7));
    // The file stays open for its last byte, so what is written so far must leave the buffer
    // before the loader looks.
    voxels.flush();
    LoadRequest request;
    request.projectFile = source.filePath("plan");
    EXPECT_FALSE(loader.LoadFiles(request, &browser));
    // Still zero, because the planner must not be called for the short file.
    EXPECT_EQ(planner.dims[0], 0);

    voxels.write(QByteArray(1, 7));
    voxels.close();
    const Status opened = loader.LoadFiles(request, &browser);
    ASSERT_TRUE(opened) << opened.error().text;
    EXPECT_EQ(planner.dims, (std::array<int, 3>{3, 3, 3}));
    EXPECT_THAT(planner.geometry, testing::ElementsAre(0.25, 0.25, 0.25, -7.5, -7.5, -7.5));
    // Each byte is 7, so a 16-bit voxel reads 0x0707 in either byte order.
    EXPECT_EQ(planner.lastVoxel, 0x0707);
    EXPECT_EQ(planner.project, source.filePath("plan.pr"));

    // The summary helps out when that document is damaged.
    ASSERT_TRUE(document.SaveCXml(source.filePath("plan.mobile")));
    ASSERT_TRUE(QFile::resize(source.filePath("plan.pr"), 100));
    EXPECT_TRUE(loader.LoadFiles(request, &browser));
}

TEST_F(Loader, ChoosesOneOfSeveralVolumes) {
    fixture::Write(source.path(), fixture::RampVolume());
    LoadRequest request;
    request.files = fixture::Write(source.path(), fixture::RampVolume(), [] {
        phantom::DicomOptions second;
        second.series = 2;
        // Slices count from 0, so this drops the last of 16. The 15 that remain tell this series
        // from the first.
        second.missingSlices = {15};
        return second;
    }());
    // The answer is an index into the series, here the second. The row selected in the dialog only
    // matters for the saved picture.
    loader.questions.chooseSeries = [](const std::vector<TSliceManager>& series) {
        TSubseriesDialog dialog;
        dialog.UpdateSeries(series);
        dialog.selectFirstRow();
        kit::Show(dialog, dialog.size());
        kit::Save(dialog, "subseries");
        return 1;
    };
    ASSERT_TRUE(loader.LoadFiles(request, &browser));
    EXPECT_EQ(planner.dims[2], 15);
    // A negative index means that the user chose nothing, which must come back as Cancelled.
    loader.questions.chooseSeries = [](const auto&) { return -1; };
    const Status cancelled = loader.LoadFiles(request, &browser);
    ASSERT_FALSE(cancelled);
    EXPECT_EQ(cancelled.error().kind, Failure::Kind::Cancelled);
}

}  // namespace
