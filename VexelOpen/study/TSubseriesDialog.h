#pragma once

#include <QDialog>
#include <QStringList>
#include <vector>

class QLabel;
class QTableWidget;
class QTableWidgetItem;
class TSliceManager;

/// Lets the user choose one of the volumes that a series holds, with a look at its middle slice.
class TSubseriesDialog : public QDialog {
    Q_OBJECT

public:
    explicit TSubseriesDialog(QWidget* parent = nullptr, Qt::WindowFlags flags = {});

    void UpdateSeries(const std::vector<TSliceManager>& managers);
    void selectFirstRow();
    /// QDialog's result.
    int ShowModal();
    int SelectedSerie() const { return m_selected; }

private slots:
    void okClicked() { accept(); }
    void cancelClicked() { reject(); }
    void selectionChanged();
    void itemDoubleClickedSlot(QTableWidgetItem*);

private:
    void updateImage();

    QTableWidget* m_table;
    QLabel* m_image;
    QStringList m_representatives;
    int m_selected = 0;
};
