/*
 * Copies a project record and its order into the properties that QML binds to. setProject comes
 * first, since setOrder compares the order with the study id and the cloud file stored by it.
 */
#include "VexelOpen/browser/models/ProjectDataModel.h"

#include "VexelOpen/browser/models/ProductionCenters.h"

void ProjectDataModel::setProject(const Project& record, ProjectLoadStep step) {
    m_project = record;
    m_loadState = step;
    setName(record.name);
    setStudyId(record.studyId);
    setProjectDir(record.projectDir);
    setFilename(record.fileName);
    setIsLoading(record.isLoading);
    setImageUrl(QUrl(record.imageUrl));
    setUpdateImageUrl(QUrl(record.updateImageUrl));
    setLastModifiedBy(LastAuthorOf(record));
    setImplantList(record.implantList);
    setUiState(UiStateOf(record));
    setCloudText(CloudTextOf(record));
    setLatestProjectTypeShort(record.latestProjectTypeShort);
    setLatestProjectType(record.latestProjectType);
    setQV6Project(record.isVersion6);
    setCreatedWithVersion(record.createdWithVersion);
    // ProjectListModel announces the row on this property's change, so it's set last, when the
    // other fields already hold the new record.
    setLastModifiedDateTime(record.lastModified);
}

void ProjectDataModel::setOrder(const ssc::PrescriptionOrder& order, const ProductionCenters& centers) {
    m_order = order;
    setIsOrdered(order.id && order.projectName == studyId());
    setShippingDate(order.estimatedShippingDate.toLocalTime());
    const QString number = order.caseNumber.isEmpty() ? QString() : " (" + order.caseNumber + ')';
    // Status "Sent", step "Design" and case number "42" give "Sent Design (42)". An order without
    // an id gives no text.
    setOrderText(order.id ? (order.status + ' ' + order.step).trimmed() + number : QString());
    const QString center = centers.NameOf(order.productionCenterId);
    setProductionCenterName(!order.id ? QString() : center.isEmpty() ? tr("Production center missing") : center);
    const QColor color = centers.ColorOf(order.statusId);
    // The check matters because QColor names an invalid colour "#000000", which would show as
    // black.
    setStatusColor(order.id && color.isValid() ? color.name() : QString());
    setIsRevised(order.awaitUserConfirmation && m_project.cloud && m_project.cloud->id == order.revisionPfId);
}
