#include "stllib/chooser/TSTLLibraryBaseViewer.h"

#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTimer>

#include "foundation/cloud/OnlineLibraries.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xError.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/chooser/LibraryList.h"
#include "stllib/chooser/PartCard.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"
#include "stllib/manager/STLLibraryReadInterface.h"

using namespace stllib;

TSTLLibraryBaseViewer::TSTLLibraryBaseViewer(STLLibraryManager* manager, QWidget* parent)
    : QWidget(parent), m_manager(manager), m_showSoon(new QTimer(this)) {
    setObjectName("STLLibrary");
    setFileStylesheet("stllib_stylesheet.txt", this);
    m_ui = std::make_unique<LibraryForm>(this);
    m_showSoon->setSingleShot(true);
    m_showSoon->setInterval(0);
    Connect();
    loadSTLLibrary();
    const bool cadcam = ReadIntegerSetting("STLLibraryLastSelected", "CADCAMSelection", 0) != 0;
    m_ui->libraryStateSwitch->setChecked(cadcam);
    changeLibraryState(cadcam);
}

TSTLLibraryBaseViewer::~TSTLLibraryBaseViewer() = default;

void TSTLLibraryBaseViewer::Connect() {
    const auto follow = [this](LibraryList* list, void (TSTLLibraryBaseViewer::*step)()) {
        connect(list, &LibraryList::objectSelected, this, [this, step] {
            if (step) (this->*step)();
            Changed();
        });
    };
    follow(m_ui->listwidget_manufacturer, &TSTLLibraryBaseViewer::manufacturerItemChanged);
    follow(m_ui->listwidget_implant_model, &TSTLLibraryBaseViewer::implantModelItemChanged);
    follow(m_ui->listwidget_implant_sizes, &TSTLLibraryBaseViewer::implantSizeItemChanged);
    follow(m_ui->listwidget_abutment_manufacturer, &TSTLLibraryBaseViewer::abutmentManufacturerItemChanged);
    follow(m_ui->listwidget_abutment_model, &TSTLLibraryBaseViewer::abutmentModelItemChanged);
    follow(m_ui->listwidget_abutment_size, &TSTLLibraryBaseViewer::abutmentSizeItemChanged);
    follow(m_ui->listwidget_sleeve_manufacturer, &TSTLLibraryBaseViewer::sleeveManufacturerChanged);
    for (LibraryList* list :
         {m_ui->listwidget_scan_abutment, m_ui->listwidget_secondary_abutment, m_ui->listwidget_secondary_scan_abutment,
          m_ui->listwidget_model, m_ui->listwidget_sleeve})
        follow(list, nullptr);

    connect(m_ui->sleeveAllVisibilitySwitcher, &QCheckBox::toggled, this, [this] {
        populateSleevesWidgets();
        SelectDefaultSleeve();
        Changed();
    });
    connect(m_ui->modelAllVisibilitySwitch, &QCheckBox::toggled, this, [this] {
        populateModelWidget();
        SelectDefaultModel();
        Changed();
    });
    connect(m_ui->scAllAbutmentVisibiltiySwitch, &QCheckBox::toggled, this, [this] {
        populateScanAbutmentWidget();
        Changed();
    });
    connect(m_ui->libraryStateSwitch, &QCheckBox::toggled, this, &TSTLLibraryBaseViewer::changeLibraryState);
    connect(m_ui->lineedit_search, &QLineEdit::textChanged, this, &TSTLLibraryBaseViewer::ApplySearch);
    m_ui->lineedit_search->installEventFilter(this);
    connect(m_showSoon, &QTimer::timeout, this, &TSTLLibraryBaseViewer::ShowChoice);

    connect(m_ui->btnApply, &QAbstractButton::clicked, this, &TSTLLibraryBaseViewer::applied);
    connect(m_ui->btnCancel, &QAbstractButton::clicked, this, &TSTLLibraryBaseViewer::cancelled);
    connect(m_ui->cancelXButton, &QAbstractButton::clicked, this, &TSTLLibraryBaseViewer::cancelled);
    connect(m_ui->listwidget_implant_sizes, &QListWidget::itemDoubleClicked, this, &TSTLLibraryBaseViewer::applied);
    connect(m_ui->btnImportLocalLib, &QAbstractButton::clicked, this, &TSTLLibraryBaseViewer::AskForImport);
    m_ui->btnManageDownloads->setVisible(OnlineLibraries::installed().isOnline());
    connect(m_ui->btnManageDownloads, &QAbstractButton::clicked, this, &TSTLLibraryBaseViewer::AskWhatToFetch);
    m_ui->listwidget_manufacturer->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_ui->listwidget_manufacturer, &QWidget::customContextMenuRequested, this,
            &TSTLLibraryBaseViewer::AskToDelete);
    connect(m_ui->pushbutton_last_selected, &QAbstractButton::clicked, this, [this] {
        const auto last = readLastChoice();
        const auto before = choice();
        m_ui->lineedit_search->clear();
        if (last && select(*last)) return;
        if (!before || !select(namesOf(*before))) selectNothing();
        xError::ShowError(tr("There was a problem with selecting the last implant"), tr("Error"), false, this);
    });
    connect(m_manager, &STLLibraryManager::collectionUpdated, this, &TSTLLibraryBaseViewer::reloadSTLLibrary);
}

/// From the search one goes down into the sizes found.
bool TSTLLibraryBaseViewer::eventFilter(QObject* watched, QEvent* event) {
    if (watched == m_ui->lineedit_search && event->type() == QEvent::KeyPress &&
        static_cast<QKeyEvent*>(event)->key() == Qt::Key_Down) {
        m_ui->listwidget_implant_sizes->setFocus();
        return true;
    }
    return QWidget::eventFilter(watched, event);
}

void TSTLLibraryBaseViewer::loadSTLLibrary() {
    m_library = m_manager->getCachedCollection();
    m_search = std::make_unique<ImplantSearch>(*m_library);
    m_found.reset();
    FillManufacturers();
}

void TSTLLibraryBaseViewer::reloadSTLLibrary() {
    const auto before = choice();
    {
        // The implant in work stays as it is, whatever the lists hold meanwhile.
        const QSignalBlocker quiet(before ? this : nullptr);
        loadSTLLibrary();
        ApplySearch(m_ui->lineedit_search->text());
        if (before && !select(namesOf(*before))) selectNothing();
    }
    if (!before) Changed();
}

STLLibraryFilter TSTLLibraryBaseViewer::GetCachedManufacturerFilter() const {
    STLLibraryFilter filter;
    filter.restrictToManufacturers = true;
    filter.manufacturerIds = m_manager->getReadInterface()->getCachedManufacturerIds();
    return filter;
}

namespace {

/// Leaves out what the search didn't find.
template <class Record>
std::vector<Record> Narrowed(std::vector<Record> records, const std::unordered_set<quint64>* found) {
    const auto isOut = [&](const Record& record) { return found && !found->count(record.id); };
    records.erase(std::remove_if(records.begin(), records.end(), isOut), records.end());
    return records;
}

}  // namespace

void TSTLLibraryBaseViewer::FillManufacturers() {
    m_ui->listwidget_manufacturer->Fill(Narrowed(m_library->getManufacturers(GetCachedManufacturerFilter()),
                                                 m_found ? &m_found->manufacturers : nullptr));
}

void TSTLLibraryBaseViewer::ApplySearch(const QString& text) {
    const auto before = choice();
    m_found = text.trimmed().isEmpty() ? std::nullopt : std::optional(m_search->find(text));
    FillManufacturers();
    // What was chosen stays so as long as it fits.
    const bool stays = before && (!m_found || m_found->implants.count(before->implant.implant.id));
    if (stays && select(namesOf(*before))) return;
    m_ui->listwidget_manufacturer->SelectFirst();
    manufacturerItemChanged();
    Changed();
}

void TSTLLibraryBaseViewer::selectFirst() {
    m_ui->listwidget_manufacturer->SelectFirst();
    manufacturerItemChanged();
    Changed();
}

void TSTLLibraryBaseViewer::selectNothing() {
    m_ui->listwidget_manufacturer->setCurrentItem(nullptr);
    manufacturerItemChanged();
    Changed();
}

void TSTLLibraryBaseViewer::manufacturerItemChanged() {
    const auto manufacturer = m_ui->listwidget_manufacturer->Current<STLManufacturer>();
    m_ui->listwidget_implant_model->Fill(Narrowed(
        manufacturer ? m_library->getImplantModelsByManufacturer(manufacturer->id) : std::vector<STLImplantModel>(),
        m_found ? &m_found->models : nullptr));
    m_ui->listwidget_implant_model->SelectFirst();
    implantModelItemChanged();
}

void TSTLLibraryBaseViewer::implantModelItemChanged() {
    const auto model = m_ui->listwidget_implant_model->Current<STLImplantModel>();
    m_ui->listwidget_implant_sizes->Fill(
        Narrowed(model ? m_library->getImplantsForModel(model->id) : std::vector<STLImplant>(),
                 m_found ? &m_found->implants : nullptr));
    m_ui->listwidget_implant_sizes->SelectFirst();
    implantSizeItemChanged();
}

void TSTLLibraryBaseViewer::implantSizeItemChanged() {
    const auto before = choice();
    const auto previous = std::exchange(m_implant, m_ui->listwidget_implant_sizes->Current<STLImplant>());
    std::vector<tree::AbutmentManufacturer> abutments;
    if (m_implant) {
        m_library->fillImplantReferences(*m_implant);
        const STLLibraryFilter filter = GetCachedManufacturerFilter();
        if (ReadIntegerSetting({}, "ShowAllAbutmentManufacturers", 0) != 0) {
            abutments = m_library->getAbutmentManufacturersTreeForImplantReferencesFirst(m_implant->id, filter);
        } else {
            abutments = m_library->getReferencedAbutmentManufacturerTreeForImplant(m_implant->id);
            const auto isHidden = [&](const auto& branch) {
                return !filter.manufacturerIds.count(branch.manufacturer.id);
            };
            abutments.erase(std::remove_if(abutments.begin(), abutments.end(), isHidden), abutments.end());
        }
        // All are shown when the implant doesn't say what fits.
        const QSignalBlocker sleeves(m_ui->sleeveAllVisibilitySwitcher), models(m_ui->modelAllVisibilitySwitch);
        const auto names = [](const auto& records, const QString& wanted) {
            return std::any_of(records.begin(), records.end(),
                               [&](const auto& record) { return record.name == wanted; });
        };
        const auto references = [&](const STLSleeve& sleeve) { return sleeve.originalName == m_implant->sleeveString; };
        m_ui->sleeveAllVisibilitySwitcher->setChecked(
            !std::any_of(m_implant->resolvedSleeves.begin(), m_implant->resolvedSleeves.end(), references));
        m_ui->modelAllVisibilitySwitch->setChecked(!names(m_implant->resolvedExtrusions, m_implant->modelString));
    }
    populateSleevesWidgets();
    SelectDefaultSleeve();
    populateModelWidget();
    SelectDefaultModel();
    m_ui->listwidget_abutment_manufacturer->Fill(abutments);
    // An abutment fits other lengths of the same implant too.
    const bool sameDiameter = previous && m_implant && previous->diameter == m_implant->diameter;
    if (sameDiameter && before && before->abutment) {
        const ChoiceNames names = namesOf(*before);
        selectAbutmentFromString(names.abutmentManufacturer, names.abutmentModel, names.abutmentSize);
    } else {
        if (abutments.size() == 1) m_ui->listwidget_abutment_manufacturer->SelectFirst();
        abutmentManufacturerItemChanged();
    }
}

bool TSTLLibraryBaseViewer::selectImplantFromString(const QString& manufacturer, const QString& model,
                                                    const QString& size) {
    if (!m_ui->listwidget_manufacturer->Select(manufacturer)) return false;
    manufacturerItemChanged();
    if (!m_ui->listwidget_implant_model->Select(model)) return false;
    implantModelItemChanged();
    if (!m_ui->listwidget_implant_sizes->Select(size)) return false;
    implantSizeItemChanged();
    return true;
}

bool TSTLLibraryBaseViewer::select(const ChoiceNames& names) {
    if (!selectImplantFromString(names.manufacturer, names.model, names.size)) return false;
    selectSleeveFromString(names.sleeve);
    if (!selectAbutmentFromString(names.abutmentManufacturer, names.abutmentModel, names.abutmentSize)) {
        m_ui->listwidget_abutment_size->setCurrentItem(nullptr);  // the one chosen before isn't this implant's
        abutmentSizeItemChanged();
    }
    m_ui->listwidget_scan_abutment->Select(names.scanAbutment);
    m_ui->listwidget_secondary_abutment->Select(names.secondaryAbutment);
    m_ui->listwidget_secondary_scan_abutment->Select(names.secondaryScanAbutment);
    m_ui->listwidget_model->Select(names.analog);
    Changed();
    return true;
}

std::optional<ImplantChoice> TSTLLibraryBaseViewer::choice() const {
    const auto manufacturer = m_ui->listwidget_manufacturer->Current<STLManufacturer>();
    const auto model = m_ui->listwidget_implant_model->Current<STLImplantModel>();
    if (!m_implant || !manufacturer || !model) return std::nullopt;
    ImplantChoice result;
    result.implant = {*manufacturer, *model, *m_implant};
    if (const auto abutment = m_ui->listwidget_abutment_size->Current<STLAbutment>())
        result.abutment = m_library->getAbutmentTreeById(abutment->id);
    result.scanAbutment = m_ui->listwidget_scan_abutment->Current<STLScanAbutment>();
    result.secondaryAbutment = m_ui->listwidget_secondary_abutment->Current<STLSecondaryAbutment>();
    result.secondaryScanAbutment = m_ui->listwidget_secondary_scan_abutment->Current<STLSecondaryScanAbutment>();
    result.sleeve = m_ui->listwidget_sleeve->Current<STLSleeve>();
    result.analog = m_ui->listwidget_model->Current<STLExtrusion>();
    return result;
}

void TSTLLibraryBaseViewer::changeLibraryState(bool cadcam) {
    for (QWidget* part :
         {static_cast<QWidget*>(m_ui->frame_scan_abutments), static_cast<QWidget*>(m_ui->frame_secondary),
          static_cast<QWidget*>(m_ui->frame_analog_models), static_cast<QWidget*>(m_ui->card_scan_abutment),
          static_cast<QWidget*>(m_ui->card_secondary), static_cast<QWidget*>(m_ui->card_secondary_scan),
          static_cast<QWidget*>(m_ui->card_analog)})
        part->setVisible(cadcam);
    m_ui->frame_sleeve->setVisible(!cadcam);
    m_ui->card_sleeve->setVisible(!cadcam);
    WriteIntegerSetting("STLLibraryLastSelected", "CADCAMSelection", cadcam);
}
