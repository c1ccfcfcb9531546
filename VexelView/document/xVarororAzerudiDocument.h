#pragma once

#include <QByteArray>
#include <QString>
#include <memory>
#include <string>

#include "foundation/Result.h"

class QColor;
class QImage;
class QPixmap;

/// A path of tags joined by "::", in Latin-1.
class TagPath {
public:
    TagPath(const char* path) : m_path(path) {}
    TagPath(std::string path) : m_path(std::move(path)) {}
    TagPath(const QString& path) : m_path(path.toLatin1().toStdString()) {}
    const std::string& Text() const { return m_path; }
    const char* c_str() const { return m_path.c_str(); }
    TagPath operator+(const char* more) const { return m_path + more; }

private:
    std::string m_path;
};

/// Where a block of bytes is kept when the document is written as JSON.
enum class DataInliningMode { SideFile = 0, Default = 1, Inline = 2 };

/// The planning project's document: a tree of named values. Every value is a string of bytes; numbers
/// are stored as text. Getters return 0, or -1 when there is no such value; a number that is missing
/// or unreadable leaves its target unchanged, a missing text makes it empty.
class xVarororAzerudiDocument {
public:
    xVarororAzerudiDocument();
    ~xVarororAzerudiDocument();
    xVarororAzerudiDocument(const xVarororAzerudiDocument& other);
    xVarororAzerudiDocument(xVarororAzerudiDocument&&) noexcept;
    xVarororAzerudiDocument& operator=(xVarororAzerudiDocument other) noexcept;

    int SetData(const TagPath& path, int value);
    int SetData(const TagPath& path, double value);
    int SetData(const TagPath& path, float value);
    int SetData(const TagPath& path, const char* text);
    int SetData(const TagPath& path, const QString& text);
    int SetData(const TagPath& path,
                const QColor& colour);  ///< CLRED, CLGREEN, CLBLUE, CLALPHA directly behind the path
    int SetData(const TagPath& path, const char* bytes, int length, const char* scrambleKey = nullptr,
                DataInliningMode mode = DataInliningMode::Default);

    int GetData(const TagPath& path, int& value) const;
    int GetData(const TagPath& path, double& value) const;
    int GetData(const TagPath& path, float& value) const;
    int GetData(const TagPath& path, QString& text) const;
    int GetData(const TagPath& path, std::string& text) const;
    int GetData(const TagPath& path, QColor& colour) const;
    int GetData(const TagPath& path, QByteArray& bytes, const char* scrambleKey = nullptr) const;
    int GetDataLatin1(const TagPath& path, QString& text) const;

    int SetVector(const TagPath& path, const double* values, int count);
    int SetVector(const TagPath& path, const int* values, int count);
    /// 0 only when exactly `count` numbers are there; those read stay.
    int GetVector(const TagPath& path, double* values, int count) const;
    int GetVector(const TagPath& path, int* values, int count) const;

    int SetImage(const TagPath& path, const QImage* image);
    int SetImage(const TagPath& path, const QPixmap* image);
    int GetImage(const TagPath& path, QImage* image) const;
    int GetImage(const TagPath& path, QPixmap* image) const;

    /// Embeds a whole file under FileStream, FileName and FileSize. Failures tell why.
    Status SetFileData(const TagPath& path, const QString& fileName);
    /// Writes an embedded file to `fileName`, whole or not at all.
    Status GetFileData(const TagPath& path, const QString& fileName) const;

    bool TagExists(const TagPath& path) const;
    int EraseTag(const TagPath& path);
    void Clear();
    /// Copies everything below `from` of another document to `to`.
    int CopyBranch(const TagPath& to, const xVarororAzerudiDocument& source, const TagPath& from);

    /// Decides for every value, those stored already too, unless it is Default.
    void forceDataInliningMode(DataInliningMode mode);

    /// Reads either form: JSON at `path`.json first, then tagged text at `path`.
    static Result<xVarororAzerudiDocument> LoadAuto(const QString& path);
    static Result<xVarororAzerudiDocument> LoadCxml(const QString& path);
    /// An empty document when there is none that can be read.
    static xVarororAzerudiDocument LoadOrCreate(const QString& path);
    Status SaveCXml(const QString& path) const;
    /// JSON or tagged text, as the switch says. The other form is removed, so that one project has one document.
    Status SaveProject(const QString& path) const;

    static void SetSaveAsJson(bool json);
    static bool IsSaveAsJsonEnabled();

private:
    struct Content;
    std::unique_ptr<Content> m_content;
};
