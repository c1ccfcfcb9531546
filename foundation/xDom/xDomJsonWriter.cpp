/*
 * Writes a tree as indented JSON through one buffer. WriteNode walks the children and calls itself
 * for nested nodes, while WriteData chooses how a value is stored. Values for files of their own
 * leave only a path in the text and go to m_binaries, whose order gives the file numbers. Failures
 * are thrown up to WriteJsonFile, which turns them into results and commits the file only when all
 * is written.
 */
#include <simdjson.h>

#include <QSaveFile>
#include <stdexcept>

#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/xDom/Base64.h"
#include "foundation/xDom/xDomJson.h"

namespace xDomSerialization {
namespace {

// In bytes: a value of 128 is still written as plain Base64, one of 129 is compressed first.
constexpr std::size_t kWorthCompressing = 128;
constexpr std::size_t kBuffer = std::size_t{1} << 18;

/// Thrown inside this file only.
struct WriteError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class JsonWriter {
public:
    JsonWriter(QSaveFile& file, std::vector<const xDomValue*>& binaries)
        : m_file(file), m_binaries(binaries), m_buffer(kBuffer) {}

    // A node without children becomes "{}", so it is still there after reading.
    void WriteNode(const xDomValue& node, int level) {
        if (level > kDeepest) throw WriteError("document nested too deeply");
        const auto& elements = node.GetElements();
        if (elements.empty()) return Put("{}");
        // The first child is preceded by the opening brace and the others by a comma, so no comma
        // is left at the end.
        char before = '{';
        for (const auto& [name, child] : elements) {
            Put({&before, 1});
            before = ',';
            NewLine(level + 1);
            WriteName(name);
            if (child->GetType() == xDomValue::Data)
                WriteData(*child);
            else
                WriteNode(*child, level + 1);
        }
        NewLine(level);
        Put("}");
    }

    // Has to be called once more after the last Put, or the rest of the buffer never reaches the
    // file. The empty message of the error makes WriteJsonFile use its general one.
    void Flush() {
        const auto size = static_cast<qint64>(m_used);
        if (m_file.write(m_buffer.data(), size) != size) throw WriteError("");
        m_used = 0;
    }

private:
    // Reserves space and returns where to write. The pointer holds only until the next call, which
    // may flush or enlarge the buffer. If the request exceeds the whole buffer, the flush comes
    // first, so the buffer grows only when it is empty.
    char* Room(std::size_t size) {
        if (m_used + size > m_buffer.size()) Flush();
        if (size > m_buffer.size()) m_buffer.resize(size);
        m_used += size;
        return m_buffer.data() + m_used - size;
    }

    void Put(std::string_view text) { text.copy(Room(text.size()), text.size()); }

    void NewLine(int level) {
        const std::size_t indent = 4 * static_cast<std::size_t>(level);
        char* out = Room(indent + 1);
        *out = '\n';
        std::fill_n(out + 1, indent, ' ');
    }

    void WriteName(std::string_view name) {
        if (!simdjson::validate_utf8(name)) throw WriteError("name of a value isn't UTF-8");
        Put("\"");
        std::size_t start = 0;
        for (std::size_t i = 0; i < name.size(); ++i) {
            const auto c = static_cast<unsigned char>(name[i]);
            if (c >= 0x20 && c != '"' && c != '\\') continue;
            Put(name.substr(start, i - start));
            start = i + 1;
            constexpr char kDigits[] = "0123456789ABCDEF";
            const char code[] = {'\\', 'u', '0', '0', kDigits[c >> 4], kDigits[c & 15]};
            const char plain[] = {'\\', name[i]};
            Put(c < 0x20 ? std::string_view(code, sizeof code) : std::string_view(plain, sizeof plain));
        }
        Put(name.substr(start));
        Put("\": ");
    }

    void WriteData(const xDomValue& node) {
        const std::vector<char>& data = *node.GetData();
        if (node.GetStoreAsBinary()) {
            // Taken before the push, so with an empty list the first value gets number 0 and
            // matches its index. The placeholder goes into the path instead of the project name,
            // and Resolve fills it in.
            const std::string number = std::to_string(m_binaries.size());
            m_binaries.push_back(&node);
            Put("\"binzstd=./");
            Put(kFileName);
            Put(kDataSuffix);
            Put("/" + number + ".bin\"");
        } else if (data.size() > kWorthCompressing) {
            const std::vector<char> frame = xZstd::ZstdCompress(data.data(), data.size());
            WriteBase64("\"base64zstd=", frame);
        } else {
            WriteBase64("\"base64=", data);
        }
    }

    void WriteBase64(std::string_view prefix, const std::vector<char>& bytes) {
        Put(prefix);
        // A multiple of three, so that the parts join without padding.
        constexpr std::size_t kPart = 3 << 14;
        // Each full part has 49152 bytes and becomes 65536 characters, so Room gets requests that
        // fit the buffer. Only the last part may end in padding. Empty data writes just the prefix
        // and the quote.
        for (std::size_t start = 0; start < bytes.size(); start += kPart) {
            const std::string_view part(bytes.data() + start, std::min(kPart, bytes.size() - start));
            Base64::Encode(part, Room(Base64::EncodedSize(part.size())));
        }
        Put("\"");
    }

    QSaveFile& m_file;
    std::vector<const xDomValue*>& m_binaries;
    std::vector<char> m_buffer;
    std::size_t m_used = 0;
};

}  // namespace

xDomResult<void> WriteJsonFile(const xDomValue& root, const std::filesystem::path& path,
                               std::vector<const xDomValue*>& binaries) {
    // The top level has to be an object, and a data node can only be written as a string.
    if (root.GetType() == xDomValue::Data) return DomFailure("root of the document holds data");
    QSaveFile file(QString::fromStdString(path.string()));
    if (!file.open(QIODevice::WriteOnly)) return DomFailure("error opening file for writing: " + path.string());
    try {
        JsonWriter writer(file, binaries);
        writer.WriteNode(root, 0);
        writer.Flush();
        if (file.flush() && file.commit()) return {};
    } catch (const std::exception& error) {
        // An empty message means that writing failed, and the text with the path below is used.
        if (*error.what()) return DomFailure(error.what());
    }
    return DomFailure("error writing JSON to file: " + path.string());
}

}  // namespace xDomSerialization
