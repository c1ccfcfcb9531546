/*
 * Lets the user tell which body belongs to which tooth and passes the result on to be kept.
 * `m_assigned` is the centre of it: it maps a tooth to an index in `m_bodies`. The constructor
 * fills it from the names, ChooseBody changes it, and Show draws the chart, the list of leftover
 * bodies and the preview from it. At the end accept turns it into meshes by tooth.
 */
#include "VexelView/cad/libraries/TAddTeethLibraryWidget.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <algorithm>

#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelView/cad/libraries/CataloguePreview.h"
#include "VexelView/cad/libraries/TeethCatalogue.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"

TAddTeethLibraryWidget::TAddTeethLibraryWidget(std::vector<Body> bodies, Keep keep, QWidget* parent)
    : QDialog(parent),
      m_bodies(std::move(bodies)),
      m_keep(std::move(keep)),
      m_name(Named(new QLineEdit(tr("Generic")), "leName")),
      m_prefabricated(Named(new QCheckBox(tr("Prefabricated")), "chkPrefabricated")),
      m_teeth(new TSelectTeethWidget(true, this)),
      m_preview(new CataloguePreview(this, {.tilt = 50})) {
    setObjectName("AddTeethLibraryWidget");
    setWindowTitle(tr("Add Teeth Library"));
    // Has to come before the assignment, which stores indexes into this order. Bodies with the
    // same name stay in the order in which they came.
    std::ranges::stable_sort(m_bodies, {}, &Body::name);
    // A result of 0 means that the name tells no tooth. `emplace` doesn't overwrite, so when two
    // names tell the same tooth, the first in the sorted order gets it and the other is listed as
    // left over.
    for (std::size_t i = 0; i < m_bodies.size(); ++i)
        if (const int tooth = FindToothIn(m_bodies[i].name)) m_assigned.emplace(tooth, i);
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    row->setSpacing(12);
    column->addLayout(row, 1);
    auto* const left = new QVBoxLayout;
    row->addLayout(left);
    page::Text(left, "lblName", tr("Name"));
    left->addWidget(m_name);
    left->addWidget(m_prefabricated);
    left->addWidget(m_teeth);
    m_others = page::Text(left, "lblOthers", {});
    m_others->setWordWrap(true);
    left->addStretch();
    row->addWidget(m_preview, 1);
    column->addLayout(AnswerButtons(*this));
    m_teeth->SetSingleSelection();
    m_teeth->SelectionChanged = [this] { ChooseBody(m_teeth->GetSelection().front()); };
    m_teeth->ToothMenu = [this](int tooth) { ChooseBody(tooth); };
    resize(980, 640);
    // 0 is no tooth, so nothing stands out at first.
    Show(0);
}

// The first Show marks the tooth while the menu is open. The menu runs the chosen action before
// `exec` returns, so the second Show already draws the new assignment.
void TAddTeethLibraryWidget::ChooseBody(int tooth) {
    Show(tooth);
    QMenu menu(this);
    const auto present = m_assigned.find(tooth);
    const auto add = [&](const QString& text, bool isPresent, const std::function<void()>& choose) {
        QAction* const action = menu.addAction(text);
        action->setCheckable(true);
        action->setChecked(isPresent);
        connect(action, &QAction::triggered, this, choose);
    };
    // A body isn't taken away from another tooth when it is chosen here, so one body can serve
    // several teeth.
    for (std::size_t i = 0; i < m_bodies.size(); ++i)
        add(m_bodies[i].name, present != m_assigned.end() && present->second == i,
            [this, tooth, i] { m_assigned[tooth] = i; });
    add(tr("None"), present == m_assigned.end(), [this, tooth] { m_assigned.erase(tooth); });
    menu.exec(QCursor::pos());
    Show(tooth);
}

// `isUsed` runs parallel to `m_bodies`; what no tooth refers to is named in the text below the
// chart.
void TAddTeethLibraryWidget::Show(int active) {
    std::vector<int> teeth;
    std::vector<Catalogue::Body> bodies;
    std::vector<bool> isUsed(m_bodies.size());
    for (const auto& [tooth, body] : m_assigned) {
        teeth.push_back(tooth);
        isUsed[body] = true;
        const xColor color = tooth == active ? xColor(1, 0.6f, 0.1f) : xColor::Palette(TCADObjectType::Crown);
        bodies.push_back({.mesh = m_bodies[body].mesh, .color = color, .label = ToothText(tooth)});
    }
    m_teeth->SetPresent(teeth);
    QStringList others;
    for (std::size_t i = 0; i < m_bodies.size(); ++i)
        if (!isUsed[i]) others << m_bodies[i].name;
    m_others->setText(others.isEmpty() ? tr("Click a tooth to choose its body.")
                                       : tr("Click the teeth to which these belong: %1").arg(others.join(", ")));
    if (bodies.empty())
        m_preview->Show(tr("No body has a tooth yet."));
    else
        m_preview->Show(bodies);
}

// Bodies without a tooth are left out. An empty name or an empty set of teeth is passed on as it
// is, so `m_keep` has to decide about them. The dialog closes only when keeping succeeded.
void TAddTeethLibraryWidget::accept() {
    Teeth teeth;
    for (const auto& [tooth, body] : m_assigned) teeth[tooth] = m_bodies[body].mesh;
    if (Succeeded(m_keep(m_name->text().trimmed(), m_prefabricated->isChecked(), teeth), tr("Error"), this))
        QDialog::accept();
}
