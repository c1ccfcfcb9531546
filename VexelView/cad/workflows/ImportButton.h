#pragma once

class QBoxLayout;
class QToolButton;
class TMainForm;

/// Leads from a step that lacks its scan to the page where one is imported.
QToolButton* AddImportButton(QBoxLayout* column, TMainForm& form);
