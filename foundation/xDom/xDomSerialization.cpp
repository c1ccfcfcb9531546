/*
 * Loads a document in two stages: Parse builds the node tree from plain or enciphered text and
 * lists the values still to be decoded, then DecodeAll decodes them in parallel and stores the
 * bytes in their nodes. The listed values are views into text held by Source, so that must stay
 * alive until decoding ends. Decoder picks the decoding by the prefix that parseDataType
 * recognises. One value that can't be decoded makes the whole load fail.
 */
#include "foundation/xDom/xDomSerialization.h"

#include <algorithm>
#include <charconv>
#include <mutex>

#include "foundation/archive/ParallelFor.h"
#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/files/FileBytes.h"
#include "foundation/xDom/Base64.h"
#include "foundation/xDom/xDomDocumentBinaryReader.h"
#include "foundation/xDom/xDomFiles.h"
#include "foundation/xDom/xDomJson.h"
#include "foundation/xDom/xDomLogger.h"

namespace xDomSerialization {
namespace {

constexpr char kDamaged[] = "damaged Base64 data";

/// Decodes the values of one document. Used by several threads at once.
class Decoder {
public:
    // Both arguments are kept by reference or pointer and must outlive the decoder. The side file
    // may be null; then only the values that give an offset fail.
    Decoder(const DocumentFiles& files, const xDomDocumentBinaryReader* sideFile)
        : m_files(files), m_sideFile(sideFile) {}

    xDomResult<std::vector<char>> Decode(const TypedValue& value) const {
        switch (value.type) {
            case DataType::Unknown:
                return DomFailure("unknown data");
            case DataType::BinOffset:
                return Record(value.payload);
            case DataType::Bin:
            case DataType::BinZstd:
                return File(value);
            default:
                return Inline(value);
        }
    }

private:
    static xDomResult<std::vector<char>> Inline(const TypedValue& value) {
        std::vector<char> bytes;
        if (!Base64::base64_decode(value.payload, bytes)) return DomFailure(kDamaged);
        // The layers come off in a fixed order: Base64, then Zstd, then the cipher. A
        // Base64ZstdEnc value passes through all three, a Base64Enc value skips the middle one.
        if (value.type == DataType::Base64Zstd || value.type == DataType::Base64ZstdEnc)
            bytes = xZstd::ZstdDecompress(bytes.data(), bytes.size());
        if (value.type == DataType::Base64 || value.type == DataType::Base64Zstd) return bytes;
        // An empty value would take the place of the real one at the next save.
        const bool hadBytes = !bytes.empty();
        bytes = decryptData(bytes.data(), bytes.size(), EncryptionType::Aes256);
        // decryptData reports a failure only by an empty result, so the input size has to be noted
        // before the call. Empty input may give empty output without an error.
        if (bytes.empty() && hadBytes) return DomFailure("decrypt error");
        return bytes;
    }

    xDomResult<std::vector<char>> Record(std::string_view payload) const {
        if (!m_sideFile) return DomFailure("binary file missing");
        long long offset = -1;
        const char* end = payload.data() + payload.size();
        // The whole payload must be a number: "12x" stops at the x and gives -1. Empty text and a
        // number too large for the type leave the initial -1 in place, because from_chars doesn't
        // write a result then.
        if (std::from_chars(payload.data(), end, offset).ptr != end) offset = -1;
        auto record = m_sideFile->GetArray(offset);
        if (!record) return DomFailure("binary file has no record at " + std::string(payload));
        return std::move(*record);
    }

    xDomResult<std::vector<char>> File(const TypedValue& value) const {
        const auto path = m_files.Resolve(value.payload);
        // The payload comes from the document's text, so a path that Resolve rejects is reported
        // and never opened.
        if (!path) return DomFailure("binary file outside the project: " + std::string(value.payload));
        return xDomDocumentBinaryReader::ReadFile(*path, value.type == DataType::BinZstd)
            .map_error([](const std::string& error) {
                return xDomError{0, error};
            });
    }

    const DocumentFiles& m_files;
    const xDomDocumentBinaryReader* m_sideFile;
};

/// The error of the first value that can't be decoded.
xDomResult<void> DecodeAll(const std::vector<PendingValue>& values, const Decoder& decoder) {
    std::mutex mutex;
    // The size of the list means that nothing has failed yet.
    std::size_t firstFailed = values.size();
    std::string message;
    tbb::parallel_for(std::size_t{0}, values.size(), [&](std::size_t i) {
        const auto& [node, value] = values[i];
        xDomResult<std::vector<char>> bytes;
        // An exception that left the loop body would cancel the remaining work and reach the
        // caller of parallel_for. Turned into an error here, it is reported like the others.
        try {
            bytes = decoder.Decode(value);
        } catch (const std::exception& error) {
            bytes = DomFailure(error.what());
        }
        if (bytes) {
            // No lock is taken, which relies on each node being listed once.
            node->SetData(std::move(*bytes));
            // The next save then gives this value a file of its own even when it has 128 bytes or
            // fewer.
            if (value.type == DataType::BinOffset) node->SetStoreAsBinary(true);
            return;
        }
        const std::lock_guard lock(mutex);
        // The lowest index wins, so the message doesn't depend on timing: if value 7 fails first
        // and value 3 later, the message of 3 replaces that of 7.
        if (i >= firstFailed) return;
        firstFailed = i;
        message = bytes.error().message;
    });
    if (firstFailed < values.size()) return DomFailure(message);
    return {};
}

/// The text of a document, from its file or deciphered, and what is still to be decoded from it.
struct Source {
    FileBytes file;
    std::vector<char> deciphered;
    // A deque leaves its strings where they are when it grows at the end, so views into them stay
    // valid. In a vector, short strings would move along with their characters.
    std::deque<std::string> escaped;
    std::vector<PendingValue> pending;
};

xDomResult<void> Parse(const std::filesystem::path& path, Source& source, xDomDocument& document) {
    // A file that is missing, unreadable or empty keeps this outcome and so goes on to the
    // enciphered form, whose loader then supplies the error.
    auto outcome = TextOutcome::NotJson;
    if (auto file = FileBytes::Read(QString::fromStdString(path.string()))) {
        source.file = std::move(*file);
        if (!source.file.View().empty())
            outcome = ParseJson(source.file.View(), *document.GetRoot(), source.pending, source.escaped);
    }
    if (outcome == TextOutcome::NotJson) {
        auto deciphered = LoadEncryptedJsonBuffer(path);
        if (!deciphered) return tl::unexpected(deciphered.error());
        source.deciphered = std::move(*deciphered);
        // The first attempt may have left nodes and pending values behind. The old values must go
        // together with the old document, as their node pointers would dangle, and the root has to
        // be fetched again from the new one.
        source.pending.clear();
        document = xDomDocument();
        outcome = ParseJson({source.deciphered.data(), source.deciphered.size()}, *document.GetRoot(), source.pending,
                            source.escaped);
    }
    switch (outcome) {
        case TextOutcome::Good:
            return {};
        case TextOutcome::NotJson:
            return DomFailure("error loading JSON" + path.string());
        case TextOutcome::NotAnObject:
            return DomFailure("error parsing JSON" + path.string());
        case TextOutcome::DamagedValue:
            return DomFailure(kDamaged);
    }
    return {};
}

}  // namespace

TypedValue parseDataType(std::string_view value) {
    constexpr std::string_view kPrefixes[] = {"",          "base64", "base64enc", "base64zstd", "base64zstdenc",
                                              "binoffset", "bin",    "binzstd"};
    const std::size_t mark = value.find('=');
    if (mark == value.npos) return {DataType::Unknown, value};
    // The position in the table is the enum value, so both must keep the same order: "bin=0.bin"
    // is found at index 6, which is Bin. The search skips the empty entry, so "=x" is Unknown.
    // Cutting at the first "=" leaves Base64 padding in the payload: "base64=QUI=" gives "QUI=".
    const auto found = std::find(std::begin(kPrefixes) + 1, std::end(kPrefixes), value.substr(0, mark));
    const bool known = found != std::end(kPrefixes);
    return {known ? static_cast<DataType>(found - kPrefixes) : DataType::Unknown, value.substr(mark + 1)};
}

xDomResult<xDomDocument> LoadJson(const std::filesystem::path& path) {
    const DocumentFiles files(path);
    xDomDocument document;
    Source source;
    if (const auto parsed = Parse(files.json, source, document); !parsed) return tl::unexpected(parsed.error());

    const std::vector<PendingValue>& values = source.pending;
    std::optional<xDomDocumentBinaryReader> sideFile;
    // The side file is opened only when some value refers to it. If that fails, the pointer stays
    // null and Decoder reports the missing file.
    if (std::any_of(values.begin(), values.end(),
                    [](const auto& pending) { return pending.value.type == DataType::BinOffset; }))
        if (auto opened = xDomDocumentBinaryReader::New(files.sideFile, true)) sideFile.emplace(std::move(*opened));
    const Decoder decoder(files, sideFile ? &*sideFile : nullptr);
    if (const auto decoded = DecodeAll(values, decoder); !decoded) return tl::unexpected(decoded.error());
    return document;
}

}  // namespace xDomSerialization
