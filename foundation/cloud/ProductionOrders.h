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
    struct Order {
        QString folder, project;
        QString title;   ///< of the preview
        QString design;  ///< a mesh file, or a folder of such, that is sent alone; empty: all that the project holds
    };
    /// Shows what would be sent, orders it if the user agrees, and tells the user how that went. Null where nothing can
    /// be ordered.
    std::function<void(const Order& order)> begin;

    static ProductionOrders& installed();
};
