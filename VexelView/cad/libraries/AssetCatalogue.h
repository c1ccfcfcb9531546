#pragma once

class QWidget;

/// The libraries of implants, analogs, cross-sections and teeth that were installed from archives: more can be
/// installed, and each removed.
void ShowAssetLibraries(QWidget* parent);
