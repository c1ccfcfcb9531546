#pragma once

#include <QDialog>
#include <QTimer>

#include "VexelView/cad/libraries/Catalogue.h"

class CataloguePreview;
class QComboBox;
class QLabel;
class QLineEdit;
class QListWidget;
class QPushButton;
class QToolButton;

/// Narrows a library down to one entry: each list shows what fits to the rows chosen before it, the search what has all
/// its words. No entry is chosen until the user does it, unless there is only one.
class TCatalogueWidget : public QDialog {
    Q_OBJECT
public:
    TCatalogueWidget(Catalogue& catalogue, QWidget* parent);
    /// The chosen entry, or none when cancelled. It begins with the entry that has these texts, or with as many of them
    /// as there are. `hint` tells what to choose.
    std::optional<std::size_t> Choose(const QStringList& first = {}, const QString& hint = {});
    /// One for each place, which the user steps through; it begins with that number. None where nothing was chosen.
    std::vector<std::optional<std::size_t>> Choose(const std::vector<Catalogue::Place>& places, std::size_t begin,
                                                   const QString& hint);

    /// One more button that takes the chosen entry, and tells when it did.
    void AddAnswer(const char* name, const QString& text, const std::function<void()>& pressed);

    /// Only with an entry that can be read.
    void accept() override;

private:
    void AddColumns(class QHBoxLayout& row);
    void AddSizes(class QHBoxLayout& row);
    void AddButtons(class QHBoxLayout& row);
    void AddPlaces();
    void AddViews(class QVBoxLayout& column);
    void GoTo(std::size_t place);
    void ShowPlaces();
    /// But for the one that is shown.
    bool AllSeen() const;
    void Read();
    void ListSizes();
    bool HasSizes(std::size_t entry) const;
    void Search();
    void Fill(int column);
    int FindWanted() const;
    void Take(int column);
    std::optional<std::size_t> Selected() const;
    void ShowSelected();
    void ShowControls(std::optional<std::size_t> entry);
    void ShowText(const QString& text);
    void Add();
    void Act(const Catalogue::Action& action);
    /// Reads anew and selects those.
    void Take(const std::optional<QStringList>& changed);
    void Rename();
    void Remove();

    Catalogue& m_catalogue;
    const Catalogue::Texts m_texts;
    std::vector<QStringList> m_entries;
    std::vector<QString> m_searched;  ///< their texts together
    std::vector<QStringList> m_entrySizes;
    std::vector<std::size_t> m_found;  ///< what has the words
    std::vector<std::size_t> m_rows;   ///< of the last list
    QStringList m_wanted;              ///< what the user chose last in each list
    QString m_failure;                 ///< why there are no entries

    std::vector<Catalogue::Place> m_places;
    std::vector<std::optional<std::size_t>> m_chosen;  ///< for each of them
    std::vector<bool> m_seen;
    std::size_t m_place = 0;

    std::vector<QListWidget*> m_lists;
    std::vector<QComboBox*> m_sizes;  ///< each in a frame with its title
    QWidget* m_steps;
    QToolButton *m_previous, *m_next;
    QLabel *m_placeTitle, *m_overview;
    QLabel *m_hint, *m_details, *m_thumbnail;
    QLineEdit* m_search;
    class QScrollArea* m_controls;
    std::optional<std::size_t> m_controlled;  ///< the entry that they are for
    std::vector<CataloguePreview*> m_previews;
    class QHBoxLayout* m_answers;
    QPushButton* m_ok;
    std::vector<std::pair<QPushButton*, bool>> m_forOne;  ///< and whether it has to be the user's own
    QTimer m_drawing;
};
