#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/xDom/xDomError.h"
#include "foundation/xDom/xDomValue.h"

/// A tree of named values that is kept as JSON, with its large values in files beside it.
///
/// Paths are UTF-8 and name the project file without ".json": "plan.pr" lies in "plan.pr.json" and
/// the folder "plan.pr.json.data".
class xDomDocument {
public:
    xDomDocument() : m_root(std::make_unique<xDomValue>()) {}

    xDomValue* GetRoot() const { return m_root.get(); }
    xDomValue* CreateElement(std::string_view name) { return m_root->CreateElement(name); }
    xDomValue* GetElement(std::string_view name) const { return m_root->GetElement(name); }
    const std::vector<char>* GetData(std::string_view name) const;
    std::optional<std::string_view> GetString(std::string_view name) const;
    /// Add a child, also when there is one of that name.
    void SetData(std::string_view name, std::vector<char> bytes) { CreateElement(name)->SetData(std::move(bytes)); }
    void SetString(std::string_view name, std::string_view text) { CreateElement(name)->SetString(text); }

    static xDomResult<xDomDocument> LoadJson(const std::string& path);
    /// After a failure the files are as they were.
    xDomResult<void> SaveJson(const std::string& path) const;
    static xDomResult<void> DeleteJsonAndBinaries(const std::string& path);

private:
    std::unique_ptr<xDomValue> m_root;
};
