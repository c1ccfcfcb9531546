// How PatientList shows its QML. For the search after faults the environment can leave parts of it out:
//   QML_PATIENTLIST_ENTRY=URL      another file than Main.qml
//   QML_PATIENTLIST_MINIMAL        an empty scene
//   QML_PATIENTLIST_MIN_CONTEXT    nothing of the program but its colours
//   QML_PATIENTLIST_NO_STYLE       not even these

#include <QQmlComponent>
#include <QQmlContext>
#include <QQmlEngine>
#include <QQmlError>

#include "VexelOpen/browser/list/MeshThumbnail.h"
#include "VexelOpen/browser/list/PatientListData.h"
#include "VexelOpen/browser/list/QMLImageProvider.h"
#include "VexelOpen/browser/list/xPatientListThemeModel.h"
#include "VexelOpen/browser/models/ProjectLoader.h"
#include "foundation/log/tLog.h"
#include "foundation/widgets/ScreenScale.h"

namespace {

void Log(const QString& line) {
    tLog->writeStringToLog("Patient list: " + line);
}

void LogErrors(const QList<QQmlError>& errors) {
    for (const QQmlError& error : errors) Log(error.toString());
}

}  // namespace

// The context is filled before any QML is loaded, so that the first bindings already find their
// names. Each variable counts as soon as it is set, whatever its value.
void PatientList::initQML() {
    // Connected first, so that warnings raised during loading reach the log too.
    connect(engine(), &QQmlEngine::warnings, this, LogErrors);
    if (qEnvironmentVariableIsSet("QML_PATIENTLIST_NO_STYLE"))
        Log("Theme model skipped (QML_PATIENTLIST_NO_STYLE=1)");
    else
        rootContext()->setContextProperty("ThemeStyle", new xPatientListThemeModel(this));
    if (qEnvironmentVariableIsSet("QML_PATIENTLIST_MIN_CONTEXT"))
        Log("Using minimal context (QML_PATIENTLIST_MIN_CONTEXT=1)");
    else
        PublishModels();

    const QString entry = qEnvironmentVariable("QML_PATIENTLIST_ENTRY");
    // This one wins over QML_PATIENTLIST_ENTRY, which is then ignored.
    if (qEnvironmentVariableIsSet("QML_PATIENTLIST_MINIMAL")) {
        Log("Using minimal QML root (QML_PATIENTLIST_MINIMAL=1)");
        const QUrl url("qrc:/MinimalPatientList.qml");
        auto* const component = new QQmlComponent(engine(), this);
        // The component comes from this text; the address only serves as its base and as its name
        // in messages.
        component->setData("import QtQuick 2.0; Item { }", url);
        setContent(url, component, component->create(rootContext()));
    } else {
        setSource(QUrl(entry.isEmpty() ? "qrc:///Main.qml" : entry));
    }
    if (status() == Error) LogErrors(errors());
}

void PatientList::PublishModels() {
    // The engine takes ownership of each provider added here.
    engine()->addImageProvider("icon", new IconImageProvider);
    // "A/B/7" asks for getSeriesImage("A", "B", 7); a last part that is no number counts as 0. The
    // lambda holds a share of the loader, since a request can outlast the list's data.
    engine()->addImageProvider("series", new QMLImageProvider([loader = m->loader](const QString& id) {
                                   return loader->getSeriesImage(id.section('/', 0, 0), id.section('/', 1, 1),
                                                                 id.section('/', 2).toInt());
                               }));
    // The reference is bound to the database itself and not to the list's data, so only the
    // database must live as long as the provider.
    engine()->addImageProvider("project", new QMLAsyncImageProvider([&lists = m->lists](const QString& id) {
                                   // Decoded after the address has been split, so an encoded slash
                                   // within a name doesn't cut it. "cloud/S1/My%20plan" looks for
                                   // "My plan" in PreviewFolder("S1"); with another first part it
                                   // looks in the study's Projects folder.
                                   const QString name = QUrl::fromPercentEncoding(id.section('/', 2, 2).toUtf8());
                                   const QString study = id.section('/', 1, 1);
                                   const QString folder = id.startsWith("cloud/")
                                                              ? PreviewFolder(study)
                                                              : lists.folder() + "/Storage/" + study + "/Projects/";
                                   return ProjectLoader::getProjectPreviewImage(folder, name);
                               }));
    // The whole id is one encoded path, the way Preview in FileItemModel.cpp writes it.
    engine()->addImageProvider("mesh", new QMLAsyncImageProvider([](const QString& id) {
                                   return MeshThumbnail(QUrl::fromPercentEncoding(id.toUtf8()));
                               }));
    // The QML files use these names as they stand, so renaming one here means renaming it there.
    // The context takes no ownership: the objects still belong to the list and its data.
    const std::pair<const char*, QObject*> names[] = {
        {"handler", this},
        {"plManager", &m->manager},
        {"patientModel", &m->shown},
        {"groupedPatientModel", &m->doctors},
        {"orderProjectModel", &m->sortedProjects},
        {"seriesModel", &m->series},
        {"stlModel", &m->meshes},
        {"documentModel", &m->documents},
        {"imagesModel", &m->images},
        {"series", m->loader.get()},
        {"transfers", &m->transfers},
        {"studyHandler", &m->studyHandler},
        {"projectHandler", &m->projectHandler},
        {"seriesHandler", &m->seriesHandler},
        {"fileHandler", &m->fileHandler},
    };
    for (const auto& [name, object] : names) rootContext()->setContextProperty(name, object);
    // A factor for sizes drawn for a height of 1080: if adjustHeight gives 540, it is 0.5.
    // Dividing by 1080.0 keeps the fraction.
    rootContext()->setContextProperty("screenScale", adjustHeight(1080) / 1080.0);
}
