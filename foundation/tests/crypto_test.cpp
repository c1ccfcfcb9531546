/*
 * Data is sent through the ciphers and back: as bytes in memory, as whole files and as the stored
 * accounts. Damaged input, wrong keys and unknown algorithms must give an empty result or a
 * failure, not wrong data. The file tests also show that a failed step leaves the old content, and
 * the account test works on the store in the user's folder, which it empties before and after.
 */
#include "foundation/crypto/CryptoUtil.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "foundation/crypto/ProtectedValues.h"
#include "foundation/crypto/accounts.h"
#include "foundation/paths/folders.h"

using namespace CryptoUtil;

namespace {

Bytes FromHex(const char* text) {
    const QByteArray bytes = QByteArray::fromHex(text);
    return {bytes.begin(), bytes.end()};
}

// The order matters: the texts written by openssl are matched by index, and index 2 is picked
// elsewhere as the slow derivation.
constexpr KeyHashAlgorithm algorithms[] = {KeyHashAlgorithm::MD5, KeyHashAlgorithm::SHA256, KeyHashAlgorithm::PBKDF2};
// A value outside the three algorithms above, for the paths that must refuse it.
constexpr auto unknown = static_cast<KeyHashAlgorithm>(3);

// A file that can't be opened reads as empty, so a check for missing text alone would also pass
// without the file.
QByteArray ReadFile(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

}  // namespace

// Each text is 32 bytes: 16 for the header with the salt, then one cipher block holding the six
// plain bytes and their padding. A change to the format or to a key derivation breaks this test
// even if the round trips still pass.
TEST(Crypto, ReadsWhatTheOpensslCommandWrites) {
    // openssl enc -aes-256-cbc -pass pass:secret with "-md md5", "-md sha256", "-pbkdf2 -iter 1"
    const char* written[] = {"53616c7465645f5fc9b26cc852a807a62619c5fcf0c7160fc1794a59f716b21f",
                             "53616c7465645f5fb8b378526360a9cea0e69283c571c6431d8f12deace08d7c",
                             "53616c7465645f5f8ba879670fe9dc478205c4d942e44b53c56be3ff912d074f"};
    const Bytes plain = {'Q', 'u', 'v', 'e', 'r', 'o'};
    for (int i = 0; i < 3; ++i) EXPECT_EQ(decryptBytesAes256(FromHex(written[i]), "secret", algorithms[i]), plain) << i;
}

TEST(Crypto, BothAesFormatsReturnTheData) {
    // The sizes cover no data, a partial block, exactly one block and many blocks.
    for (const std::size_t size : {0, 1, 16, 100'000}) {
        const Bytes data(size, 7);
        for (const KeyHashAlgorithm algorithm : algorithms) {
            const auto cbc = encryptBytesAes256(data, "key", algorithm);
            ASSERT_TRUE(cbc);
            // Sixteen bytes of header precede the blocks, and padding is added even to full ones:
            // size 0 gives 16 + 16 = 32, size 16 gives 16 + 32 = 48.
            EXPECT_EQ(cbc->size(), 16 + (size / 16 + 1) * 16);
            EXPECT_EQ(decryptBytesAes256(*cbc, "key", algorithm), data);
            EXPECT_NE(encryptBytesAes256(data, "key", algorithm), cbc) << "salt";
        }
        // The slow derivation once is enough.
        const KeyHashAlgorithm algorithm = algorithms[size == 0 ? 2 : size % 2];
        // By the choice above, size 0 runs with PBKDF2, size 1 with SHA256, and sizes 16 and
        // 100000 with MD5.
        const auto gcm = encryptBytesAes256Gcm(data, "key", algorithm);
        ASSERT_TRUE(gcm);
        EXPECT_EQ(decryptBytesAes256Gcm(*gcm, "key", algorithm), data);
        // The two formats aren't interchangeable: the CBC reader must turn down GCM output even
        // with the right key.
        EXPECT_FALSE(decryptBytesAes256(*gcm, "key", algorithm));
    }
    EXPECT_FALSE(encryptBytesAes256({1}, "key", unknown));
    EXPECT_FALSE(encryptBytesAes256Gcm({1}, "key", unknown));
    // One byte is too short to hold the header and a block, so it must be refused before anything
    // is read past its end.
    EXPECT_FALSE(decryptBytesAes256({1}, "key", KeyHashAlgorithm::MD5));
}

// One bit is flipped at each position, so header bytes count as much as the data. Cutting to i
// bytes then drops the flipped byte again, which leaves a clean prefix, down to an empty input at
// i = 0.
TEST(Crypto, GcmNoticesEveryChange) {
    const Bytes good = *encryptBytesAes256Gcm({1, 2, 3}, "key", KeyHashAlgorithm::SHA256);
    for (std::size_t i = 0; i < good.size(); ++i) {
        Bytes bad = good;
        bad[i] ^= 1;
        EXPECT_FALSE(decryptBytesAes256Gcm(bad, "key", KeyHashAlgorithm::SHA256)) << i;
        bad.resize(i);
        EXPECT_FALSE(decryptBytesAes256Gcm(bad, "key", KeyHashAlgorithm::SHA256)) << i;
    }
    EXPECT_FALSE(decryptBytesAes256Gcm(good, "Key", KeyHashAlgorithm::SHA256));
}

TEST(Crypto, RsaEnvelopes) {
    const Bytes data(1000, 9);
    const auto sealed = encryptBytesRsa(data, GetVarororAzerudiPubKey());
    ASSERT_TRUE(sealed);
    // These eight leading bytes are part of the stored format. The loop below alters four of them,
    // and decryption must refuse the result instead of relying on the changed numbers.
    EXPECT_EQ(Bytes(sealed->begin(), sealed->begin() + 8), (Bytes{0, 1, 0, 0, 16, 0, 0, 0}));
    EXPECT_EQ(decryptBytesRsa(*sealed, GetVarororAzerudiPrivKey()), data);
    for (const std::size_t place : {1, 3, 5, 7}) {
        Bytes bad = *sealed;
        bad[place] ^= 0x70;
        EXPECT_FALSE(decryptBytesRsa(bad, GetVarororAzerudiPrivKey())) << place;
    }
    EXPECT_FALSE(encryptBytesRsa(data, "no key"));
}

TEST(Crypto, FilesAreReplacedWholeOrNotAtAll) {
    const QTemporaryDir dir;
    const std::string path = dir.filePath("B.txt").toStdString();
    QFile file(QString::fromStdString(path));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("abc") == 3);
    file.close();
    EXPECT_EQ(getFileHash(path).hash, "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    // Source and target are the same path, so the input must be read before the file is replaced.
    ASSERT_TRUE(encryptFileAes256(path, path, "key", KeyHashAlgorithm::PBKDF2));
    const std::string enciphered = getFileHash(path).hash;
    // The unknown algorithm makes this fail, and the equal hash afterwards shows that the file
    // wasn't touched.
    EXPECT_FALSE(decryptFileAes256(path, path, "wrong", unknown));
    EXPECT_EQ(getFileHash(path).hash, enciphered);
    ASSERT_TRUE(decryptFileAes256(path, path, "key", KeyHashAlgorithm::PBKDF2));
    EXPECT_EQ(ReadFile(dir.filePath("B.txt")), "abc");

    QFile::copy(dir.filePath("B.txt"), dir.filePath("a.txt"));
    QFile::copy(dir.filePath("B.txt"), dir.filePath(".hidden"));
    // Hidden files are left out, which makes two of three. That a.txt precedes B.txt shows an
    // order without regard to case, as plain byte order would put B first.
    const auto hashes = getFileListHashInFolder(dir.path().toStdString());
    ASSERT_EQ(hashes.size(), 2u);
    EXPECT_EQ(hashes[0].file, "a.txt");
}

TEST(Accounts, AreKeptEnciphered) {
    deleteAllUsers();
    // Signing in first writes the current name, password and server; storeUsername then takes them
    // from there, so the writes must come before it.
    const auto signIn = [](const char* name, bool remember) {
        WriteProtectedValue("UserName", name);
        WriteProtectedValue("Password", "pass-word");
        WriteProtectedValue("Server", "https://server.example/api/");
        storeUsername(remember);
    };
    // Names differ by case, so this makes two accounts. The third call updates the first one and
    // drops its password, and the empty name adds nothing.
    signIn("anna", true);
    signIn("Anna", true);
    signIn("anna", false);
    signIn("", true);
    EXPECT_EQ(getUsersCount(), 2);
    EXPECT_EQ(findUserIndex("Anna"), 1);
    QString name, password, server;
    getUserData(0, name, password, server);
    // Joining the three texts proves in one check that the password is empty while the server is
    // kept.
    EXPECT_EQ(name + password + server, "annahttps://server.example/api/");
    getUserData(1, name, password, server);
    EXPECT_EQ(password, "pass-word");

    const QString store = getUserTempDir() + "protected.dat";
    EXPECT_FALSE(ReadFile(store).contains("pass-word"));
    EXPECT_EQ(QFile::permissions(store) & (QFile::ReadGroup | QFile::ReadOther), 0);

    // A damaged store reads as empty and is set aside by the next write.
    QFile file(store);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(60));
    // The complement differs from the old byte whatever that was, and peek leaves the position at
    // 60, so the write hits the same byte.
    const char other = static_cast<char>(~file.peek(1).at(0));
    ASSERT_EQ(file.write(&other, 1), 1);
    file.close();
    EXPECT_EQ(getUsersCount(), 0);
    WriteProtectedValue("UserName0", "new");
    EXPECT_EQ(getUsersCount(), 1);
    EXPECT_EQ(QDir(getUserTempDir()).entryList({"protected.dat.*"}, QDir::Files).size(), 1);
    deleteAllUsers();
    EXPECT_EQ(getUsersCount(), 0);
}
