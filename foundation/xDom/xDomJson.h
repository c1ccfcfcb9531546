#pragma once

#include <deque>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/xDom/xDomSerialization.h"

namespace xDomSerialization {

/// Deeper documents are neither written nor read: they would only exhaust the stack.
inline constexpr int kDeepest = 500;
/// In the paths of binary files this stands for the project file's name, so that it can be renamed.
inline constexpr std::string_view kFileName = "%FILENAME%";
inline constexpr std::string_view kDataSuffix = ".json.data";

/// Writes the JSON text of a document. `binaries` receives the values that belong in files of their
/// own, in the order of their numbers.
xDomResult<void> WriteJsonFile(const xDomValue& root, const std::filesystem::path& file,
                               std::vector<const xDomValue*>& binaries);

/// A JSON text, and the nodes whose values are still to be decoded from it.
class JsonText {
public:
    struct Pending {
        xDomValue* node;
        TypedValue value;
    };
    enum class Outcome { Good, NotJson, NotAnObject };

    /// False when the file can't be read.
    bool Read(const std::filesystem::path& file);
    void Take(const std::vector<char>& text);
    /// Creates the nodes below `root`.
    Outcome Parse(xDomValue& root);
    const std::vector<Pending>& Values() const { return m_values; }

private:
    class Walker;

    char* Room(std::size_t size);

    xCompressionLibrary::Buffer m_text;
    std::size_t m_size = 0;
    std::vector<Pending> m_values;
    std::deque<std::string> m_unescaped;  ///< the few values that were written with escapes
};

}  // namespace xDomSerialization
