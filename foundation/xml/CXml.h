#pragma once

#include <iosfwd>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class QString;

namespace STLLibrary {

inline constexpr char pcTagSeparator[] = "::";

/// A tree of tagged byte values with its own text form, in which each value carries its length and
/// may hold any bytes. A node has data or children, never both.
///
/// Paths join tags with "::"; a leading "::" is ignored and a null path names the node itself.
/// Functions return 0 for success and -1 for failure unless they say otherwise; a value that isn't
/// found leaves the caller's number as it was.
class CXml {
public:
    CXml() = default;
    CXml(const char* path, CXml* previous);
    CXml(const CXml& source) : CXml(source, nullptr, false) {}
    CXml(const CXml& source, CXml* previous, bool withSiblings);
    /// Takes over the content of `source`, not its tag.
    CXml& operator=(const CXml& source);
    /// Also unlinks the node from the tree it stands in.
    ~CXml();

    static int FirstTagLength(const char* path);
    /// The named node; bit 2 of `mode` creates what is missing. Null when it's missing or when a new
    /// tag couldn't be read back from the text form.
    CXml* ManageCXmlHierarchy(const char* path, int mode, bool startAtThis);
    int Clear();

    int SetData(const char* path, const char* text);
    int SetData(const char* path, const char* bytes, int length, const char* key = nullptr);
    int SetData(const char* path, int value);
    int SetData(const char* path, double value);
    int SetData(const char* path, float value);
    int SetData(const char* path, const CXml* source);
    int SetData(const QString& path, const QString& text);
    int SetVector(const char* path, const int* values, int count);
    int SetVector(const char* path, const double* values, int count);

    /// `data` stays valid until the value changes; null when there is none.
    int GetData(const char* path, char*& data);
    int GetData(const char* path, char*& data, int& length, const char* key = nullptr);
    int GetData(const char* path, int& value) const;
    int GetData(const char* path, double& value) const;
    int GetData(const char* path, float& value) const;
    int GetData(const QString& path, QString& text) const;
    int GetVector(const char* path, int* values, int count) const;
    int GetVector(const char* path, float* values, int count) const;
    int GetVector(const char* path, double* values, int count) const;

    CXml* GetObjectPtr(const char* path);
    const CXml* GetObjectPtr(const char* path) const;
    CXml* GetNextObject() const { return m_next; }
    CXml* GetChildObject() const { return m_child; }
    CXml* GetParentObject() const;
    const char* GetTagName() const { return m_tag ? m_tag->c_str() : nullptr; }
    bool TagExists(const char* path) const { return GetObjectPtr(path) != nullptr; }
    int EraseTag(const char* path);
    /// The tags of the children; the list lives until the next call or the node's end.
    int GetList(const char* path, char**& names, int& count);

    /// Copies the content of `source` to `path`, merging children of one tag. Without `create` only
    /// existing leaves take values. `counter` grows by the number of values copied.
    int AddXMLObject(const char* path, const CXml* source, int create, int& counter, bool withSiblings);
    int SetTagValues(const char* path, const CXml* source);
    int SetTree(const char* path, const CXml* source);
    int CountDataTags(bool withSiblings) const;
    int Rename(const char* newTag);
    void Sort(bool ascending);

    /// The text form, with the zero byte that ends it; valid until the next call that makes a text.
    int Get(char*& text, int& length);
    int Set(const char* text, int length);
    /// 0, or -1 when the file can't be read (nothing changes) or parsed (the node is empty).
    int Load(const char* fileName);
    /// 1 when the whole file was written. Otherwise 0, and an older file is as it was.
    int Save(const char* fileName) const;
    bool FileWrite(std::ofstream* stream, const char* bytes, int length, int& written) const;
    /// An outline of the tags, a line each.
    int GetPrint(char*& text, int indentWidth, const char* levelMarks);
    /// Outlines aren't kept in files: always -1.
    int SavePrint(const char* fileName, int indentWidth, const char* levelMarks) const;

private:
    struct Results {
        std::string text;
        std::vector<std::string> names;
        std::vector<char*> namePointers;
    };

    Results& Area();
    int SetBytes(const char* path, std::string_view bytes);
    const std::string* Bytes(const char* path) const;
    bool IsWithin(const CXml* other) const;
    int Merge(const char* path, const CXml& source, int create, int& counter, bool withSiblings);
    bool CopyContent(const CXml& source, int create, int& counter);
    int Parse(std::string_view text);
    static void DeleteChain(CXml* first);
    static bool IsReadable(std::string_view tag);

    bool m_destroying = false;
    std::optional<std::string> m_tag;
    std::optional<std::string> m_data;
    std::unique_ptr<Results> m_results;
    CXml* m_previous = nullptr;  ///< the sibling before, or the parent for a first child
    CXml* m_next = nullptr;
    CXml* m_child = nullptr;
};

/// For `qsort` over an array of node pointers.
int QSortCXmlComparativeFunction(const void* a, const void* b);

}  // namespace STLLibrary

using STLLibrary::CXml;
