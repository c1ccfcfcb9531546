#pragma once

#include <vtkActor.h>
#include <vtkSmartPointer.h>

#include <QDialog>
#include <optional>
#include <vector>

#include "VexelCAD/io/teeth/xTeethDatabase.h"

class ObjectsPreview;
class QComboBox;
class QHBoxLayout;
class QLabel;
class QToolButton;
class TSelectTeethWidget;

/// Asks from which library teeth come, and which ones.
class TTeethReplaceWidget : public QDialog {
    Q_OBJECT

public:
    struct Choice {
        QString guid, name;  ///< of the library
        std::vector<int> teeth;
    };
    /// `teeth` are chosen beforehand; of a single one, or without any, the user can only change the library. It begins
    /// with that of the GUID or else with the usual one. Nothing when cancelled.
    static std::optional<Choice> Ask(const std::vector<int>& teeth, bool single, QWidget* parent,
                                     const QString& library = {});
    /// Opens the window of all libraries, at that of the GUID. Returns the chosen one's, or nothing.
    static inline QString (*ManageLibraries)(const QString& library, QWidget* parent) = nullptr;

private:
    TTeethReplaceWidget(const std::vector<int>& teeth, bool single, QWidget* parent, const QString& library);
    void FindLibraries(const QString& first);
    /// Many libraries are told apart by the first word of their names, and those of one type by the second.
    void ShowTypes(int word, const QString& chosen);
    void ListLibraries(const QString& first);
    void ShowLibrary();
    void ShowJaws();

    xTeethDatabase m_database;
    std::optional<bool> m_jaw;  ///< whether all teeth are upper ones; none: there are both
    QComboBox* cmbTeethLibrary;
    TSelectTeethWidget* selectTeethWidget = nullptr;
    std::array<QHBoxLayout*, 2> m_typeRows;
    std::array<QString, 2> m_types;  ///< that were chosen; empty: all
    QLabel* m_nothing;
    ObjectsPreview* m_view;
    std::array<QToolButton*, 2> m_jaws;                               ///< the lower one first
    std::vector<std::pair<bool, vtkSmartPointer<vtkActor>>> m_shown;  ///< with whether it is an upper one
};
