/*
 * Asks which tooth library a denture was made with, by four codes taken from the names of the
 * installed libraries. Each box offers only codes that go with the choices in the boxes before it,
 * so a change refills all boxes after it. Ask runs the whole dialog and returns the guid of the
 * library that fits, or an empty string if there is none to choose from or the user skips.
 */
#include "VexelView/cad/dentures/TDentureGuideGenuineCheckWidget.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>

#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xBackgroundOverlay.h"

/// Their names tell the codes: "Ruthinium Classic A12 B3 P4".
std::vector<TDentureGuideGenuineCheckWidget::Library> TDentureGuideGenuineCheckWidget::FindLibraries() {
    // The brand and four codes. Shorter names are passed over, and words after the fifth are
    // ignored.
    constexpr int Words = 5;
    const xTeethDatabase known(xTeethDatabase::Folders());
    std::vector<Library> found;
    for (const xTeethLibrary& library : known.GetTeethLibraries()) {
        QStringList words = library.name.split(QRegularExpression("[-_ ]+"), Qt::SkipEmptyParts);
        // takeFirst also removes the brand, so from here on words[0] is the series. The size is
        // tested first, which keeps takeFirst off an empty list.
        if (words.size() < Words || words.takeFirst().toLower() != "ruthinium") continue;
        // Evens out the case: CLASSIC becomes Classic and a12 becomes A12, so the boxes don't list
        // one code twice.
        QStringList codes{words[0].left(1).toUpper() + words[0].mid(1).toLower()};
        for (int i = 1; i < Words - 1; ++i) codes << words[i].toUpper();
        found.push_back({library.guid, codes});
    }
    return found;
}

TDentureGuideGenuineCheckWidget::TDentureGuideGenuineCheckWidget(std::vector<Library> libraries, QWidget* parent)
    : QDialog(parent), m_libraries(std::move(libraries)) {
    setObjectName("DentureGuideGenuineCheckWidget");
    setWindowTitle(tr("Library Check"));
    auto* const column = new QVBoxLayout(this);
    column->addWidget(Named(new QLabel(tr("Select the following Ruthinium teeth shape codes:")), "label"));
    auto* const grid = new QGridLayout;
    column->addLayout(grid);
    int place = 0;
    for (const auto& [name, text] : {std::pair("cmbSeries", tr("Ruthinium Serie:")),
                                     {"cmbUpperFront", tr("Upper Front:")},
                                     {"cmbLowerFront", tr("Lower Front:")},
                                     {"cmbPosteriors", tr("Posteriors:")}}) {
        // Places 0 and 1 share row 0, left and right; places 2 and 3 follow on the right in rows 1
        // and 2.
        const int row = std::max(place - 1, 0), side = place ? 2 : 0;
        grid->addWidget(new QLabel(text), row, side, Qt::AlignRight | Qt::AlignVCenter);
        grid->addWidget(m_codes.emplace_back(Named(new QComboBox, name)), row, side + 1);
        const std::size_t next = ++place;
        connect(m_codes.back(), qOverload<int>(&QComboBox::currentIndexChanged), this, [this, next] { Fill(next); });
    }
    grid->setColumnStretch(1, 1);
    grid->setColumnStretch(3, 1);
    column->addStretch();
    column->addLayout(AnswerButtons(*this));
    findChild<QPushButton*>("cancelButton")->setText(tr("Skip"));
    Fill(0);
}

// Compares only the first `codes` boxes. With 0 each library fits, which is how the first box gets
// its full list.
bool TDentureGuideGenuineCheckWidget::Fits(const Library& library, std::size_t codes) const {
    for (std::size_t i = 0; i < codes; ++i)
        if (library.codes[static_cast<int>(i)] != m_codes[i]->currentText()) return false;
    return true;
}

void TDentureGuideGenuineCheckWidget::Fill(std::size_t code) {
    if (code >= m_codes.size()) return;
    QStringList offered;
    for (const Library& library : m_libraries)
        if (Fits(library, code)) offered << library.codes[static_cast<int>(code)];
    offered.removeDuplicates();
    offered.sort();
    {
        // Without this, clearing and filling would signal index changes and refill the later boxes
        // while this one is half done.
        const QSignalBlocker quiet(m_codes[code]);
        m_codes[code]->clear();
        m_codes[code]->addItems(offered);
    }
    // Goes on after the box has its new first entry, because the next one is filtered by it. The
    // recursion ends behind the last box.
    Fill(code + 1);
}

QString TDentureGuideGenuineCheckWidget::Ask(QWidget* parent) {
    std::vector<Library> libraries = FindLibraries();
    if (libraries.empty()) return {};
    TDentureGuideGenuineCheckWidget dialog(std::move(libraries), parent);
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    if (dialog.exec() != Accepted) return {};
    // If several libraries share all four codes, the first one found is taken.
    const auto chosen = std::ranges::find_if(
        dialog.m_libraries, [&](const Library& library) { return dialog.Fits(library, dialog.m_codes.size()); });
    return chosen == dialog.m_libraries.end() ? QString() : chosen->guid;
}
