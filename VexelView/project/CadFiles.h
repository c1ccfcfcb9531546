#pragma once

#include <QTemporaryDir>
#include <memory>

#include "VexelView/items/ProductionOrder.h"
#include "foundation/Result.h"

/// What the CAD module designed for a plan: a pair of files for each of its modes, under one name.
namespace cadfiles {

/// Replaces all of `targetName` by what `name` has.
Status Copy(const QString& folder, const QString& name, const QString& target, const QString& targetName);

constexpr const char* Name = "tmp_proj";
/// Files of that name, which nobody changes any more.
using Snapshot = std::shared_ptr<const QTemporaryDir>;

}  // namespace cadfiles

/// A CAD module whose work belongs to the plan.
class IxCadProject {
public:
    virtual ~IxCadProject() = default;

    /// Something was designed since the plan was opened or saved.
    virtual bool IsModified() const = 0;
    virtual void SetSaved() = 0;
    /// Which kind of work is open, and its step; empty when none is.
    virtual std::pair<QString, QString> GetOpenStep() const = 0;
    /// All that is kept, without the present step's changes; see TakeFiles.
    virtual Result<std::vector<DesignRecord>> GetDesigns() const = 0;
    /// What is designed now.
    virtual Result<cadfiles::Snapshot> TakeFiles() = 0;
    /// Goes on with what that plan holds; without a name, with nothing.
    virtual Status OpenFiles(const QString& folder, const QString& name) = 0;
};
