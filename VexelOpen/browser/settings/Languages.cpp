#include "VexelOpen/browser/settings/Languages.h"

#include <QCoreApplication>
#include <QPointer>
#include <QSettings>
#include <QTranslator>

#include "foundation/paths/Paths.h"

namespace {

QSettings File() {
    return {HOMEDIR + "languages.ini", QSettings::IniFormat};
}

/// Files of one kind, one for each language.
QStringList Files(const char* kind, const char* standard) {
    return File().value(QString("Languages/Files") + kind, standard).toStringList();
}

int IndexOf(const QString& code) {
    if (code == "en") return 0;
    const QStringList files = Files("Opener", "default.qm");
    for (int i = 0; i < files.size(); ++i)
        if (files[i].mid(files[i].indexOf('_') + 1, 2).toLower() == code) return i;
    return -1;
}

}  // namespace

Languages Languages::Read() {
    const QSettings file = File();
    return {file.value("Languages/Supported", "English").toStringList(),
            file.value("Languages/CurrentIndex", 0).toInt()};
}

bool Languages::Choose(int language) {
    if (language == Read().current) return false;
    File().setValue("Languages/CurrentIndex", language);
    return true;
}

void Languages::Install(const QString& code) {
    if (const int index = IndexOf(code.trimmed().left(2).toLower()); !code.isEmpty() && index >= 0) Choose(index);
    static std::vector<QPointer<QTranslator>> installed;
    for (const QPointer<QTranslator>& old : installed) delete old.data();
    installed.clear();
    const int language = Read().current;
    for (const QStringList& files : {Files("Opener", "default.qm"), Files("System", "qt_default.qm"),
                                     Files("Viewer", "vexelview_en.qm"), Files("CAD", "vexelcad_en.qm")}) {
        const QString file = HOMEDIR + "language/" + files.value(language);
        auto* const translator = new QTranslator(qApp);
        if (!files.value(language).isEmpty() && translator->load(file) &&
            QCoreApplication::installTranslator(translator))
            installed.emplace_back(translator);
        else
            delete translator;
    }
}
