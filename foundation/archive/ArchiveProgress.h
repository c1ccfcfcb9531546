#pragma once

#include <memory>
#include <string>
#include <vector>

#include "foundation/jobs/xProgress.h"

/// ZIP archives as long jobs. `ok` is cleared at once and set when the job has succeeded; it has to
/// outlive the job. Paths are UTF-8.
namespace ArchiveProgress {

std::unique_ptr<xProgress> CreateCompress(const std::vector<std::string>& paths, const std::string& archivePath,
                                          bool& ok);
/// The folder's content, under names relative to it.
std::unique_ptr<xProgress> CreateCompressFolder(const std::string& folder, const std::string& archivePath, bool& ok);
std::unique_ptr<xProgress> CreateExtract(const std::string& archivePath, const std::string& folder, bool& ok);

}  // namespace ArchiveProgress
