/*
 * Edits one cross-section or the several of a bar, in a dialog with buttons and number fields on
 * the left and a canvas on the right. All changes go to m_section, a working copy of the entry of
 * m_sections at m_at; it is written back when the user steps to another or accepts. Whatever
 * changes the shape, the section or the drawing mode ends in Show, which sets the state of all
 * controls from m_section and the canvas. Loading and stepping both pass through Take, and accept
 * lets the dialog close only when each section makes a piece.
 */
#include "VexelView/cad/libraries/TEditCrossSectionWidget.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>

#include "VexelCAD/catalogues/xCrossSectionsDatabase.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelView/cad/libraries/CrossSectionCanvas.h"
#include "VexelView/cad/libraries/CrossSectionCatalogue.h"
#include "VexelView/cad/libraries/KeepNamed.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"

using Shape = TCrossSectionShape;
using Draws = CrossSectionCanvas::Draws;

// With a list of one, no step buttons are made and there is no "Apply To All".
TEditCrossSectionWidget::TEditCrossSectionWidget(const xParametricCrossSection& section, QWidget* parent)
    : TEditCrossSectionWidget(std::vector{section}, 0, parent) {}

// An empty list, or a first beyond its end, throws std::out_of_range from at(). The initialisers
// rely on the order in which the members are declared: m_sections has to be filled before
// m_section is copied from it.
TEditCrossSectionWidget::TEditCrossSectionWidget(std::vector<xParametricCrossSection> sections, std::size_t first,
                                                 QWidget* parent, BarSections::FindBeside beside)
    : QDialog(parent),
      m_beside(std::move(beside)),
      m_sections(std::move(sections)),
      m_at(first),
      m_section(m_sections.at(first)) {
    setObjectName("EditCrossSectionWidget");
    setWindowTitle(tr("Edit Cross-Section"));
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    row->setSpacing(12);
    column->addLayout(row, 1);
    auto* const left = new QVBoxLayout;
    row->addLayout(left, 1);
    // Without this row m_step stays null, by which StepTo knows that there is nothing to step
    // through.
    if (m_sections.size() > 1) AddSteps(*left);
    AddShapes(*left);
    constexpr float InGuides = 50;  // mm: theirs aren't for the mouth
    if (const auto* const document = xDocument::GetInstance(); document && document->GetMode() == TMode::CAD_PLUGINS)
        m_params.MinorDiameter.Max = m_params.MajorDiameter.Max = InGuides;
    // The layout makes it a child of the dialog, but it points into m_params, so the destructor
    // has to delete it by hand.
    left->addWidget(m_controls = new TActiveToolWidget(&m_params, nullptr));
    AddDrawing(*left);
    left->addStretch();
    // Queued, so that the click is over and done with before act opens a dialog of its own.
    const auto button = [&](const char* name, const QString& text, const std::function<void()>& act) {
        connect(page::Button(left, name, text), &QToolButton::clicked, this, act, Qt::QueuedConnection);
    };
    button("btnLoadFromFile", tr("Import From File"), [this] { LoadFromFile(); });
    button("btnLoadFromLibrary", tr("Load From Library"), [this] {
        if (auto chosen = ChooseCrossSection(this)) Take(std::move(*chosen));
    });
    button("btnSaveToLibrary", tr("Save To Library"), [this] { SaveToLibrary(m_section, this); });
    row->addWidget(m_canvas = new CrossSectionCanvas(
                       m_section, [this] { Show(); }, this),
                   2);
    QHBoxLayout* const answers = AnswerButtons(*this, tr("Apply"));
    column->addLayout(answers);
    if (m_sections.size() > 1) {
        // It goes in before the last item of the answers. accept reads m_isForAll, so the flag is
        // set first. It stays set only if the dialog was really accepted; otherwise a later plain
        // "Apply" would overwrite the other sections too.
        auto* const all = Named(new QPushButton(tr("Apply To All")), "btnOkAll");
        answers->insertWidget(answers->count() - 1, all);
        connect(all, &QPushButton::clicked, this, [this] {
            m_isForAll = true;
            accept();
            m_isForAll = result() == Accepted;
        });
    }

    // The number fields write straight into the working copy. A new diameter changes neither what
    // is enabled nor what is visible, so a repaint is enough and Show isn't needed.
    m_params.MinorDiameter.ChangedCallback = [this](float now, float) {
        m_section.minorDiameter = now;
        m_canvas->update();
    };
    m_params.MajorDiameter.ChangedCallback = [this](float now, float) {
        m_section.majorDiameter = now;
        m_canvas->update();
    };
    BindChanges();
    // Comes after everything is built, because it ends in Show, which touches the shape buttons,
    // the drawing buttons and the canvas.
    StepTo(m_at);
    resize(820, 620);
}

void TEditCrossSectionWidget::AddSteps(QVBoxLayout& column) {
    auto* const row = new QHBoxLayout;
    column.addLayout(row);
    m_previous = page::Button(row, "btnPrevSection", "<");
    m_step = Named(new QLabel, "lblSectionNavigation");
    m_step->setAlignment(Qt::AlignCenter);
    row->addWidget(m_step, 1);
    m_next = page::Button(row, "btnNextSection", ">");
    for (QToolButton* const button : {m_previous, m_next})
        connect(button, &QToolButton::clicked, this, [this, button] {
            // The working copy has to be stored before StepTo replaces it, or the edits of this
            // section would be lost. The index can't run below 0 or past the end, as StepTo
            // disables the button at either end.
            m_sections[m_at] = m_section;
            StepTo(button == m_next ? m_at + 1 : m_at - 1);
        });
}

// Shows another section without storing the present one; that is up to the caller. The index has
// to be below m_sections.size(). With m_at = 0 of three sections the label reads "1 / 3", "<" is
// disabled and ">" is enabled, as 1 < 3.
void TEditCrossSectionWidget::StepTo(std::size_t section) {
    m_at = section;
    // m_beside is optional; without it the canvas is given an empty list, which also clears what
    // it had from the section before.
    m_canvas->ShowBeside(m_beside ? m_beside(section) : std::vector<BarSections::Beside>());
    Take(m_sections[section]);
    if (!m_step) return;
    m_step->setText(tr("%1 / %2").arg(m_at + 1).arg(m_sections.size()));
    m_previous->setEnabled(m_at > 0);
    m_next->setEnabled(m_at + 1 < m_sections.size());
}

void TEditCrossSectionWidget::BindChanges() {
    // Wraps a change so that a drawing in progress ends before the outline is altered under it,
    // and the controls follow afterwards. change is captured by value, since it has to outlive
    // this method.
    const auto bind = [this](params::Button& button, const std::function<void()>& change) {
        button.InvokeCallback = [this, change] {
            m_canvas->Begin(Draws::Nothing);
            change();
            Show();
        };
    };
    // x and y give only the direction. The step is read when the button is pressed, not here, so
    // "Palatal" with a Step of 0.1 moves by (-0.1, 0).
    const auto move = [&](params::Button& button, double x, double y) {
        bind(button, [=, this] { Move(m_section, x * m_params.Step.Value, y * m_params.Step.Value); });
    };
    move(m_params.MoveLeft, -1, 0);
    move(m_params.MoveRight, 1, 0);
    move(m_params.MoveUp, 0, 1);
    move(m_params.MoveDown, 0, -1);
    // Not made with bind: that would set Draws::Nothing before the comparison, and a second press
    // could then never switch Draws::Way off.
    m_params.MoveCustom.InvokeCallback = [this] {
        m_canvas->Begin(m_canvas->GetDraws() == Draws::Way ? Draws::Nothing : Draws::Way);
        Show();
    };
    bind(m_params.Rotate, [this] { m_section.Rotate(-m_params.Angle.Value); });
    bind(m_params.MirrorHorizontal, [this] { m_section.Mirror(false); });
    bind(m_params.MirrorVertical, [this] { m_section.Mirror(true); });
    // Offset returns false when the distance would use up the whole outline, for which the user
    // gets a message.
    bind(m_params.Offset, [this] {
        if (!m_section.Offset(m_params.Distance.Value))
            xError::ShowError(tr("Nothing would be left of the cross-section."), tr("Error"), false, this);
    });
}

// The members are destroyed before QDialog deletes its children, so m_controls would outlive the
// m_params that it shows. It is therefore deleted here, while they still exist.
TEditCrossSectionWidget::~TEditCrossSectionWidget() {
    delete m_controls;
}

// A button's position in m_shapes is the numeric value of its shape: Square 0, Circle 1, Ellipse
// 2, Custom 3. The order of the list has to match TCrossSectionShape, as the click casts the
// position to a shape and Show looks up the button by it.
void TEditCrossSectionWidget::AddShapes(QVBoxLayout& column) {
    QHBoxLayout* row = nullptr;
    for (const auto& [name, text] : {std::pair("btnSquare", tr("Square")),
                                     {"btnCircle", tr("Circle")},
                                     {"btnEllipse", tr("Ellipse")},
                                     {"btnCustom", tr("Custom")}}) {
        const auto shape = static_cast<Shape>(m_shapes.size());
        // Two buttons to a row: positions 0 and 2 begin a new one.
        if (m_shapes.size() % 2 == 0) column.addLayout(row = new QHBoxLayout);
        QToolButton* const button = page::Button(row, name, text, true);
        button->setAutoExclusive(true);
        m_shapes.push_back(button);
        connect(button, &QToolButton::clicked, this, [this, shape] {
            m_section.shape = shape;
            Show();
        });
    }
}

void TEditCrossSectionWidget::AddDrawing(QVBoxLayout& column) {
    // The drawing buttons have a widget of their own, so that Show can hide them all at once when
    // the shape isn't Custom.
    column.addWidget(m_drawing = new QWidget);
    auto* const own = new QVBoxLayout(m_drawing);
    own->setContentsMargins(0, 8, 0, 0);
    QHBoxLayout* row = nullptr;
    const auto add = [&](const char* name, const QString& text, bool isCheckable, const std::function<void()>& act) {
        if (!row || row->count() == 2) own->addLayout(row = new QHBoxLayout);
        QToolButton* const button = page::Button(row, name, text, isCheckable);
        connect(button, &QToolButton::clicked, this, [this, act] {
            act();
            Show();
        });
        return button;
    };
    // Pressing the button of the mode that is running ends it, and pressing another switches over.
    // The check mark that the click itself toggled doesn't matter, since Show then sets it from
    // the canvas.
    const auto draw = [this](Draws what) {
        return [this, what] { m_canvas->Begin(m_canvas->GetDraws() == what ? Draws::Nothing : what); };
    };
    m_polyline = add("btnAddPolyline", tr("Add Polyline"), true, draw(Draws::Polyline));
    m_arc = add("btnAddArc", tr("Add Arc"), true, draw(Draws::Arc));
    // pop_back needs at least one object, which holds because Show disables the button when there
    // are none.
    m_removeLast = add("btnRemoveLast", tr("Remove Last"), false, [this] {
        m_section.objects.pop_back();
        m_canvas->Begin(Draws::Nothing);
    });
    m_clear = add("btnClearCrossSection", tr("Clear Cross-Section"), false, [this] {
        m_section.objects.clear();
        m_canvas->Begin(Draws::Nothing);
    });
    page::Text(own, "lblDrawing", tr("A double click ends a polyline. An arc takes both ends, then a point between."));
}

// The parameter is a copy, so an entry of m_sections can be passed in and stays as it is. A
// drawing begun on the old section is ended, as it doesn't belong to the new one.
void TEditCrossSectionWidget::Take(xParametricCrossSection section) {
    section.maxilla = m_section.maxilla;
    m_section = std::move(section);
    m_params.SetMinorDiameterEmit(m_section.minorDiameter, true);
    m_params.SetMajorDiameterEmit(m_section.majorDiameter, true);
    m_canvas->Begin(Draws::Nothing);
    Show();
}

// Derives everything from m_section and the canvas and keeps no state of its own, so it can be
// called after any change and more than once.
void TEditCrossSectionWidget::Show() {
    const bool isCustom = m_section.shape == Shape::Custom, isOpen = !m_section.IsClosed();
    // Only a polyline or an arc ends when the shape is no longer Custom, because their buttons are
    // about to be hidden. Draws::Way goes on, since any closed shape can be moved.
    if (!isCustom && (m_polyline->isChecked() || m_arc->isChecked())) m_canvas->Begin(Draws::Nothing);
    // An open outline can't be moved, turned, mirrored or offset; it has to be closed first.
    for (const auto set :
         {&xCrossSectionParams::SetMoveUpEnable, &xCrossSectionParams::SetMoveDownEnable,
          &xCrossSectionParams::SetMoveLeftEnable, &xCrossSectionParams::SetMoveRightEnable,
          &xCrossSectionParams::SetMoveCustomEnable, &xCrossSectionParams::SetRotateEnable,
          &xCrossSectionParams::SetMirrorHorizontalEnable, &xCrossSectionParams::SetMirrorVerticalEnable})
        (m_params.*set)(!isOpen);
    m_params.SetMoveCustomState(m_canvas->GetDraws() == Draws::Way);
    m_shapes[static_cast<std::size_t>(m_section.shape)]->setChecked(true);
    // A circle needs just the minor diameter, a square and an ellipse both. A custom outline has
    // neither and gets the offset instead.
    m_params.SetMinorDiameterVisible(!isCustom);
    m_params.SetMajorDiameterVisible(!isCustom && m_section.shape != Shape::Circle);
    m_params.SetDistanceVisible(isCustom);
    m_params.SetOffsetVisible(isCustom);
    m_params.SetOffsetEnable(!isOpen);
    m_drawing->setVisible(isCustom);
    // The reverse of the above: once the outline is closed, nothing more can be drawn until a part
    // is removed or all is cleared.
    m_polyline->setEnabled(isOpen);
    m_arc->setEnabled(isOpen);
    m_polyline->setChecked(m_canvas->GetDraws() == Draws::Polyline);
    m_arc->setChecked(m_canvas->GetDraws() == Draws::Arc);
    m_removeLast->setEnabled(!m_section.objects.empty());
    m_clear->setEnabled(!m_section.objects.empty());
    m_canvas->update();
}

void TEditCrossSectionWidget::LoadFromFile() {
    if (auto read = AskForCrossSection(this)) Take(std::move(read->second));
}

// The side of the jaw is cleared in the copy, so that the library entry belongs to neither; Take
// puts in the side of the section being edited when it is loaded.
void TEditCrossSectionWidget::SaveToLibrary(xParametricCrossSection kept, QWidget* parent) {
    kept.maxilla = false;
    xCrossSectionsDatabase library(xCrossSectionsDatabase::OwnFolder());
    KeepNamed(tr("Section"), parent, [&](const QString& name) { return library.AddCrossSection(name, kept); });
}

// The checks run on a separate list, so a refused "Apply To All" leaves the other sections as they
// were. Otherwise the dialog steps to the first section that fails: if that is the third of five,
// wrong - all.begin() is 2 and the label shows "3 / 5".
void TEditCrossSectionWidget::accept() {
    m_sections[m_at] = m_section;
    std::vector all = m_isForAll ? std::vector(m_sections.size(), m_section) : m_sections;
    const auto wrong =
        std::ranges::find_if(all, [](const auto& section) { return !bars::MakePiece(section.GetOutline(), 1); });
    if (wrong == all.end()) {
        m_sections = std::move(all);
        return QDialog::accept();
    }
    // For all, every entry equals m_section, so the user is already looking at the one that fails.
    // In the other case StepTo loads it into m_section, which the choice of message below depends
    // on.
    if (!m_isForAll) StepTo(wrong - all.begin());
    xError::ShowError(m_section.IsClosed() ? tr("Invalid cross-section!") : tr("Cross-Section has to be closed!"),
                      tr("Error"), false, this);
}
