/*
 * Messages are written through the loggers and looked for where they should arrive: in files, in
 * uploads, in crash notes or in the text sent to Loki. Outputs can be added after a logger exists,
 * and several logs may be open at once. Since outputs and module logs are shared by the program,
 * the tests detach or end them again.
 */
#include <gmock/gmock.h>
#include <spdlog/common.h>

#include <QFile>
#include <QTemporaryDir>
#include <nlohmann/json.hpp>

#include "foundation/Context.h"
#include "foundation/log/tLog.h"
#include "foundation/log/xLog.h"
#include "foundation/log/xLogger.h"
#include "foundation/log/xLokiSink.h"
#include "foundation/paths/folders.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// The fallback text makes a missing file distinct from an empty one in a failed check.
std::string Read(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll().toStdString() : "absent";
}

TEST(Logger, OneFileServesAllThatNameIt) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("new/folder/a.txt");
    const logging::xLoggerParams params{"a", path.toStdString(), false, false, false};
    logging::xLogger first(params);
    first.debug("one");
    // The first logger still has the file open, so both must write to it without losing lines. The
    // braces stay because a message isn't taken as a format string.
    logging::xLogger(params).error("two {}");
    EXPECT_THAT(Read(path), AllOf(HasSubstr("] [debug] one\n"), HasSubstr("] [error] two {}\n")));
}

// The plain logger reports a bad path by throwing, while xLog has to carry on without its file.
TEST(Logger, SurvivesAFileThatCannotBeMade) {
    EXPECT_ANY_THROW(logging::xLogger({"a", "/proc/none/a.txt", false, false, false}));
    logging::xLog log;
    log.SetFile("/proc/none/a.txt");
    log.WriteString("goes to the console");
}

TEST(Logger, LateOutputsReachEarlyLoggers) {
    std::vector<std::string> uploads, crumbs;
    // The logger is made before both outputs, which must still reach it.
    logging::xLogger logger({"early", {}, false, false, false});
    logging::xLogger::SetCrashHandlerSink([&](std::string_view message, std::string_view level) {
        crumbs.push_back(std::string(level) + ":" + std::string(message));
    });
    logging::xLogger::InitializeServerSink([&](const std::string& json) { uploads.push_back(json); },
                                           [] { return true; });
    logger.debug("stays here");
    logger.warn("a \"quote\"\r\n");
    logger.info(std::string(3'000'000, 'x'));
    logger.info(std::string(3'000'000, 'y'));
    // Cleaning up sends what is still waiting, so the uploads are complete before they are
    // counted. Both outputs refer to locals and must be detached before the test ends.
    logging::xLogger::CleanupServerSink();
    logging::xLogger::SetCrashHandlerSink([](auto, auto) {});

    EXPECT_THAT(crumbs[0], "debug:stays here");
    // The debug line goes to the crash notes but isn't uploaded. The warning and the first long
    // text share one upload; the second long text would make it too large and goes alone.
    ASSERT_EQ(uploads.size(), 2u);
    const auto lines = nlohmann::json::parse(uploads[0]);
    ASSERT_EQ(lines.size(), 2u);
    // The line break at the end is cut off, while the quotes survive the JSON round trip.
    EXPECT_THAT(lines[0].get<std::string>(), testing::EndsWith("] [early] [warning] a \"quote\""));
}

TEST(Loki, OneDocumentHoldsAllMessages) {
    // Microseconds become nanoseconds by three more zeros. The last byte isn't valid UTF-8 and
    // must be replaced, or the document couldn't be encoded.
    const std::vector<logging::xLokiSink::Entry> entries{
        {std::chrono::microseconds(1'700'000'000'000'001), "cad", spdlog::level::err, "a \"b\"\xff"}};
    EXPECT_EQ(
        logging::FormatLogMessages({{"app", "quvero"}}, entries),
        "{\"streams\":[{\"stream\":{\"app\":\"quvero\"},\"values\":[[\"1700000000000001000\",\"a \\\"b\\\"\uFFFD\","
        "{\"level\":\"error\",\"logger\":\"cad\"}]]}]}");
}

TEST(ModuleLog, ClosingOneWindowLeavesTheOthersLog) {
    const Context context;
    // Writing must be possible before any log is open.
    tLog->writeStringToLog("nobody listens");
    InitLog("browser.txt");
    InitLog("planner.txt");
    // Values are printed with six significant digits, so 0.1234567 appears as 0.123457.
    const double point[1][3] = {{1, 2, 0.1234567}};
    tLog->writeVectorArrawToLog("Axis", point, 1);
    // Without a name the log opened last is ended, and writing falls back to the browser's. The
    // check for Axis shows that a line goes to the newest log alone.
    EndLog();
    tLog->writeStringToLog("still here");
    EndLog("browser.txt");
    EXPECT_FALSE(tLog);

    EXPECT_THAT(Read(getUserTempDir() + "planner.txt"),
                AllOf(HasSubstr("Axis\n[0]:1, 2, 0.123457, \n"), HasSubstr("Program END"), HasSubstr("Log Ended")));
    EXPECT_THAT(Read(getUserTempDir() + "browser.txt"), AllOf(HasSubstr("Program START"), HasSubstr("still here"),
                                                              HasSubstr("Log Ended"), Not(HasSubstr("Axis"))));
}

}  // namespace
