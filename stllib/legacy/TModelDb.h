#pragma once

#include <QString>
#include <vector>

#include "stllib/legacy/records.h"

namespace stllib {

/// Reads the analog models once. Missing files hold none. The user's own files only add: a name that the standard file
/// has keeps its values. Sorted by name.
class TModelDb {
public:
    explicit TModelDb(const QString& folder);

    std::vector<TModelInfo> implantModels;
    std::vector<TModelInfo> pinModels;

    static std::vector<TModelInfo> parseImplantModels(const QString& path);
    static std::vector<TModelInfo> parsePinModels(const QString& path);
    static void merge(std::vector<TModelInfo>& target, const std::vector<TModelInfo>& source);

private:
    QString folder;
};

}  // namespace stllib
