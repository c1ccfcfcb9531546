/*
 * Puts what is picked in the library panel onto implants of the plan and records or takes back the
 * result. A round of work opens with a new implant or one shown for change, and Work makes it
 * m_implant; from then on choiceChanged runs updateImplant on it and on m_group. End closes the
 * round, and m_before tells it whether the implant was there before or is new. Opening a round
 * first ends the running one as kept. placeImplant and resizeImplant open no round and record
 * their own step.
 */
#include "VexelView/library/TSTLLibraryWizard.h"

#include <QLabel>
#include <QLineEdit>
#include <QToolButton>

#include "VexelView/core/TRawData.h"
#include "VexelView/library/PlanRecords.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/ViewPlane.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xError.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/chooser/LibraryList.h"
#include "stllib/chooser/PartCard.h"
#include "stllib/collection/STLLibraryCollection.h"

namespace {

const char kVisibility[] = "STLLibraryObjectVisibility";

/// The parts that can be hidden, with their settings.
struct Eye {
    TObjectType type;
    const char* key;
    stllib::PartCard* card;
    // Used while no setting is stored yet; the analog alone starts hidden, with 0.
    int usual = 1;
};
std::vector<Eye> Eyes(const stllib::LibraryForm& ui) {
    return {{_ABUTMENT_OBJECT, "ABUTMENT", ui.card_abutment},
            {_SLEEVE_OBJECT, "SLEEVE", ui.card_sleeve},
            {_PRIMARY_SCAN_ABUTMENT_OBJECT, "PRIMARYSCANABUTMENT", ui.card_scan_abutment},
            {_SECONDARY_ABUTMENT_OBJECT, "SECONDARYABUTMENT", ui.card_secondary},
            {_SECONDARY_SCAN_ABUTMENT_OBJECT, "SECONDARYSCANABUTMENT", ui.card_secondary_scan},
            {_ANALOG_EXTRUSION_OBJECT, "ANALOG_EXTRUSION", ui.card_analog, 0}};
}

}  // namespace

TSTLLibraryWizard::TSTLLibraryWizard(STLLibraryManager* manager, TItem3DCollection& items, QWidget* parent)
    : TSTLLibraryBaseViewer(manager, parent), m_manager(*manager), m_items(items) {
    // The lists also change while the panel is being filled, and m_implant is null then, so
    // filling them leaves the plan as it is. After a failure the rest of the group is passed over,
    // and one message tells of it.
    connect(this, &TSTLLibraryBaseViewer::choiceChanged, this, [this] {
        const auto chosen = choice();
        if (!m_implant || !chosen) return;
        Status updated = updateImplant(*m_implant, *chosen);
        for (const auto& other : m_group)
            if (other && updated) updated = updateImplant(*other, *chosen);
        Tell(updated);
    });
    const auto finish = [this](bool keep) {
        End(keep);
        emit finished(keep);
    };
    connect(this, &TSTLLibraryBaseViewer::applied, this, [finish] { finish(true); });
    connect(this, &TSTLLibraryBaseViewer::cancelled, this, [finish] { finish(false); });

    ui().implantStepper->show();
    connect(ui().previousImplantBtn, &QAbstractButton::clicked, this, [this] { StepTo(-1); });
    connect(ui().nextImplantBtn, &QAbstractButton::clicked, this, [this] { StepTo(1); });
    for (const auto& [type, key, card, usual] : Eyes(ui())) {
        card->visibility->show();
        // Set before the connection below, so reading the setting neither writes it back nor
        // redraws.
        card->visibility->setChecked(ReadIntegerSetting(kVisibility, key, usual) > 0);
        connect(card->visibility, &QAbstractButton::toggled, this, [this, key = key](bool visible) {
            WriteIntegerSetting(kVisibility, key, visible);
            if (!m_implant) return;
            updateImplantObjectVisibility(*m_implant);
            for (const auto& other : m_group)
                if (other) updateImplantObjectVisibility(*other);
            m_items.Host().Draw();
        });
    }
    connect(ui().libraryStateSwitch, &QAbstractButton::toggled, this, [this] {
        if (!m_implant) return;
        updateImplantObjectVisibility(*m_implant);
        m_items.Host().Draw();
    });
}

TSTLLibraryWizard::~TSTLLibraryWizard() = default;

void TSTLLibraryWizard::Tell(const Status& outcome) {
    if (!outcome) xError::ShowError(QString::fromStdString(outcome.error().text), tr("STL Library"), false, this);
}

// The step has to begin from the state at the start of the round, but the implant already has the
// new one. So the new state is saved, the old one loaded, the step opened on it, and the new one
// put back while the step is still alive. Without m_before the step is the creation itself.
void TSTLLibraryWizard::RecordStep(TImplant& implant) {
    if (!m_before) return PlanStep::Created(implant, tr("Add Implant"));
    const auto after = implant.SaveUndoState(0);
    implant.LoadUndoRedoState(*m_before);
    const PlanStep step(implant, tr("Change Implant"));
    implant.LoadUndoRedoState(*after);
}

void TSTLLibraryWizard::Work(TImplant* implant) {
    m_implant = implant;
    const auto all = Implants();
    const auto at = std::find(all.begin(), all.end(), implant);
    ui().implantName->setText(implant->GetName());
    ui().previousImplantBtn->setEnabled(at != all.begin());
    ui().nextImplantBtn->setEnabled(at != all.end() && at + 1 != all.end());
}

std::vector<TImplant*> TSTLLibraryWizard::Implants() const {
    std::vector<TImplant*> found;
    for (TObject3D* const item : m_items.AllItems()) {
        auto* const implant = dynamic_cast<TImplant*>(item);
        if (implant && !implant->IsDeleted()) found.push_back(implant);
    }
    return found;
}

void TSTLLibraryWizard::StepTo(int direction) {
    const auto all = Implants();
    // Counted as an index so that a step off either end can be tested: back from 0 gives -1, and
    // with three implants forward from 2 gives 3; both return.
    const auto wanted = std::find(all.begin(), all.end(), m_implant.data()) - all.begin() + direction;
    if (!m_implant || wanted < 0 || wanted >= std::ptrdiff_t(all.size())) return;
    TImplant* const next = all[std::size_t(wanted)];
    // Going on ends the group for good: showing the next implant runs End(true), which records a
    // step for each member. An answer other than 0 stays here.
    if (!m_group.empty() &&
        xError::ShowError(tr("Please select Implant Type for all added implants. Switching implants will disable group "
                             "changes. Do you still want to switch?"),
                          tr("Warning"), true, this, true) != 0)
        return;
    showSelectionForExistingImplant(next);
    m_items.SelectItem(next);
    m_items.Host().Draw();
}

/// Surgery sees the sleeve, the laboratory the parts for scanning.
void TSTLLibraryWizard::updateImplantObjectVisibility(TImplant& implant) {
    const bool cadcam = ui().libraryStateSwitch->isChecked();
    for (const Eye& eye : Eyes(ui())) {
        // The abutment fits both states of the switch. With it on, the sleeve gives true != true
        // and hides, while a scan abutment gives false != true and may show; with it off it is the
        // other way round.
        const bool fits = eye.type == _ABUTMENT_OBJECT || (eye.type == _SLEEVE_OBJECT) != cadcam;
        const bool visible = fits && eye.card->visibility->isChecked();
        if (eye.type == _ANALOG_EXTRUSION_OBJECT)
            implant.ShowModelTool(visible);
        else
            implant.SetPartVisibility(visible, eye.type);
    }
}

void TSTLLibraryWizard::Begin() {
    // End writes the choice it keeps, so it has to run before readLastChoice; the next implant
    // then begins with what this one got.
    if (m_implant) End(true);
    ui().lineedit_search->clear();
    const auto last = stllib::readLastChoice();
    if (last && select(*last)) return;
    if (last) xError::ShowError(tr("The saved implant is not found in current database"), tr("Error"), false, this);
    selectFirst();
}

// Works without the lists: the choice is put together from the catalogue by the id of the size. A
// part without a mesh makes updateImplant fail, and the bare implant from Create is then deleted
// again.
Status TSTLLibraryWizard::placeImplant(const NewImplant& place, const stllib::STLImplant& size,
                                       const VolumeVector& turn, const std::optional<Abutment>& abutment) {
    if (m_implant) End(true);
    const stllib::STLLibraryCollection* const all = getLibraryCollection().get();
    const auto tree = all->getImplantTreeById(size.id);
    if (!tree) return Fail(Failure::Kind::NotFound, "The library has lost this implant.");
    stllib::ImplantChoice choice;
    choice.implant = *tree;
    choice.sleeve = stllib::getImplantSleeveInfo(size, all);
    choice.analog = stllib::getImplantModelInfo(size, all);
    if (abutment) choice.abutment = all->getAbutmentTreeById(abutment->Part.id);
    const auto created = Create(place, choice);
    if (!created) return tl::unexpected(created.error());
    TImplant& implant = **created;
    if (const Status complete = updateImplant(implant, choice); !complete) {
        m_items.DeleteItem(&implant, true);
        return complete;
    }
    implant.SetPose(ItemPose::From(implant.GetOrigin(), implant.Pose().Axis, turn));
    if (abutment && abutment->Part.angle != 0) {
        // The implant turns with its abutment, until that leans to the crown.
        const VolumeVector axis = implant.Pose().Axis;
        const auto aside = [&](const VolumeVector& way) { return way - axis * views::Dot(way, axis); };
        const VolumeVector from = aside(implant.GetProstheticAxis());
        const VolumeVector to = aside(abutment->Towards - implant.GetTopOfImplantPoint());
        // Both directions are flattened onto the plane across the axis, and atan2 gives the signed
        // angle between them. With the axis (0,0,1), from (1,0,0) and to (0,1,0), the cross
        // product gives 1 and the dot product 0, a turn of +90 degrees. A length near zero has no
        // direction, as with a crown straight above, so no turn is made.
        if (views::Length(from) > 1e-6 && views::Length(to) > 1e-6)
            implant.RotateImplantFi(std::atan2(views::Dot(views::Cross(from, to), axis), views::Dot(from, to)), axis,
                                    TurnAbout::Top);
    }
    RecordStep(implant);
    return {};
}

TImplant* TSTLLibraryWizard::addNewImplant(const QString& tooth, const VolumePoint& platform,
                                           const VolumeVector& axis) {
    Begin();
    const auto chosen = choice();
    const auto created = chosen ? Create({tooth, platform, axis}, *chosen)
                                : Result<TImplant*>(Fail(Failure::Kind::NotFound, "The library has no implants."));
    if (!created) return Tell(tl::unexpected(created.error())), nullptr;
    // From here on choices reach this implant. If updateImplant fails, the user is told and the
    // implant stays, unlike in placeImplant.
    Work(*created);
    Tell(updateImplant(**created, *chosen));
    m_items.SelectItem(*created);
    return *created;
}

// A failed lookup returns before anything is added to the plan. The implant is first created at
// the platform, then its top is moved out along the axis: a connectorHeight of 2 puts it 2 mm
// beyond. The host must have a volume, which converts the millimetres.
Result<TImplant*> TSTLLibraryWizard::Create(const NewImplant& place, const stllib::ImplantChoice& chosen) {
    const auto& [tooth, platform, axis] = place;
    const auto info = library::implantInfo(m_manager, chosen.implant, tooth);
    if (!info) return tl::unexpected(info.error());
    TImplant* const implant = m_items.AddImplant(*info);
    implant->SetToothPosition(tooth);
    implant->CreateImplantAt3DPoint(platform, axis);
    // What stands above the platform isn't in the bone.
    const double above = m_items.Host().Volume()->ConvertScalar_mm_3D({info->connectorHeight}).units;
    implant->SetTopOfImplant(platform + implant->Pose().Axis * above);
    return implant;
}

TImplant* TSTLLibraryWizard::addNewImplants(const std::vector<NewImplant>& wanted) {
    TImplant* last = nullptr;
    std::vector<QPointer<TImplant>> group;
    for (const NewImplant& place : wanted) {
        // The implant just made goes into the group and m_implant is cleared, or Begin would end
        // its round and record it. For three places the first two land in the group and the third
        // stays m_implant.
        if (last) group.emplace_back(last), m_implant = nullptr;
        last = addNewImplant(place.Tooth, place.Platform, place.Axis);
        if (!last) break;
    }
    m_group = std::move(group);
    // A failure midway removes those already made; m_implant is null by then, so the group holds
    // all of them.
    if (!last) EndGroup(false);
    return last;
}

void TSTLLibraryWizard::showSelectionForExistingImplant(TImplant* implant) {
    if (m_implant) End(true);
    const TImplantInfo& info = implant->GetImplantInfo();
    const auto name = [&](TObjectType part) { return QString::fromStdString(implant->GetPartInfo(part).name); };
    const TAbutmentInfo abutment = implant->GetAbutmentInfo();
    stllib::ChoiceNames names;
    names.manufacturer = QString::fromStdString(info.manufacturerName);
    names.model = QString::fromStdString(info.modelName);
    names.size = QString::fromStdString(info.entryName);
    names.sleeve = implant->getSleeveName();
    names.abutmentManufacturer = QString::fromStdString(abutment.manufacturerName);
    names.abutmentModel = QString::fromStdString(abutment.modelName);
    names.abutmentSize = QString::fromStdString(abutment.name);
    names.scanAbutment = name(_PRIMARY_SCAN_ABUTMENT_OBJECT);
    names.secondaryAbutment = name(_SECONDARY_ABUTMENT_OBJECT);
    names.secondaryScanAbutment = name(_SECONDARY_SCAN_ABUTMENT_OBJECT);
    names.analog = QString::fromStdString(implant->GetModelInfo().name);
    // Showing changes nothing; an implant that the library has lost stays as it was planned. A search would hide it.
    ui().lineedit_search->clear();
    if (!select(names)) selectNothing();
    const auto shown = choice();
    // When the selected sleeve isn't the one the implant has, the list shows none rather than a
    // wrong one.
    if (shown && stllib::namesOf(*shown).sleeve != names.sleeve) ui().listwidget_sleeve->setCurrentItem(nullptr);
    // Saved after End, which drops the older state, and before Work lets choices through: this is
    // what a cancel returns to.
    m_before = implant->SaveUndoState(0);
    Work(implant);
}

// Looks up the implant and its parts before touching anything, which is why a missing mesh leaves
// the implant whole. The name is taken from the implant, so each member of a group keeps its own.
Status TSTLLibraryWizard::updateImplant(TImplant& implant, const stllib::ImplantChoice& choice) {
    const auto info =
        library::implantInfo(m_manager, choice.implant, QString::fromStdString(implant.GetImplantInfo().name));
    if (!info) return tl::unexpected(info.error());
    const auto parts = library::partInfos(m_manager, choice);
    if (!parts) return tl::unexpected(parts.error());
    // Compared before UpdateImplantInfo replaces the guid.
    const bool another = info->guid != implant.GetImplantInfo().guid;
    m_items.UpdateImplantInfo(implant, *info, *parts);
    // Without a choice the implant keeps its sleeve, which the library may have lost. Another implant doesn't fit it.
    if (choice.sleeve || another) SetSleeve(implant, choice.sleeve);
    if (choice.analog) implant.SetModelInfo(library::modelInfo(m_manager, *choice.analog));
    updateImplantObjectVisibility(implant);
    PlanStep::Follow(m_items.Host(), &implant);
    return {};
}

void TSTLLibraryWizard::SetSleeve(TImplant& implant, const std::optional<stllib::STLSleeve>& sleeve) {
    const TSleeveInfo info = sleeve ? library::sleeveInfo(m_manager, *sleeve) : TSleeveInfo{};
    // The user may have moved the same sleeve along the axis.
    if (!IsEqualSleeve(implant.SleeveInfo(), info)) implant.SetSleeveParameters(info);
}

void TSTLLibraryWizard::EndGroup(bool keep) {
    for (const auto& implant : std::exchange(m_group, {})) {
        if (!implant) continue;
        keep ? RecordStep(*implant) : void(m_items.DeleteItemIndex(m_items.GetItemIndex(implant), true));
    }
}

// The group holds new implants, so m_before is empty while there is one, and RecordStep takes each
// member for a creation.
void TSTLLibraryWizard::End(bool keep) {
    EndGroup(keep);
    const QPointer<TImplant> implant = std::exchange(m_implant, nullptr);
    if (implant) {
        if (keep) {
            RecordStep(*implant);
            if (const auto chosen = choice()) stllib::writeLastChoice(stllib::namesOf(*chosen));
        } else if (m_before) {
            implant->LoadUndoRedoState(*m_before);
        } else {
            m_items.DeleteItemIndex(m_items.GetItemIndex(implant), true);
        }
        // Dropped only now, since RecordStep and the restore above need it. A state left here
        // would make the next new implant look like a changed one.
        m_before.reset();
        PlanStep::Follow(m_items.Host());
    }
}

std::optional<stllib::STLImplant> TSTLLibraryWizard::Neighbour(const TImplant& implant, bool longer) const {
    const stllib::ImplantName name = library::nameOf(implant.GetImplantInfo());
    const auto* all = getLibraryCollection().get();
    return longer ? stllib::getNextImplant(name, all) : stllib::getPreviousImplant(name, all);
}

Status TSTLLibraryWizard::resizeImplant(TImplant& implant, bool longer) {
    const auto size = Neighbour(implant, longer);
    const auto tree = size ? getLibraryCollection()->getImplantTreeById(size->id) : std::nullopt;
    if (!tree) return Fail(Failure::Kind::NotFound, "There is no such size.");
    const auto info = library::implantInfo(m_manager, *tree, QString::fromStdString(implant.GetImplantInfo().name));
    if (!info) return tl::unexpected(info.error());
    // A sleeve that the user chose or moved stays.
    const stllib::STLLibraryCollection* const all = getLibraryCollection().get();
    // The sleeve counts as the usual one when it has the name of the catalogue's sleeve for the
    // old size and was not shifted. This has to be settled before UpdateImplantInfo changes the
    // size. If the library has no entry for the old size, the sleeve stays.
    const auto before = all->getImplantByUUID(library::nameOf(implant.GetImplantInfo()).guid);
    const auto usual = before ? stllib::getImplantSleeveInfo(*before, all) : std::nullopt;
    const bool usualSleeve = usual && implant.SleeveChange() == 0 &&
                             implant.getSleeveName().toStdString() == library::sleeveInfo(m_manager, *usual).name;
    // Opened after the last return on failure, so a size that can't be had leaves no step.
    const PlanStep step(implant, tr("Change Implant"));
    TItem3DCollection::PartInfos parts;
    for (const TObjectType part : {_ABUTMENT_OBJECT, _SECONDARY_ABUTMENT_OBJECT, _SECONDARY_SCAN_ABUTMENT_OBJECT,
                                   _IMPLANT_ANALOG_OBJECT, _PRIMARY_SCAN_ABUTMENT_OBJECT})
        parts[part] = implant.GetPartInfo(part);
    m_items.UpdateImplantInfo(implant, *info, parts);
    if (usualSleeve)
        SetSleeve(implant, stllib::getImplantSleeveInfo(*size, getLibraryCollection().get()));
    else
        implant.SetDrillLengthAutomatically();
    return {};
}
