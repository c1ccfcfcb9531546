#pragma once

#include <QByteArray>
#include <atomic>
#include <span>
#include <type_traits>

#include "VexelCAD/io/project/xLoadSaveProject.h"
#include "VexelCAD/library/ml/buffer.h"

class QDataStream;
class vtkDataArray;
class vtkImageData;
class vtkPoints;
class vtkTransform;
class xPolyData;

/// Writes a CAD project: Open, then any number of blocks and the description, then Close. Only Close touches the files:
/// it replaces both together or, when anything fails, leaves the old ones. One thread at a time.
class xSaveProject : public xLoadSaveProject {
public:
    xSaveProject(const QString& folder, const QString& name, const TMode& mode, bool compress);
    ~xSaveProject() override;
    xSaveProject(const xSaveProject&) = delete;
    xSaveProject& operator=(const xSaveProject&) = delete;

    /// Makes the folder if need be.
    Status Open();

    /// Each adds a block and returns its position, by which the description names it.
    long long AddMesh(xPolyData* mesh);
    long long AddLines(xPolyData* lines);
    long long AddPoints(vtkPoints* points);
    /// Without a volume the block is empty.
    long long AddVolume(vtkImageData* volume);
    long long AddDataArray(vtkDataArray* array);
    long long AddTransform(vtkTransform* transform);
    long long AddString(const QString& text);
    long long AddByteArray(const QByteArray& bytes);
    template <class T>
    long long AddArray(const T* values, int count) {
        static_assert(std::is_trivially_copyable_v<T>);
        return AddBytes({reinterpret_cast<const char*>(values), sizeof(T) * static_cast<std::size_t>(count)});
    }

    /// Blocks of the project as it was loaded (see xLoadProject::BlocksOf), which keep their positions. Call it before
    /// any block is added.
    void KeepBlocks(std::span<const char> blocks);

    /// The description, UTF-8.
    void AddProject(QByteArray&& xml) { m_description = std::move(xml); }

    /// Puts both files in place. After a success, more calls do nothing.
    Status Close();

    /// The blocks one after the other, or as one compressed container. False when the stream didn't take everything.
    bool WriteRaw(QDataStream& stream) const;
    bool WriteCompressed(QDataStream& stream, bool clearSources);

    /// While there is a CAD document, a setting decides whether descriptions are enciphered; without one they all are.
    static void SetDocumentExists(bool exists) { s_documentExists = exists; }

private:
    long long AddBytes(std::span<const char> bytes);
    template <class Fill>
    long long AddBlock(const Fill& fill);
    Result<QByteArray> DescriptionFile() const;
    Status WriteBlocks(const QString& path, const std::string& hash);

    static std::atomic<bool> s_documentExists;

    std::vector<ml::buffer<char>> m_blocks;
    long long m_next = 0;
    std::optional<QByteArray> m_description;
    bool m_compress;
    bool m_tooLarge = false;
    bool m_closed = false;
};
