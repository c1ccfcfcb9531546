/*
 * Runs the wizard page where the user puts fixation pins into the slots of a jaw chart and picks a
 * type, a sleeve and an extrusion for the selected pin. The plan holds the pins: handlers change
 * the selected one, and onUpdate reads it back into the buttons and lists. The lists are mirrored
 * by m_types, m_sleeves and m_extrusions in the same order, so a row is the index into its vector.
 * The type's row must be set before sleeves and extrusions are filled, since both fills read it.
 * Refills block the lists' signals, or a refresh would change the plan.
 */
#include "VexelView/pages/TPinWizard.h"

#include <QBoxLayout>
#include <QCursor>
#include <QLabel>
#include <QListWidget>
#include <QToolButton>
#include <utility>

#include "VexelView/core/TRawData.h"
#include "VexelView/library/PlanRecords.h"
#include "VexelView/pages/ChartPage.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TPinView.h"
#include "VexelView/pages/ToothPlace.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xError.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"

static QListWidget* List(QBoxLayout* column, const char* name, int height) {
    auto* const list = Named(new QListWidget, name);
    list->setFixedHeight(adjustHeight(height));
    column->addWidget(list);
    return list;
}

/// The list is in use while it answers a click, so it stays as long as its entries do.
static void Fill(QListWidget& list, const QStringList& names, int row) {
    // Without the blocker, clearing the list or moving its row would reach ChooseSleeve or
    // ChooseExtrusion and write to the pin.
    const QSignalBlocker silent(list);
    QStringList shown;
    for (int i = 0; i < list.count(); ++i) shown << list.item(i)->text();
    if (shown != names) {
        list.clear();
        list.addItems(names);
    }
    // Row -1 leaves the list without a current entry.
    list.setCurrentRow(row);
}

TPinWizard::TPinWizard(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("pinWizard");
    QVBoxLayout* const column = page::Column(this, {});
    page::Text(column, "label_7", tr("Click on a pin marker to add a pin"))->setAlignment(Qt::AlignCenter);
    pinView = new TPinView(JawboneType::NoCurve);
    page::Chart(column, "pinWizardTeehView", pinView);

    auto* const title = new QHBoxLayout;
    title->setSpacing(2);
    column->addLayout(title);
    page::Section(title, "label_10", tr("Pin type"));
    title->setStretch(0, 1);
    pinDeleteBtn = page::IconButton(title, "pinDeleteBtn", "TB_19", tr("Delete pin"), false);
    pinVisibilityBtn = page::IconButton(title, "pinVisibilityBtn", "eye", tr("Show pin"), true);
    lockBtn = page::IconButton(title, "lockBtn", "IK_RV_Locked", tr("Lock pin"), true);
    pinTypeSelector = List(column, "pinTypeSelector", 120);

    // Builds a title row with its "Show all" switch and hands back both, so that the caller can
    // add an eye button to the same row.
    const auto heading = [&](const char* name, const QString& text, const char* all) {
        auto* const row = new QHBoxLayout;
        column->addLayout(row);
        page::Section(row, name, text);
        row->setStretch(0, 1);
        auto* const showAll = Named(new TSwitcher(TSwitcher::TextSwitch, this), all);
        showAll->setText(tr("Show all"));
        row->addWidget(showAll);
        return std::pair(row, showAll);
    };
    const auto [sleeves, allSleeves] = heading("label_sleeve", tr("Sleeve"), "sleeveShowAll");
    sleeveShowAll = allSleeves;
    sleeveVisibilityBtn = page::IconButton(sleeves, "sleeveVisibilityBtn", "eye", tr("Show sleeve"), true);
    sleeveSelector = List(column, "sleeveSelector", 90);
    const auto [extrusions, all] = heading("label_extrusion", tr("Pin Extrusion"), "extrusionShowAll");
    extrusionShowAll = all;
    extrusionVisibilityBtn =
        page::IconButton(extrusions, "extrusionVisibilityBtn", "eye", tr("Show pin extrusion"), true);
    extrusionSelector = List(column, "extrusionSelector", 70);
    column->addStretch();

    connect(pinView, &JawChart::addObject, this, &TPinWizard::addNewPin);
    connect(pinView, &JawChart::objectLeftClick, this, [this](TObject3D* item) { chartpage::Select(m_form, item); });
    connect(pinView, &JawChart::objectRightClick, this, [this](TObject3D* item) {
        if (item) m_form.ShowObjectPopup(item, QCursor::pos());
    });
    connect(pinDeleteBtn, &QToolButton::clicked, this, [this] {
        if (TPin* const pin = Selected()) chartpage::DeleteAfterAsking(m_form, *pin);
    });
    connect(pinVisibilityBtn, &QToolButton::clicked, this, [this](bool on) {
        TPin* const pin = Selected();
        if (!pin) return;
        const PlanStep step(*pin, tr("Hide Object"));
        m_form.SetItemVisibility(pin, on);
        m_form.OnItemSelect(nullptr, true);
    });
    // The new state comes from the pin, not from the button: locked means not enabled, and
    // onUpdate checks the button by the same rule.
    connect(lockBtn, &QToolButton::clicked, this, [this] {
        if (TPin* const pin = Selected()) pin->SetEnabled(!pin->IsEnabled());
        m_form.OnItemSelect(nullptr, true);
        m_form.Draw();
    });
    // currentRowChanged also fires when code moves the row, not just on a click, hence the
    // blockers in Fill, FillTypes and onUpdate.
    connect(pinTypeSelector, &QListWidget::currentRowChanged, this, &TPinWizard::ChooseType);
    connect(sleeveSelector, &QListWidget::currentRowChanged, this, &TPinWizard::ChooseSleeve);
    // toggled, unlike clicked, also fires on setChecked. onUpdate relies on this to refill a list
    // by turning its switch on.
    connect(sleeveShowAll, &QCheckBox::toggled, this, [this] { FillSleeves(Selected()); });
    connect(sleeveVisibilityBtn, &QToolButton::clicked, this, [this](bool on) {
        if (TPin* const pin = Selected()) pin->SetSleeveVisibility(on);
        m_form.Draw();
    });
    connect(extrusionSelector, &QListWidget::currentRowChanged, this, &TPinWizard::ChooseExtrusion);
    connect(extrusionShowAll, &QCheckBox::toggled, this, [this] { FillExtrusions(Selected()); });
    connect(extrusionVisibilityBtn, &QToolButton::clicked, this, [this](bool on) {
        if (TPin* const pin = Selected()) pin->ShowModelTool(on);
        m_form.Draw();
    });
}

TItem3DCollection& TPinWizard::Items() const {
    return static_cast<TItem3DCollection&>(*m_form.Item3DCollection);
}
// Null when no pin is selected; the handlers test for it before they touch a pin.
TPin* TPinWizard::Selected() const {
    return qobject_cast<TPin*>(Items().GetSelectedObject3D(_PIN_OBJECT));
}

void TPinWizard::onUpdate() {
    chartpage::FollowCurve(*pinView, m_form);
    chartpage::ShowItems(*pinView, m_form, _PIN_OBJECT);
    const TPin* const pin = Selected();
    for (QWidget* const widget : std::initializer_list<QWidget*>{
             pinDeleteBtn, pinVisibilityBtn, lockBtn, pinTypeSelector, sleeveSelector, sleeveShowAll,
             sleeveVisibilityBtn, extrusionSelector, extrusionShowAll, extrusionVisibilityBtn})
        widget->setEnabled(pin);
    // setChecked does not emit clicked, and the handlers of these four buttons hang on clicked, so
    // showing the pin's state does not write it back.
    sleeveVisibilityBtn->setChecked(pin && pin->GetSleeveVisibility());
    extrusionVisibilityBtn->setChecked(pin && pin->GetModelToolPolyObject());
    pinVisibilityBtn->setChecked(pin && pin->IsVisible());
    lockBtn->setChecked(pin && !pin->IsEnabled());
    // The types are read at the first update with the page in view and then kept. If the library
    // yields none, the next update tries again.
    if (m_types.empty() && isVisible()) FillTypes();
    // Moving the row unblocked would run ChooseType, which gives the pin a new type record and may
    // replace its sleeve and extrusion.
    const QSignalBlocker silent(pinTypeSelector);
    const QString guid = pin ? QString::fromStdString(pin->GetPinInfo().stlFile) : QString();
    // Stays -1 without a pin, or when the pin's type is not among those listed.
    int row = -1;
    for (std::size_t i = 0; i < m_types.size() && pin; ++i)
        if (m_types[i].uuid.toString(QUuid::WithoutBraces) == guid) row = int(i);
    pinTypeSelector->setCurrentRow(row);
    // Another pin starts with what belongs to its type, unless it wears something else.
    if (pin && std::exchange(m_shown, pin) != pin) {
        for (TSwitcher* const all : {sleeveShowAll, extrusionShowAll}) {
            const QSignalBlocker quiet(all);
            all->setChecked(false);
        }
    }
    // Both read the current row of pinTypeSelector, so they have to follow setCurrentRow above.
    FillSleeves(pin);
    FillExtrusions(pin);
    // No current row means that the pin's sleeve is not among those of its type. Turning the
    // switch on emits toggled, which fills the list again from the whole library. If the switch is
    // on already, setChecked does nothing, so this cannot go round in circles.
    if (pin && sleeveSelector->currentRow() < 0) sleeveShowAll->setChecked(true);
    if (pin && extrusionSelector->currentRow() < 0) extrusionShowAll->setChecked(true);
}

// Appends one row and one entry of m_types for each pin, which keeps row and index equal. It does
// not clear either, so callers run it just while m_types is empty.
void TPinWizard::FillTypes() {
    const auto library = assetLibrary().getCachedCollection();
    const QSignalBlocker silent(pinTypeSelector);
    for (const auto& model : library->getPinModelsSorted()) {
        // The loop takes a copy, because fillPinReferences works on the pin that is then moved
        // into m_types.
        for (stllib::STLPin pin : library->getPinsForModel(model.id)) {
            library->fillPinReferences(pin);
            pinTypeSelector->addItem(model.name + " / " + pin.name);
            m_types.push_back(std::move(pin));
        }
    }
}

// Lists either all sleeves of the library or those that belong to the pin's type, and marks the
// one the pin wears. With the switch off and no type row, the list ends up empty.
void TPinWizard::FillSleeves(const TPin* pin) {
    m_sleeves.clear();
    if (!pin) return Fill(*sleeveSelector, {}, -1);
    const int type = pinTypeSelector->currentRow();
    if (sleeveShowAll->isChecked()) {
        const auto library = assetLibrary().getCachedCollection();
        for (const auto& model : library->getPinSleevesModelsSorted())
            for (const auto& sleeve : library->getSleevesForModel(model.id)) m_sleeves.push_back(sleeve);
    } else if (type >= 0) {
        m_sleeves = m_types[std::size_t(type)].resolvedSleeves;
    }
    QStringList names;
    int row = -1;
    const QString name = pin->getSleeveName();
    // The pin keeps the uuid as text; text that is no uuid gives a null QUuid.
    const QUuid chosen = QUuid::fromString(QString::fromStdString(pin->SleeveInfo().stlFileGuid));
    // A sleeve counts as the pin's own when both uuid and name agree, so entries that share a uuid
    // are told apart by name. The original name is compared if there is one, otherwise the shown
    // name.
    for (const stllib::STLSleeve& sleeve : m_sleeves) {
        if (sleeve.uuid == chosen && (sleeve.originalName.isEmpty() ? sleeve.name : sleeve.originalName) == name)
            row = names.size();
        names << sleeve.manufacturerName + " / " + sleeve.name;
    }
    Fill(*sleeveSelector, names, row);
}

// Works as FillSleeves does, but recognises the current extrusion by its model name alone.
void TPinWizard::FillExtrusions(const TPin* pin) {
    m_extrusions.clear();
    if (!pin) return Fill(*extrusionSelector, {}, -1);
    const int type = pinTypeSelector->currentRow();
    if (extrusionShowAll->isChecked()) {
        for (const auto& extrusion : assetLibrary().getCachedCollection()->getPinExtrusionsSorted())
            m_extrusions.push_back(extrusion);
    } else if (type >= 0) {
        m_extrusions = m_types[std::size_t(type)].resolvedExtrusions;
    }
    QStringList names;
    int row = -1;
    for (const stllib::STLExtrusion& extrusion : m_extrusions) {
        if (library::modelInfo(extrusion).name == pin->GetModelInfo().name) row = names.size();
        names << extrusion.name;
    }
    Fill(*extrusionSelector, names, row);
}

/// Slots lie around the arch, A in front, B, D, F and H to the patient's left.
static double AwayFromMiddle(const QString& position) {
    // Expects a slot name that ends in its letter, so an empty text must not get here. "Pin A"
    // gives 0, "Pin B" 1, "Pin I" 8.
    const int letter = position.back().toLatin1() - 'A';
    constexpr double apart = 13;  // mm
    return (letter + 1) / 2 * (letter % 2 ? apart : -apart);
}

/// The sleeve and the extrusion that the user has chosen for new pins, or those of their type.
static std::optional<stllib::STLSleeve> SleeveForNew(const stllib::STLPin& type) {
    const auto library = assetLibrary().getCachedCollection();
    // A remembered name is matched against originalName. An empty one is skipped, as it would
    // match any sleeve that has no original name.
    const QString wanted = ReadStringSetting({}, "LastPinSleeveUsed", {});
    for (const auto& model : library->getPinSleevesModelsSorted())
        for (const auto& sleeve : library->getSleevesForModel(model.id))
            if (!wanted.isEmpty() && sleeve.originalName == wanted) return sleeve;
    // Unlike the extrusion below, a sleeve is not borrowed from other types, so a new pin can go
    // without one.
    return type.resolvedSleeves.empty() ? std::nullopt : std::optional(type.resolvedSleeves.front());
}
static std::optional<stllib::STLExtrusion> ExtrusionForNew(const stllib::STLPin& type) {
    // Tries the remembered name first, then the type's first extrusion, then the first in the
    // library. Nothing comes back only if the library has none at all.
    const QString wanted = ReadStringSetting({}, "LastPinModelUsed", {});
    const auto library = assetLibrary().getCachedCollection();
    if (const auto chosen = library->getPinExtrusionsByName(wanted)) return chosen;
    if (!type.resolvedExtrusions.empty()) return type.resolvedExtrusions.front();
    const auto all = library->getPinExtrusionsSorted();
    return all.empty() ? std::nullopt : std::optional<stllib::STLExtrusion>(all.front());
}

/// Systems have sizes of the same name.
static QString SystemOf(const stllib::STLPin& type) {
    // Empty when the model is not found; addNewPin then goes by the size name alone.
    const auto model = assetLibrary().getCachedCollection()->getPinModel(type.pId);
    return model ? model->name : QString();
}

// Proposes a place on the panoramic curve for the slot, picks type, sleeve and extrusion from the
// last choices, and adds the pin. Both error exits come before the collection is touched, so a
// refusal leaves the plan and its selection as they were.
void TPinWizard::addNewPin(const QString& position) {
    // onUpdate fills the types just for a visible page, so they may still be lacking here.
    if (m_types.empty()) FillTypes();
    const auto* const curve = qobject_cast<TCPRCurve*>(m_form.GetCurrentCPR());
    const auto place = curve ? ProposePinPlace(*m_form.Volume(), *curve, AwayFromMiddle(position)) : std::nullopt;
    constexpr double thinnest = 3;  // mm in which a pin holds
    // The order matters: place is tested before it is dereferenced. An empty library is reported
    // ahead of missing bone.
    if (m_types.empty() || !place || place->Thickness < thinnest) {
        xError::ShowError(m_types.empty() ? tr("Cannot add a new pin. The asset library has no pins.")
                                          : tr("There is no bone for %1 along the panoramic curve.").arg(position),
                          {}, false, &m_form);
        return;
    }
    // The type chosen last serves for the next one too.
    const QString last = ReadStringSetting("PinLibraryLastSelected", "PinSize", "");
    const QString system = ReadStringSetting("PinLibraryLastSelected", "PinModel", "");
    // Without a remembered system the first pin with that size name is taken. With one, both must
    // agree.
    const auto known = std::find_if(m_types.begin(), m_types.end(), [&](const auto& pin) {
        return pin.name == last && (system.isEmpty() || SystemOf(pin) == system);
    });
    // front() exists, since an empty m_types has returned above.
    const stllib::STLPin& type = known == m_types.end() ? m_types.front() : *known;
    auto info = library::pinInfo(assetLibrary(), type);
    if (!info) {
        xError::ShowError(QString::fromStdString(info.error().text), {}, false, &m_form);
        return;
    }
    info->name = position.toStdString();
    Items().DeSelectAll(true);
    TPin* const pin = Items().AddPin(*info);
    // Head and sleeve stay outside the bone, and the tip within: behind the jaw lies the floor of the mouth. The body
    // tells how long it is; catalogues count the shaft alone.
    const double height = info->mesh->Height();
    // All in mm. A body of 20 in bone 12 thick gives min(14.5, 11) = 11. A sleeve 10 high then
    // lowers it to min(11, 8) = 8.
    double deep = std::min(height - 5.5, place->Thickness - 1);
    const auto sleeve = SleeveForNew(type);
    // A sleeve without a height sets no limit.
    if (sleeve && sleeve->height > 0) deep = std::min(deep, double(sleeve->height) - 2);
    // The handle is placed by the middle of the body, so the tip lies half a height further in.
    // With height 20 and depth 8 this is 8 - 10 = -2 mm: the middle stays 2 mm outside the
    // platform and the tip reaches 8 mm in. Platform is in volume units, hence the conversion.
    const double half = m_form.Volume()->ConvertScalar_mm_3D({deep - height / 2}).units;
    pin->InitVtkHandle(place->Platform - place->Axis * half, place->Axis, {{0, 0, 1}});
    if (sleeve) {
        pin->SetSleeveParameters(library::sleeveInfo(assetLibrary(), *sleeve));
        pin->SetSleeveVisibility(true);
    }
    if (const auto extrusion = ExtrusionForNew(type)) pin->SetModelInfo(library::modelInfo(assetLibrary(), *extrusion));
    pin->EndDraw();
    // The step is recorded once the pin has its place, sleeve and extrusion.
    PlanStep::Created(*pin, tr("Add Pin"));
    chartpage::Select(m_form, pin);
}

// Gives the selected pin another type, with the first sleeve and extrusion of that type. If the
// type has none of a kind, the pin keeps what it has.
void TPinWizard::ChooseType(int row) {
    TPin* const pin = Selected();
    if (!pin || row < 0) return;
    const stllib::STLPin& type = m_types[std::size_t(row)];
    auto info = library::pinInfo(assetLibrary(), type);
    if (!info) {
        xError::ShowError(QString::fromStdString(info.error().text), {}, false, &m_form);
        return;
    }
    // The new record would otherwise bring its own name, and the pin has to keep the one it got
    // from its slot.
    info->name = pin->GetName().toStdString();
    // addNewPin reads these two settings to choose the type of the next pin.
    WriteStringSetting("PinLibraryLastSelected", "PinSize", type.name);
    WriteStringSetting("PinLibraryLastSelected", "PinModel", SystemOf(type));
    // The step needs a name: it is made before the first change and lives to the end of the
    // method, while an unnamed one would be gone at once.
    const PlanStep step(*pin, tr("Change Pin"));
    // However long it is, it goes as deep into the jaw as before.
    const VolumePoint tip = pin->GetRotateOrigin(TurnAbout::Bottom);
    pin->SetPinInfo(*info);
    pin->Move(tip - pin->GetRotateOrigin(TurnAbout::Bottom));
    if (!type.resolvedSleeves.empty())
        pin->SetSleeveParameters(library::sleeveInfo(assetLibrary(), type.resolvedSleeves.front()));
    if (!type.resolvedExtrusions.empty())
        pin->SetModelInfo(library::modelInfo(assetLibrary(), type.resolvedExtrusions.front()));
}

// The row indexes m_sleeves, which FillSleeves wrote together with the list. Row -1 means that no
// entry is current.
void TPinWizard::ChooseSleeve(int row) {
    TPin* const pin = Selected();
    if (!pin || row < 0) return;
    const PlanStep step(*pin, tr("Change Sleeve"));
    pin->SetSleeveParameters(library::sleeveInfo(assetLibrary(), m_sleeves[std::size_t(row)]));
    // A sleeve just chosen is shown even if the old one was hidden.
    pin->SetSleeveVisibility(true);
}

// Leaves the visibility of the extrusion alone, unlike ChooseSleeve.
void TPinWizard::ChooseExtrusion(int row) {
    TPin* const pin = Selected();
    if (!pin || row < 0) return;
    const PlanStep step(*pin, tr("Change Pin Extrusion"));
    pin->SetModelInfo(library::modelInfo(assetLibrary(), m_extrusions[std::size_t(row)]));
}
