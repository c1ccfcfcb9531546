/*
 * Tests packing and unpacking, the chunked compression and the CAM5 containers on real files in
 * temporary folders. The archive tests share a fixture with a small source tree, a target that
 * doesn't exist yet and a record of progress calls; they compare whole trees of names as well as
 * contents. Harmful archives are built with libarchive directly, and damaged ones by changing good
 * copies. Random numbers have fixed seeds, so a failing round can be repeated.
 */
#include <archive.h>
#include <archive_entry.h>
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <random>

#include "foundation/archive/ArchiveUtil.h"
#include "foundation/archive/CAM5.h"
#include "foundation/archive/TZIPUtil.h"
#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/crypto/CryptoUtil.h"

using namespace ArchiveUtil;

namespace {

// A failed ASSERT leaves only this helper; the test that called it runs on, though it is marked as
// failed.
void Write(const QString& path, const QByteArray& bytes) {
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
}

// A missing file gives a text of its own, so that it can't be mistaken for an empty one.
QByteArray Read(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : "(none)";
}

/// Everything below a folder, hidden entries too.
QStringList Tree(const QString& folder, const QString& prefix = {}) {
    QStringList names;
    const auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    // Names are relative to the folder and sorted, so trees in different places can be compared.
    // Links are listed but not entered, or a loop would never end.
    for (const QFileInfo& info : QDir(folder).entryInfoList(all, QDir::Name)) {
        names << prefix + info.fileName();
        if (info.isDir() && !info.isSymLink()) names << Tree(info.filePath(), prefix + info.fileName() + '/');
    }
    return names;
}

// The type decides whether `link` becomes a symbolic or a hard link. The size counts only for
// regular files without a link.
struct Entry {
    const char* name;
    int type = AE_IFREG;
    const char* link = nullptr;
    // By default the content is "xxx", which can be told from the "old" that a test put there
    // before.
    std::size_t size = 3;
};

/// An archive such as no honest program writes.
void WriteTar(const QString& path, const std::vector<Entry>& entries) {
    archive* out = archive_write_new();
    archive_write_set_format_pax_restricted(out);
    archive_write_add_filter_gzip(out);
    archive_write_open_filename(out, path.toUtf8());
    for (const Entry& e : entries) {
        archive_entry* entry = archive_entry_new();
        archive_entry_set_pathname(entry, e.name);
        archive_entry_set_filetype(entry, e.type);
        archive_entry_set_perm(entry, 0644);
        if (e.link && e.type == AE_IFLNK) archive_entry_set_symlink(entry, e.link);
        if (e.link && e.type == AE_IFREG) archive_entry_set_hardlink(entry, e.link);
        // Links and special files carry no data, so their header has to announce a size of 0.
        const bool hasData = e.type == AE_IFREG && !e.link;
        archive_entry_set_size(entry, hasData ? static_cast<la_int64_t>(e.size) : 0);
        archive_write_header(out, entry);
        if (hasData) archive_write_data(out, std::string(e.size, 'x').data(), e.size);
        archive_entry_free(entry);
    }
    archive_write_free(out);
}

// Random bytes hardly shrink, so an archive with them stays at least about as long as they are.
QByteArray Noise(int size) {
    std::mt19937 random(2);
    QByteArray bytes(size, 0);
    for (char& byte : bytes) byte = static_cast<char>(random());
    return bytes;
}

struct Archives : testing::Test {
    // Has to stay the first member, because the paths below are derived from it as they are
    // initialized.
    QTemporaryDir dir;
    const QString from = dir.filePath("from");
    // Neither "new" nor "to" exists at first. Extraction has to create both, and the presence of
    // "new" shows whether it left anything behind.
    const QString to = dir.filePath("new/to");
    const std::string file = dir.filePath("a.bin").toStdString();
    std::vector<std::pair<int, int>> seen;
    const Progress progress = [this](int done, int total) { seen.emplace_back(done, total); };

    // Makes five entries: two files at the top, the folder "sub", and in it a file and an empty
    // folder. They cover hidden names, letters beyond ASCII and folders without content.
    void SetUp() override {
        Write(from + "/.hidden", "h");
        Write(from + "/b.txt", "bb");
        Write(from + "/sub/Zähne.stl", QByteArray(100'000, 's') + Noise(5000));
        QDir().mkpath(from + "/sub/empty");
    }
};

}  // namespace

TEST_F(Archives, WhatIsPackedComesBack) {
    for (const ArchiveType type : {ArchiveType::Tar, ArchiveType::TarGz, ArchiveType::Zip}) {
        seen.clear();
        ASSERT_TRUE(archiveFolder(type, from.toStdString(), file, progress));
        // archiveFolder counts from 1, and folders count as entries too: the source tree has five.
        EXPECT_EQ(seen.front(), std::make_pair(1, 5));
        EXPECT_EQ(seen.back(), std::make_pair(5, 5));
        ASSERT_TRUE(extractArchive(type, file, to.toStdString(), {}));
        EXPECT_EQ(Tree(to), Tree(from));
        EXPECT_EQ(Read(to + "/sub/Zähne.stl"), Read(from + "/sub/Zähne.stl"));
        // The next format has to start without a target, or leftovers could hide a missing entry.
        QDir(to).removeRecursively();
    }
    EXPECT_FALSE(archiveFolder(static_cast<ArchiveType>(7), from.toStdString(), file, {}));
    // The path leads through a.bin, which is a file by now, so no archive can be created there.
    EXPECT_FALSE(archiveFolder(ArchiveType::Zip, from.toStdString(), file + "/no/a.zip", {}));
}

TEST_F(Archives, TheThreeWritersNameTheirEntries) {
    ASSERT_TRUE(archiveFilesInFolder(ArchiveType::Zip, from.toStdString(), file, progress));
    // Only b.txt is packed: the hidden file and the subfolder are left out. This writer reports
    // progress from 0, unlike archiveFolder.
    EXPECT_EQ(seen, (std::vector{std::make_pair(0, 1)}));
    ASSERT_TRUE(extractArchive(ArchiveType::Zip, file, to.toStdString(), {}));
    EXPECT_EQ(Tree(to), QStringList("b.txt"));

    // A link back to the folder around it isn't followed round and round.
    QFile::link(from, from + "/sub/loop");
    // A separator at the end must not cost "sub" its name, and a path that doesn't exist must not
    // make the call fail.
    const std::vector<std::string> paths = {(from + "/sub/").toStdString(), "/none", (from + "/b.txt").toStdString()};
    seen.clear();
    ASSERT_TRUE(archivePaths(ArchiveType::Zip, paths, file, progress));
    EXPECT_EQ(seen.front().first, 0);
    EXPECT_EQ(seen.back().first, seen.back().second);
    ASSERT_TRUE(extractArchive(ArchiveType::Zip, file, to.toStdString(), {}));
    const QStringList tree = Tree(to);
    EXPECT_TRUE(tree.contains("sub/Zähne.stl") && tree.contains("sub/empty") && tree.contains("b.txt"));
    // One pass through the link is accepted; this name would prove a second one.
    EXPECT_FALSE(tree.contains("sub/loop/sub/loop"));
}

// Each case begins with a valid "keep" that would replace the existing file. If entries were put
// in place while later ones are still unchecked, "keep" would no longer read "old".
TEST_F(Archives, HostileArchivesChangeNothing) {
    const QString outside = dir.filePath("outside");
    QDir().mkpath(outside);
    Write(to + "/keep", "old");
    // Leads out of the target, so that the entry "link/x" would end up in the folder outside. The
    // tree compared below starts at the common parent and would show it.
    QFile::link(outside, to + "/link");
    const QStringList before = Tree(dir.path());
    // In order: a path that climbs out, an absolute path, a symbolic link, a hard link, a pipe, an
    // entry below an existing link, an entry below a file, and one that is too large.
    const std::vector<Entry> cases[] = {
        {{"keep"}, {"../../x"}},
        {{"keep"}, {"/tmp/quvero-archive-test"}},
        {{"keep"}, {"s", AE_IFLNK, "/etc/passwd"}},
        {{"keep"}, {"h", AE_IFREG, "keep"}},
        {{"keep"}, {"fifo", AE_IFIFO}},
        {{"keep"}, {"link/x"}},
        {{"keep"}, {"keep/x"}},
        {{"keep"}, {"bomb", AE_IFREG, nullptr, 5000}},
    };
    // The archive lies in a folder of its own, because writing it below `dir` would itself change
    // the tree that is compared.
    const QTemporaryDir elsewhere;
    const QString hostile = elsewhere.filePath("hostile.tgz");
    for (const auto& entries : cases) {
        WriteTar(hostile, entries);
        ExtractOptions options;
        // The entry of 5000 bytes exceeds this, while those of 3 bytes stay far below it.
        options.largest = 1000;
        EXPECT_FALSE(extractArchive(ArchiveType::TarGz, hostile.toStdString(), to.toStdString(), options, {}))
            << entries.back().name;
        EXPECT_EQ(Tree(dir.path()), before) << entries.back().name;
        EXPECT_EQ(Read(to + "/keep"), "old");
    }
    // The counterpart: an ordinary archive made by the same helper is accepted, and may replace an
    // existing file.
    WriteTar(hostile, {{"keep"}, {"more/x"}});
    EXPECT_TRUE(extractArchive(ArchiveType::TarGz, hostile.toStdString(), to.toStdString(), {}));
    EXPECT_EQ(Read(to + "/keep"), "xxx");
}

TEST_F(Archives, DamagedCopiesAreRefusedWholeOrGiveFiles) {
    std::mt19937 random(1);
    for (const ArchiveType type : {ArchiveType::TarGz, ArchiveType::Zip}) {
        ASSERT_TRUE(archiveFolder(type, from.toStdString(), file, {}));
        const QByteArray good = Read(QString::fromStdString(file));
        for (int i = 0; i < 60; ++i) {
            QByteArray bad = good;
            const int place = static_cast<int>(random() % static_cast<unsigned>(bad.size()));
            // Odd rounds cut the archive at a random place, even ones flip a single bit.
            if (i % 2)
                bad.truncate(place);
            else
                bad[place] = static_cast<char>(bad[place] ^ 0x10);
            Write(QString::fromStdString(file), bad);
            const bool extracted = extractArchive(type, file, to.toStdString(), {});
            // Success and the presence of "new" have to agree: a refused archive may not even
            // leave the folder that extraction creates.
            EXPECT_EQ(extracted, QFile::exists(dir.filePath("new"))) << i;
            // Names may change; a ZIP archive that only lost its directory is still complete.
            const QByteArray scan = Read(to + "/sub/Zähne.stl");
            if (extracted && scan != "(none)") {
                EXPECT_EQ(scan, Read(from + "/sub/Zähne.stl")) << i;
            }
            // A cut TarGz must fail wherever the cut is. In a ZIP archive the 5000 bytes of noise
            // can't shrink, so a cut before 5000 always hits the scan's data, while a later one
            // may only cost the directory.
            if (i % 2 && (type == ArchiveType::TarGz || place < 5000)) {
                EXPECT_FALSE(extracted) << "cut at " << place << " of " << good.size();
            }
            QDir(dir.filePath("new")).removeRecursively();
        }
    }
}

TEST_F(Archives, ZipUtilMakesFilesWritable) {
    const QString zip = QString::fromStdString(file);
    ASSERT_EQ(TZIPUtil::compress({from}, zip, false), 0);
    // This file isn't in the archive. It was in the target before, and decompress is expected to
    // make it writable as well.
    Write(to + "/readonly", "x");
    QFile::setPermissions(to + "/readonly", QFile::ReadOwner);
    // A missing archive is told by 2, success by 0.
    EXPECT_EQ(TZIPUtil::decompress(zip + "x", to, false), 2);
    EXPECT_EQ(TZIPUtil::decompress(zip, to, false), 0);
    EXPECT_TRUE(QFile::permissions(to + "/readonly") & QFile::WriteOwner);
    // Entries keep the name of the packed folder, so the file is found below "from".
    EXPECT_EQ(Read(to + "/from/b.txt"), "bb");
}

TEST(Compression, ChunksComeBackAndErrorsAreTold) {
    using namespace xCompressionLibrary;
    // Not divisible by 4: the remainder of 3 gives the first three chunks 250'001 bytes and the
    // last one 250'000.
    const std::string text(1'000'003, 'q');
    const Bytes data = std::as_bytes(std::span(text));
    const auto frames = Compress(SplitDataIntoChunks(data, NumChunks{4}), 3, 2);
    const auto back = Decompress(std::vector<Bytes>(frames.begin(), frames.end()), 2);
    ASSERT_EQ(back.size(), 4u);
    EXPECT_EQ(back[2].size(), 250'001u);
    EXPECT_EQ(back[3].size(), 250'000u);
    // Ten bytes in chunks of four make 4, 4 and 2.
    EXPECT_EQ(SplitDataIntoChunks(data.first(10), ChunkSize{4}).back().size(), 2u);
    EXPECT_TRUE(Decompress(Compress(Bytes(), 3, 1)).empty());

    // Gives the text of a CompressionException, or an empty one if nothing was thrown. Any other
    // exception gets through and fails the test.
    const auto message = [](const auto& call) -> std::string {
        try {
            call();
        } catch (const CompressionException& error) {
            return error.what();
        }
        return "";
    };
    EXPECT_EQ(message([&] { Compress(data, 3, 0); }), "Invalid number of threads.");
    EXPECT_EQ(message([&] { Decompress(data); }), "Invalid compressed data!");
    // The first chunk holds 250'001 bytes, so the expected size is wrong by just one.
    EXPECT_EQ(message([&] { Decompress(frames[0], 250'002); }), "Decompressed size does not match expected size!");
    EXPECT_EQ(message([&] {
                  Decompress({frames[0], frames[1]}, std::vector<std::size_t>{1}, 1);
              }),
              "Data and original sizes must have the same size!");
    // A header that promises 64 GiB.
    const unsigned char bomb[] = {0x28, 0xB5, 0x2F, 0xFD, 0xE0, 0, 0, 0, 0, 0x10, 0, 0, 0, 0x01, 0, 0};
    EXPECT_EQ(message([&] { Decompress(std::as_bytes(std::span(bomb))); }), "Invalid compressed data!");
}

TEST(CAM5, RunsTheVendorsToolsOnCopies) {
    const QTemporaryDir dir;
    const QString tools = dir.filePath("tools");
    // Stand-ins that pack and unpack with tar, enciphered as the real ones are.
    const std::pair<QString, QByteArray> scripts[] = {
        {"WielandCAMEncryptor", "#!/bin/sh\ntar -cf \"$1.cam5zip\" -C \"$1\" .\n"},
        {"WielandCAMDecryptor", "#!/bin/sh\nmkdir \"${1%.cam5zip}\" && tar -xf \"$1\" -C \"${1%.cam5zip}\"\n"}};
    // The scripts follow the tools' convention for names: the encryptor packs folder "x" into
    // "x.cam5zip", and the decryptor unpacks that into "x" beside it.
    for (const auto& [name, script] : scripts) {
        const QString path = tools + '/' + name + ".yexe";
        Write(path, script);
        // Source and destination are the same path, so the script is enciphered in place.
        ASSERT_TRUE(CryptoUtil::encryptFileAes256(path.toStdString(), path.toStdString(),
                                                  CryptoUtil::GetCADEncryptionPassword(),
                                                  CryptoUtil::GetCADEncryptionAlgorithm()));
    }
    // The space in the name shows whether paths reach the tools in one piece.
    const QString mesh = dir.filePath("out/crown 1.stl");
    Write(mesh, "solid");
    Write(dir.filePath("out/job.cam5"), "<Attachments>crown 1.stl</Attachments>");
    // An older container already has the name of the result, and must not be taken for it or stand
    // in its way.
    Write(dir.filePath("out/crown 1.cam5zip"), "of last week");

    // Without the tools the name of the container stays empty.
    EXPECT_EQ(TCAM5Encryptor(mesh, dir.filePath("out/job.cam5"), dir.filePath("none")).cam5ZipFile, "");
    const QString container = TCAM5Encryptor(mesh, dir.filePath("out/job.cam5"), tools).cam5ZipFile;
    EXPECT_EQ(container, dir.filePath("out/crown 1.cam5zip"));
    // Declared outside the block, so that the path outlives the decryptor, whose end has to remove
    // the unpacked files.
    QString unpacked;
    {
        const TCAM5Decryptor decryptor(container, tools);
        ASSERT_EQ(decryptor.stlFiles.size(), 1);
        unpacked = decryptor.stlFiles[0];
        EXPECT_EQ(Read(unpacked), "solid");
        // The mesh is renamed within the container, and the job file has to name it accordingly,
        // or the two would no longer match.
        EXPECT_EQ(Read(decryptor.cam5File), "<Attachments>Surface_A.stl</Attachments>");
    }
    EXPECT_FALSE(QFile::exists(unpacked));
    // A container that doesn't exist gives an empty list.
    EXPECT_TRUE(TCAM5Decryptor(mesh + "x", tools).stlFiles.isEmpty());
}
