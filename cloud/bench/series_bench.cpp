/*
 * Measures sending and fetching a series through the program's own client, with curl doing similar
 * work for comparison. The benchmarks share one Place, which starts a local server, writes the
 * slices, packs them and signs in. Their order matters: the fetches read the "series.zip" that the
 * curl upload has put into the project "curl".
 */
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

#include "cloud/calls.h"
#include "cloud/transfers/ProjectTransfer.h"
#include "foundation/Context.h"
#include "foundation/archive/ArchiveUtil.h"
#include "foundation/paths/Paths.h"

namespace {

// 524288 bytes in each slice, so 262144000 bytes in the series.
constexpr int slices = 500, bytesInEach = 512 * 512 * 2;

/// A series, the same in one archive, and a server that takes both.
struct Place {
    Place() {
        // Static because QCoreApplication keeps references to the count and the arguments for as
        // long as it lives.
        static int count = 1;
        static char name[] = "cloud_bench", *arguments[] = {name};
        static QCoreApplication application(count, arguments);
        context.paths().setHome(home.path() + '/');
        server.start("python3", {"-B", QUVERO_CLOUD_SERVER});
        server.waitForReadyRead(20000);
        // The first line that the server prints is its port.
        address = QString("http://127.0.0.1:%1/api/").arg(QString(server.readLine()).trimmed());
        QDir().mkpath(series);
        std::vector<std::string> files;
        for (int i = 0; i < slices; ++i) {
            QFile file(series + QString("/%1.dcm").arg(i));
            QByteArray noise(bytesInEach, 0);
            // A seed for each slice makes the slices differ, yet the same in every run. The shift
            // by 25 leaves 7 bits, 0 to 127, in every second byte; the others stay zero.
            unsigned state = unsigned(i) + 1;
            for (int at = 0; at < noise.size(); at += 2)
                noise[at] = char((state = state * 1664525u + 1013904223u) >> 25);
            if (!file.open(QIODevice::WriteOnly) || file.write(noise) != noise.size()) std::abort();
        }
        if (!ArchiveUtil::archivePaths(ArchiveUtil::ArchiveType::Zip, {series.toStdString()}, packed.toStdString(), {}))
            std::abort();
        if (!client.Open({address, "a@clinic.test", "secret", {}})) std::abort();
        // The account is empty until a session is open, so this has to follow Open.
        versions = std::make_unique<KnownVersions>(client.account());
        if (!client.Run(ssc::calls::CreateProject("curl", {}))) std::abort();
        const ssc::Call<ssc::Session> session = ssc::calls::OpenSession("a@clinic.test", "secret");
        // The client doesn't give out its session id, so a second session is opened for curl.
        token = client.Run(session)->sessionId;
    }
    ~Place() {
        // The session is closed while the server still runs; then the server's input ends and its
        // exit is awaited.
        client.Close();
        server.closeWriteChannel();
        server.waitForFinished();
    }
    bool Curl(const QStringList& arguments) const {
        // With -f curl fails on an HTTP error, so a refusal isn't measured as a success.
        return QProcess::execute(
                   "curl", QStringList{"-sf", "-o", home.filePath("got"), "-H", "Authorization: Bearer " + token} +
                               arguments) == 0;
    }

    Context context;
    QTemporaryDir home;
    // Both paths are made from `home`, which therefore has to be declared before them.
    const QString series = home.filePath("series"), packed = home.filePath("packed.zip");
    QProcess server;
    QUrl address;
    ssc::Client client;
    std::unique_ptr<KnownVersions> versions;
    QString token;
};

Place& There() {
    // Built by the first benchmark that asks. Each asks before its loop, so the preparation isn't
    // in the measured time.
    static Place place;
    return place;
}

void Send(benchmark::State& state) {
    Place& place = There();
    int number = 0;
    for (auto _ : state) {
        // Each pass sends to a study of its own, "study1" to "study5", so none meets what an
        // earlier pass has sent.
        const CloudStudy study{QString("study%1").arg(++number), {}};
        if (!UploadSeries(place.client, *place.versions, study, place.series, Job::Silent()))
            return state.SkipWithError("not sent");
    }
}
/// The archive is there already.
void SendByCurl(benchmark::State& state) {
    const Place& place = There();
    for (auto _ : state)
        if (!place.Curl({"-F", "project_name=curl", "-F", "file_name=series.zip", "-F", "type=document", "-F",
                         "replaces=*", "-F", "metadata={}", "-F", "file=@" + place.packed,
                         place.address.toString() + "project/file"}))
            return state.SkipWithError("not sent");
}
void Fetch(benchmark::State& state) {
    Place& place = There();
    for (auto _ : state)
        if (!place.client.Run(ssc::calls::FetchFile("curl", {.name = "series.zip"}, place.home.filePath("fetched"))))
            return state.SkipWithError("not fetched");
}
void FetchByCurl(benchmark::State& state) {
    const Place& place = There();
    for (auto _ : state)
        if (!place.Curl({place.address.toString() + "project/file?project_name=curl&file_name=series.zip"}))
            return state.SkipWithError("not fetched");
}

// Real time is measured because the work happens on other threads and in other processes, which
// the calling thread's processor time would miss. The constants below register the benchmarks
// before main starts, in the order in which they stand.
const auto add = [](const char* name, void (*run)(benchmark::State&)) {
    return benchmark::RegisterBenchmark(name, run)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);
};
const auto* a = add("send 500 slices/ours", &Send);
const auto* b = add("send 500 slices/curl_archive_only", &SendByCurl);
const auto* c = add("fetch 500 slices/ours", &Fetch);
const auto* d = add("fetch 500 slices/curl", &FetchByCurl);

}  // namespace
