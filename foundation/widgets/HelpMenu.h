#pragma once

class QMenu;
class QWidget;
namespace ssc {
class Client;
}

/// Adds the pages of the cloud server that help with the program. None without a server.
void AddHelpPages(QMenu& menu, ssc::Client* client, QWidget* parent);
