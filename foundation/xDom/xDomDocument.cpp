/*
 * Answers lookups by name, where a missing child gives nothing rather than a failure, and runs the
 * file operations, which refuse an empty path before xDomSerialization is reached.
 */
#include "foundation/xDom/xDomDocument.h"

#include "foundation/xDom/xDomSerialization.h"

namespace {
constexpr char kNoName[] = "filename is empty";
}

const std::vector<char>* xDomDocument::GetData(std::string_view name) const {
    const xDomValue* element = GetElement(name);
    return element ? element->GetData() : nullptr;
}

std::optional<std::string_view> xDomDocument::GetString(std::string_view name) const {
    const xDomValue* element = GetElement(name);
    // Nullopt doesn't tell a missing element from one whose own GetString gives nullopt.
    return element ? element->GetString() : std::nullopt;
}

xDomResult<xDomDocument> xDomDocument::LoadJson(const std::string& path) {
    if (path.empty()) return DomFailure(kNoName);
    return xDomSerialization::LoadJson(path);
}

xDomResult<void> xDomDocument::SaveJson(const std::string& path) const {
    if (path.empty()) return DomFailure(kNoName);
    return xDomSerialization::SaveJson(this, path);
}

xDomResult<void> xDomDocument::DeleteJsonAndBinaries(const std::string& path) {
    if (path.empty()) return DomFailure(kNoName);
    return xDomSerialization::DeleteJsonAndBinaries(path);
}
