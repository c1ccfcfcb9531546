#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

/// A node of a typed document: empty, an object with named children in their order, or bytes. Names
/// may repeat; look-ups take the first. A node keeps its address as long as it lives.
class xDomValue {
public:
    enum Type : int { Empty, Object, Data };
    using Element = std::pair<std::string, std::unique_ptr<xDomValue>>;
    using Elements = std::vector<Element>;

    xDomValue() = default;
    xDomValue(const xDomValue&) = delete;
    xDomValue& operator=(const xDomValue&) = delete;

    Type GetType() const { return static_cast<Type>(m_content.index()); }
    void Clear();

    /// Always a new child. A node that held data loses it.
    xDomValue* CreateElement(std::string_view name);
    /// Null when there is none.
    xDomValue* GetElement(std::string_view name) const;
    const Elements& GetElements() const;
    void RemoveElement(std::string_view name);

    /// Null when the node isn't a data node.
    const std::vector<char>* GetData() const;
    std::optional<std::string_view> GetString() const;
    /// An object loses its children.
    void SetData(const std::vector<char>& bytes) { SetData(std::vector<char>(bytes)); }
    void SetData(std::vector<char>&& bytes);
    void SetString(std::string_view text) { SetData(std::vector<char>(text.begin(), text.end())); }

    /// Whether the data go to a file of their own. Unless set, those above 128 bytes do.
    void SetStoreAsBinary(bool yes) { m_storeAsBinary = yes ? Always : Never; }
    bool GetStoreAsBinary() const;

private:
    enum StoreAsBinary : int { Automatic, Always, Never };

    std::variant<std::monostate, Elements, std::vector<char>> m_content;
    StoreAsBinary m_storeAsBinary = Automatic;
};
