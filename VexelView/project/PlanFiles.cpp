#include "VexelView/project/PlanFiles.h"

#include <simdjson.h>

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <algorithm>
#include <filesystem>
#include <future>
#include <tuple>

#include "VexelView/core/SaveVoxels.h"
#include "VexelView/project/PlanSums.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/files/WriteFile.h"
#include "foundation/projects/ProjectFileSuffixes.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/xml/CXml.h"

// Qt's keyword is a member's name in oneTBB.
#pragma push_macro("emit")
#undef emit
#include <tbb/parallel_invoke.h>
#pragma pop_macro("emit")

namespace {

// The summary keeps the sums of the files beside it.
constexpr const char* kMainSum = "CHECKSUM_PR";
constexpr const char* kObjectsSum = "CHECKSUM_STLINFO";
constexpr const char* kVoxelSum = "CHECKSUM_PRINFO";

std::string Stored(const xVarororAzerudiDocument& document, const char* tag) {
    std::string sum;
    document.GetData(tag, sum);
    return sum;
}

std::vector<std::string> TagsOf(const QString& path) {
    std::vector<std::string> tags;
    const auto add = [&tags](std::string_view name) {
        name = name.substr(0, name.find("::"));
        if (std::ranges::find(tags, name) == tags.end()) tags.emplace_back(name);
    };
    simdjson::padded_string text;
    if (!simdjson::padded_string::load((path + ".json").toStdString()).get(text)) {
        simdjson::ondemand::parser parser;
        simdjson::ondemand::document document;
        simdjson::ondemand::object root;
        if (parser.iterate(text).get(document) || document.get_object().get(root)) return tags;
        for (auto field : root) {
            std::string_view name;
            if (field.unescaped_key().get(name)) break;
            add(name);
        }
        return tags;
    }
    CXml tree;
    if (tree.Load(path.toUtf8().constData()) != 0) return tags;
    for (const CXml* node = tree.GetChildObject(); node; node = node->GetNextObject()) add(node->GetTagName());
    return tags;
}

struct OpenedDocument {
    QString Name;
    bool Exists = false;
    Result<xVarororAzerudiDocument> Document;
    std::vector<std::string> Tags;
    std::string Sum;
};

OpenedDocument Open(const QString& path) {
    OpenedDocument opened;
    opened.Name = QFileInfo(path).fileName();
    opened.Exists = xProjectFileUtil::GetRealPathBasedOnSuffix(path).has_value();
    tbb::parallel_invoke([&] { opened.Document = xVarororAzerudiDocument::LoadAuto(path); },
                         [&] {
                             opened.Sum = SumOfDocument(path);
                             opened.Tags = TagsOf(path);
                         });
    return opened;
}

QString Text(const char* text) {
    return QCoreApplication::translate("Project", text);
}

/// Whoever may not open the folder may not read the plan either, wherever it is copied to.
void CloseLike(const QString& folder, const QDir& prepared) {
    namespace fs = std::filesystem;
    std::error_code error;
    const fs::perms open = fs::status(folder.toStdString(), error).permissions() | fs::perms::owner_all;
    for (const fs::directory_entry& file : fs::recursive_directory_iterator(prepared.path().toStdString(), error))
        fs::permissions(file, file.status(error).permissions() & open, error);
}

/// Writes a document and reads it back.
Status Write(const xVarororAzerudiDocument& document, const QString& path) {
    if (const Status saved = document.SaveProject(path); !saved) return saved;
    const auto written = xVarororAzerudiDocument::LoadAuto(path);
    return written ? Status() : tl::unexpected(written.error());
}

Status WriteVoxels(const PlanRecord& record, const QString& path, const QString& final, const VoxelFile& known,
                   bool brief, Job& job) {
    if (known.Holds(record.VoxelSum)) {
        if (known.Path == final) return {};
        std::error_code error;
        if (brief) std::filesystem::create_hard_link(known.Path.toStdString(), path.toStdString(), error);
        if (brief && !error) return {};
    }
    return SaveVoxels(path, record.Voxels, job);
}

/// Each of the three in the form that new projects have; the other form is removed with the switch.
Status WriteDocuments(PlanRecord& record, const QDir& prepared, const QString& name, FileSwitch& files) {
    record.Summary.forceDataInliningMode(DataInliningMode::Inline);
    record.Summary.SetData(kVoxelSum, record.VoxelSum.c_str());
    const std::tuple<const char*, const xVarororAzerudiDocument&, const char*> documents[] = {
        {".stlinfo", record.Objects, kObjectsSum},
        {".pr", record.Main, kMainSum},
        {".mobile", record.Summary, nullptr}};
    for (const auto& [suffix, document, sum] : documents) {
        const QString path = prepared.filePath(name + suffix);
        if (const Status written = Write(document, path); !written) return written;
        if (sum) record.Summary.SetData(sum, SumOfDocument(path).c_str());
        for (const char* const form : kDocumentForms) {
            if (!QFile::exists(path + form)) files.Remove((name + suffix + form).toStdString());
        }
    }
    return WriteFile(prepared.filePath(name + ".erp"), record.Order);
}

Status WriteCad(const PlanRecord& record, const QDir& prepared, const QString& name, FileSwitch& files) {
    if (!record.Cad) return {};
    for (const auto* const suffixes :
         {&ProjectFileSuffixes::GetCadProjectFileSuffixes(), &ProjectFileSuffixes::GetCadBinaryFileSuffixes()})
        for (const QString& suffix : *suffixes)
            if (!QFile::exists(record.Cad->filePath(QString(cadfiles::Name) + '.' + suffix)))
                files.Remove((name + '.' + suffix).toStdString());
    return cadfiles::Copy(record.Cad->path(), cadfiles::Name, prepared.path(), name);
}

}  // namespace

VoxelFile VoxelFile::At(const QString& path, const std::string& sum) {
    const QFileInfo file(path);
    return {path, sum, file.exists() ? file.size() : -1, file.lastModified()};
}

bool VoxelFile::Holds(const std::string& sum) const {
    if (Size < 0 || Sum != sum) return false;
    const VoxelFile now = At(Path, sum);
    return now.Size == Size && now.Changed == Changed;
}

Status WritePlan(const QString& folder, const QString& name, PlanRecord record, VoxelFile& known, bool brief,
                 Job& job) {
    auto files = FileSwitch::Begin(folder.toStdString(), name.toStdString());
    if (!files) return tl::unexpected(files.error());
    const QDir prepared(QString::fromStdString(files->Folder().string()));
    const QString voxels = name + ".prinfo", place = QDir(folder).filePath(voxels);

    // The voxels take the disk's time, the documents the processor's.
    auto documents = std::async(std::launch::async, [&] { return WriteDocuments(record, prepared, name, *files); });
    const Status written = WriteVoxels(record, prepared.filePath(voxels), place, known, brief, job);
    if (const Status others = documents.get(); !written || !others) return written ? others : written;
    if (const Status copied = WriteCad(record, prepared, name, *files); !copied) return copied;
    CloseLike(folder, prepared);
    if (const Status switched = files->Commit(); !switched) return switched;
    const bool isInPlace = FileSwitch::Recover(folder.toStdString(), name.toStdString()).has_value();
    known = isInPlace ? VoxelFile::At(place, record.VoxelSum) : VoxelFile();
    return {};
}

static PlanDocuments ReadAll(const QString& folder, const QString& name) {
    PlanDocuments plan;
    const QString summaryPath = xProjectFileUtil::GetMobilePath(folder, name);
    // An interrupted save is completed before anything is read, so that nobody sees it halfway.
    if (const Status whole = FileSwitch::Recover(folder.toStdString(), name.toStdString()); !whole)
        plan.Problems << QString::fromStdString(whole.error().text);
    OpenedDocument summary, main, objects;
    tbb::parallel_invoke([&] { main = Open(xProjectFileUtil::GetPrPath(folder, name)); },
                         [&] { objects = Open(xProjectFileUtil::GetStlInfoPath(folder, name)); },
                         [&] { summary.Document = xVarororAzerudiDocument::LoadAuto(summaryPath); });
    if (!summary.Document && xProjectFileUtil::MobileExists(folder, name))
        plan.Problems << Text("%1 can't be read, so changes in the other files can't be found.")
                             .arg(QFileInfo(summaryPath).fileName());
    const auto stored = [&](const char* tag) {
        return summary.Document ? Stored(*summary.Document, tag) : std::string();
    };
    plan.VoxelSum = stored(kVoxelSum);

    const auto take = [&](OpenedDocument& opened, const char* tag, const QString& content, auto& document, auto& tags) {
        const std::string sum = stored(tag);
        if (!opened.Exists && sum.empty() && tag == kObjectsSum) return;  // a project may be without
        const char* problem = !opened.Exists                      ? "%1 is missing. It held %2."
                              : !opened.Document                  ? "%1 can't be read. It held %2."
                              : !sum.empty() && sum != opened.Sum ? "%1 is damaged or from another save. Check %2."
                                                                  : nullptr;
        if (problem) plan.Problems << Text(problem).arg(opened.Name, content);
        if (!opened.Document) return;
        document = std::move(*opened.Document);
        tags = std::move(opened.Tags);
    };
    take(main, kMainSum, Text("measurements, bookmarks and views"), plan.Main, plan.MainTags);
    take(objects, kObjectsSum, Text("implants, pins, nerves, curves and models"), plan.Objects, plan.ObjectTags);
    return plan;
}

PlanDocuments ReadPlan(const QString& folder, const QString& name) {
    const QString summary = xProjectFileUtil::GetMobilePath(folder, name);
    const auto saved = [&] {
        return QFileInfo(xProjectFileUtil::GetRealPathBasedOnSuffix(summary).value_or(summary)).lastModified();
    };
    constexpr int Tries = 3;
    for (int i = 1;; ++i) {
        const QDateTime before = saved();
        PlanDocuments plan = ReadAll(folder, name);
        // Another program may have saved meanwhile; then the files don't belong together.
        if (plan.Problems.isEmpty() || i == Tries || saved() == before) return plan;
    }
}
