#pragma once

#include <QUrl>

#include "VexelOpen/browser/models/Project.h"
#include "VexelOpen/browser/models/Property.h"

class ProductionCenters;

/// How much of a project has been read: what its folder tells, the summary beside it, all.
enum class ProjectLoadStep { NONE, INITIAL, MOBILE, FULL };

/// One planning project of a study, as QML shows it.
class ProjectDataModel : public QObject {
    Q_OBJECT
    QV_PROPERTY(QString, name, setName)
    QV_PROPERTY(bool, isLoading, setIsLoading)
    QV_PROPERTY(QUrl, imageUrl, setImageUrl)
    QV_PROPERTY(QUrl, updateImageUrl, setUpdateImageUrl)
    QV_PROPERTY(QString, lastModifiedBy, setLastModifiedBy)
    QV_PROPERTY(QString, filename, setFilename)
    QV_PROPERTY(QString, studyId, setStudyId)
    QV_PROPERTY(QVariantList, implantList, setImplantList)
    QV_PROPERTY(QString, projectDir, setProjectDir)
    QV_PROPERTY(ProjectUiState, uiState, setUiState)
    QV_PROPERTY(QDateTime, lastModifiedDateTime, setLastModifiedDateTime)
    QV_PROPERTY(QString, latestProjectTypeShort, setLatestProjectTypeShort)
    QV_PROPERTY(QString, latestProjectType, setLatestProjectType)
    QV_PROPERTY(bool, qv6Project, setQV6Project)
    QV_PROPERTY(QString, createdWithVersion, setCreatedWithVersion)
    QV_PROPERTY(QString, cloudText, setCloudText)
    /// How far the production centre is; empty without an order.
    QV_PROPERTY(QString, orderText, setOrderText)
    QV_PROPERTY(QString, productionCenterName, setProductionCenterName)
    /// Of the order's status; empty without one.
    QV_PROPERTY(QString, statusColor, setStatusColor)
    /// It is the copy that the production centre works with.
    QV_PROPERTY(bool, isOrdered, setIsOrdered)
    QV_PROPERTY(QDateTime, shippingDate, setShippingDate)
    /// Those of its study that the user hasn't seen.
    QV_PROPERTY(int, studyMessages, setStudyMessages)
    /// The production centre has changed it and waits for the user's word.
    QV_PROPERTY(bool, isRevised, setIsRevised)

public:
    using QObject::QObject;

    /// Refreshes every property from the record. GUI thread.
    void setProject(const Project& record, ProjectLoadStep step);
    const Project& project() const { return m_project; }
    void setOrder(const ssc::PrescriptionOrder& order, const ProductionCenters& centers);
    /// The latest for which it was sent, or that it belongs to. Without one its id is 0.
    const ssc::PrescriptionOrder& order() const { return m_order; }
    ProjectLoadStep loadState() const { return m_loadState; }

private:
    Project m_project;
    ssc::PrescriptionOrder m_order;
    ProjectLoadStep m_loadState = ProjectLoadStep::NONE;
};
