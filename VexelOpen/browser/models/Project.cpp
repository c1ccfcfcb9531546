#include "VexelOpen/browser/models/Project.h"

#include <QCoreApplication>

using Change = KnownVersions::Change;

ProjectUiState UiStateOf(const Project& project) {
    ProjectUiState state;
    state.openButtonVisible = state.extraMenuButtonVisible = project.isHere;
    state.deleteButtonVisible = true;
    state.uploadButtonVisible = project.isHere && !project.cloud;
    if (!project.cloud) return state;
    const auto has = [&](Change change) { return project.isHere && project.change == change; };
    state.shareButtonVisible = !project.isHere || has(Change::None);
    state.uploadButtonVisible = has(Change::Here) && project.cloud->editable;
    state.updateButtonVisible = has(Change::There);
    state.downloadButtonVisible = !project.isHere || has(Change::Both);
    state.cloudProjectIconVisible = !project.isHere;
    state.localCloudProjectIconVisible = project.isHere;
    return state;
}

QString SharingOf(const Project& project) {
    const auto text = [](const char* text) { return QCoreApplication::translate("QApplication", text); };
    if (!project.cloud) return {};
    if (!project.isMine) return (text("Shared by") + ' ' + project.cloud->uploadedBy.name).trimmed();
    QStringList names;
    for (const ssc::Share& share : project.cloud->shares)
        if (!names.contains(share.withUser.name, Qt::CaseInsensitive)) names << share.withUser.name.trimmed();
    names.removeAll({});
    return names.isEmpty() ? QString() : text("Shared with") + ' ' + names.join(", ");
}
