/*
 * Tests imports, online fetches and the sealed store from end to end, with a real manager on a
 * temporary folder. The fixture writes small maker folders, a test takes them in and then reads
 * the meshes back. Since Mesh gives each size its own bytes, a comparison tells which maker or
 * edition a mesh came from. The kill test starts this same program again as a worker and needs
 * Linux for it.
 */
#include <gtest/gtest.h>
#include <signal.h>

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <chrono>
#include <thread>

#include "foundation/archive/ArchiveUtil.h"
#include "foundation/cloud/OnlineLibraries.h"
#include "foundation/xml/CXml.h"
#include "stllib/catalogue/serializeCatalogue.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"
#include "stllib/store/STLLibraryStore.h"
#include "stllib/store/files.h"
#include "stllib/store/stl.h"

using namespace stllib;
using impl::store::ImportReport;
using impl::store::STLLibraryStore;
namespace api = ssc::stlapi;

namespace {

/// A mesh that can be told from others by its size.
QByteArray Mesh(float size) {
    // The size is also the largest x, which lets the kill test read it back from the bounding box.
    return writeStl({{StlPoint{0, 0, 0}, StlPoint{size, 0, 0}, StlPoint{0, size, 0}}});
}

class ImportTest : public testing::Test {
protected:
    void Write(const QString& path, const QByteArray& bytes) {
        QDir().mkpath(QFileInfo(At(path)).path());
        // A failed ASSERT leaves only this function; the test that called it is marked as failed
        // but runs on.
        ASSERT_TRUE(impl::store::WriteWhole(At(path), bytes));
    }
    QString At(const QString& path) const { return m_home.filePath(path); }

    /// A maker's folder: one line with implants named after the data ids of their meshes.
    void WriteCatalogue(const QString& folder, const QString& maker, const QList<api::Id>& meshes) {
        api::STLCatalogue catalogue;
        catalogue.manufacturers.append({5, maker, {}, {}, 0});
        api::STLImplantModel model;
        model.id = 6;
        model.name = "Line";
        model.pId = 5;
        catalogue.implantModels.append(model);
        for (const api::Id mesh : meshes) {
            api::STLImplant implant;
            // File, data id and implant name share one number, so a test can tell from the name
            // which mesh an implant should have.
            implant.id = implant.stlDataId = mesh;
            implant.pId = 6;
            implant.name = QString::number(mesh);
            implant.revisionId = 3;
            // A version 5 UUID is computed from its input, so the same maker and name give the
            // same UUID in each edition.
            implant.uuid = QUuid::createUuidV5({}, maker + implant.name).toString(QUuid::WithoutBraces);
            catalogue.implants.append(implant);
        }
        Write(folder + "/catalogue.json", *api::rapidjson_serializer::serializeCatalogue(catalogue));
    }

    QTemporaryDir m_home;
    // Members are built in order and destroyed in reverse, so the folder is there before the
    // manager and goes after it. Keep it below m_home.
    STLLibraryManager m_manager{m_home.filePath("library"), {}};
};

}  // namespace

TEST_F(ImportTest, LeavesOutDamagedItemsAndNamesThem) {
    WriteCatalogue("acme", "Acme", {1, 2, 3, 4});
    // The name with revision 3, the one in the catalogue, must win over the plain 1.stl. Of the
    // others, 2 is cut short, 3 has no file and 4 has corners that aren't numbers, which makes one
    // item and three problems.
    Write("acme/stl/1_3.stl", Mesh(1));
    Write("acme/stl/1.stl", Mesh(9));
    Write("acme/stl/2.stl", Mesh(2).chopped(7));
    Write("acme/stl/4.stl", Mesh(std::nanf("")));
    const auto report = m_manager.importCatalogue(At("acme"));
    ASSERT_TRUE(report);
    EXPECT_EQ(report->items, 1);
    EXPECT_EQ(report->problems.size(), 3) << report->problems.join('\n').toStdString();
    const auto library = m_manager.getCachedCollection();
    ASSERT_EQ(library->implants.size(), 1u);
    EXPECT_EQ(library->manufacturers.at(0).name, "Acme [Imported]");
    EXPECT_EQ(m_manager.takeMesh(library->implants[0].uuid)->stl, Mesh(1));
}

TEST_F(ImportTest, OneMakersMeshesNeverReplaceAnothers) {
    // Both makers call their mesh 1, yet each implant must get the shape of its own maker.
    WriteCatalogue("a", "A", {1});
    Write("a/1.stl", Mesh(1));
    WriteCatalogue("b", "B", {1});
    Write("b/1.stl", Mesh(2));
    ASSERT_TRUE(m_manager.importCatalogue(At("a")));
    // An import takes the path of the catalogue itself as well as that of its folder.
    ASSERT_TRUE(m_manager.importCatalogue(At("b/catalogue.json")));
    auto library = m_manager.getCachedCollection();
    ASSERT_EQ(library->implants.size(), 2u);
    for (const auto& implant : library->implants) {
        const bool isA = library->getImplantTreeById(implant.id)->manufacturer.name.startsWith('A');
        EXPECT_EQ(m_manager.takeMesh(implant.uuid)->stl, Mesh(isA ? 1 : 2));
    }
    ASSERT_TRUE(m_manager.deleteLibrary("A [Imported]"));
    library = m_manager.getCachedCollection();
    ASSERT_EQ(library->implants.size(), 1u);
    // Deleting A must leave B's mesh alone, although both came in under the same number.
    EXPECT_EQ(m_manager.takeMesh(library->implants[0].uuid)->stl, Mesh(2));
}

TEST_F(ImportTest, PlansKeepTheirMeshes) {
    WriteCatalogue("a", "A", {1});
    Write("a/1.stl", Mesh(1));
    ASSERT_TRUE(m_manager.importCatalogue(At("a")));
    const QUuid uuid = m_manager.getCachedCollection()->implants.at(0).uuid;
    // Stands for what a plan remembers: the hash of the mesh as it was before the new edition.
    const QString planned = m_manager.takeMesh(uuid)->sha256;

    // A new edition has another shape under the same name.
    Write("a/1.stl", Mesh(2));
    ASSERT_TRUE(m_manager.importCatalogue(At("a")));
    EXPECT_EQ(m_manager.getCachedCollection()->implants.at(0).uuid, uuid);
    // The UUID now leads to the new shape, while UUID and old hash together still give the old
    // one, even after the maker is deleted.
    EXPECT_EQ(m_manager.takeMesh(uuid)->stl, Mesh(2));
    EXPECT_EQ(m_manager.planMesh(uuid, planned)->stl, Mesh(1));

    ASSERT_TRUE(m_manager.deleteLibrary("A [Imported]"));
    EXPECT_EQ(m_manager.planMesh(uuid, planned)->stl, Mesh(1));
    // A text that leads to another folder isn't a hash and must find nothing.
    EXPECT_FALSE(m_manager.planMesh(uuid, "../../a/1"));
}

TEST_F(ImportTest, FetchesAMakerWholeOrNotAtAll) {
    WriteCatalogue("there", "Acme", {1, 2});
    std::map<quint64, QByteArray> meshes{{1, Mesh(1)}};
    // The manager isn't given these functions directly; it finds them through the shared object
    // that installed() returns. They refer to locals of this test, so they can be called only
    // while it runs.
    OnlineLibraries& online = OnlineLibraries::installed();
    online.catalogue = [&](Job&) { return *impl::store::ReadWhole(At("there/catalogue.json")); };
    // For an id that isn't in the map, operator[] gives an empty byte array, so mesh 2 arrives
    // empty at first.
    online.mesh = [&](quint64 id, Job&) -> ::Result<QByteArray> { return meshes[id]; };

    EXPECT_EQ(m_manager.findOnline(), QStringList("Acme"));
    EXPECT_FALSE(m_manager.fetchOnline("Acme"));  // a mesh is missing
    // The implant whose mesh did arrive must stay out too.
    EXPECT_TRUE(m_manager.getCachedCollection()->implants.empty());

    meshes[2] = Mesh(2);
    ASSERT_TRUE(m_manager.fetchOnline("Acme"));
    const auto library = m_manager.getCachedCollection();
    ASSERT_EQ(library->implants.size(), 2u);
    EXPECT_EQ(m_manager.takeMesh(library->implants[1].uuid)->stl, Mesh(2));
    EXPECT_EQ(m_manager.findOnline(), QStringList());

    WriteCatalogue("there", "Acme", {1, 2, 3});
    // A third implant at the source makes the maker worth fetching again, but looking alone
    // changes nothing in the library.
    EXPECT_EQ(m_manager.findOnline(), QStringList("Acme"));
    EXPECT_EQ(m_manager.getCachedCollection()->implants.size(), 2u);

    // Makers fetched online keep their plain name, without the [Imported] that folders and
    // archives get.
    ASSERT_TRUE(m_manager.deleteLibrary("Acme"));
    EXPECT_TRUE(m_manager.getCachedCollection()->implants.empty());
    EXPECT_EQ(m_manager.findOnline(), QStringList("Acme"));
}

/// A list's entry, to which `path` leads from the root of the file.
void SetAll(CXml& file, const QByteArray& path, const std::vector<std::pair<const char*, const char*>>& values) {
    // An empty path stands for the root and gives keys such as ::NAME.
    for (const auto& [key, text] : values) file.SetData((path + "::" + key).constData(), text);
}

TEST_F(ImportTest, TakesInLibrariesOfOlderInstallations) {
    const char* implantId = "6f1c0f3a-0000-4000-8000-00000000abcd";
    const char* lostId = "6f1c0f3a-0000-4000-8000-00000000abce";
    const char* scanId = "6f1c0f3a-0000-4000-8000-00000000abcf";
    const char* pinId = "6f1c0f3a-0000-4000-8000-00000000abd0";
    // qCompress puts four bytes with the length before the zlib stream; mid(4) takes them off, as
    // the old files hold the bare stream. The folder is called A and B, but the name in the file,
    // A & B, is the one that counts.
    Write(QString("old/A and B/implant/%1.stl").arg(implantId), qCompress(Mesh(1)).mid(4));
    // Without its last nine bytes the stream can't be unpacked whole, so this implant has no mesh.
    Write(QString("old/A and B/implant/%1.stl").arg(lostId), qCompress(Mesh(2)).mid(4).chopped(9));
    Write(QString("old/Scans/primary_scanabutment/%1.stl").arg(scanId), qCompress(Mesh(3)).mid(4));
    Write(QString("old/Pins/implant/%1.stl").arg(pinId), qCompress(Mesh(4)).mid(4));

    CXml implants, scans, pins;
    SetAll(implants, "", {{"NAME", "A & B"}, {"MODELS::OBJ_0::NAME", "Line"}, {"MODELS::COUNT", "1"}});
    // The sleeve is referred to by name and the scan abutments by GUID. lostId belongs to an
    // implant, so one of the two scan references resolves.
    SetAll(implants, "MODELS::OBJ_0::IMPLANTS::OBJ_0",
           {{"NAME", "4.0x10"},
            {"GUID", implantId},
            {"DIAMETER", "4.0"},
            {"SLEEVEREF::OBJ_0::SLEEVEREF", "Generic__S5"},
            {"SCREF::OBJ_0::SCREF", scanId},
            {"SCREF::OBJ_1::SCREF", lostId}});
    SetAll(implants, "MODELS::OBJ_0::IMPLANTS::OBJ_1", {{"NAME", "Cut off"}, {"GUID", lostId}});
    SetAll(scans, "", {{"NAME", "A & B"}, {"PRSCOBJ::OBJ_0::NAME", "Body"}, {"PRSCOBJ::OBJ_0::GUID", scanId}});
    // Pins come in a file of the same name as the implants', with OBJECTS in place of MODELS, and
    // must end up among the pins.
    SetAll(pins, "", {{"NAME", "Pins"}, {"OBJECTS::OBJ_0::NAME", "Line"}});
    SetAll(pins, "OBJECTS::OBJ_0::IMPLANTS::OBJ_0", {{"NAME", "1.5x20"}, {"GUID", pinId}});
    ASSERT_EQ(implants.Save(qPrintable(At("old/A and B/implant_manufacturers.cxml"))), 1);
    ASSERT_EQ(scans.Save(qPrintable(At("old/Scans/abutment_manufacturers.cxml"))), 1);
    ASSERT_EQ(pins.Save(qPrintable(At("old/Pins/implant_manufacturers.cxml"))), 1);
    const auto zip = ArchiveUtil::ArchiveType::Zip;
    ASSERT_TRUE(ArchiveUtil::archiveFolder(zip, At("old").toStdString(), At("old.zip").toStdString(), {}));

    // The second round takes in the same archive again and must report the same three items, an
    // implant, a scan abutment and a pin, without doubling them in the library.
    for (int times = 0; times < 2; ++times) {
        const auto report = m_manager.importCatalogue(At("old.zip"));
        ASSERT_TRUE(report) << report.error().text;
        EXPECT_EQ(report->items, 3);
        EXPECT_EQ(report->problems, QStringList("Cut off: its mesh is missing"));
    }
    const auto library = m_manager.getCachedCollection();
    ASSERT_EQ(library->implants.size(), 1u);
    const auto tree = library->getImplantTreeByUUID(QUuid::fromString(QString(implantId)));
    ASSERT_TRUE(tree);
    EXPECT_EQ(tree->manufacturer.name, "A & B [Imported]");
    EXPECT_EQ(tree->implant.diameter, 4);
    EXPECT_EQ(tree->implant.resolvedScanAbutments.size(), 1u);
    // The name is kept under this key even though the library has no such sleeve.
    EXPECT_EQ(tree->implant.jsonData.value("sleeveReferenceNames").toStringList(), QStringList("Generic__S5"));
    EXPECT_EQ(m_manager.takeMesh(tree->implant.uuid)->stl, Mesh(1));
    ASSERT_EQ(library->pins.size(), 1u);
    EXPECT_EQ(library->pinModels.at(0).name, "Pins [Imported]");
}

TEST_F(ImportTest, ArchivesStayInTheirFolder) {
    // The catalogue lies one folder down in the archive and its mesh in a folder below that; the
    // import has to find both.
    WriteCatalogue("maker/library", "Zipped", {1});
    Write("maker/library/meshes/1.stl", Mesh(1));
    const auto zip = ArchiveUtil::ArchiveType::Zip;
    ASSERT_TRUE(ArchiveUtil::archiveFolder(zip, At("maker").toStdString(), At("good.zip").toStdString(), {}));
    ASSERT_TRUE(m_manager.importCatalogue(At("good.zip")));
    EXPECT_EQ(m_manager.getCachedCollection()->implants.size(), 1u);

    // The same archive, but with a name that leads out of the folder; names have the same length.
    QFile file(At("good.zip"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // Both names have 20 characters, so the offsets stored in the archive still hold after the
    // replacement.
    const QByteArray hostile = file.readAll().replace("library/meshes/1.stl", "../../../../evil.stl");
    Write("deep/er/still/bad.zip", hostile);
    EXPECT_FALSE(m_manager.importCatalogue(At("deep/er/still/bad.zip")));
    // Four steps up from deep/er/still lead through m_home to the temporary folder, and from a
    // place nearer the root to the root itself, so both are checked.
    EXPECT_FALSE(QFile::exists(QDir::tempPath() + "/evil.stl") || QFile::exists("/evil.stl"));
    EXPECT_EQ(m_manager.getCachedCollection()->implants.size(), 1u);
}

/// Run by the test below in a process of its own.
TEST(ImportWorker, DISABLED_ImportsWithoutEnd) {
    const QString home = qEnvironmentVariable("IMPORT_HOME");
    STLLibraryManager manager(home + "/library", {});
    // Switches between the editions on each turn, so a kill can fall in the middle of replacing
    // one with the other. The loop ends only with the process, hence the DISABLED_ that keeps it
    // out of normal runs.
    for (int i = 0;; ++i) (void)manager.importCatalogue(home + (i % 2 ? "/new" : "/old"));
}

TEST_F(ImportTest, SurvivesAKillAtAnyMoment) {
    const QList<api::Id> ids = {1, 2, 3, 4, 5, 6, 7, 8};
    // Meshes of the new edition are 100 larger: implant 3 has size 3 in the old one and 103 in the
    // new.
    for (const char* edition : {"old", "new"}) {
        WriteCatalogue(edition, "Acme", ids);
        for (const api::Id id : ids)
            Write(QStringLiteral("%1/%2.stl").arg(edition).arg(id), Mesh(float(id) + (edition[0] == 'n' ? 100 : 0)));
    }
    // Gives the library a whole edition to fall back on, even if the worker is killed before it
    // has done anything.
    ASSERT_TRUE(m_manager.importCatalogue(At("old")));
    // The worker inherits the environment and learns from it which folder to use.
    qputenv("IMPORT_HOME", m_home.path().toLocal8Bit());
    for (int round = 0; round < 12; ++round) {
        QProcess worker;
        // This path is the running program itself, so the worker is the same build as the test.
        worker.start("/proc/self/exe", {"--gtest_also_run_disabled_tests", "--gtest_filter=ImportWorker.*"});
        ASSERT_TRUE(worker.waitForStarted());
        // The waits grow from 60 to 247 milliseconds, so the kills fall at different points of the
        // work.
        std::this_thread::sleep_for(std::chrono::milliseconds(60 + 17 * round));
        kill(pid_t(worker.processId()), SIGKILL);
        worker.waitForFinished();

        // A new manager each round sees what the killed worker left on disk, not what an earlier
        // one had in memory.
        STLLibraryManager manager(At("library"), {});
        const auto library = manager.getCachedCollection();
        ASSERT_EQ(library->implants.size(), std::size_t(ids.size())) << "round " << round;
        // 1 for the new edition and 0 for the old, judged by the first implant. The loop below
        // then expects the same edition of all, so a mix of the two fails.
        const float edition =
            stllib::stlBoundingBox(*readStl(manager.takeMesh(library->implants[0].uuid)->stl))[1] > 100;
        for (const auto& implant : library->implants)
            EXPECT_EQ(manager.takeMesh(implant.uuid)->stl, Mesh(implant.name.toFloat() + 100 * edition))
                << "round " << round;
    }
}

TEST_F(ImportTest, FindsItsMeshesAgainWithoutTheManifest) {
    WriteCatalogue("a", "A", {1, 2});
    Write("a/1.stl", Mesh(1));
    Write("a/2.stl", Mesh(2));
    ASSERT_TRUE(m_manager.importCatalogue(At("a")));
    Write("library/manifest.rje", "damaged");
    // m_manager has already been using the library, so a fresh manager is needed to meet the
    // damaged file.
    STLLibraryManager manager(At("library"), {});
    ASSERT_EQ(manager.getCachedCollection()->implants.size(), 2u);
    WriteCatalogue("b", "B", {7});
    Write("b/7.stl", Mesh(7));
    // The rebuilt manifest must also take new entries beside the old ones.
    ASSERT_TRUE(manager.importCatalogue(At("b")));
    EXPECT_EQ(manager.getCachedCollection()->implants.size(), 3u);
}

TEST(Store, OpensOnlyWhatItSealed) {
    QTemporaryDir folder;
    // The two stores differ only in their key, so a failure to open is due to the key and not to
    // the folder.
    const STLLibraryStore store({folder.path(), {}, {}, "key"}), other({folder.path(), {}, {}, "other"});
    // Nothing, a single byte and a long run that compresses well.
    for (const QByteArray& bytes : {QByteArray(""), QByteArray("x"), QByteArray(100000, 'y')}) {
        const auto sealed = store.compressAndEncrypt(bytes);
        ASSERT_TRUE(sealed);
        EXPECT_EQ(store.decryptAndDecompress(*sealed), bytes);
        EXPECT_FALSE(other.decryptAndDecompress(*sealed));
        // A missing last byte must make opening fail, not give shorter content.
        EXPECT_FALSE(store.decryptAndDecompress(sealed->chopped(1)));
    }
}
