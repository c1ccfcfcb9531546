#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>
#include <functional>

#include "foundation/Job.h"
#include "foundation/Result.h"

/// The libraries that the cloud server offers. Whoever holds the connection installs it here; without one there is
/// nothing to ask. All but the first are called on workers.
struct OnlineLibraries {
    std::function<bool()> isOnline = [] { return false; };

    /// Of implants and what goes with them, as JSON; and one of its meshes.
    std::function<Result<QByteArray>(Job&)> catalogue;
    std::function<Result<QByteArray>(quint64 mesh, Job&)> mesh;

    /// Archives with libraries of the CAD module, and the server's date of each, which names its version.
    std::function<Result<QMap<QString, QString>>(Job&)> assets;
    std::function<Status(const QString& asset, const QString& target, Job&)> fetchAsset;

    static OnlineLibraries& installed();
};
