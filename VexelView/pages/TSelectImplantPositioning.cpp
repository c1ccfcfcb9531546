/*
 * Asks in a modal dialog for the teeth, the implant model and two options of an automatic
 * positioning run. The answer gathers in m_choice: the tooth chart keeps its list of teeth, and
 * accept adds the rest when the user confirms. Choosing a manufacturer refills the models, and
 * changes to teeth or lists end in ShowReady, which decides whether OK can be pressed. The last
 * answers are kept in the settings and preselected the next time.
 */
#include "VexelView/pages/TSelectImplantPositioning.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

#include "VexelView/library/TSTLLibraryWizard.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/ToothChoice.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/KeepSize.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "stllib/collection/STLLibraryCollection.h"

// The constructor reads the settings of this group and accept writes them, so the key names have
// to agree in both.
static constexpr char kGroup[] = "AutomaticImplantPositioning";

// Falls back to the first entry when the text is not found. In an empty list item(0) is null, and
// no entry becomes current.
static void Select(QListWidget& list, const QString& text) {
    const auto found = list.findItems(text, Qt::MatchExactly);
    list.setCurrentItem(found.isEmpty() ? list.item(0) : found.front());
}

std::optional<TSelectImplantPositioning::Choice> TSelectImplantPositioning::showDialog(JawboneType jaw,
                                                                                       const PlannedTeeth& teeth,
                                                                                       const TSTLLibraryWizard& library,
                                                                                       QWidget* parent) {
    TSelectImplantPositioning dialog(jaw, teeth, library, parent);
    // The choice is copied out before the dialog on the stack is destroyed.
    return dialog.exec() == Accepted ? std::optional(dialog.m_choice) : std::nullopt;
}

TSelectImplantPositioning::TSelectImplantPositioning(JawboneType jaw, const PlannedTeeth& teeth,
                                                     const TSTLLibraryWizard& library, QWidget* parent)
    : QDialog(parent), m_library(library) {
    setObjectName("SelectImplantPositioningWidget");
    setWindowTitle(tr("Automatic Implant Positioning"));
    // Has to precede ToothChoice, which is given this list to start from and to keep up to date.
    m_choice.Teeth = teeth.Marked;
    auto* const column = new QVBoxLayout(this);
    page::Text(column, "hint", tr("Select Teeth To Place Implants."))->setAlignment(Qt::AlignCenter);
    JawChart* const chart = page::ToothChoice(column, "teethWidget", jaw, teeth.Taken, m_choice.Teeth);
    for (const QString& tooth : teeth.Gaps) chart->setObjectInfo(tooth, ItemStatus::FreeMarked, nullptr);
    chart->updateItems();
    // Qt calls slots in the order of their connection. ShowReady is connected after ToothChoice
    // has set up the chart, and reads the teeth as they stand by then.
    connect(chart, &JawChart::addObject, this, &TSelectImplantPositioning::ShowReady);
    connect(chart, &JawChart::appendObject, this, &TSelectImplantPositioning::ShowReady);

    auto* const lists = new QHBoxLayout;
    column->addLayout(lists);
    const auto list = [&](const char* name, const QString& title) {
        auto* const side = new QVBoxLayout;
        lists->addLayout(side);
        page::Section(side, "label", title);
        auto* const made = Named(new QListWidget, name);
        made->setAccessibleName(title);
        made->setMinimumHeight(adjustHeight(96));
        side->addWidget(made);
        return made;
    };
    m_manufacturers = list("manufacturerList", tr("Manufacturer"));
    m_models = list("modelList", tr("Implant Model"));
    m_abutments = Named(new QCheckBox(tr("Position Abutments")), "positionAbutments");
    m_guided = Named(new QCheckBox(tr("Guided Implants Only")), "guidedImplantsOnly");
    m_abutments->setChecked(ReadIntegerSetting(kGroup, "PositionAbutments", 0) != 0);
    m_guided->setChecked(ReadIntegerSetting(kGroup, "GuidedImplantsOnly", 0) != 0);
    column->addWidget(m_abutments);
    column->addWidget(m_guided);

    column->addLayout(AnswerButtons(*this));
    // Needed before the first selection below, because that runs FillModels and ShowReady, which
    // uses m_ok.
    m_ok = findChild<QPushButton*>("okButton");

    // A copy, so leaving out the abutments does not alter the filter that the library wizard
    // holds.
    stllib::STLLibraryFilter filter = library.GetCachedManufacturerFilter();
    filter.includeAbutments = false;
    for (const auto& maker : library.getLibraryCollection()->getManufacturers(filter))
        m_manufacturers->addItem(maker.name);
    // Connected after the manufacturers are in, so filling them does not run FillModels.
    connect(m_manufacturers, &QListWidget::currentRowChanged, this, &TSelectImplantPositioning::FillModels);
    connect(m_models, &QListWidget::currentRowChanged, this, &TSelectImplantPositioning::ShowReady);
    // The family used last, here or by hand.
    const auto last = stllib::readLastChoice().value_or(stllib::ChoiceNames{});
    Select(*m_manufacturers, ReadStringSetting(kGroup, "Manufacturer", last.manufacturer));
    // With no manufacturers, Select changes no row and emits nothing. This call still brings OK
    // into its proper state, and the models must be there before one is selected.
    FillModels();
    Select(*m_models, ReadStringSetting(kGroup, "ImplantModel", last.model));
    KeepSize(*this, objectName(), sizeHint());
}

// Replaces the models by those of the current manufacturer. Without one the list stays empty and
// ShowReady turns OK off.
void TSelectImplantPositioning::FillModels() {
    m_models->clear();
    const auto all = m_library.getLibraryCollection();
    const QListWidgetItem* const chosen = m_manufacturers->currentItem();
    const auto maker = chosen ? all->getManufacturerByName(chosen->text()) : std::nullopt;
    if (!maker) return ShowReady();
    for (const auto& model : all->getImplantModelsByManufacturer(maker->id)) m_models->addItem(model.name);
    // Moving to the first row emits currentRowChanged, which leads to ShowReady.
    m_models->setCurrentRow(0);
}

// accept dereferences the current items of both lists untested, so OK must stay off until both
// exist.
void TSelectImplantPositioning::ShowReady() {
    m_ok->setEnabled(!m_choice.Teeth.isEmpty() && m_manufacturers->currentItem() && m_models->currentItem());
}

// Teeth are in m_choice already. The settings are written here alone, so a cancelled dialog leaves
// the remembered answers as they were.
void TSelectImplantPositioning::accept() {
    m_choice.Manufacturer = m_manufacturers->currentItem()->text();
    m_choice.Model = m_models->currentItem()->text();
    m_choice.PositionAbutments = m_abutments->isChecked();
    m_choice.GuidedImplantsOnly = m_guided->isChecked();
    WriteStringSetting(kGroup, "Manufacturer", m_choice.Manufacturer);
    WriteStringSetting(kGroup, "ImplantModel", m_choice.Model);
    WriteIntegerSetting(kGroup, "PositionAbutments", m_choice.PositionAbutments);
    WriteIntegerSetting(kGroup, "GuidedImplantsOnly", m_choice.GuidedImplantsOnly);
    // Comes last, as it ends exec, after which showDialog reads m_choice.
    QDialog::accept();
}
