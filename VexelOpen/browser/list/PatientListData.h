/*
 * Holds all the state behind the patient list in one place: the models QML reads, the proxies that
 * sort or filter them, and the handlers whose signals carry the user's wishes out. Members are
 * built from top to bottom and destroyed in reverse, so whatever a later member points to has to
 * stand above it.
 */
#pragma once

#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/list/SignalHandlers.h"
#include "VexelOpen/browser/models/DoctorStudySelectionStore.h"
#include "VexelOpen/browser/models/GroupedStudyModel.h"
#include "VexelOpen/browser/models/ObjectListModel.h"
#include "VexelOpen/browser/models/PLManager.h"
#include "VexelOpen/browser/models/PatientListModel.h"
#include "VexelOpen/browser/models/PatientProxyModel.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/SeriesListModel.h"
#include "VexelOpen/study/TDatabase.h"
#include "cloud/ProjectController.h"

/// What the patient list shows and tells.
struct PatientList::Data {
    explicit Data(const TDatabase& lists)
        : lists(lists),
          database(lists),
          loader(std::make_shared<SeriesLoader>(lists)),
          manager(database, {&patients, &shown, &projects, &files, &doctors}, (lists.modeWord() & 1) != 0) {}

    // Only a reference, so the caller's database has to outlive this object.
    const TDatabase& lists;
    StudySignalHandler studyHandler;
    ProjectSignalHandler projectHandler;
    SeriesSignalHandler seriesHandler;
    FileSignalHandler fileHandler;
    PatientListModel patients;
    PatientProxyModel shown;
    ProjectListModel projects;
    ProjectProxyModel sortedProjects{&projects};
    FileListModel files;
    // Three views of the one file model, told apart by the type strings that getFilesForStudy
    // sets.
    FileProxyModel meshes{&files, "stl"}, documents{&files, "document"}, images{&files, "image"};
    SeriesListModel series;
    QVPatientsProjectDatabase database;
    GroupedStudyModel doctors{database, shown};
    std::shared_ptr<SeriesLoader> loader;  ///< QML's threads may still read when the list is gone
    // Gets pointers to five models above; being declared after them, it is gone before they are.
    PLManager manager;
    ProjectController transfers;
    DoctorStudySelectionStore lastStudies;
    bool oneDocOnly = true;
    bool isOnline = false;
    /// The list chose the study by itself and may choose another.
    bool autoSelect = true;
};
