#pragma once

#include <QString>
#include <span>
#include <string>

// The sums by which a project tells damage and files of another save.

/// Of pieces, so that all cores take part.
std::string SumOfVoxels(std::span<const short> voxels);
/// `sum` is what a project keeps of its voxels, `now` what SumOfVoxels says of these.
bool IsSumOfVoxels(const std::string& sum, std::span<const short> voxels, const std::string& now);
/// Of a document with its side files; empty when one can't be read. It holds for copies under another name too.
std::string SumOfDocument(const QString& path);

/// The forms in which a document can lie on the disk, by what their names end in.
inline constexpr const char* kDocumentForms[] = {"", ".json", ".json.data"};
