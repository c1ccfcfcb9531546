#pragma once

#include <QByteArray>
#include <map>
#include <mutex>
#include <span>

#include "VexelCAD/io/project/xAsyncTaskGroup.h"
#include "VexelCAD/io/project/xLoadSaveProject.h"
#include "VexelCAD/library/ml/buffer.h"

class QDomElement;
class vtkDataArray;
class vtkImageData;
class vtkPoints;
class vtkTransform;
class xPolyData;

/// Reads a CAD project: Open, parse the description, load blocks by the positions that it names. Blocks may be loaded
/// from many threads; wait for the group's tasks before the reader goes.
class xLoadProject : public xLoadSaveProject, public xAsyncTaskGroup {
public:
    xLoadProject(const QString& folder, const QString& name, const TMode& mode);
    ~xLoadProject() override;

    /// Reads both files; a project may lack the blocks. `projectOnly` leaves them out.
    Status Open(bool projectOnly);
    /// The description, deciphered. When that fails it stays enciphered, so that parsing it fails.
    QByteArray& GetProjectBuffer();

    /// Of the project's format; -1 until the description was read.
    int GetMajorVersion() const { return m_major; }
    int GetMinorVersion() const { return m_minor; }
    int GetBuildVersion() const { return m_build; }
    /// Takes a text such as 4.1.0; anything else changes nothing.
    void ParseVersion(const QString& text);
    /// Whether the project's version is at most this one; also true when it has none.
    bool ValidateVersion(int major, int minor, int build) const;

    /// The SHA-256 of the description that the blocks belong to, if they say so.
    std::optional<std::string> GetFileHash() const { return m_fileHash; }
    /// Whether that is the description that was read.
    bool IsPairMatching() const { return m_fileHash && *m_fileHash == m_descriptionHash; }

    /// Each is false, and leaves the target as it was, when no such block lies at that position.
    bool LoadMesh(long long id, xPolyData* mesh);
    bool LoadLines(long long id, xPolyData* lines);
    bool LoadPoints(long long id, vtkPoints* points);
    bool LoadVolume(long long id, vtkImageData* volume);
    /// The target has to be of the stored type.
    bool LoadDataArray(long long id, vtkDataArray* array);
    bool LoadTransform(long long id, vtkTransform* transform);
    bool LoadString(long long id, QString& text);
    bool LoadByteArray(long long id, QByteArray& bytes);
    /// The bytes of an array block; empty when there is none. They live as long as the reader.
    std::optional<std::span<const char>> LoadArray(long long id);

    /// What has to be written back for elements that nobody understood: the blocks that they may name, each at its old
    /// position, with zeros in place of all others. Call it when everything else was loaded.
    ml::buffer<char> BlocksOf(const std::vector<QDomElement>& unknown) const;

private:
    template <class Load>
    bool LoadBlock(long long id, const Load& load);
    Status TakeBlocks(ml::buffer<char>&& file);

    QByteArray m_project;
    ml::buffer<char> m_blocks;
    std::optional<std::string> m_fileHash;
    std::string m_descriptionHash;
    int m_major = -1, m_minor = -1, m_build = -1;
    mutable std::mutex m_mutex;
    std::map<std::size_t, std::size_t> m_loaded;  ///< where each block that was asked for begins and ends
};
