/*
 * Saves a document by writing a whole new set of files beside the old one and then committing it,
 * and deletes such a set. WriteJsonFile writes the text and gathers the values that need files of
 * their own, WriteBinaries writes those in parallel, and Commit comes last, so a failed write
 * never reaches the files in use. Recover runs before new files are written and again after a
 * failed save.
 */
#include "foundation/archive/ParallelFor.h"
#include "foundation/xDom/xDomDocumentBinaryWriter.h"
#include "foundation/xDom/xDomFiles.h"
#include "foundation/xDom/xDomJson.h"
#include "foundation/xDom/xDomLogger.h"

namespace xDomSerialization {

namespace fs = std::filesystem;

namespace {

xDomResult<void> WriteBinaries(const std::vector<const xDomValue*>& binaries, const fs::path& folder) {
    std::error_code error;
    fs::create_directory(folder, error);
    if (error) return DomFailure("error creating directory: " + folder.string());
    // One slot for each value lets the threads report errors without a lock. The loop below then
    // returns the error of the lowest index, however the threads were timed.
    std::vector<std::string> errors(binaries.size());
    tbb::parallel_for(std::size_t{0}, binaries.size(), [&](std::size_t i) {
        const std::vector<char>& bytes = *binaries[i]->GetData();
        // The name is the position in the list, so the third value goes to 2.bin and the order of
        // the list matters.
        const fs::path file = folder / (std::to_string(i) + ".bin");
        const auto written = xDomDocumentBinaryWriter::WriteSingleArray(bytes.data(), bytes.size(), file, true);
        if (!written) errors[i] = written.error();
    });
    for (const std::string& text : errors)
        if (!text.empty()) return DomFailure(text);
    return {};
}

}  // namespace

xDomResult<void> SaveJson(const xDomDocument* document, const fs::path& path) {
    xDomLogger::LogInfo("saving JSON project, bin mode = separate " + path.string());
    const DocumentFiles files(path);
    files.Recover();
    std::error_code error;
    if (fs::exists(files.oldData, error)) return DomFailure("error deleting directory: " + files.oldData.string());

    std::vector<const xDomValue*> binaries;
    xDomResult<void> saved = WriteJsonFile(*document->GetRoot(), files.newJson, binaries);
    if (saved && !binaries.empty()) saved = WriteBinaries(binaries, files.newData);
    // The new file takes over the permissions of the one it replaces. A failure here doesn't fail
    // the save.
    if (fs::is_regular_file(files.json, error))
        fs::permissions(files.newJson, fs::status(files.json, error).permissions(), error);
    if (saved && !files.Commit(!binaries.empty()))
        saved = DomFailure("error writing JSON to file: " + files.json.string());
    if (!saved) {
        files.Recover();
        return saved;
    }
    xDomLogger::LogInfo("saved JSON project " + path.string());
    return {};
}

xDomResult<void> DeleteJsonAndBinaries(const fs::path& path) {
    xDomLogger::LogInfo("deleting JSON project + binaries: " + path.string());
    const DocumentFiles files(path);
    const std::string prefix = "DeleteJsonAndBinaries: ";
    std::error_code error;
    if (!fs::is_regular_file(files.json, error))
        return DomFailure(prefix + "json file not found: " + files.json.string());
    files.Recover();
    if (!fs::remove(files.json, error)) return DomFailure(prefix + "error deleting JSON file: " + files.json.string());
    // A document without large values has no folder, which counts as success.
    if (!fs::is_directory(files.data, error)) return {};
    xDomLogger::LogDebug("deleting JSON project bin directory: " + files.data.string());
    fs::remove_all(files.data, error);
    if (error) return DomFailure(prefix + "error deleting binary directory " + files.data.string());
    return {};
}

}  // namespace xDomSerialization
