/*
 * Saves trees of values as JSON with a folder of binary files beside it and loads them again. Dump
 * flattens a tree into one string, and Load returns either that or the error message, so a single
 * comparison covers both outcomes. The tests go from plain round trips over interrupted saves and
 * older forms to broken files, and they rename, edit or damage the files on disk between saving
 * and loading.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <filesystem>
#include <fstream>
#include <random>

#include "foundation/crypto/CryptoUtil.h"
#include "foundation/xDom/xDomDocument.h"
#include "foundation/xDom/xDomDocumentBinaryWriter.h"
#include "foundation/xDom/xDomSerialization.h"

namespace fs = std::filesystem;

namespace {

std::string Pattern(std::size_t size) {
    std::string text(size, '\0');
    // Gives repeatable bytes that include zeros and values beyond ASCII: the first six are 0, 0,
    // 0, 1, 2 and 3.
    for (std::size_t i = 0; i < size; ++i) text[i] = static_cast<char>(i * i >> 3);
    return text;
}

void Fill(xDomDocument& document) {
    document.SetString("plain", "text");
    document.SetString("zero", "");
    document.CreateElement("empty");
    // The length is given so that it counts bytes: the last letter takes two of the 11.
    document.SetString(std::string("odd \"\\\n\x01 \xC3\xA4", 11), "x");
    xDomValue* object = document.CreateElement("object");
    object->CreateElement("large")->SetString(Pattern(5000));
    object->CreateElement("twice")->SetString("1");
    // A second element of the same name is added, not merged, and both must survive a save.
    object->CreateElement("twice")->SetString("2");
    xDomValue* inlined = object->CreateElement("inline");
    inlined->SetString(Pattern(129));
    // With 129 bytes this would go to a binary file; the flag keeps it in the JSON text.
    inlined->SetStoreAsBinary(false);
    // 128 bytes is the most that stays in the JSON text by default, and 129 goes to a file.
    document.SetString("edge", Pattern(128));
    document.SetString("over", Pattern(129));
}

/// The whole tree as one text.
std::string Dump(const xDomValue& node) {
    // The length in front keeps values apart whatever bytes they hold: a child a with the text
    // hello gives {a=5:hello,}. A data node without a string is shown like an empty object.
    if (const auto text = node.GetType() == xDomValue::Data ? node.GetString() : std::nullopt)
        return std::to_string(text->size()) + ":" + std::string(*text);
    std::string text = "{";
    for (const auto& [name, child] : node.GetElements()) text += name + "=" + Dump(*child) + ",";
    return text + "}";
}

std::string Read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void Write(const fs::path& path, const std::string& text) {
    std::ofstream(path, std::ios::binary) << text;
}

std::string Load(const std::string& path) {
    const auto loaded = xDomDocument::LoadJson(path);
    return loaded ? Dump(*loaded->GetRoot()) : "error: " + loaded.error().message;
}

struct xDom : testing::Test {
    QTemporaryDir dir;
    // The name holds a non-ASCII letter to test paths as well. The two paths below are built from
    // this one, so it has to come first.
    const std::string path = dir.filePath("plän.pr").toStdString();
    const fs::path json = path + ".json";
    const fs::path data = path + ".json.data";
};

}  // namespace

TEST_F(xDom, SavesAndLoadsEveryKindOfValue) {
    xDomDocument document;
    Fill(document);
    ASSERT_TRUE(document.SaveJson(path));
    const std::string text = Read(json);
    // Short texts are stored as Base64. Files are numbered in the order they are needed, and since
    // over gets 1.bin, edge can't have used one. The placeholder stands for the document's name,
    // which is what lets the renamed pair below load.
    for (const char* part : {"\"plain\": \"base64=dGV4dA==\"", "\"empty\": {}",
                             "\"inline\": \"base64zstd=", "\"large\": \"binzstd=./%FILENAME%.json.data/0.bin\"",
                             "\"over\": \"binzstd=./%FILENAME%.json.data/1.bin\""})
        EXPECT_NE(text.find(part), text.npos) << part;
    EXPECT_EQ(Load(path), Dump(*document.GetRoot()));

    // Under a new name.
    const std::string other = dir.filePath("b").toStdString();
    fs::rename(json, other + ".json");
    fs::rename(data, other + ".json.data");
    EXPECT_EQ(Load(other), Dump(*document.GetRoot()));

    ASSERT_TRUE(xDomDocument::DeleteJsonAndBinaries(other));
    EXPECT_TRUE(fs::is_empty(dir.path().toStdString()));
    // Nothing is left to delete, which counts as failure.
    EXPECT_FALSE(xDomDocument::DeleteJsonAndBinaries(other));
}

TEST_F(xDom, ASaveReplacesTheFilesOfTheLast) {
    xDomDocument document;
    // Both values are over the limit, so the first save makes 0.bin and 1.bin. Without a, b moves
    // to 0.bin and the old 1.bin must go.
    document.SetString("a", Pattern(200));
    document.SetString("b", Pattern(300));
    ASSERT_TRUE(document.SaveJson(path));
    document.GetRoot()->RemoveElement("a");
    ASSERT_TRUE(document.SaveJson(path));
    EXPECT_EQ(Load(path), Dump(*document.GetRoot()));
    EXPECT_FALSE(fs::exists(data / "1.bin"));
    document.GetRoot()->Clear();
    ASSERT_TRUE(document.SaveJson(path));
    // An empty document needs no binary files, so just the JSON file remains and the folder is
    // gone too.
    EXPECT_EQ(std::distance(fs::directory_iterator(dir.path().toStdString()), {}), 1);
}

TEST_F(xDom, AFailedOrInterruptedSaveKeepsTheOldDocument) {
    xDomDocument document;
    Fill(document);
    ASSERT_TRUE(document.SaveJson(path));
    const std::string old = Dump(*document.GetRoot());

    // JSON has to be UTF-8, so this name makes the save fail, and the files of the last save must
    // still load.
    document.SetString("not UTF-8: \xFF", "x");
    EXPECT_FALSE(document.SaveJson(path));
    EXPECT_EQ(Load(path), old);

    // As if the program had ended when the new folder was in place but not yet the new text.
    fs::rename(data, data.string() + ".old");
    fs::create_directory(data);
    // The old text refers to 0.bin as well, so loading has to take the folder set aside as .old or
    // it would mix two documents.
    Write(data / "0.bin", "of the new document");
    Write(json.string() + ".new", "{}");
    EXPECT_EQ(Load(path), old);
    xDomDocument next;
    next.SetString("next", Pattern(200));
    ASSERT_TRUE(next.SaveJson(path));
    EXPECT_EQ(Load(path), Dump(*next.GetRoot()));
    // The JSON file and its folder; the .old and .new leftovers have been cleared away.
    EXPECT_EQ(std::distance(fs::directory_iterator(dir.path().toStdString()), {}), 2);
}

TEST_F(xDom, ReadsWhatOlderWritersLeft) {
    xDomDocumentBinaryWriter side;
    // Even an empty array takes up eight bytes in the file, so the next one starts at offset 8.
    side.AddArray("", 0);
    const long long offset = side.AddArray("hello", 5);
    EXPECT_EQ(offset, 8);
    ASSERT_TRUE(side.WriteFile(path + ".bin", true));
    Write(dir.filePath("raw").toStdString(), "raw bytes");
    const auto enciphered = xDomSerialization::encryptData({'k', 'e', 'y'}, xDomSerialization::EncryptionType::Aes256);
    ASSERT_FALSE(enciphered.empty());
    const std::string text =
        R"({"a":"binoffset=8","n":[1,{"x":"base64=eA=="}],"b":"bin=raw","c":"base64=eA=\u003d","d":null,"e":{"f":"binoffset=0"}})";
    // Arrays and null leave no element behind, hence neither n nor d appears. The escape in c
    // stands for an equals sign and must be resolved before the Base64 is decoded.
    const std::string expected = "{a=5:hello,b=9:raw bytes,c=1:x,e={f=0:,},}";
    Write(json, text);
    EXPECT_EQ(Load(path), expected);
    ASSERT_TRUE(xDomSerialization::WriteJsonFileEncrypted(text, json));
    EXPECT_EQ(Load(path), expected);
    // Load takes the encrypted form above, but not what this function writes.
    ASSERT_TRUE(xDomSerialization::WriteJsonFilePlaintext(text, json));
    EXPECT_EQ(Load(path), "error: error loading JSON" + json.string());
}

TEST_F(xDom, TellsWhatIsWrongWithAFile) {
    std::string deep;
    // So many levels must end in an error and not exhaust the stack.
    for (int i = 0; i < 2000; ++i) deep += "{\"a\":";
    const std::string magic = "QVbin---";
    // The length is given because the text would otherwise end at the first zero byte.
    const std::string version("\1\0\0\0", 4);
    // Paths that lead out of the document's folder are refused whether they are relative or
    // absolute, while a missing file inside it gets a message of its own. A file that begins with
    // the magic is read as binary, so cutting it after the magic or the version gives different
    // errors.
    const std::pair<std::string, std::string> cases[] = {
        {"{\"a\":\"abc\"}", "unknown data"},
        {"{\"a\":\"foo=bar\"}", "unknown data"},
        {"{\"a\":\"base64=e*==\"}", "damaged Base64 data"},
        {"{\"a\":\"binoffset=0\"}", "binary file missing"},
        {"{\"a\":\"bin=../../etc/passwd\"}", "binary file outside the project: ../../etc/passwd"},
        {"{\"a\":\"bin=/etc/passwd\"}", "binary file outside the project: /etc/passwd"},
        {"{\"a\":\"bin=no\"}", "file does not exist: " + dir.filePath("no").toStdString()},
        {"[]", "error parsing JSON" + json.string()},
        {"{\"a\":{}", "unsupported file format"},
        {"{} x", "unsupported file format"},
        {deep, "unsupported file format"},
        {magic, "unsupported file version"},
        {magic + version, "header size error"},
    };
    for (const auto& [text, message] : cases) {
        Write(json, text);
        // Shows just the beginning of the text, since the deep one has 10000 characters.
        EXPECT_EQ(Load(path), "error: " + message) << text.substr(0, 60);
    }
    fs::remove(json);
    EXPECT_EQ(Load(path), "error: error reading file: " + json.string());
    EXPECT_EQ(Load(""), "error: filename is empty");
}

TEST_F(xDom, DamagedCopiesGiveAnErrorOrADocument) {
    xDomDocument document;
    Fill(document);
    ASSERT_TRUE(document.SaveJson(path));
    const std::string whole = Dump(*document.GetRoot());
    const fs::path binary = data / "0.bin";
    // A fixed seed makes a failure repeatable.
    std::mt19937 random(1);
    for (const fs::path& file : {json, binary}) {
        const std::string good = Read(file);
        for (int i = 0; i < 150; ++i) {
            std::string bad = good;
            // Every third copy is cut to a random shorter length, possibly to nothing; the others
            // have a single bit flipped.
            if (i % 3 == 0)
                bad.resize(random() % bad.size());
            else
                bad[random() % bad.size()] ^= static_cast<char>(1 << random() % 8);
            Write(file, bad);
            const std::string loaded = Load(path);
            // A flipped bit in the JSON may still give a valid document with another name or text,
            // so there it is enough that loading returns. A cut file or a damaged binary must be
            // noticed.
            if (file == binary || i % 3 == 0) {
                EXPECT_EQ(loaded.substr(0, 6), "error:") << i;
            }
        }
        // Restores the file so that the next round, and the last check, see damage in one file at
        // most.
        Write(file, good);
    }
    EXPECT_EQ(Load(path), whole);
}
