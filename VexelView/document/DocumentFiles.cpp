/*
 * Reads and writes the document as files, either as one tagged text or as JSON with a flat list of
 * values. Loading prefers the JSON and falls back to the text; saving writes the form that a
 * process-wide switch selects and then removes the other. Both forms carry the bytes as the tree
 * stores them, so a scrambled value passes through without its key. A load that fails returns an
 * error and no half-filled document.
 */
#include <QFile>
#include <QFileInfo>
#include <atomic>

#include "VexelView/document/DocumentContent.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/xDom/xDomDocument.h"

static std::atomic<bool> theSaveAsJson{true};

void xVarororAzerudiDocument::SetSaveAsJson(bool json) {
    theSaveAsJson = json;
}
bool xVarororAzerudiDocument::IsSaveAsJsonEnabled() {
    return theSaveAsJson;
}

/// Calls `visit` with the path and node of every value below `parent`, in order.
template <class Visit>
static void ForEachValue(CXml& parent, const std::string& path, const Visit& visit) {
    // Only nodes without children count as values; a group shows up just as the front part of its
    // values' paths. LoadJson hands these paths back to SetData, so the separator must be the one
    // that the tree splits at.
    for (CXml* node = parent.GetChildObject(); node; node = node->GetNextObject()) {
        const std::string here = path + node->GetTagName();
        if (node->GetChildObject()) {
            ForEachValue(*node, here + STLLibrary::pcTagSeparator, visit);
        } else {
            visit(here, *node);
        }
    }
}

/// The text form ends in a zero byte, so a file that was cut off can be told from a short one.
static bool IsWhole(const QString& path) {
    QFile file(path);
    // Starts as non-zero, so that a failed read can't pass for the closing zero byte. An empty
    // file fails already, because it would have to seek to -1.
    char last = 1;
    return file.open(QIODevice::ReadOnly) && file.seek(file.size() - 1) && file.getChar(&last) && last == 0;
}

Result<xVarororAzerudiDocument> xVarororAzerudiDocument::LoadCxml(const QString& path) {
    const auto failed = [&](Failure::Kind kind) { return Fail(kind, "failed to load file: " + path.toStdString()); };
    if (!QFile::exists(path)) return failed(Failure::Kind::NotFound);
    xVarororAzerudiDocument document;
    if (!IsWhole(path) || document.m_content->Tree.Load(path.toUtf8().constData()) != 0) {
        return failed(Failure::Kind::BadFile);
    }
    return document;
}

/// In JSON every value lies directly in the root, under its whole path.
static Result<xVarororAzerudiDocument> LoadJson(const QString& path) {
    const auto json = xDomDocument::LoadJson(path.toStdString());
    if (!json) {
        return Fail(Failure::Kind::BadFile,
                    "failed to load file: " + path.toStdString() + " (" + json.error().message + ")");
    }
    xVarororAzerudiDocument document;
    for (const auto& [name, value] : json->GetRoot()->GetElements()) {
        const std::vector<char>* bytes = value->GetData();
        // The data() of an empty vector may be null, so an empty value is handed over as length 0
        // at a valid address.
        static constexpr char none = 0;
        const bool stored =
            bytes && document.SetData(name, bytes->empty() ? &none : bytes->data(), int(bytes->size())) == 0;
        if (!stored)
            return Fail(Failure::Kind::BadFile, "failed to load file: " + path.toStdString() + " (" + name + ")");
    }
    return document;
}

Result<xVarororAzerudiDocument> xVarororAzerudiDocument::LoadAuto(const QString& path) {
    // The document may belong to a project whose last save was interrupted halfway.
    const QString project = xProjectFileUtil::GetProjectName(path);
    (void)FileSwitch::Recover(QFileInfo(path).path().toStdString(), project.toStdString());
    if (!QFile::exists(path + ".json")) return LoadCxml(path);
    auto document = LoadJson(path);
    if (document || !QFile::exists(path)) return document;
    // The JSON is there but can't be read, so the text form gets its chance. When both fail, the
    // caller gets the JSON's error, as that is the preferred form.
    auto text = LoadCxml(path);
    return text ? text : document;
}

// Missing and damaged files both end in an empty document here; a caller that must tell them apart
// needs LoadAuto.
xVarororAzerudiDocument xVarororAzerudiDocument::LoadOrCreate(const QString& path) {
    auto document = LoadAuto(path);
    return document ? std::move(*document) : xVarororAzerudiDocument();
}

Status xVarororAzerudiDocument::SaveCXml(const QString& path) const {
    // Save reports success with 1, whereas Load and SetData do so with 0.
    if (m_content->Tree.Save(path.toUtf8().constData()) == 1) return {};
    return Fail(Failure::Kind::Io, "failed to save CXml: " + path.toStdString());
}

Status xVarororAzerudiDocument::SaveProject(const QString& path) const {
    if (!IsSaveAsJsonEnabled()) {
        const auto saved = SaveCXml(path);
        // The JSON goes only after the text was written, so a failed save leaves the previous form
        // in place.
        if (saved && QFile::exists(path + ".json")) {
            const auto removed = xDomDocument::DeleteJsonAndBinaries(path.toStdString());
            if (!removed) return Fail(Failure::Kind::Io, removed.error().message);
        }
        return saved;
    }
    xDomDocument json;
    ForEachValue(m_content->Tree, {}, [&](const std::string& name, CXml& node) {
        xDomValue* value = json.CreateElement(name);
        char* data = nullptr;
        int length = 0;
        node.GetData(nullptr, data, length);
        value->SetData(std::vector<char>(data, data + length));
        // A forced mode beats the value's own one: with Inline forced, a value marked SideFile is
        // still stored inline. If both are Default, SetStoreAsBinary isn't called and the choice
        // stays with xDomValue.
        DataInliningMode mode = m_content->Forced;
        const auto own = m_content->Modes.find(name);
        if (mode == DataInliningMode::Default && own != m_content->Modes.end()) mode = own->second;
        if (mode != DataInliningMode::Default) value->SetStoreAsBinary(mode == DataInliningMode::SideFile);
    });
    if (const auto saved = json.SaveJson(path.toStdString()); !saved) {
        return Fail(Failure::Kind::Io, saved.error().message);
    }
    // An older text form beside it would be the previous state of the same project.
    if (QFile::exists(path) && !QFile::remove(path)) {
        return Fail(Failure::Kind::Io, "The older form of the project can't be removed: " + path.toStdString());
    }
    return {};
}
