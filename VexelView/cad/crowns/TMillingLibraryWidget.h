#pragma once

#include <QDialog>

#include "VexelView/cad/crowns/BottomsPanel.h"
#include "VexelView/cad/crowns/MillingPreSets.h"

class QComboBox;
class QLineEdit;
class QListWidget;

/// The pre-sets for the insides of crowns. Each change is saved at once.
class TMillingLibraryWidget : public QDialog {
    Q_OBJECT
public:
    explicit TMillingLibraryWidget(QWidget* parent);
    ~TMillingLibraryWidget() override;

private:
    using Id = xMillingParametersDatabase::Id;

    std::optional<Id> Selected() const;
    void Load(std::optional<Id> selected);
    void Show();
    /// Under a name that nobody has yet.
    void Add(MillingPreSet preSet);
    void Save();
    void Delete();
    void Store(std::optional<Id> selected);

    xMillingParametersDatabase m_preSets;
    TCrownBottomWidgetParams m_params;
    QListWidget* m_list;
    QLineEdit *m_material, *m_laboratory;
    QWidget* m_controls;  ///< reads the parameters as long as it lives
    std::vector<QWidget*> m_forOne;
};

/// Takes a pre-set, and opens the library of them.
class MillingPreSetChooser : public QWidget {
    Q_OBJECT
public:
    explicit MillingPreSetChooser(std::function<void(const TMilledBottomParams&)> chosen);

private:
    void Load();

    std::function<void(const TMilledBottomParams&)> m_chosen;
    QComboBox* m_names;
};
