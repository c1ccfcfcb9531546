#pragma once

class QWidget;

/// Which designs of the CAD module go along when a project is sent to the cloud. Each switch holds at once.
QWidget* MakeSharingPage();
