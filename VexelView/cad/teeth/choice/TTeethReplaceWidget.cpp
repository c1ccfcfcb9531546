/*
 * Lets the user pick a teeth library, and with it the teeth when more than one may be chosen,
 * beside a 3D preview. FindLibraries reads the database, fills two rows of type buttons from the
 * first two words of the library names, and lists the libraries that match. ShowLibrary then
 * builds an actor for each tooth of the current library, and ShowJaws switches these on and off by
 * jaw. Filling the list sends no signal, so whoever refills it has to call ShowLibrary afterwards.
 */
#include "VexelView/cad/teeth/choice/TTeethReplaceWidget.h"

#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>

#include <QComboBox>
#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>
#include <set>

#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

TTeethReplaceWidget::TTeethReplaceWidget(const std::vector<int>& teeth, bool single, QWidget* parent,
                                         const QString& library)
    : QDialog(parent), m_database(xTeethDatabase::Folders()) {
    // A jaw is fixed only if all given teeth lie in it: 11 and 21 fix the upper one, 11 and 31
    // none. The test for an empty list is needed because all_of is true for it.
    if (!teeth.empty() &&
        std::ranges::all_of(teeth, [&](int tooth) { return teeth::IsUpper(tooth) == teeth::IsUpper(teeth.front()); }))
        m_jaw = teeth::IsUpper(teeth.front());
    setObjectName("TeethReplaceWidget");
    setWindowTitle(!single ? tr("Teeth Replace") : teeth.empty() ? tr("Teeth Library") : tr("Tooth Replace"));
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    row->setSpacing(16);
    column->addLayout(row, 1);
    auto* const choices = new QVBoxLayout;
    row->addLayout(choices);
    page::Text(choices, "lblTeethLibrary", tr("Teeth Library"));
    for (QHBoxLayout*& types : m_typeRows) choices->addLayout(types = new QHBoxLayout);
    choices->addWidget(cmbTeethLibrary = Named(new QComboBox, "cmbTeethLibrary"));
    FindLibraries(library);
    if (ManageLibraries)
        connect(
            page::Button(choices, "btnManageDownloads", tr("Manage Libraries")), &QToolButton::clicked, this,
            [this] {
                // The current library is remembered, so that it is shown again if the manager
                // returns no choice.
                const QString before = cmbTeethLibrary->currentData().toString();
                const QString chosen = ManageLibraries(before, this);
                FindLibraries(chosen.isEmpty() ? before : chosen);
                ShowLibrary();
            },
            Qt::QueuedConnection);
    if (!single) {
        choices->addWidget(selectTeethWidget = new TSelectTeethWidget(false, this));
        selectTeethWidget->setObjectName("selectTeethWidget");
        selectTeethWidget->SetSelection(teeth);
        if (m_jaw)
            selectTeethWidget->SetMaxillaMandibleOnly(*m_jaw);
        else
            selectTeethWidget->showCrossHair();
    }
    choices->addStretch();
    auto* const preview = new QVBoxLayout;
    row->addLayout(preview, 1);
    auto* const jaws = new QHBoxLayout;
    preview->addLayout(jaws);
    // The order matters: ShowJaws uses the upper flag as index, 0 for the mandible and 1 for the
    // maxilla.
    m_jaws = {page::Button(jaws, "btnMandible", tr("Mandible"), true),
              page::Button(jaws, "btnMaxilla", tr("Maxilla"), true)};
    for (QToolButton* const jaw : m_jaws) {
        jaw->setChecked(true);
        jaw->setVisible(!m_jaw);
        connect(jaw, &QToolButton::clicked, this, [this] { ShowJaws(); });
    }
    m_nothing =
        page::Text(preview, "lblNothing", tr("Library is empty.") + ' ' + tr("Please import a teeth library first."));
    preview->addWidget(m_view = new ObjectsPreview(this), 1);
    m_view->setMinimumSize(adjustSz({560, 420}));
    column->addLayout(AnswerButtons(*this));
    // Connected after the preview and jaw buttons exist, since ShowLibrary uses them; the first
    // showing is called directly.
    connect(cmbTeethLibrary, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { ShowLibrary(); });
    ShowLibrary();
}

namespace {

/// "ABC", "Def": as the types of libraries are called. Empty where the name has no such word, or ends with it.
QString TypeIn(const QString& name, int word) {
    const QStringList words = QString(name).replace('-', ' ').replace('_', ' ').split(' ', Qt::SkipEmptyParts);
    // A second word counts only if a third follows: "abc def 2" gives "ABC" and "Def", but "abc
    // def" has no second type.
    if (words.size() < word + (word > 0 ? 2 : 1)) return {};
    constexpr int Acronym = 4;
    const QString& type = words[word];
    // Only a first word of up to three letters is put in capitals: "abc" becomes "ABC", "abcd"
    // becomes "Abcd".
    return word == 0 && type.size() < Acronym ? type.toUpper() : type.left(1).toUpper() + type.mid(1).toLower();
}

}  // namespace

// Replaces the database, so pointers to libraries taken from the old one must not be used
// afterwards. An unknown guid falls back to the usual library. The first row comes before the
// second, which is filtered by m_types[0].
void TTeethReplaceWidget::FindLibraries(const QString& first) {
    m_database = xTeethDatabase(xTeethDatabase::Folders());
    const xTeethLibrary* const known = m_database.GetTeethLibrary(first, false);
    const xTeethLibrary* const shown = known ? known : m_database.GetUsualLibrary();
    ShowTypes(0, shown ? TypeIn(shown->name, 0) : QString());
    ShowTypes(1, shown ? TypeIn(shown->name, 1) : QString());
    ListLibraries(shown ? shown->guid : QString());
}

void TTeethReplaceWidget::ShowTypes(int word, const QString& chosen) {
    QLayout& row = *m_typeRows[word];
    while (QLayoutItem* const item = row.takeAt(0)) {
        // Deleting a layout item leaves its widget alive, so the two are deleted separately.
        item->widget()->deleteLater();
        delete item;
    }
    std::set<QString> types;
    for (const xTeethLibrary& library : m_database.GetTeethLibraries())
        if (word == 0 || TypeIn(library.name, 0) == m_types[0]) types.insert(TypeIn(library.name, word));
    // A type that isn't found gives way to the first in sorted order: with "Abc" and "Def" and
    // nothing chosen, "Abc" is taken.
    const QString present = types.count(chosen) || types.empty() ? chosen : *types.begin();
    m_types[word] = present;
    constexpr std::size_t Few = 8;  // are found in one list
    // The type is set by now, but the row stays empty, which ListLibraries takes as no filter. The
    // limit counts all libraries, not only those of the chosen type.
    if (types.size() < 2 || m_database.GetTeethLibraries().size() <= Few) return;
    for (const QString& type : types) {
        QToolButton* const button = page::Button(m_typeRows[word], "btnType", type.isEmpty() ? m_types[0] : type, true);
        button->setAutoExclusive(true);
        button->setChecked(type == present);
        connect(
            button, &QToolButton::clicked, this,
            [this, word, type] {
                m_types[word] = type;
                // Another first type brings other second types, so that row is rebuilt before the
                // list, which filters by both.
                if (word == 0) ShowTypes(1, {});
                ListLibraries({});
                ShowLibrary();
            },
            Qt::QueuedConnection);
    }
}

void TTeethReplaceWidget::ListLibraries(const QString& first) {
    // Without this, clearing and filling the box would run ShowLibrary for passing states.
    const QSignalBlocker quiet(cmbTeethLibrary);
    cmbTeethLibrary->clear();
    const auto isOf = [this](const xTeethLibrary& library, int word) {
        return m_typeRows[word]->count() == 0 || TypeIn(library.name, word) == m_types[word];
    };
    for (const xTeethLibrary& library : m_database.GetTeethLibraries())
        if (isOf(library, 0) && isOf(library, 1)) cmbTeethLibrary->addItem(library.name, library.guid);
    // With no guid given, the box keeps the first item, which it makes current itself. A guid that
    // isn't listed gives index -1, so no library is current.
    if (!first.isEmpty()) cmbTeethLibrary->setCurrentIndex(cmbTeethLibrary->findData(first));
}

void TTeethReplaceWidget::ShowLibrary() {
    m_shown.clear();
    const xTeethLibrary* const library = m_database.GetTeethLibrary(cmbTeethLibrary->currentData().toString(), false);
    m_nothing->setVisible(!library);
    if (!library) return m_view->ShowActors({});
    if (selectTeethWidget) {
        std::vector<int> numbers;
        for (const xTeethLibrary::Tooth& tooth : library->teeth) numbers.push_back(tooth.number);
        // Selected teeth that this library lacks are dropped here and don't come back when another
        // library is shown.
        selectTeethWidget->SetSelectable(numbers);
    }
    // One slot for each tooth: the parallel jobs write only to their own, so they need no lock.
    // Slots of the other jaw or of teeth not found stay null and are skipped below.
    std::vector<xPolyDataPtr> bodies(library->teeth.size());
    ml::alg::parallel_for(
        static_cast<long>(bodies.size()),
        [&](long i) {
            const auto& [number, pose, shape] = library->teeth[i];
            if (m_jaw && teeth::IsUpper(number) != *m_jaw) return;
            // Called from several jobs at a time, so FindTooth must bear that.
            const auto tooth = xTeethDatabase::FindTooth(library->guid, number);
            if (!tooth) return;
            bodies[i] = teeth::PlacedTooth((*tooth)->pontic.get(), pose);
            bodies[i]->ComputeNormals(false);
        },
        1);
    std::vector<vtkSmartPointer<vtkActor>> actors;
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        if (!bodies[i]) continue;
        vtkNew<vtkPolyDataMapper> mapper;
        mapper->SetInputData(bodies[i].get());
        // The jaw is kept with the actor, so ShowJaws can switch teeth without building them
        // again.
        const auto& [upper, actor] =
            m_shown.emplace_back(teeth::IsUpper(library->teeth[i].number), vtkSmartPointer<vtkActor>::New());
        actor->SetMapper(mapper);
        actor->GetProperty()->SetColor(0.93, 0.89, 0.8);
        actors.push_back(actor);
    }
    m_view->ShowActors(actors);
    ShowJaws();
}

void TTeethReplaceWidget::ShowJaws() {
    // Asks whether a jaw is fixed, not which one. If so, only its teeth were built and all are
    // shown.
    for (const auto& [upper, actor] : m_shown) actor->SetVisibility(m_jaw || m_jaws[upper]->isChecked());
    m_view->Refresh();
}

// Runs the dialog until it is closed. The result is empty if it was cancelled or no library is
// current.
std::optional<TTeethReplaceWidget::Choice> TTeethReplaceWidget::Ask(const std::vector<int>& teeth, bool single,
                                                                    QWidget* parent, const QString& library) {
    TTeethReplaceWidget dialog(teeth, single, parent, library);
    if (dialog.exec() != Accepted || dialog.cmbTeethLibrary->currentIndex() < 0) return {};
    const QComboBox& libraries = *dialog.cmbTeethLibrary;
    // With single there is no chart in the dialog, so the given teeth are returned unchanged.
    return Choice{libraries.currentData().toString(), libraries.currentText(),
                  single ? teeth : dialog.selectTeethWidget->GetSelection()};
}
