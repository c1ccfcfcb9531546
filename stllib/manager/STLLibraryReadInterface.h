#pragma once

#include <QString>
#include <QUuid>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

namespace stllib {

class STLLibraryCollection;

/// What a task of the library ended with: a value, or why there is none.
template <class T>
struct Result {
    bool success = false;
    QString errorMessage;
    QString errorCode;
    std::optional<T> value;
};

/// Work that the caller runs when and where it wants.
template <class T>
class Task {
public:
    explicit Task(std::function<Result<T>()> work) : m_work(std::move(work)) {}
    Result<T> run() const { return m_work(); }

private:
    std::function<Result<T>()> m_work;
};

/// The mesh of one item.
class STLFile {
public:
    virtual ~STLFile() = default;
    virtual std::vector<std::uint8_t> getFileContents() const = 0;
    /// A file with these bytes, in UTF-8; empty when none can be written.
    virtual std::string getFilePath() const = 0;
};

using STLFileTask = Task<std::shared_ptr<STLFile>>;
using CollectionTask = Task<std::shared_ptr<STLLibraryCollection>>;

/// A library that can be read, whatever keeps it.
class STLLibraryReadInterface {
public:
    virtual ~STLLibraryReadInterface() = default;
    virtual std::shared_ptr<STLFileTask> getSTLFile(const QUuid& uuid) = 0;
    virtual bool isLibraryLoaded() const = 0;
    virtual std::shared_ptr<CollectionTask> loadLibrary() = 0;
    virtual std::shared_ptr<CollectionTask> reloadLibrary() = 0;
    /// Loads it when it isn't loaded.
    virtual std::shared_ptr<STLLibraryCollection> getCachedLibrary() = 0;
    /// The manufacturers of whom at least one mesh is here.
    virtual std::unordered_set<quint64> getCachedManufacturerIds() = 0;
};

}  // namespace stllib
