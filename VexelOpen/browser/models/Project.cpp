/*
 * Derives from a Project record what the browser shows of it: which buttons are visible, who
 * changed it last and a line of text on its state. All of it rests on whether the project is here,
 * whether the cloud has it, and which side has changed. The functions keep no state, so they are
 * called again whenever the record changes.
 */
#include "VexelOpen/browser/models/Project.h"

#include <QCoreApplication>

#include "foundation/paths/Paths.h"

using Change = KnownVersions::Change;

ProjectUiState UiStateOf(const Project& project) {
    ProjectUiState state;
    state.openButtonVisible = state.extraMenuButtonVisible = project.isHere;
    state.deleteButtonVisible = true;
    state.uploadButtonVisible = project.isHere && !project.cloud;
    // A project that is only here can be opened, deleted and uploaded; everything below needs the
    // cloud's record.
    if (!project.cloud) return state;
    // False while change is unset, so a project that is here but not yet read offers neither
    // sharing, upload nor update.
    const auto has = [&](Change change) { return project.isHere && project.change == change; };
    const bool isProject = project.cloud->type != "project_reconstruction";
    state.shareButtonVisible = !project.isHere || has(Change::None);
    // Replaces the value set above: a project the cloud already has is uploaded only if it changed
    // here alone and may be edited.
    state.uploadButtonVisible = has(Change::Here) && project.cloud->editable;
    state.updateButtonVisible = has(Change::There);
    // When both sides have changed, download is offered and neither upload nor update is.
    state.downloadButtonVisible = isProject && (!project.isHere || has(Change::Both));
    state.extraMenuButtonVisible = true;
    state.transferOwnershipButtonVisible = project.isMine;
    state.shareAsProOwnershipButtonVisible = true;
    state.shareAsProButtonChecked = project.cloud->editableAsPro;
    state.cloudProjectIconVisible = !project.isHere;
    state.localCloudProjectIconVisible = project.isHere;
    return state;
}

namespace {

QString Text(const char* text) {
    return QCoreApplication::translate("QApplication", text);
}

QString SharingOf(const Project& project) {
    // Needs the cloud's record, for which CloudTextOf checks before it calls.
    if (!project.isMine) return (Text("Shared by") + ' ' + project.cloud->uploadedBy.name).trimmed();
    QStringList names;
    for (const ssc::Share& share : project.cloud->shares)
        if (!names.contains(share.withUser.name, Qt::CaseInsensitive)) names << share.withUser.name.trimmed();
    names.removeAll({});
    return names.isEmpty() ? QString() : Text("Shared with") + ' ' + names.join(", ");
}

QString StatusOf(const Project& project) {
    if (!project.isHere) return Text("Ready for download");
    if (!project.change) return {};
    switch (*project.change) {
        case Change::Here:
            // Without the right to edit there is no upload button either, so nothing is announced.
            return project.cloud->editable ? Text("Ready for upload") : QString();
        case Change::There:
            return Text("Changed in the cloud");
        case Change::Both:
            return Text("Changed here and in the cloud");
        default:
            return Text("Up to date");
    }
}

}  // namespace

QString PreviewFolder(const QString& studyId) {
    return HOMEDIR + "cloud/previews/" + (studyId.isEmpty() ? QString() : studyId + '/');
}

QString LastAuthorOf(const Project& project) {
    if (!project.cloud) return {};
    // Change::None means compared and equal, so the uploader made the local version too. An unset
    // change doesn't equal it and ends in an empty name below.
    if (!project.isHere || project.change == Change::None) return project.cloud->uploadedBy.name;
    return project.change == Change::Here ? project.versions->user : QString();
}

QString CloudTextOf(const Project& project) {
    if (!project.cloud) return {};
    QStringList texts{StatusOf(project), SharingOf(project)};
    // Drops empty parts so that no stray separator appears: with both parts it reads "Up to date.
    // Shared with A, B", with one just that.
    texts.removeAll({});
    return texts.join(". ");
}
