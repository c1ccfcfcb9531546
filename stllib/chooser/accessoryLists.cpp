#include "foundation/widgets/TSwitcher.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/chooser/LibraryList.h"
#include "stllib/chooser/TSTLLibraryBaseViewer.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/legacy/TSleeveDb.h"

using namespace stllib;

void TSTLLibraryBaseViewer::abutmentManufacturerItemChanged() {
    const auto manufacturer = m_ui->listwidget_abutment_manufacturer->Current<tree::AbutmentManufacturer>();
    m_ui->listwidget_abutment_model->Fill<tree::AbutmentModel>(
        manufacturer ? manufacturer->models : std::vector<tree::AbutmentModel>(),
        [](const tree::AbutmentModel& node) { return node.model.name; });
    populateScanAbutmentWidget();
    abutmentModelItemChanged();
}

void TSTLLibraryBaseViewer::abutmentModelItemChanged() {
    const auto model = m_ui->listwidget_abutment_model->Current<tree::AbutmentModel>();
    m_ui->listwidget_abutment_size->Fill(model ? model->abutments : std::vector<STLAbutment>());
    abutmentSizeItemChanged();
}

void TSTLLibraryBaseViewer::abutmentSizeItemChanged() {
    std::vector<STLSecondaryAbutment> secondary;
    std::vector<STLSecondaryScanAbutment> scans;
    if (const auto abutment = m_ui->listwidget_abutment_size->Current<STLAbutment>()) {
        secondary = m_library->getSecondaryAbutmentsForAbutment(abutment->id);
        scans = m_library->getSecondaryScanAbutmentsForAbutment(abutment->id);
    }
    m_ui->listwidget_secondary_abutment->Fill(secondary);
    m_ui->listwidget_secondary_scan_abutment->Fill(scans);
}

void TSTLLibraryBaseViewer::populateScanAbutmentWidget() {
    std::vector<STLScanAbutment> records;
    if (m_ui->scAllAbutmentVisibiltiySwitch->isChecked()) {
        for (const STLManufacturer& manufacturer : m_library->getAbutmentManufacturers(GetCachedManufacturerFilter()))
            for (const STLScanAbutment& record : m_library->getScanAbutmentsForManufacturer(manufacturer.id))
                records.push_back(record);
    } else if (const auto branch = m_ui->listwidget_abutment_manufacturer->Current<tree::AbutmentManufacturer>()) {
        records = branch->scanAbutments;
    }
    m_ui->listwidget_scan_abutment->Fill(records);
}

bool TSTLLibraryBaseViewer::selectAbutmentFromString(const QString& manufacturer, const QString& model,
                                                     const QString& size) {
    if (!m_ui->listwidget_abutment_manufacturer->Select(manufacturer)) return false;
    abutmentManufacturerItemChanged();
    if (!m_ui->listwidget_abutment_model->Select(model)) return false;
    abutmentModelItemChanged();
    if (!m_ui->listwidget_abutment_size->Select(size)) return false;
    abutmentSizeItemChanged();
    return true;
}

namespace {

/// The manufacturer before the "__" of a sleeve's name; sleeves of the user's own have none.
QString SleeveGroup(const STLSleeve& sleeve) {
    const auto pair = SleeveUtil::parseSleeveNamePair(sleeve.originalName);
    return pair ? pair->first : QStringLiteral("CUSTOM");
}

QString SleeveName(const STLSleeve& sleeve) {
    const auto pair = SleeveUtil::parseSleeveNamePair(sleeve.originalName);
    return pair ? pair->second : sleeve.name;
}

}  // namespace

void TSTLLibraryBaseViewer::populateSleevesWidgets() {
    std::vector<STLSleeve> sleeves;
    if (m_ui->sleeveAllVisibilitySwitcher->isChecked()) {
        for (const STLBaseData& model : m_library->getImplantSleeveModelsSorted())
            for (const STLSleeve& sleeve : m_library->getSleevesForModel(model.id)) sleeves.push_back(sleeve);
    } else if (m_implant) {
        sleeves = m_implant->resolvedSleeves;
    }
    std::map<QString, QVariantList> groups;
    for (const STLSleeve& sleeve : sleeves) groups[SleeveGroup(sleeve)].append(QVariant::fromValue(sleeve));
    LibraryList* const list = m_ui->listwidget_sleeve_manufacturer;
    list->clear();
    for (const auto& [name, members] : groups) {
        // The user's own come first.
        auto* item = new QListWidgetItem(name);
        item->setToolTip(name);
        item->setData(Qt::UserRole, members);
        list->insertItem(name == "CUSTOM" ? 0 : list->count(), item);
    }
    sleeveManufacturerChanged();
}

void TSTLLibraryBaseViewer::sleeveManufacturerChanged() {
    const QListWidgetItem* group = m_ui->listwidget_sleeve_manufacturer->currentItem();
    std::vector<STLSleeve> sleeves;
    if (group)
        for (const QVariant& sleeve : group->data(Qt::UserRole).toList()) sleeves.push_back(sleeve.value<STLSleeve>());
    m_ui->listwidget_sleeve->Fill<STLSleeve>(sleeves, SleeveName);
}

bool TSTLLibraryBaseViewer::selectSleeveFromString(const QString& reference) {
    STLSleeve wanted;
    wanted.name = wanted.originalName = reference;
    if (reference.isEmpty() || !m_ui->listwidget_sleeve_manufacturer->Select(SleeveGroup(wanted))) return false;
    sleeveManufacturerChanged();
    return m_ui->listwidget_sleeve->Select(SleeveName(wanted));
}

void TSTLLibraryBaseViewer::SelectDefaultSleeve() {
    if (m_implant && selectSleeveFromString(m_implant->sleeveString)) return;
    // Among all sleeves of the library none is more likely to fit than another.
    if (m_ui->sleeveAllVisibilitySwitcher->isChecked()) return;
    m_ui->listwidget_sleeve_manufacturer->SelectFirst();
    sleeveManufacturerChanged();
    m_ui->listwidget_sleeve->SelectFirst();
}

void TSTLLibraryBaseViewer::populateModelWidget() {
    std::vector<STLExtrusion> extrusions;
    if (m_ui->modelAllVisibilitySwitch->isChecked())
        extrusions = m_library->getImplantExtrusionsSorted();
    else if (m_implant)
        extrusions = m_implant->resolvedExtrusions;
    m_ui->listwidget_model->Fill<STLExtrusion>(extrusions, [](const STLExtrusion& record) {
        return record.referenceName.isEmpty() ? record.name : record.referenceName;
    });
}

void TSTLLibraryBaseViewer::SelectDefaultModel() {
    if (!m_implant || !m_ui->listwidget_model->Select(m_implant->modelString)) m_ui->listwidget_model->SelectFirst();
}
