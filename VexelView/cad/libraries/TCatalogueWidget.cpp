/*
 * Shows a catalogue as lists that narrow from left to right, with a preview of the selected entry.
 * Read fetches the entries, Search reduces them to `m_found`, and Fill and Take call each other
 * from column to column until `m_rows` ties the rows of the last list to entry numbers. `m_wanted`
 * holds the texts to return to when lists are refilled. Entry numbers are valid until the next
 * Read. For several places, `m_chosen` and `m_seen` remember what was selected and looked at in
 * each.
 */
#include "VexelView/cad/libraries/TCatalogueWidget.h"

#include <QCollator>
#include <QComboBox>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QScrollArea>
#include <QToolButton>
#include <algorithm>

#include "VexelView/cad/libraries/CataloguePreview.h"
#include "VexelView/cad/libraries/KeepNamed.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/KeepSize.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

// Numbers inside the texts are compared by value, so "M2" comes before "M10".
static void SortByNumbers(QStringList& texts) {
    QCollator order(QLocale(QLocale::English));  // the plain one doesn't know numbers
    order.setNumericMode(true);
    std::sort(texts.begin(), texts.end(), order);
}

// Only builds the window. The catalogue is asked for its entries later, in Choose, when the texts
// to begin with are known.
TCatalogueWidget::TCatalogueWidget(Catalogue& catalogue, QWidget* parent)
    : QDialog(parent),
      m_catalogue(catalogue),
      m_texts(catalogue.GetTexts()),
      m_hint(Named(new QLabel, "lblHint")),
      m_details(Named(new QLabel, "lblDetails")),
      m_thumbnail(Named(new QLabel, "lblThumbnail")),
      m_search(Named(new QLineEdit, "edtSearch")) {
    setObjectName("CatalogueWidget");
    setWindowTitle(m_texts.title);
    auto* const column = new QVBoxLayout(this);
    m_hint->setWordWrap(true);
    AddPlaces();
    column->addWidget(m_steps);
    column->addWidget(m_hint);
    m_search->setPlaceholderText(tr("Search"));
    m_search->setClearButtonEnabled(true);
    auto* const narrow = new QHBoxLayout;
    column->addLayout(narrow);
    narrow->addWidget(m_search, 1);
    AddSizes(*narrow);
    auto* const row = new QHBoxLayout;
    row->setSpacing(12);
    column->addLayout(row, 1);
    AddColumns(*row);
    row->addWidget(m_controls = Named(new QScrollArea, "saControls"));
    m_controls->setWidgetResizable(true);
    m_controls->setFrameShape(QFrame::NoFrame);
    m_controls->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_controls->setFixedWidth(adjustWidth(330));
    m_controls->hide();
    auto* const shown = new QVBoxLayout;
    AddViews(*shown);
    auto* const below = new QHBoxLayout;
    shown->addLayout(below);
    m_details->setWordWrap(true);
    below->addWidget(m_details, 1);
    below->addWidget(m_thumbnail);
    // Needs the previews that AddViews has made. Windows with several views get more room, and
    // their size is remembered under another name, so that they don't change that of the narrow
    // ones.
    const bool isWide = m_previews.size() > 1;
    row->addLayout(shown, isWide ? 9 : 3);
    auto* const buttons = new QHBoxLayout;
    column->addLayout(buttons);
    AddButtons(*buttons);
    buttons->addLayout(m_answers = AnswerButtons(*this), 1);
    m_ok = findChild<QPushButton*>("okButton");

    connect(m_search, &QLineEdit::textChanged, this, [this] { Search(); });
    // Whoever walks through a list doesn't wait for the bodies of each row.
    m_drawing.setSingleShot(true);
    // Starting a running timer begins its interval anew, so only a row on which the selection
    // rests for 60 ms is drawn.
    m_drawing.setInterval(60);
    connect(&m_drawing, &QTimer::timeout, this, [this] { ShowSelected(); });
    isWide ? KeepSize(*this, "CatalogueWidgetWide", {1320, 680}) : KeepSize(*this, objectName(), {1100, 600});
}

void TCatalogueWidget::AddViews(QVBoxLayout& column) {
    auto* const grid = new QGridLayout;
    column.addLayout(grid, 1);
    std::vector<CataloguePreview*> together;
    for (const Catalogue::View& view : m_texts.views) {
        const int place = static_cast<int>(m_previews.size());
        // Two views stand side by side: number 2 goes to row 1, column 0. The position in
        // `m_previews` is also the number by which a body names its view.
        grid->addWidget(m_previews.emplace_back(new CataloguePreview(this, view)), place / 2, place % 2);
        if (!view.isApart) together.push_back(m_previews.back());
    }
    // A loop of its own, because each handler copies the list and the list has to be complete by
    // then.
    for (CataloguePreview* const one : together)
        one->Turned = [one, together] {
            for (CataloguePreview* const other : together)
                if (other != one) other->LookLike(*one);
        };
}

void TCatalogueWidget::AddColumns(QHBoxLayout& row) {
    for (int i = 0; i < m_texts.columns.size(); ++i) {
        auto* const frame = new QWidget;
        auto* const column = new QVBoxLayout(frame);
        column->setContentsMargins(0, 0, 0, 0);
        column->addWidget(new QLabel(m_texts.columns[i]));
        auto* const list = Named(new QListWidget, ("lstColumn" + QByteArray::number(i)).constData());
        list->setUniformItemSizes(true);
        list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        column->addWidget(list);
        row.addWidget(frame, 2);
        m_lists.push_back(list);
        connect(list, &QListWidget::currentRowChanged, this, [this, i] {
            // Keeps the texts left of the changed column, adds the one now current, and forgets
            // those to the right. With "A", "B", "C" wanted, choosing "X" in column 1 leaves "A",
            // "X". If fewer texts were wanted, the gap is filled from the lists.
            m_wanted = m_wanted.mid(0, i);
            for (int above = m_wanted.size(); above <= i; ++above)
                if (const QListWidgetItem* const item = m_lists[above]->currentItem()) m_wanted << item->text();
            Take(i);
        });
    }
    // Needs at least one column.
    connect(m_lists.back(), &QListWidget::itemDoubleClicked, this, [this] { accept(); });
}

void TCatalogueWidget::AddSizes(QHBoxLayout& row) {
    for (const QString& size : m_texts.sizes) {
        auto* const frame = new QWidget;
        row.addWidget(frame);
        auto* const own = new QHBoxLayout(frame);
        own->setContentsMargins(0, 0, 0, 0);
        own->addWidget(new QLabel(size));
        auto* const list = m_sizes.emplace_back(Named(new QComboBox, ("cmb" + size.toLatin1()).constData()));
        list->setMinimumContentsLength(6);
        own->addWidget(list);
        connect(list, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { Search(); });
    }
}

void TCatalogueWidget::AddPlaces() {
    m_steps = new QWidget;
    auto* const row = new QHBoxLayout(m_steps);
    row->setContentsMargins(0, 0, 0, 0);
    // A step of -1 becomes the largest std::size_t, and the addition wraps round: place 2 leads to
    // place 1. ShowPlaces disables the buttons at both ends, which keeps the result in range.
    const auto step = [&](const char* name, Qt::ArrowType arrow, int way) {
        auto* const button = Named(new QToolButton, name);
        button->setArrowType(arrow);
        row->addWidget(button);
        connect(
            button, &QToolButton::clicked, this, [this, way] { GoTo(m_place + static_cast<std::size_t>(way)); },
            Qt::QueuedConnection);
        return button;
    };
    m_previous = step("btnPrev", Qt::LeftArrow, -1);
    row->addWidget(m_placeTitle = Named(new QLabel, "lblLabel"));
    m_next = step("btnNext", Qt::RightArrow, 1);
    row->addWidget(m_overview = Named(new QLabel, "lblOverview"), 1);
    m_overview->setWordWrap(true);
}

// The selection has to be stored before `m_place` changes, or it would go to the wrong place.
void TCatalogueWidget::GoTo(std::size_t place) {
    m_chosen[m_place] = Selected();
    m_seen[m_place] = true;
    m_place = place;
    m_catalogue.SetPlace(place);
    // What was selected there before takes precedence over the suggestion. It has to be set before
    // the filters are reset, since their signals already refill the lists.
    m_wanted = m_chosen[place] ? m_entries[*m_chosen[place]] : m_places[place].first;
    // What was searched for one place would choose for the next.
    for (QComboBox* const size : m_sizes) size->setCurrentIndex(0);
    m_search->clear();
    // Needed although the resets above may search too: a filter that was already empty sends no
    // signal.
    Fill(0);
}

void TCatalogueWidget::ShowPlaces() {
    if (m_places.empty()) return;
    m_chosen[m_place] = Selected();
    m_previous->setEnabled(m_place > 0);
    m_next->setEnabled(m_place + 1 < m_places.size());
    m_placeTitle->setText(m_places[m_place].title);
    QStringList all;
    // Shows the selection of a place, else its suggestion if that is a whole line, else "None".
    for (std::size_t i = 0; i < m_places.size(); ++i)
        all << m_places[i].title + ": " +
                   (m_chosen[i]                                          ? m_entries[*m_chosen[i]].last()
                    : m_places[i].first.size() == m_texts.columns.size() ? m_places[i].first.last()
                                                                         : tr("None"));
    if (!AllSeen()) all << tr("Look at each of them, then press OK.");
    m_overview->setText(all.join("      "));
}

// The current place counts as seen, because the user is looking at it. With places 0 and 1 seen,
// OK is therefore possible as soon as place 2 is shown. Without places the result is true.
bool TCatalogueWidget::AllSeen() const {
    for (std::size_t i = 0; i < m_seen.size(); ++i)
        if (i != m_place && !m_seen[i]) return false;
    return true;
}

void TCatalogueWidget::AddAnswer(const char* name, const QString& text, const std::function<void()>& pressed) {
    auto* const button = Named(new QPushButton(text), name);
    button->setAutoDefault(false);
    m_forOne.emplace_back(button, false);
    m_answers->insertWidget(m_answers->count() - 1, button);
    // accept may refuse and leave the window open, so the result decides whether the action runs.
    connect(button, &QPushButton::clicked, this, [this, pressed] {
        accept();
        if (result() == Accepted) pressed();
    });
}

void TCatalogueWidget::AddButtons(QHBoxLayout& row) {
    const auto button = [&](const char* name, const QString& text, const std::function<void()>& press) {
        auto* const made = Named(new QPushButton(text), name);
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, press, Qt::QueuedConnection);
        row.addWidget(made);
        return made;
    };
    if (!m_texts.add.isEmpty()) button("btnAdd", m_texts.add, [this] { Add(); });
    for (const Catalogue::Action& action : m_catalogue.GetActions()) {
        auto* const made = button(action.name, action.text, [this, action] { Act(action); });
        // Actions on the whole catalogue aren't put into `m_forOne` and stay enabled without a
        // selection.
        if (action.actOnOne) m_forOne.emplace_back(made, action.onlyOwn);
    }
    if (!m_catalogue.HasOwn()) return;
    m_forOne.emplace_back(button("btnRename", tr("Rename"), [this] { Rename(); }), true);
    m_forOne.emplace_back(button("btnRemove", tr("Remove"), [this] { Remove(); }), true);
}

std::optional<std::size_t> TCatalogueWidget::Choose(const QStringList& first, const QString& hint) {
    m_hint->setText(hint);
    m_hint->setVisible(!hint.isEmpty());
    m_steps->setVisible(m_places.size() > 1);
    // Read fills the lists and selects by these texts, so they have to be set first.
    m_wanted = first;
    Read();
    return exec() == Accepted ? Selected() : std::nullopt;
}

// `places` mustn't be empty, and `begin` has to be a valid index. Cancelling drops the selections
// of all places. A place that was not shown has an empty result, even if the overview named its
// suggestion.
std::vector<std::optional<std::size_t>> TCatalogueWidget::Choose(const std::vector<Catalogue::Place>& places,
                                                                 std::size_t begin, const QString& hint) {
    m_places = places;
    m_place = begin;
    m_chosen.assign(places.size(), std::nullopt);
    m_seen.clear();
    for (const Catalogue::Place& place : places) m_seen.push_back(place.isDone);
    m_catalogue.SetPlace(begin);
    if (!Choose(places[begin].first, hint)) m_chosen.assign(places.size(), std::nullopt);
    return m_chosen;
}

void TCatalogueWidget::Read() {
    // Controls belong to an entry number that is about to lose its meaning. This also resets
    // `m_controlled`, so that an entry that gets the same number receives new ones.
    ShowControls({});
    // Entries get other numbers: what the places have is found again by its texts.
    std::vector<QStringList> chosen;
    for (const auto& entry : m_chosen) chosen.push_back(entry ? m_entries[*entry] : QStringList());
    auto read = RunWithProgress(tr("Load") + ' ' + m_texts.title, [&](Job& job) { return m_catalogue.Read(job); });
    m_failure = read ? QString() : QString::fromStdString(read.error().text);
    m_entries = read ? std::move(*read) : std::vector<QStringList>();
    // A place without a selection has an empty list here, which matches no line of texts. An entry
    // that has gone or has other texts now leaves its place without a selection.
    for (std::size_t i = 0; i < chosen.size(); ++i) {
        const auto found = std::find(m_entries.begin(), m_entries.end(), chosen[i]);
        m_chosen[i] = found == m_entries.end() ? std::nullopt
                                               : std::optional(static_cast<std::size_t>(found - m_entries.begin()));
    }
    m_searched.clear();
    for (const QStringList& entry : m_entries) m_searched.push_back(entry.join(' ').toLower());
    // A column in which no entry has a text is hidden, except the last. It still takes part in the
    // filling, with an empty text as its one row.
    for (int i = 0; i < int(m_lists.size()); ++i)
        m_lists[i]->parentWidget()->setVisible(
            i + 1 == int(m_lists.size()) ||
            std::any_of(m_entries.begin(), m_entries.end(), [i](const auto& entry) { return !entry[i].isEmpty(); }));
    // Has to come before Search, which compares the sizes listed here.
    ListSizes();
    Search();
}

void TCatalogueWidget::ListSizes() {
    m_entrySizes.clear();
    if (m_sizes.empty()) return;
    for (std::size_t i = 0; i < m_entries.size(); ++i) m_entrySizes.push_back(m_catalogue.GetSizes(i));
    for (int i = 0; i < int(m_sizes.size()); ++i) {
        QStringList known;
        for (const QStringList& sizes : m_entrySizes)
            if (!sizes[i].isEmpty()) known << sizes[i];
        known.removeDuplicates();
        SortByNumbers(known);
        // Otherwise clearing and filling would start a search with a half-filled list.
        const QSignalBlocker quiet(m_sizes[i]);
        const QString before = m_sizes[i]->currentText();
        m_sizes[i]->clear();
        m_sizes[i]->addItems(QStringList(" - ") + known);
        // Keeps the earlier size if it still exists; else findText gives -1, which becomes 0, the
        // line that lets everything pass. Sizes "10", "4.5", "4.5" are listed as " - ", "4.5",
        // "10".
        m_sizes[i]->setCurrentIndex(std::max(m_sizes[i]->findText(before), 0));
        m_sizes[i]->parentWidget()->setVisible(known.size() > 1);
    }
}

// A box at index 0 doesn't filter. Once a size is chosen, entries without that size drop out.
bool TCatalogueWidget::HasSizes(std::size_t entry) const {
    for (int i = 0; i < int(m_sizes.size()); ++i)
        if (m_sizes[i]->currentIndex() > 0 && m_entrySizes[entry][i] != m_sizes[i]->currentText()) return false;
    return true;
}

void TCatalogueWidget::Search() {
    // Each word has to occur somewhere in the texts of the entry, in whatever order and also
    // inside a word. Without words everything fits.
    const QStringList words = m_search->text().toLower().split(' ', Qt::SkipEmptyParts);
    m_found.clear();
    for (std::size_t i = 0; i < m_entries.size(); ++i)
        if (HasSizes(i) &&
            std::all_of(words.begin(), words.end(), [&](const QString& word) { return m_searched[i].contains(word); }))
            m_found.push_back(i);
    Fill(0);
}

void TCatalogueWidget::Fill(int column) {
    QListWidget& list = *m_lists[column];
    const bool last = column + 1 == int(m_lists.size());
    QStringList path, texts;
    // The texts selected to the left; only entries that begin with them are listed.
    for (int i = 0; i < column; ++i) path << (m_lists[i]->currentItem() ? m_lists[i]->currentItem()->text() : "");
    if (last) m_rows.clear();
    for (const std::size_t entry : m_found) {
        if (!std::equal(path.begin(), path.end(), m_entries[entry].begin())) continue;
        if (last) m_rows.push_back(entry);
        // The last list has a row for every entry, also for equal texts, so that it matches
        // `m_rows`. In the others a repeated text is skipped, and removeDuplicates catches those
        // that weren't adjacent.
        if (last || texts.isEmpty() || texts.last() != m_entries[entry][column]) texts << m_entries[entry][column];
    }
    // The last list keeps the order of the catalogue, because sorting its texts alone would detach
    // the rows from `m_rows`.
    if (!last) {
        texts.removeDuplicates();
        SortByNumbers(texts);
    }
    {
        // The signal for a changed row would overwrite `m_wanted` with what happens to be current
        // during the filling. Take is called directly afterwards instead.
        const QSignalBlocker quiet(list);
        list.clear();
        list.addItems(texts);
        list.setCurrentRow(last ? FindWanted() : std::max(texts.indexOf(m_wanted.value(column)), 0));
    }
    Take(column);
}

/// The row of the last list to begin with, or -1. Other makers call theirs the same, so all texts count. What becomes
/// part of a patient's work is chosen by the user, also when only one is left.
int TCatalogueWidget::FindWanted() const {
    const int none = m_texts.beginsWithFirst && !m_rows.empty() ? 0 : -1;
    // An incomplete line only leads through the upper lists. A complete one mustn't have more
    // texts than an entry, since the comparison below runs over its whole length. If `m_rows` is
    // 7, 9 and entry 9 fits, the result is row 1.
    if (m_wanted.size() < m_texts.columns.size()) return none;
    const auto fits = [this](std::size_t entry) {
        return std::equal(m_wanted.begin(), m_wanted.end(), m_entries[entry].begin());
    };
    const auto found = std::find_if(m_rows.begin(), m_rows.end(), fits);
    return found == m_rows.end() ? none : int(found - m_rows.begin());
}

// Goes on to the next list until the last one is filled; only then is there a selection by which
// the buttons, the places and the delayed drawing can be updated.
void TCatalogueWidget::Take(int column) {
    if (column + 1 < int(m_lists.size())) return Fill(column + 1);
    const auto chosen = Selected();
    m_ok->setEnabled(chosen && AllSeen());
    for (const auto& [button, onlyOwn] : m_forOne)
        button->setEnabled(chosen && (!onlyOwn || m_catalogue.IsOwn(*chosen)));
    ShowPlaces();
    m_drawing.start();
}

std::optional<std::size_t> TCatalogueWidget::Selected() const {
    const int row = m_lists.back()->currentRow();
    return row < 0 || row >= int(m_rows.size()) ? std::nullopt : std::optional(m_rows[row]);
}

void TCatalogueWidget::ShowControls(std::optional<std::size_t> entry) {
    // Stores the new entry and compares it with the old one. A change in the controls starts the
    // drawing, which comes back here; without this return they would be deleted while the user
    // works in them.
    if (std::exchange(m_controlled, entry) == entry) return;
    // takeWidget gives up ownership, so the old controls have to be deleted here.
    delete m_controls->takeWidget();
    QWidget* const controls = entry ? m_catalogue.MakeControls(*entry, [this] { m_drawing.start(); }) : nullptr;
    if (controls) m_controls->setWidget(controls);
    m_controls->setVisible(controls);
    // Return ends the typing of a number.
    for (const char* const name : {"okButton", "cancelButton"}) {
        auto* const answer = findChild<QPushButton*>(name);
        answer->setDefault(answer == m_ok && !controls);
        answer->setAutoDefault(!controls);
    }
}

void TCatalogueWidget::ShowSelected() {
    const auto entry = Selected();
    ShowControls(entry);
    m_details->setText(entry ? m_catalogue.GetDetails(*entry) : QString());
    const QImage thumbnail = entry ? m_catalogue.GetThumbnail(*entry) : QImage();
    m_thumbnail->setPixmap(QPixmap::fromImage(thumbnail));
    m_thumbnail->setVisible(!thumbnail.isNull());
    // The order matters: a failed read also leaves no entries, and an empty library also gives no
    // search results, so the more basic reason is asked first.
    if (!entry)
        return ShowText(!m_failure.isEmpty() ? m_failure
                        : m_entries.empty()  ? m_texts.empty
                        : m_found.empty()    ? tr("Nothing in the library fits the search.")
                                             : tr("Nothing is selected."));
    const auto bodies = m_catalogue.GetBodies(*entry);
    if (!bodies) return ShowText(QString::fromStdString(bodies.error().text));
    for (std::size_t i = 0; i < m_previews.size(); ++i) {
        std::vector<Catalogue::Body> own;
        std::copy_if(bodies->begin(), bodies->end(), std::back_inserter(own),
                     [i](const Catalogue::Body& body) { return body.view == i; });
        // The first view stays even without bodies; the others give up their room.
        m_previews[i]->setVisible(i == 0 || !own.empty());
        m_previews[i]->Show(own);
    }
}

void TCatalogueWidget::ShowText(const QString& text) {
    m_previews.front()->Show(text);
    for (CataloguePreview* const other : m_previews) other->setVisible(other == m_previews.front());
}

// Also reached by a double click and by added answers, which don't depend on the OK button, so the
// conditions are checked again. The bodies are fetched once more, so an entry that can't be loaded
// shows its error and keeps the window open.
void TCatalogueWidget::accept() {
    const auto entry = Selected();
    if (entry && AllSeen() && Succeeded(m_catalogue.GetBodies(*entry), m_texts.title, this)) QDialog::accept();
}

void TCatalogueWidget::Add() {
    Take(m_catalogue.Add(this));
}

void TCatalogueWidget::Act(const Catalogue::Action& action) {
    if (!action.actOnOne)
        Take(action.act(this));
    else if (const auto entry = Selected())
        Take(action.actOnOne(*entry, this));
}

// Null means that nothing changed, and nothing is read again. An empty list means a change without
// an entry to go to, so the wanted texts stay.
void TCatalogueWidget::Take(const std::optional<QStringList>& changed) {
    if (!changed) return;
    if (!changed->isEmpty()) m_wanted = *changed;
    // A search left in place could hide the entry that has just been added.
    m_search->clear();
    Read();
}

void TCatalogueWidget::Rename() {
    const auto entry = Selected();
    if (!entry) return;
    const QString name = KeepNamed(m_entries[*entry].last(), this,
                                   [&](const QString& wanted) { return m_catalogue.Rename(*entry, wanted); });
    if (name.isEmpty()) return;
    // The name is the last column: "Maker", "Old" becomes "Maker", "New". The old number is used
    // for the last time here, as Read may give the entry another.
    m_wanted = m_entries[*entry].mid(0, m_texts.columns.size() - 1) << name;
    Read();
    // It may have gone to where its new name belongs.
    const auto renamed =
        std::ranges::find_if(m_entries, [&](const QStringList& texts) { return texts.last() == name.trimmed(); });
    // Nothing selected means that the new name isn't found under the old upper texts. The first
    // entry whose last text is the trimmed name is then taken with its whole line.
    if (Selected() || renamed == m_entries.end()) return;
    m_wanted = *renamed;
    Fill(0);
}

void TCatalogueWidget::Remove() {
    const auto entry = Selected();
    // Only the answer 0 goes on to the removal.
    if (!entry || xError::ShowError(tr("Do you really want to remove this object from the library? The action is "
                                       "irreversible!"),
                                    tr("Remove"), true, this, true) != 0)
        return;
    // `m_wanted` isn't changed, so the lists open again at the same upper texts where those still
    // exist.
    if (Succeeded(m_catalogue.Remove(*entry), tr("Error"), this)) Read();
}
