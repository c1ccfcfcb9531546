#pragma once

#include <QDialog>
#include <optional>
#include <vector>

#include "VexelCAD/io/teeth/xTeethDatabase.h"

class QComboBox;
class QLabel;
class TSelectTeethWidget;

/// Asks from which library teeth come, and which ones.
class TTeethReplaceWidget : public QDialog {
    Q_OBJECT

public:
    struct Choice {
        QString guid, name;  ///< of the library
        std::vector<int> teeth;
    };
    /// `teeth` are chosen beforehand; of a single one the user can only change the library. It begins with that of the
    /// GUID or else with the usual one. Nothing when cancelled.
    static std::optional<Choice> Ask(const std::vector<int>& teeth, bool single, QWidget* parent,
                                     const QString& library = {});
    /// Opens the window of all libraries, at that of the GUID. Returns the chosen one's, or nothing.
    static inline QString (*ManageLibraries)(const QString& library, QWidget* parent) = nullptr;

private:
    TTeethReplaceWidget(const std::vector<int>& teeth, bool single, QWidget* parent, const QString& library);
    void FindLibraries(const QString& first);
    void ShowLibrary() const;

    xTeethDatabase m_database;
    std::optional<bool> m_jaw;  ///< whether all teeth are upper ones; none: there are both
    QComboBox* cmbTeethLibrary;
    TSelectTeethWidget* selectTeethWidget = nullptr;
    QLabel* m_picture;
};
