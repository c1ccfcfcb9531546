#pragma once

#include <QString>
#include <functional>
#include <optional>

#include "foundation/Result.h"

/// What production centres make for saved plans. Whoever holds the connection to the cloud server installs it here.
/// All of it runs on the GUI thread, and shows its progress.
struct ProductionOrders {
    struct User {
        QString email, name;
        int id = 0;
    };
    /// Who is signed in; nothing without a connection.
    std::function<std::optional<User>()> user = [] { return std::nullopt; };
    /// Sends a project, as it was saved in `folder`, once more to the order that it belongs to.
    std::function<Status(const QString& order, const QString& folder, const QString& project)> update;
    /// Orders what the project in `folder` holds, and tells the user how that went. Null where nothing can be ordered.
    std::function<void(const QString& folder, const QString& project)> begin;

    static ProductionOrders& installed();
};
