#pragma once

#include <deque>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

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

/// A value that is long, or not in the text, and still to be decoded. The payload lies in the text.
struct PendingValue {
    xDomValue* node;
    TypedValue value;
};

enum class TextOutcome { Good, NotJson, NotAnObject, DamagedValue };

/// Creates the nodes below `root`. `escaped` takes the few values that were written with escapes; it
/// has to live as long as `pending`.
TextOutcome ParseJson(std::string_view text, xDomValue& root, std::vector<PendingValue>& pending,
                      std::deque<std::string>& escaped);

}  // namespace xDomSerialization
