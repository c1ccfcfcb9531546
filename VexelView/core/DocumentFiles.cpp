/*
 * Loads a document's tree from a file and saves it, and reports failures as values with a kind and
 * a message. The other ways to load or save end in LoadCxml and SaveCXml.
 */
#include <QFile>
#include <QFileInfo>
#include <atomic>

#include "VexelView/core/DocumentContent.h"

// One choice for all documents of the process; atomic, as threads may share it.
static std::atomic<bool> theSaveAsJson{true};

void xVarororAzerudiDocument::SetSaveAsJson(bool json) {
    theSaveAsJson = json;
}
bool xVarororAzerudiDocument::IsSaveAsJsonEnabled() {
    return theSaveAsJson;
}

Result<xVarororAzerudiDocument> xVarororAzerudiDocument::LoadCxml(const QString& path) {
    xVarororAzerudiDocument document;
    // A file without a single value isn't one of ours, or its beginning was lost.
    if (document.m_content->Tree.Load(path.toUtf8().constData()) != 0 || !document.m_content->Tree.GetChildObject()) {
        return Fail(QFile::exists(path) ? Failure::Kind::BadFile : Failure::Kind::NotFound,
                    "failed to load file: " + path.toStdString());
    }
    return document;
}

Result<xVarororAzerudiDocument> xVarororAzerudiDocument::LoadAuto(const QString& path) {
    return LoadCxml(path);
}

// Any failure gives an empty document, a damaged file as well as a missing one. Callers that must
// tell these apart need LoadAuto.
xVarororAzerudiDocument xVarororAzerudiDocument::LoadOrCreate(const QString& path) {
    auto document = LoadAuto(path);
    return document ? std::move(*document) : xVarororAzerudiDocument();
}

Status xVarororAzerudiDocument::SaveProject(const QString& path) const {
    return SaveCXml(path);
}

Status xVarororAzerudiDocument::SaveCXml(const QString& path) const {
    // Save reports success with 1, whereas Load does so with 0.
    if (m_content->Tree.Save(path.toUtf8().constData()) == 1) return {};
    return Fail(Failure::Kind::Io, "failed to save CXml: " + path.toStdString());
}
